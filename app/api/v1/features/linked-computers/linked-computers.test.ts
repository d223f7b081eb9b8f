/*
 * Runs the linking of a computer and the exchange of competitions against a team server, once for
 * each database dialect. The persons named in the calls, such as owner, organizer, referee and
 * desk, differ in their rights, and much of what is expected rests on that difference. The tests
 * follow the life of a linked computer: it gets a token, reads a competition, pushes a new one,
 * and corrects rows of one that stands here.
 */
import { describe, expect, test } from 'vitest'
import { createCompetition } from '../../../../../tests/support/competition'
import { DIALECTS, useDatabase } from '../../../../../tests/support/databases'
import { useTeamServer } from '../../../../../tests/support/team'
import { createWholeCompetition, insertTables } from '../../../../../tests/support/whole-competition'
import { insertRow, insertRows } from '../../../../core/db/statements'
import { readBytes, withBytes } from '../../../../core/node/rows-in-json'
import { withAccountTables } from '../../lib/account-tables'
import { createAccountsStore } from '../auth/accounts.store'
import { hashPassword } from '../auth/passwords'

/**
 * Bytes such as 255 and 128 are no valid UTF-8 here, so a picture that passed through plain text
 * on its way would come out changed.
 */
const PICTURE = new Uint8Array([0, 39, 255, 128])
/**
 * A parameter row of competition 1, unless a test overrides the competition.
 */
const parameter = (MpModule: string, MpParameter = 'x') => ({ MpModule, MpParameter, MpTournament: 1, MpValue: '1' })

