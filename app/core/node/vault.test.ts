/*
 * Checks the vault through the settings stores over one database. Stores made without a vault
 * write and show what the table really holds, while those with a vault on the shared folder seal
 * and open it.
 */
import { rmSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { useDatabase } from '../../../tests/support/databases'
import { useFolder } from '../../../tests/support/folder'
import { createParametersStore, createSettingsStore } from '../engine/settings/settings.store'
import { createVault } from './vault'

const db = useDatabase('sqlite')
const folder = useFolder()
const CODE = 'inscriptionsSync.code.7'

test('codes of outside services are stored sealed, older ones are read, and those of another key count as none', async () => {
  const settings = createSettingsStore(db, undefined, undefined, createVault(folder))
  const stored = async () => (await createSettingsStore(db).getAllSettings())[CODE]
  const read = async () => (await settings.getAllSettings())[CODE]

  await createSettingsStore(db).setSetting(CODE, 'été-1234')
  expect(await read()).toBe('été-1234')
  // Whoever changes it compares with what was shown.
  const change = { values: { [CODE]: 'été-5678' }, was: { values: { [CODE]: 'été-1234' } } }
  await createParametersStore(db, createVault(folder)).saveParameters(change)
  expect(await stored()).toMatch(/^sealed:(?!.*5678)/)
  expect(await read()).toBe('été-5678')

  const sealed = (await stored())!
  // The sealed text is 38 bytes, so its last four characters stand for two bytes. "AAAA" makes
  // three zero bytes of them, and the tag no longer fits.
  await createSettingsStore(db).setSetting(CODE, `${sealed.slice(0, -4)}AAAA`)
  expect(await read()).toBe('')
  await createSettingsStore(db).setSetting(CODE, sealed)
  // The value is intact again here, but nothing can open it without its key.
  rmSync(join(folder, 'marwen.key'))
  expect(await read()).toBe('')
  await settings.setSetting(CODE, 'new')
  expect(await read()).toBe('new')
})
