// @vitest-environment jsdom
import { expect, test, vi } from 'vitest'
import type { BackupEntry } from '../../backup/manifest'
import type { I18n } from '../../i18n/i18n'
import { formatBackupDate, formatBackupSize } from './backup-labels'
import { type HubBackups, loadHubBackups, makeHubBackup, noBackups } from './backups'
import { renderBackupMarkup } from './backups.view'

/**
 * Stands in for both ways of calling `t`: with a key and a text, or with a key, values and a text.
 * Without a third argument the second one is the text itself; otherwise each name in braces is
 * replaced from the values, so "Last backup: {date}" can be checked as people read it.
 */
const i18n = {
  t: (_key: string, first: unknown, text?: string) =>
    String(text ?? first).replace(/\{(\w+)\}/g, (_, name) => (first as Record<string, string>)[name]!),
  getLocale: () => 'en',
} as I18n
/**
 * The number sets the day as well as the id: copy(12) was made on 22 August, so a higher number is
 * a newer copy.
 */
const copy = (number: number, fields: Partial<BackupEntry> = {}) =>
  ({
    id: `copy${number}`,
    createdAt: `2026-08-${10 + number}T08:00:00Z`,
    size: 512,
    reason: 'manual',
    ...fields,
  }) as BackupEntry

function hubOf(listBackups: () => Promise<BackupEntry[]>): HubBackups {
  const backupService = {
    getBackupSettings: async () => ({ enabled: true, keepLast: 7 }),
    createBackup: vi.fn(async () => ({ ok: true })),
    listBackups: vi.fn(listBackups),
  }
  // Under 'web' a copy does not hold every competition, so the list is filtered by code and cut at
  // twelve.
  const services = { backupService, i18n, runtime: 'web', toastService: { success: vi.fn(), error: vi.fn() } }
  // The copies say "CUP_26": they are kept only because `codeKey` makes the same key of both
  // spellings.
  const tournament = { id: 7, code: 'CUP.26' }
  return { services, tournament, backup: noBackups(), draw() {}, reload() {} } as unknown as HubBackups
}

test('shows the latest twelve of the competition, and counts them all', async () => {
  // Even numbers have no code, which the filter lets pass as well, so all thirteen count.
  const copies = Array.from({ length: 13 }, (_, index) => copy(index, { tournamentCode: index % 2 ? 'CUP_26' : '' }))
  const hub = hubOf(async () => [...copies, copy(14, { tournamentCode: 'OTHER' })])
  await loadHubBackups(hub)
  // The second call returns at once, as `loadedFor` already equals the code.
  await loadHubBackups(hub)
  expect(hub.services.backupService.listBackups).toHaveBeenCalledOnce()
  const markup = renderBackupMarkup(hub.backup, i18n).toString()
  expect(markup).toContain('<strong>13</strong>')
  expect(markup.match(/data-restore="copy\d+"/g)).toHaveLength(12)
  expect(markup).toMatch(/Last backup: Aug 22.*data-restore="copy12"/s)
  expect(markup).not.toContain('copy14')
})

test('says that there are none, or why, and keeps the settings', async () => {
  expect(renderBackupMarkup(undefined, i18n).toString()).toContain('No copy yet.')
  const hub = hubOf(async () => [])
  await loadHubBackups(hub)
  // Making a copy reads the list anew by force, and that reading now fails: the items are emptied,
  // while the settings of the first reading stay.
  hub.services.backupService.listBackups = () => Promise.reject(new Error())
  await makeHubBackup(hub)
  expect(hub.backup).toMatchObject({ items: [], error: 'Backups are not available here.', settings: { keepLast: 7 } })
})

// One decimal is kept: 5,500,000 / 1024² is about 5.245, which rounds to 5.2.
test.each([
  [0, 'en', ''],
  [1023, 'en', '1023 B'],
  [1536, 'en', '1.5 KB'],
  [1536, 'fr', '1,5 Ko'],
  [5_500_000, 'de', '5,2 MB'],
] as const)('%i bytes in %s read %j', (bytes, locale, label) => {
  expect(formatBackupSize(bytes, locale)).toBe(label)
})

test.each([
  ['soon', 'en', 'soon'],
  [undefined, 'en', ''],
  ['2026-08-23T07:05:12Z', 'no locale', '2026-08-23 07:05'],
])('%j in %s reads %j', (value, locale, label) => {
  expect(formatBackupDate(value, locale)).toBe(label)
})
