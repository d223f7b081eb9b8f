/*
 * Runs the module-preferences route as various people against a MySQL database and pins who may
 * read or write which parameter. The first table seeds three modules and compares the names that
 * come back, or the error code. The second checks only the code of a write, and the last test
 * leaves no administrator so as to reach the first launch.
 */
import { expect, test } from 'vitest'
import { useDatabase } from '../../../../../tests/support/databases'
import { type Person, useTeamServer } from '../../../../../tests/support/team'
import { createSettingsStore } from '../../../../core/engine/settings/settings.store'

const db = useDatabase('mysql')
const { ask } = useTeamServer(db)

// A list in the third column means success, a string the expected error code. `constructor` must
// be refused like an unknown module: the public ones stand in a Map, where no inherited property
// can answer.
test.each<[Person, query: string, read: string[] | string]>([
  ['stranger', '', ['locale']],
  ['stranger', '?module=installed-modules', ['enabledIds']],
  ['stranger', '?module=constructor', 'AUTH_REQUIRED'],
  ['stranger', '?module=MARWEN', 'AUTH_REQUIRED'],
  ['stranger', '?module=MarwenLive&tournamentId=1', 'AUTH_REQUIRED'],
  ['reader', '', ['locale']],
  ['desk', '', ['inscriptionsSync.code.1', 'locale']],
  ['scorer', '', ['locale']],
  ['organizer', '', ['inscriptionsSync.code.1', 'lastBackup', 'locale', 'resultsSync.token.1']],
  ['elsewhere', '', ['lastBackup', 'locale']],
  ['elsewhere', '?module=marwen%20', ['lastBackup', 'locale']],
  ['owner', '', ['inscriptionsSync.code.1', 'lastBackup', 'locale', 'resultsSync.token.1']],
  ['reader', '?module=MarwenLive&tournamentId=1', ['Visibility']],
  ['reader', '?module=marwenlive&tournamentId=1', ['Visibility']],
  ['organizer', '?module=MarwenLive&tournamentId=1', ['PublishSecret', 'Visibility']],
  ['elsewhere', '?module=MarwenLive&tournamentId=1', 'APP_FORBIDDEN'],
])('%s reads of %j: %j', async (person, query, read) => {
  await createSettingsStore(db).setMany([
    ['locale', 'fr'],
    ['lastBackup', '2026'],
    ['inscriptionsSync.code.1', 'secret'],
    ['resultsSync.token.1', 'secret'],
  ])
  // `key` is seeded so that a stranger's answer proves the filter: `enabledIds` comes back alone.
  await createSettingsStore(db, 'installed-modules').setMany([
    ['enabledIds', '[]'],
    ['key', 'secret'],
  ])
  await createSettingsStore(db, 'MarwenLive', 1).setMany([
    ['PublishSecret', 'secret'],
    ['Visibility', 'public'],
  ])
  const answer = await ask(person, `GET /module-preferences${query}`)
  // A refusal carries `code`, a successful answer is an array without one. Order counts in
  // `toEqual`.
  expect(answer.code ?? answer.map(({ parameter }: { parameter: string }) => parameter)).toEqual(read)
})

// `undefined` means accepted. One refused parameter refuses the request: `desk` may write code 1,
// but not codes 1 and 2 together. A `tournamentId` inside `values` is no scope.
test.each<[Person, body: object, code: string | undefined]>([
  ['organizer', { values: { theme: 'dark' } }, 'APP_FORBIDDEN'],
  ['organizer', { tournamentId: 0, values: { theme: 'dark', tournamentId: 1 } }, 'APP_FORBIDDEN'],
  ['everywhere', { values: { theme: 'dark' } }, undefined],
  ['desk', { values: { 'inscriptionsSync.code.1': 'x' } }, undefined],
  ['desk', { values: { 'inscriptionsSync.code.1': 'x', 'inscriptionsSync.code.2': 'x' } }, 'APP_FORBIDDEN'],
  ['desk', { module: 'marwen', values: { 'INSCRIPTIONSSYNC.CODE.1': 'x' } }, undefined],
  ['desk', { module: 'MarwenPrivacy', tournamentId: 1, values: { 'gdpr.optout.11': '1' } }, undefined],
  ['scorer', { module: 'MarwenPrivacy', tournamentId: 1, values: { 'gdpr.optout.11': '1' } }, 'APP_FORBIDDEN'],
  ['organizer', { module: 'modules:toss', values: { seed: '1' } }, 'APP_FORBIDDEN'],
  ['stranger', { values: { theme: 'dark' } }, 'AUTH_REQUIRED'],
])('%s writes %j: %j', async (person, body, code) => {
  expect((await ask(person, 'POST /module-preferences', body)).code).toBe(code)
})

test('the first launch chooses the look and the organiser, and nothing more', async () => {
  // Without administrators the first settings are open, but `currency` is not among them, so that
  // write needs a signed-in caller.
  await db.execute('UPDATE AclUsers SET AclUsAuthAdmin = 0')
  const write = async (values: object) => (await ask('stranger', 'POST /module-preferences', { values })).code
  expect(await write({ theme: 'dark', organizerName: 'Arc Club' })).toBeUndefined()
  expect(await write({ theme: 'dark', currency: 'EUR' })).toBe('AUTH_REQUIRED')
})
