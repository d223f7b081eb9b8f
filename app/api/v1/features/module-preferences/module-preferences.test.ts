/*
 * Checks the parameters of modules through the web server, on each database dialect: how values
 * are stored and read back, how far a reset reaches, and that protected rows can be neither seen
 * nor touched. The protected rows are put into the table directly, and looked up there again,
 * since the routes under test would not show them.
 */
import { beforeEach, describe, expect, test } from 'vitest'
import { DIALECTS, useDatabase } from '../../../../../tests/support/databases'
import { useOpenAccess } from '../../../../../tests/support/open-access'
import { useWebServer } from '../../../../../tests/support/web-server'
import { rowOf } from '../../../../core/db/rows'
import { Entries } from '../../../../core/db/schema/participants'
import { insertRow } from '../../../../core/db/statements'

describe.each(DIALECTS)('on %s', (dialect) => {
  const db = useDatabase(dialect)
  const server = useWebServer(db)
  useOpenAccess(db)
  const save = (body: object) => server.send('POST', '/module-preferences', body)
  // Keeps only name and value of each row. Without a query it reads the general settings outside
  // any competition.
  const read = async (query = '') =>
    (await server.send('GET', `/module-preferences${query}`)).data.map((row: { parameter: string; value: string }) => [
      row.parameter,
      row.value,
    ])

  test('values are stored, replaced and read back by module and tournament', async () => {
    expect(await save({ values: { theme: 'dark', locale: 'fr' } })).toMatchObject({ data: { ok: true, count: 2 } })
    // Only theme is sent, and the list below still has locale: a save replaces what it names and
    // leaves the rest.
    await save({ values: { theme: 'theme-été' } })
    await save({ module: 'MarwenLive', tournamentId: 7, values: { Enabled: true, List: ['é/'], Visibility: 'public' } })
    expect(await server.send('GET', '/module-preferences')).toEqual({
      status: 200,
      ok: true,
      meta: {},
      data: [
        { module: 'Marwen', parameter: 'locale', tournamentId: 0, value: 'fr' },
        { module: 'Marwen', parameter: 'theme', tournamentId: 0, value: 'theme-été' },
      ],
    })
    // Values come back as text: true as 'true', and a list as its JSON, with accent and slash
    // unescaped.
    expect(await read('?module=MarwenLive&tournamentId=7')).toEqual([
      ['Enabled', 'true'],
      ['List', '["é/"]'],
      ['Visibility', 'public'],
    ])
    // Without a tournament the question is about tournament 0, not about all of them.
    expect(await read('?module=MarwenLive')).toEqual([])
  })

  test('settings whose names outgrow the column are kept', async () => {
    // The longer name has 35 letters. Both must come back in full, not cut to what the column
    // holds.
    const values = { 'Competition.DefaultRulesProfile': 'FR', inscriptionsAutoSyncIntervalMinutes: '30' }
    await save({ values })
    expect(Object.fromEntries(await read())).toEqual(values)
  })

  test('three logos are replaced at once by others, each as large as a logo may be', async () => {
    const logos = (letter: string) =>
      Object.fromEntries(['Left', 'Right', 'Bottom'].map((place) => [`brandingLogo${place}`, letter.repeat(409_622)]))
    await save({ values: logos('a') })
    // The second request carries the old logos beside the new ones: six texts of 409,622 letters,
    // about 2.5 million in all.
    expect(await save({ values: logos('b'), was: { values: logos('a') } })).toMatchObject({ status: 200 })
  })

  test('a reset clears one module of one tournament', async () => {
    for (const tournamentId of [7, 8]) await save({ module: 'MarwenLive', tournamentId, values: { Visibility: 'x' } })
    await server.send('POST', '/module-preferences/reset', { module: 'MarwenLive', tournamentId: 7 })
    expect(await read('?module=MarwenLive&tournamentId=7')).toEqual([])
    expect(await read('?module=MarwenLive&tournamentId=8')).toHaveLength(1)
  })

  describe('protected parameters', () => {
    // Module and parameter of each row; all six are stored for tournament 0 with the value secret.
    const rows = [
      ['Marwen', 'auth.recovery'],
      ['Mailing', 'SmtpServer'],
      ['SendToIanseo', 'Credentials'],
      ['MarwenRoles', 'role.ANNA'],
      ['MarwenDevices', 'tok.1'],
      ['MarwenGreffe', 'pay.1'],
    ] as const
    beforeEach(() =>
      db.transaction(
        rows.map((row) => ({ sql: 'INSERT INTO ModulesParameters VALUES (?, ?, 0, ?)', params: [...row, 'secret'] })),
      ),
    )
    // Finds the rows by their value, so one that was overwritten is missed just like one that was
    // deleted.
    const secrets = () => db.query("SELECT * FROM ModulesParameters WHERE MpValue = 'secret'")

    test.each(rows)('%s %s is neither shown, overwritten nor cleared', async (module, parameter) => {
      expect(await read(`?module=${module}`)).toEqual([])
      // Capitals and a blank at the end may be the same name to a database, so they must not open
      // a way around the check.
      expect(await read(`?module=${module.toUpperCase()}%20`)).toEqual([])
      // The harmless note does not help: the protected name beside it, disguised by blanks and
      // capitals, refuses the whole request.
      expect(await save({ module, values: { note: '1', [` ${parameter.toUpperCase()} `]: 'mine' } })).toMatchObject({
        status: 403,
      })
      await server.send('POST', '/module-preferences/reset', { module })
      // The count covers all six rows, so a reset of one module may not harm the others either.
      expect(await secrets()).toHaveLength(rows.length)
    })

    // Names that differ from a protected one as text, but could meet it in the database: by an
    // accent that is ignored, or by a tail that is cut off after many blanks.
    test.each([
      { module: 'MarwenDévices', values: { 'tok.1': 'mine' } },
      { module: `MarwenDevices${' '.repeat(50)}x`, values: { 'tok.1': 'mine' } },
      { values: { [`auth.recovery${' '.repeat(30)}x`]: 'mine' } },
      { values: { 'aùth.recovery': 'mine' } },
    ])('%j does not reach one either', async (body) => {
      // The status is left open; what counts is that the stored rows survive.
      await save(body)
      expect(await secrets()).toHaveLength(rows.length)
    })

    // These look like secrets too, but are meant to be read and written through the routes, so
    // protection must not grow to cover them.
    test.each([
      ['MarwenLive', 'PublishSecret'],
      ['Marwen', 'inscriptionsSync.code.12345678'],
      ['Marwen', 'resultsSync.token.7'],
    ])('%s %s stays usable', async (module, parameter) => {
      await save({ module, values: { [parameter]: 'code' } })
      expect(await read(`?module=${module}`)).toEqual([[parameter, 'code']])
    })
  })

  test('publication choices of earlier versions move to their tournament once', async () => {
    // Entry 12 belongs to tournament 7, which is where its choice has to go. There is no entry 99,
    // and 13 has chosen nothing.
    await db.transaction([insertRow('Entries', rowOf(Entries, { EnId: 12, EnTournament: 7 }))])
    const legacy = { 'optout.12': '1', 'optout.99': '1', 'optout.13': '0' }
    await save({ module: 'MarwenPrivacy', values: legacy })
    const migrate = () => server.send('POST', '/module-preferences/migrate-legacy-entry-privacy', {})
    expect((await migrate()).data).toEqual({ ok: true, migrated: 1 })
    // The old rows stand at 0 after the first run, so a second one finds nothing to move.
    expect((await migrate()).data).toEqual({ ok: true, migrated: 0 })
    expect(await read('?module=MarwenPrivacy&tournamentId=7')).toEqual([['gdpr.optout.12', '1']])
    // All three old names remain, each with 0, including that of the entry that does not exist.
    expect(await read('?module=MarwenPrivacy')).toEqual(
      Object.keys(legacy)
        .map((name) => [name, '0'])
        .sort(),
    )
  })

  // A tournament that makes no sense must not be taken for 0, or the reset would clear the general
  // settings.
  test.each([{ tournamentId: -1 }, { tournamentId: 'x' }])('a reset of %j is refused', async (body) => {
    expect(await server.send('POST', '/module-preferences/reset', body)).toMatchObject({ status: 400 })
  })
})