describe.each(DIALECTS)('on %s', (dialect) => {
  const db = withAccountTables(useDatabase(dialect))
  const { server, headersOf, ask } = useTeamServer(db)

  test('a computer is linked by a password, and works as its account', async () => {
    const accounts = createAccountsStore(db)
    await accounts.create('ada', { AclUsPwd: await hashPassword('correct horse'), AclUsAuthAdmin: 1 }, [])
    // The name is in capitals though the account is ada, and the label has a blank and 90 letters,
    // to show that both are put in order.
    const link = (password: string) =>
      ask('stranger', 'POST /app/desktop-link', { user: 'ADA', password, deviceLabel: ` ${'x'.repeat(90)}` })
    const start = performance.now()
    expect(await link('wrong')).toMatchObject({ code: 'LOGIN_FAILED' })
    // A little less than the 800 milliseconds of the pause, as timers and clocks round
    // differently.
    expect(performance.now() - start).toBeGreaterThan(790)

    const { token, ...answer } = await link('correct horse')
    expect(answer).toMatchObject({ user: { user: 'ada', authAdmin: true }, canCreate: true })
    // The stranger has only this header to be known by, so an answer about ada proves that the
    // token alone carries the account.
    const signed = { Authorization: `Bearer ${token}` }
    expect(await ask('stranger', 'GET /app/me', undefined, signed)).toMatchObject({ user: { user: 'ada' } })
    const { items } = await ask('owner', 'GET /app/tokens')
    // The blank in front is gone before the cut, or only 79 letters would be left.
    expect(items).toContainEqual(expect.objectContaining({ user: 'ada', label: 'x'.repeat(80) }))
  })

  test('a competition is handed out whole, but for what is not the business of who asks', async () => {
    // MarwenRoles is expected in nobody's list below, nor among the modules named as left out: it
    // is dropped without a word.
    const modules = ['MarwenGreffe', 'ISK-NG', 'MarwenRoles', 'MarwenField'].map((name) => parameter(name))
    modules.push(parameter('MarwenLive', 'PublishSecret'))
    await db.transaction([
      ...insertRows('ModulesParameters', modules),
      ...insertRows('Photos', [{ PhEnId: 11, PhPhoto: 'é', PhPhotoEntered: '2027-01-01 00:00:00' }]),
      { sql: 'UPDATE Tournament SET ToImgL = ? WHERE ToId = 1', params: [PICTURE] },
    ])
    const modulesFor = async (person: Parameters<typeof ask>[0]) => {
      // The code is written small here and in capitals further down; both find the same
      // competition.
      const { data, without } = await ask(person, 'GET /app/sync/tournaments/test1')
      return [data.ModulesParameters.map(({ MpModule }: { MpModule: string }) => MpModule).sort(), without.modules]
    }
    expect(await modulesFor('organizer')).toEqual([['ISK-NG', 'MarwenField', 'MarwenGreffe', 'MarwenLive'], []])
    // The referee may read the live module but not its secret. So the row is missing, while
    // MarwenLive is not named among the closed modules; for the desk the whole module is closed,
    // and is named.
    expect(await modulesFor('referee')).toEqual([['MarwenField', 'MarwenGreffe'], ['ISK-NG']])
    expect(await modulesFor('desk')).toEqual([
      ['MarwenField', 'MarwenGreffe'],
      ['ISK-NG', 'MarwenLive'],
    ])
    expect(await ask('elsewhere', 'GET /app/sync/tournaments/TEST1')).toMatchObject({ code: 'FORBIDDEN' })
    expect(await ask('owner', 'GET /app/sync/tournaments/GONE')).toMatchObject({ code: 'TOURNAMENT_NOT_FOUND' })

    const headers = headersOf('owner')
    const answer = await server.fetch('/api/v1/app/sync/tournaments/TEST1', { headers })
    // As a reviver, readBytes turns written pictures back into bytes, so that ToImgL can be
    // compared with the array itself.
    const { data } = JSON.parse(await answer.text(), readBytes)
    expect(data).toMatchObject({ tournament: { id: 1, code: 'TEST1' }, data: { Tournament: { ToImgL: PICTURE } } })
    expect(data.data.Photos).toHaveLength(1)

    const brief = '/api/v1/app/sync/tournaments/TEST1?complete=0'
    const first = await server.fetch(brief, { headers })
    const { data: left } = await first.json()
    // Tables left out are absent from the data rather than empty, and named instead, so that the
    // reader does not take them for emptied ones.
    expect([left.data.Photos, left.without.tables]).toEqual([undefined, expect.arrayContaining(['Photos', 'Flags'])])
    const known = { ...headers, 'If-None-Match': first.headers.get('ETag')! }
    // Each answer carries fresh clocks, so this holds only because the tag is made without them.
    expect((await server.fetch(brief, { headers: known })).status).toBe(304)
    await db.execute('UPDATE Tournament SET ToName = ? WHERE ToId = 1', ['Autre'])
    expect((await server.fetch(brief, { headers: known })).status).toBe(200)
  })

  test('a competition from a linked computer comes in under new ids, and only from who may bring one', async () => {
    // Id 7 is that of the sending computer; none of the rows may keep it here.
    const rows = createWholeCompetition({ tournamentId: 7, archers: 10, individualEvents: 1, teamEvents: 0 })
    const data = { ...rows, Tournament: { ...rows.Tournament![0], ToCode: 'field', ToImgL: PICTURE } }
    // The first row belongs to no competition and to a module of devices; only the second may come
    // in, and under the new id instead of 1.
    const foreign = [{ ...parameter('MarwenDevices'), MpTournament: 0 }, parameter('MarwenField')]
    // Written with withBytes and parsed again without a reviver, the picture travels in the form
    // that a real computer would send.
    const sent = JSON.stringify({ data: { ...data, ModulesParameters: foreign } }, withBytes)
    const push = (person: Parameters<typeof ask>[0]) =>
      ask(person, 'POST /app/sync/tournaments', JSON.parse(sent) as object)

    expect(await push('organizer')).toMatchObject({ code: 'FORBIDDEN' })
    const { id, code } = await push('everywhere')
    expect(code).toBe('FIELD')
    // The same body a second time meets the code that the first push has taken.
    expect(await push('everywhere')).toMatchObject({ code: 'CODE_EXISTS' })
    expect(await ask('owner', 'POST /app/sync/tournaments', { data: {} })).toMatchObject({ code: 'INVALID_TOURNAMENT' })

    const entries = await db.query<{ EnId: number }>('SELECT EnId FROM Entries WHERE EnTournament = ?', [id])
    expect(entries).toHaveLength(10)
    const [own] = await db.query('SELECT ToImgL FROM Tournament WHERE ToId = ?', [id])
    // Only the length is compared: four bytes, as in PICTURE.
    expect(own).toEqual({ ToImgL: expect.objectContaining({ length: 4 }) })
    const taken = await db.query('SELECT MpModule, MpTournament FROM ModulesParameters WHERE MpParameter = ?', ['x'])
    expect(taken).toEqual([{ MpModule: 'MarwenField', MpTournament: id }])
  })

  test('corrected rows stay within their competition and the rights of who sends them, all or none', async () => {
    await insertTables(
      db,
      createCompetition({ tournamentId: 3, archers: 4, individualEvents: 1, teamEvents: 0, arrows: 36 }),
    )
    // A club of competition 1, to which an entry of competition 3 is made to point below.
    await db.transaction([insertRow('Countries', { CoId: 5, CoTournament: 1, CoCode: 'X' })])
    const [best, second] = await db.query<{ QuId: number; QuScore: number }>(
      `SELECT QuId, QuScore FROM Qualifications JOIN Entries ON EnId = QuId WHERE EnTournament = 3 ORDER BY QuScore DESC`,
    )
    const send = (person: Parameters<typeof ask>[0], ...rows: object[]) =>
      ask(person, 'POST /app/sync/tournaments/TEST3/rows', { rows })
    // The QuId in set contradicts the key on purpose: the row must keep its own id, under which
    // its rank is then looked up.
    const score = (QuId: number, QuD1Score: number) => ({
      table: 'Qualifications',
      pk: { QuId },
      set: { QuD1Score, QuScore: QuD1Score, QuId: 1 },
    })
    // 36 arrows give 360 points at most, so 900 puts the second in front, and the rank has to
    // follow without being sent.
    expect(await send('everywhere', score(second!.QuId, 900))).toEqual({ updated: 1, inserted: 0, deleted: 0 })
    const [ranked] = await db.query('SELECT IndRank FROM Individuals WHERE IndId = ?', [second!.QuId])
    expect(ranked).toEqual({ IndRank: 1 })
    const venue = { table: 'Tournament', pk: { ToId: 3 }, set: { ToVenue: 'Stade' } }
    expect(await send('everywhere', venue)).toMatchObject({ updated: 1 })

    expect(await send('organizer', score(best!.QuId, 1))).toMatchObject({ code: 'FORBIDDEN' })
    // Each of these breaks another rule: a row of another competition, a table of accounts, a key
    // with a column too many, roles, rights, the deletion of the competition itself, a foreign
    // club, and a key that mixes two competitions.
    for (const wrong of [
      score(11, 5),
      { table: 'AclUsers', pk: { AclUsUser: 'owner' }, op: 'delete' },
      { table: 'Qualifications', pk: { QuId: best!.QuId, QuScore: 1 } },
      { table: 'ModulesParameters', pk: { MpModule: 'MarwenRoles', MpParameter: 'role.x', MpTournament: 3 } },
      { table: 'AclTemplates', pk: { AclTeTournament: 3, AclTePattern: '*' } },
      { table: 'Tournament', pk: { ToId: 3 }, op: 'delete' },
      { table: 'Entries', pk: { EnId: best!.QuId }, set: { EnCountry: '5' } },
      { table: 'Individuals', pk: { IndId: 11, IndEvent: 'X', IndTournament: 3 } },
    ]) {
      // A good row goes first each time. Were rows written one by one, the best score would be 1
      // by the end.
      expect(await send('owner', score(best!.QuId, 1), wrong)).toMatchObject({ code: 'INVALID_ROWS' })
    }
    // The desk makes nobody a judge, who would get a role by that.
    const judge = { table: 'TournamentInvolved', pk: { TiId: 9 }, set: { TiTournament: 1, TiType: 5, TiCode: 'desk' } }
    expect(await ask('desk', 'POST /app/sync/tournaments/TEST1/rows', { rows: [judge] })).toMatchObject({
      code: 'FORBIDDEN',
    })
    const [kept] = await db.query('SELECT QuScore FROM Qualifications WHERE QuId = ?', [best!.QuId])
    expect(kept).toEqual({ QuScore: best!.QuScore })
  })
})
