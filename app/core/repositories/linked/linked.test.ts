import { beforeAll, beforeEach, expect, test } from 'vitest'
import { createCompetition } from '../../../../tests/support/competition'
import { useDatabase } from '../../../../tests/support/databases'
import { useLinkedComputer } from '../../../../tests/support/linked-computer'
import { useNetwork } from '../../../../tests/support/network'
import { insertRaces } from '../../../../tests/support/races'
import { useWebServer } from '../../../../tests/support/web-server'
import { insertTables } from '../../../../tests/support/whole-competition'
import { createAccountsStore } from '../../../api/v1/features/auth/accounts.store'
import { hashPassword } from '../../../api/v1/features/auth/passwords'
import { createRolesStore } from '../../../api/v1/features/roles/roles.store'
import { withAccountTables } from '../../../api/v1/lib/account-tables'
import type { Database } from '../../db/database'
import { createBadgesStore } from '../../engine/badges/badges.store'
import { createClubBadgesStore } from '../../engine/club-badges/club-badges.store'
import { createTvStore } from '../../engine/display/tv.store'
import { createFieldPlanStore } from '../../engine/field/field-plan.store'
import { createBracketStore } from '../../engine/finals/bracket.store'
import { createFinalsGroupsStore } from '../../engine/finals/finals-groups.store'
import { createGreffeStore } from '../../engine/greffe/greffe.store'
import { phaseNamed } from '../../engine/locks/locks'
import { createLocksStore } from '../../engine/locks/locks.store'
import { parseRegistrationsImportFile } from '../../engine/registration-import/read-import-file'
import { createParticipantsStore } from '../../engine/registrations/participants.store'
import { createRegistrationsStore } from '../../engine/registrations/registrations.store'
import { createResultsStore, webResults } from '../../engine/results/results.store'
import { createRoundRobinStore } from '../../engine/round-robin/round-robin.store'
import { createRunArcheryStore } from '../../engine/run-archery/run-archery.store'
import { dataOf } from './remote-answer'

const PHOTO = `data:image/jpeg;base64,${Buffer.from([0xff, 0xd8, 0xff, 0xe0, 0, 16]).toString('base64')}`

const web = useDatabase('mysql')
const here = useDatabase('sqlite')
const server = useWebServer(web)
const network = useNetwork(() => server.apiBaseUrl)
const computer = useLinkedComputer(here)

let password: string
beforeAll(async () => {
  password = await hashPassword('correct horse')
})

const signIn = (user = 'ada') => ({ baseUrl: network.address, user, password: 'correct horse' })

beforeEach(async () => {
  await network.turn('fine')
  await insertTables(web, createCompetition({ archers: 12, individualEvents: 2, teamEvents: 1, arrows: 36 }))
  for (const user of ['ada', 'bob']) {
    await createAccountsStore(withAccountTables(web)).create(user, { AclUsPwd: password, AclUsAuthAdmin: 1 }, [])
  }
  await dataOf(computer.remote.link(signIn()))
  await dataOf(computer.remote.pull('TEST1', { complete: true }))
  await computer.sync.checkOnline()
  computer.workAs('ada')
})

const archersIn = (db: Database) =>
  db.query<{ QuId: number; EnCode: string; QuD1Score: number; QuScore: number }>(
    `SELECT QuId, EnCode, QuD1Score, QuScore FROM Qualifications JOIN Entries ON EnId = QuId
     WHERE EnTournament = 1 ORDER BY EnCode, QuSession, QuId`,
  )
const scoreOf = async (db: Database, id: number) => (await archersIn(db)).find(({ QuId }) => QuId === id)?.QuD1Score

test('a score goes to the web and stays here, with a network or without one', async () => {
  const [one, other] = await archersIn(here)
  const results = computer.create('results')
  await results.set(1, { QuId: one!.QuId, QuD1Score: 301, was: { QuD1Score: one!.QuD1Score } })
  expect([await scoreOf(web, one!.QuId), await scoreOf(here, one!.QuId)]).toEqual([301, 301])

  for (const weather of ['portal', 'gone', 'lost', 'cut'] as const) {
    await network.turn(weather)
    const before = await scoreOf(here, other!.QuId)
    const typed = before! + 1
    await results.set(1, { QuId: other!.QuId, QuD1Score: typed, was: { QuD1Score: before } })
    expect([await scoreOf(here, other!.QuId), await computer.sync.countWaiting()]).toEqual([typed, 1])
    await network.turn('fine')
    await computer.sync.checkOnline()
    await computer.sync.sendPending()
    expect([await scoreOf(web, other!.QuId), await computer.sync.countWaiting()]).toEqual([typed, 0])
  }
  expect(await archersIn(here)).toEqual(await archersIn(web))
})

/** Registers an archer who is in no licence base, for a club of his own. */
const newcomer = (archerCode: string, clubCode: string) => ({
  ...{ tournamentId: 1, session: 1, archerCode, firstName: 'Jo', lastName: `Of ${archerCode}`, sex: 0 },
  ...{ divisionCode: 'CL', ageClassCode: 'S1H', classCode: 'S1H', clubCode, clubName: `Club ${clubCode}` },
})

async function comeHome() {
  await network.turn('fine')
  await computer.sync.checkOnline()
  await computer.sync.sendPending()
}

test('nobody who is registered on both sides gets the score of another', async () => {
  const registration = computer.create('registration')
  const results = computer.create('results')
  await registration.upsertRegistration(newcomer('900001A', '9901'))
  await network.turn('gone')
  const added = []
  for (const code of ['900002B', '900003C']) added.push(await registration.upsertRegistration(newcomer(code, '9902')))
  expect(added.map(({ entryId }) => entryId > 2_000_000_000)).toEqual([true, true])
  for (const [index, { entryId }] of added.entries()) {
    await results.set(1, { QuId: entryId, QuD1Score: 300 + index, was: {} })
  }
  const participants = computer.create('participants')
  await participants.setStatus(1, { enIds: added.map(({ entryId }) => entryId), status: 1 })
  const club = (await participants.clubs(1)).find(({ code }) => code === '9902')!
  await participants.saveClub(1, club.id, { name: 'Ours' })

  // Others go on at the desk, and the next ids are theirs. One of the archers asks there, too, for another club.
  const desk = createRegistrationsStore(web)
  for (const code of ['900004D', '900003C', '900005E']) {
    await desk.upsertRegistration(newcomer(code, code === '900003C' ? '9903' : '9902'))
  }
  await comeHome()

  // He has his scores at once, and somebody decides about his club.
  expect(await refusals()).toEqual([['saveDetails', { club: '9903' }]])
  const stored = await archersIn(web)
  const scores = stored.filter(({ EnCode }) => EnCode.startsWith('90000')).map((row) => [row.EnCode, row.QuD1Score])
  expect(scores).toEqual([
    ['900001A', 0],
    ['900002B', 300],
    ['900003C', 301],
    ['900004D', 0],
    ['900005E', 0],
  ])
  expect(await archersIn(here)).toEqual(stored)
  expect(await web.query("SELECT CoCode, CoName FROM Countries WHERE CoCode LIKE '990_' ORDER BY CoCode")).toEqual([
    { CoCode: '9901', CoName: 'Club 9901' },
    { CoCode: '9902', CoName: 'Ours' },
    { CoCode: '9903', CoName: 'Club 9903' },
  ])

  // A page that has not read again yet knows them by their former ids.
  await results.set(1, { QuId: added[0]!.entryId, QuD1Score: 310, was: { QuD1Score: 300 } })
  const [own] = stored.filter(({ EnCode }) => EnCode === '900002B')
  expect([await scoreOf(web, own!.QuId), await scoreOf(here, own!.QuId)]).toEqual([310, 310])
  await insist()
  const clubOf = "SELECT CoName FROM Countries JOIN Entries ON CoId = EnCountry WHERE EnCode = '900003C'"
  for (const db of [web, here]) expect(await db.query(clubOf)).toEqual([{ CoName: 'Ours' }])
})

test('what was added here and changed before the web knew of it is found there', async () => {
  await network.turn('gone')
  await computer.sync.checkOnline()
  const lines = ['900002B;1;CL;S1H;;;;;;;ROE;Jo;M;ABC;;1990-05-14', '##SESSION##;2;Evening;20']
  const bytes = new TextEncoder().encode(['Licence;Session;Division;Class', ...lines].join('\n'))
  const file = await parseRegistrationsImportFile({ name: 'late.csv', type: 'text/csv', bytes })
  await computer.create('registrationImport').commitImportRegistrations({ tournamentId: 1, ...file })
  const late = (await archersIn(here)).find(({ EnCode }) => EnCode === '900002B')!
  const card = { ...newcomer('900002B', '9902'), qualificationId: late.QuId, session: 2 }
  await computer.create('registration').upsertRegistration(card)
  await computer.create('results').set(1, { QuId: late.QuId, QuD1Score: 250, was: {} })

  const teams = computer.create('teams')
  const { events } = await teams.load(1)
  const event = events[0]!.EvCode
  await teams.setMode(1, { event, mode: 2 })
  const team = { event, name: 'Guests', code: 'GUESTS', members: [late.QuId] }
  const { teamId } = await teams.saveTeam(1, team)
  await teams.saveTeam(1, { ...team, teamId, code: 'OURS' })
  const { teamId: other } = await teams.saveTeam(1, { ...team, code: 'OTHERS' })
  await teams.deleteTeam(1, { teamId: other })
  await comeHome()

  expect(await computer.sync.conflicts()).toEqual({ items: [], unsettled: 0 })
  const stored = await archersIn(web)
  expect(stored.find(({ EnCode }) => EnCode === '900002B')?.QuD1Score).toBe(250)
  expect(await archersIn(here)).toEqual(stored)
  expect(await web.query("SELECT CoCode FROM Countries WHERE CoCode IN ('GUESTS', 'OURS', 'OTHERS')")).toEqual([
    { CoCode: 'OURS' },
  ])
})

test('who has paid, passed a gate or been photographed stands on the web with the time of it', async () => {
  const [{ QuId, EnCode } = { QuId: 0, EnCode: '' }] = await archersIn(here)
  const badges = computer.create('badges')
  const payment = { amountCents: 500, payer: { kind: 'person', key: EnCode } } as const
  const rowsIn = (db: Database) =>
    Promise.all([
      db.query('SELECT GLEntry, GLDateTime, GLDirection FROM GateLog'),
      db.query("SELECT MpValue FROM ModulesParameters WHERE MpModule = 'MarwenGreffe' AND MpValue LIKE '%pay001%'"),
      db.query('SELECT PhEnId, HEX(PhPhoto) FROM Photos'),
    ])
  // Nobody at a gate waits for the web.
  await badges.scan(1, { code: EnCode, zone: 1 })
  expect(await computer.sync.countWaiting()).toBe(1)
  await network.turn('gone')
  await computer.sync.checkOnline()
  await computer.create('greffe').savePayment(1, 'pay001', { payment })
  await badges.setPhoto(1, QuId, { photo: PHOTO })
  const stored = await rowsIn(here)
  expect(stored.map(({ length }) => length)).toEqual([1, 1, 1])
  await comeHome()
  expect([await rowsIn(web), await rowsIn(here)]).toEqual([stored, stored])

  // Others take photos, too: they follow by themselves.
  const [, other, third] = await archersIn(web)
  for (const archer of [other!, third!]) await createBadgesStore(web).setPhoto(1, archer.QuId, { photo: PHOTO })
  await computer.sync.refresh()
  await dataOf(computer.remote.pullPictures(1))
  expect((await rowsIn(here))[2]).toHaveLength(3)
  await createBadgesStore(web).deletePhoto(1, third!.QuId)
  await dataOf(computer.remote.pullPictures(1))
  expect(await rowsIn(here)).toEqual(await rowsIn(web))

  // So do the flags of clubs.
  const flagsIn = (db: Database) => db.query('SELECT FlCode, HEX(FlJPG) AS flag FROM Flags ORDER BY FlCode')
  const flags = createClubBadgesStore(web)
  const bytes = Uint8Array.from(atob(PHOTO.split(',')[1]!), (letter) => letter.charCodeAt(0))
  const file = { name: 'flag.jpg', type: 'image/jpeg', bytes }
  for (const clubCode of ['9901', 'É/2']) await flags.uploadClubBadge({ tournamentId: 1, clubCode, file })
  await dataOf(computer.remote.pullPictures(1))
  expect(await flagsIn(here)).toHaveLength(2)
  await flags.deleteClubBadge('9901', { tournamentId: 1 })
  await dataOf(computer.remote.pullPictures(1))
  expect(await flagsIn(here)).toEqual(await flagsIn(web))

  await network.turn('gone')
  await computer.sync.checkOnline()
  await badges.deletePhoto(1, QuId)
  await createBadgesStore(web).setPhoto(1, QuId, { photo: `${PHOTO}AAAA` })
  await comeHome()
  expect(await computer.sync.conflicts()).toMatchObject({ items: [{ name: 'deletePhoto' }] })
})

test('what the web refuses steps aside, and goes again only if somebody decides so', async () => {
  const [one, other, third] = await archersIn(here)
  const results = computer.create('results')
  await network.turn('gone')
  for (const archer of [one!, other!, third!]) {
    await results.set(1, { QuId: archer.QuId, QuD1Score: 221, was: { QuD1Score: archer.QuD1Score } })
    await results.set(1, { QuId: archer.QuId, QuD1Score: 222, was: { QuD1Score: 221 } })
  }
  const store = createResultsStore(web, webResults)
  for (const archer of [one!, other!]) await store.set(1, { QuId: archer.QuId, QuD1Score: 111 })
  await comeHome()

  const scores = async (db: Database) => Promise.all([one!, other!, third!].map(({ QuId }) => scoreOf(db, QuId)))
  expect(await scores(web)).toEqual([111, 111, 222])
  const { items, unsettled } = await computer.sync.conflicts()
  expect(unsettled).toBe(2)
  expect(items[0]).toMatchObject({ competition: 'TEST1', refusal: { stored: { QuD1Score: 111 } } })
  expect(items[0]!.here.who).toMatch(/\w/)
  // What others type goes on coming here while nobody has decided, and what is typed here goes out.
  await results.set(1, { QuId: third!.QuId, QuD1Score: 223, was: { QuD1Score: 222 } })
  await store.set(1, { QuId: one!.QuId, QuD2Score: 99 })
  await computer.sync.refresh()
  expect([await scores(web), await scores(here)]).toEqual([
    [111, 111, 223],
    [111, 111, 223],
  ])
  expect(await archersIn(here)).toEqual(await archersIn(web))
  await computer.sync.chooseConflict({ choice: 'web' })
  await computer.sync.chooseConflict({ choice: 'local', key: items[0]!.key })
  await computer.sync.sendPending({ choices: true })
  expect([await scores(web), await scores(here)]).toEqual([
    [222, 111, 223],
    [222, 111, 223],
  ])

  await network.turn('gone')
  await results.set(1, { QuId: other!.QuId, QuD1Score: 224, was: { QuD1Score: 111 } })
  await store.set(1, { QuId: other!.QuId, QuD1Score: 112 })
  await comeHome()
  expect(await computer.sync.countWaiting()).toBe(1)
  await computer.sync.discardPending()
  expect([await computer.sync.countWaiting(), await scores(here)]).toEqual([0, [222, 112, 223]])

  await network.turn('gone')
  await results.set(1, { QuId: third!.QuId, QuD1Score: 225, was: { QuD1Score: 223 } })
  await createRegistrationsStore(web).removeArcherFromSession(third!.QuId)
  await comeHome()
  expect((await computer.sync.conflicts()).items).toMatchObject([{ refusal: { code: 'NOT_FOUND' } }])
  expect(await archersIn(here)).toEqual(await archersIn(web))
})

type Slot = { FinMatchNo: number; FinAthlete: number }

/** Draws a bracket, its ties in the order in which they stand, and answers the sides of its first match. */
async function draw(db: Database, code: string): Promise<[Slot, Slot]> {
  const store = createBracketStore(db)
  const { pendingTies } = await store.detail(1, code)
  await store.shootOff(1, code, { order: Object.fromEntries(pendingTies.map(({ rank, ids }) => [rank, ids])) })
  const { finals } = await store.detail(1, code)
  const isOpen = ({ FinMatchNo, FinAthlete }: Slot) =>
    FinAthlete > 0 && finals.some((other) => other.FinMatchNo === (FinMatchNo ^ 1) && other.FinAthlete)
  const [first, second] = finals.filter(isOpen)
  return [first!, second!]
}

/** The result of a match that nobody had entered before. */
function resultOf(slots: readonly Slot[], ...scores: number[]) {
  const sidesWith = (scoreOf: (side: number) => number) =>
    slots.map(({ FinMatchNo }, side) => ({ matchNo: FinMatchNo, score: scoreOf(side) }))
  const mode = 'result' as const
  return { mode, sides: sidesWith((side) => scores[side]!), was: { mode, sides: sidesWith(() => 0) } }
}

test('what was corrected since is asked about no more, nor does it hold up the rest', async () => {
  const [one, other, third] = await archersIn(here)
  const results = computer.create('results')
  const store = createResultsStore(web, webResults)
  const type = (archer: typeof one, score: number, was: number) =>
    results.set(1, { QuId: archer!.QuId, QuD1Score: score, was: { QuD1Score: was } })
  await network.turn('gone')
  for (const archer of [one, other, third]) {
    await type(archer, 263, archer!.QuD1Score)
    await type(archer, 236, 263)
  }
  // The first stands corrected on the web, the second otherwise, and nobody has typed the third.
  await store.set(1, { QuId: one!.QuId, QuD1Score: 236 })
  await store.set(1, { QuId: other!.QuId, QuD1Score: 240 })
  await comeHome()
  const asked = async () =>
    (await computer.sync.conflicts()).items.map(({ args, refusal }) => [args.at(-1), refusal.stored])
  const change = { QuId: other!.QuId, QuD1Score: 236, was: { QuD1Score: other!.QuD1Score } }
  expect(await asked()).toEqual([[change, { QuD1Score: 240 }]])
  expect([await scoreOf(web, one!.QuId), await scoreOf(web, third!.QuId)]).toEqual([236, 236])

  // Whoever types it once more, in sight of the web, has decided.
  expect(await scoreOf(here, other!.QuId)).toBe(240)
  await type(other, 241, 240)
  expect([await asked(), await scoreOf(web, other!.QuId)]).toEqual([[], 241])
  expect(computer.sync.status()).toMatchObject({ refused: 0 })
})

test('the later side is chosen beforehand, unless something else of the archer has changed since', async () => {
  const [one, other, third] = await archersIn(here)
  await network.turn('gone')
  for (const { QuId, QuD1Score } of [one!, other!, third!]) {
    await computer.create('results').set(1, { QuId, QuD1Score: 222, was: { QuD1Score } })
  }
  await here.execute("UPDATE MwSyncJournal SET CreatedAt = '2026-01-01T09:00:00Z' WHERE Args LIKE ?", [
    `%${other!.QuId}%`,
  ])
  const store = createResultsStore(web, webResults)
  for (const { QuId } of [one!, other!, third!]) await store.set(1, { QuId, QuD1Score: 111 })
  await createFieldPlanStore(web).assign(1, { qualificationId: third!.QuId, session: 1, target: 30, letter: 'A' })
  await web.execute('UPDATE Qualifications SET QuTimestamp = CURRENT_TIMESTAMP - INTERVAL 1 HOUR')
  await comeHome()
  const { items } = await computer.sync.conflicts()
  expect(items.map(({ choice, isBeforehand }) => [choice, isBeforehand])).toEqual([
    ['local', true],
    ['web', true],
    [null, false],
  ])
})

test('this computer goes on from the web as soon as somebody has decided for that', async () => {
  const brackets = computer.create('brackets')
  const { code } = (await brackets.overview(1)).events[0]!
  const match = await draw(web, code)
  const [first, second] = match
  await dataOf(computer.remote.pull('TEST1', { complete: true }))
  await network.turn('gone')
  await brackets.enterMatch(1, code, first.FinMatchNo, resultOf(match, 2, 6))
  await createBracketStore(web).enterMatch(1, code, first.FinMatchNo, resultOf(match, 6, 2))
  await comeHome()
  const winners = (db: Database) => db.query('SELECT FinAthlete FROM Finals WHERE FinWinLose = 1 AND FinSetScore = 6')
  expect(await winners(here)).toEqual([{ FinAthlete: second.FinAthlete }])
  await computer.sync.chooseConflict({ choice: 'web' })
  await computer.sync.sendPending({ choices: true })
  expect(await winners(here)).toEqual([{ FinAthlete: first.FinAthlete }])
  expect(await computer.sync.countWaiting()).toBe(0)
})

/** What people are asked: what they see of a match on both sides, which answers can work, and what is chosen already. */
const questions = async () =>
  (await computer.sync.conflicts()).items.map(({ web, here, answers, choice }) => [
    ...[web?.values.match === here.values.match, web?.values.result, here.values.result, answers.length, choice],
  ])

test('a match that hangs on another one is kept together with it, in sight of both sides', async () => {
  const brackets = computer.create('brackets')
  const { code } = (await brackets.overview(1)).events[0]!
  await draw(web, code)
  await dataOf(computer.remote.pull('TEST1', { complete: true }))
  const slots = (first: number) => [0, 1].map((side) => ({ FinMatchNo: first + side, FinAthlete: 0 }))
  const there = createBracketStore(web)
  function enter(store: Pick<typeof brackets, 'enterMatch'>, first: number, ...scores: number[]) {
    const { was, ...result } = resultOf(slots(first), ...scores)
    return store.enterMatch(1, code, first, { ...result, was: store === there ? undefined : was })
  }
  await network.turn('gone')
  const [semi, otherSemi, gold] = [4, 6, 0]
  for (const [store, scores, last] of [
    [brackets, [6, 2], [6, 4]],
    [there, [2, 6], [6, 0]],
  ] as const) {
    await enter(store, semi, ...scores)
    await enter(store, otherSemi, 6, 0)
    await enter(store, gold, ...last)
  }
  await comeHome()
  expect(await questions()).toEqual([
    [true, '2–6', '6–2', 2, null],
    [false, '6–0', '6–4', 1, null],
  ])
  // This computer goes on from its own copy, and still sees what others enter there.
  await enter(there, gold, 6, 2)
  await computer.sync.refresh()
  expect((await questions())[1]).toEqual([false, '6–2', '6–4', 1, null])
  expect((await brackets.detail(1, code)).finals.find(({ FinMatchNo }) => !FinMatchNo)).toMatchObject({
    FinSetScore: 6,
  })

  const [first] = (await computer.sync.conflicts()).items
  // Whoever wins the semi-final by that takes the final of the other one over.
  expect(first!.web?.later).toHaveLength(1)
  const { items } = await computer.sync.chooseConflict({ choice: 'local', key: first!.key })
  expect(items.map(({ choice }) => choice)).toEqual(['local', 'local'])
  await computer.sync.decide(items)
  expect(await questions()).toEqual([])
  const results = (db: Database) =>
    db.query('SELECT FinMatchNo, FinAthlete, FinSetScore FROM Finals WHERE FinEvent = ? ORDER BY FinMatchNo', [code])
  expect(await results(web)).toEqual(await results(here))
  expect((await results(web)).slice(0, 2)).toMatchObject([{ FinSetScore: 6 }, { FinSetScore: 4 }])
})

test('who keeps a draw of this computer keeps what was shot after it, and loses nothing unasked', async () => {
  const brackets = computer.create('brackets')
  const { code } = (await brackets.overview(1)).events[0]!
  await draw(web, code)
  await dataOf(computer.remote.pull('TEST1', { complete: true }))
  const { finals } = await brackets.detail(1, code)
  const slots = finals.filter(({ FinMatchNo }) => FinMatchNo >> 1 === 2)
  await network.turn('gone')
  await brackets.shootOff(1, code, { shotMatches: 0 })
  await brackets.enterMatch(1, code, 4, resultOf(slots, 6, 0))
  await createBracketStore(web).enterMatch(1, code, 4, resultOf(slots, 0, 6))
  await comeHome()
  const answers = async () => (await computer.sync.conflicts()).items.map((item) => [item.answers.join(), item.choice])
  expect(await answers()).toEqual([
    ['web,local', null],
    ['web,local', null],
  ])
  const [first] = (await computer.sync.conflicts()).items
  const { items } = await computer.sync.chooseConflict({ choice: 'local', key: first!.key })
  expect(await answers()).toEqual([
    ['web,local', 'local'],
    ['local', 'local'],
  ])
  await computer.sync.decide(items)
  expect(await answers()).toEqual([])
  for (const db of [web, here]) {
    expect(await db.query('SELECT FinSetScore FROM Finals WHERE FinMatchNo = 4 AND FinEvent = ?', [code])).toEqual([
      { FinSetScore: 6 },
    ])
  }
})

test('team matches, pools and races wait for a decision as matches do', async () => {
  const size = { archers: 56, individualEvents: 4, teamEvents: 2, arrows: 36 }
  await insertTables(web, createCompetition({ ...size, tournamentId: 2 }))
  await insertRaces(web, { ...size, tournamentId: 3 })
  const pools = createRoundRobinStore(web)
  const there = createBracketStore(web, { team: true })
  const races = createRunArcheryStore(web)
  const [poolEvent, teamEvent] = (await pools.context(2)).events.map(({ code }) => code)
  await pools.generate(2, poolEvent!, { settings: { groups: 1 } })
  await there.shootOff(2, teamEvent!)
  const race = [3, 0, 'CLS1F'] as const
  const [runner] = (await races.participants(...race, 0)).rows
  await races.setParticipants(...race, { keys: [runner!.key] })
  for (const code of ['TEST2', 'TEST3']) await dataOf(computer.remote.pull(code, { complete: true }))

  const { matches } = await pools.listMatches(2, poolEvent!)
  const { group, round, sides } = matches.find((match) => match.sides.every(({ isBye }) => !isBye))!
  const slots = (await there.detail(2, teamEvent!)).finals.filter(({ FinMatchNo }) => FinMatchNo >> 1 === 2)
  /** Whoever is the first of each pair wins here, and the other one there. */
  async function enterAll(isHere: boolean) {
    const [one, other] = isHere ? [6, 2] : [2, 6]
    const seen = isHere ? {} : { was: undefined }
    const [poolMatches, teamMatches, runners] = isHere
      ? [computer.create('roundRobin'), computer.create('teamBrackets'), computer.create('runArchery')]
      : [pools, there, races]
    await poolMatches.saveMatchScore(2, poolEvent!, {
      ...{ group, round, was: { sides: sides.map(({ matchNo }) => ({ matchNo, ends: [], irm: 0 })) }, ...seen },
      sides: sides.map(({ matchNo, teamId }, side) => ({ matchNo, teamId, ends: [side ? other : one], irm: 0 })),
    })
    await teamMatches.enterMatch(2, teamEvent!, 4, { ...resultOf(slots, one, other), ...seen })
    await runners.saveAthlete(...race, 0, runner!.key, { running: 60 * one, was: { running: 0 }, ...seen })
  }
  await network.turn('gone')
  await enterAll(true)
  await enterAll(false)
  await comeHome()
  const asked = async () =>
    (await computer.sync.conflicts()).items.map(({ web, here }) =>
      [web, here].map((side) => Object.values(side!.values)),
    )
  const both = expect.stringContaining(' – ')
  expect(await asked()).toEqual([
    [
      [both, '0–2'],
      [both, '2–0'],
    ],
    [
      [both, '2–6'],
      [both, '6–2'],
    ],
    [['2:00.0'], ['6:00.0']],
  ])
  const results = (db: Database) =>
    Promise.all([
      db.query('SELECT RrMatchMatchNo, RrMatchWinLose FROM RoundRobinMatches ORDER BY RrMatchRound, RrMatchMatchNo'),
      db.query('SELECT TfMatchNo, TfTeam, TfWinLose FROM TeamFinals ORDER BY TfMatchNo'),
      db.query('SELECT RarEntry, RarTimeTotal FROM RunArcheryRank ORDER BY RarPhase, RarEntry'),
    ])
  const before = await results(here)
  expect(before).not.toEqual(await results(web))
  await insist()
  expect(await results(here)).toEqual(before)
  expect(await results(web)).toEqual(before)
})

test('whom the web has deleted comes back with all his scores, and a place goes to one of two newcomers', async () => {
  const [one, other] = await archersIn(here)
  const results = computer.create('results')
  const registration = computer.create('registration')
  await registration.setPublicationOptOut(1, one!.EnCode, { publicationOptOut: true })
  await network.turn('gone')
  for (const [distance, score] of [290, 280].entries()) {
    await results.setArrowString(1, { QuId: one!.QuId, serie: distance + 1, arrowString: 'K'.repeat(distance + 1) })
    await results.set(1, { QuId: other!.QuId, [`QuD${distance + 1}Score`]: score })
  }
  const place = { targetNo: 30, targetLetter: 'B' }
  const { entryId } = await registration.upsertRegistration({ ...newcomer('900002B', '9902'), ...place })
  await results.set(1, { QuId: entryId, QuD1Score: 222, was: {} })

  const desk = createRegistrationsStore(web)
  for (const archer of [one!, other!]) await desk.removeArcherFromSession(archer.QuId)
  const rival = await desk.upsertRegistration({ ...newcomer('900003C', '9902'), ...place })
  await comeHome()

  const { items } = await computer.sync.conflicts()
  expect(items.map(({ gone, keys, answers, choice }) => [gone, keys.length, answers.length, choice])).toEqual([
    [one!.QuId, 2, 2, null],
    [other!.QuId, 1, 2, null],
    [undefined, 1, 2, null],
  ])
  expect(computer.sync.status().refused).toBe(3)
  const [, , taken] = items
  expect([taken!.web?.values['30B'], taken!.here.values['30B']]).toEqual(['OF 900003C Jo', 'OF 900002B Jo'])
  const scored = (await archersIn(web)).find(({ EnCode }) => EnCode === '900002B')!
  expect(scored.QuD1Score).toBe(222)

  await computer.sync.chooseConflict({ choice: 'local' })
  await computer.sync.chooseConflict({ choice: 'web', key: items[1]!.key })
  await computer.sync.sendPending({ choices: true })
  expect(await refusals()).toEqual([])
  expect(await archersIn(here)).toEqual(await archersIn(web))
  const rows = await web.query(
    'SELECT QuId, QuD1Score, QuD2Score, QuTarget FROM Qualifications WHERE QuId IN (?, ?, ?, ?) ORDER BY QuId',
    [one!.QuId, other!.QuId, scored.QuId, rival.entryId],
  )
  expect(rows).toEqual([
    { QuId: one!.QuId, QuD1Score: 10, QuD2Score: 20, QuTarget: expect.any(Number) },
    { QuId: rival.entryId, QuD1Score: 0, QuD2Score: 0, QuTarget: 0 },
    { QuId: scored.QuId, QuD1Score: 222, QuD2Score: 0, QuTarget: 30 },
  ])
  // Nobody publishes his results again for that.
  expect((await desk.getArcher(1, one!.EnCode)).publicationOptOut).toBe(true)
})

test('only who may register and score brings somebody back; for others, the question stays', async () => {
  const [one] = await archersIn(here)
  const accounts = withAccountTables(web)
  await createAccountsStore(accounts).create('eve', { AclUsPwd: password, AclUsAuthAdmin: 0 }, [])
  await createRolesStore(accounts).set({ user: 'eve', tournamentId: 1, roles: ['greffe'], by: 'ada' })
  await network.turn('gone')
  await computer.create('results').set(1, { QuId: one!.QuId, QuD1Score: 299, was: {} })
  await createRegistrationsStore(web).removeArcherFromSession(one!.QuId)
  await comeHome()
  for (const [user, isAsked] of [
    ['eve', true],
    ['ada', false],
  ] as const) {
    await dataOf(computer.remote.authLogin({ user, password: 'correct horse' }))
    await computer.sync.chooseConflict({ choice: 'local' })
    await computer.sync.sendPending({ choices: true })
    expect((await computer.sync.conflicts()).items.map(({ refusal }) => refusal.code)).toEqual(
      isAsked ? ['FORBIDDEN'] : [],
    )
    expect(await scoreOf(web, one!.QuId)).toBe(isAsked ? undefined : 299)
  }
})

test('finals that were shot here stand, although a score was corrected on the web', async () => {
  const brackets = computer.create('brackets')
  const { events } = await brackets.overview(1)
  const code = events[0]!.code
  await network.turn('gone')
  const { pendingTies } = await brackets.detail(1, code)
  const order = Object.fromEntries(pendingTies.map(({ rank, ids }) => [rank, ids]))
  await brackets.shootOff(1, code, { order, shotMatches: 0 })
  const drawn = (await brackets.detail(1, code)).finals.filter(({ FinAthlete }) => FinAthlete)
  const [first, second] = drawn
  const sides = [first!, second!].map(({ FinMatchNo }, side) => ({ matchNo: FinMatchNo, score: side ? 0 : 6 }))
  await brackets.enterMatch(1, code, first!.FinMatchNo, { mode: 'result', sides } as never)

  const [worst] = drawn.slice(-1)
  await createResultsStore(web, webResults).set(1, { QuId: worst!.FinAthlete, QuD1Score: 360 })
  await comeHome()
  expect((await computer.sync.conflicts()).items).toEqual([])
  const matches = (db: Database) =>
    db.query(
      'SELECT FinEvent, FinMatchNo, FinAthlete, FinSetScore, FinWinLose FROM Finals ORDER BY FinEvent, FinMatchNo',
    )
  expect(await matches(web)).toEqual(await matches(here))
  const [winner] = await web.query('SELECT FinAthlete FROM Finals WHERE FinWinLose = 1 AND FinSetScore = 6')
  expect(winner).toEqual({ FinAthlete: first!.FinAthlete })
})

test('who is shut out of the web keeps what he typed, and the others go on', async () => {
  const [one, other] = await archersIn(here)
  const results = computer.create('results')
  await dataOf(computer.remote.authLogin({ user: 'bob', password: 'correct horse' }))
  await network.turn('gone')
  computer.workAs('bob')
  await results.set(1, { QuId: one!.QuId, QuD1Score: 250 })
  const { importPayments } = computer.create('greffe')
  for (const id of ['online1', 'online2']) {
    const payment = { id, externalId: id, amountCents: 500, payer: { kind: 'person' as const, key: one!.EnCode } }
    await importPayments(1, { payments: [payment] })
  }
  computer.workAs('ada')
  await results.set(1, { QuId: other!.QuId, QuD1Score: 251 })
  await web.execute("UPDATE AclUsers SET AclUsEnabled = 0 WHERE AclUsUser = 'bob'")
  await dataOf(computer.remote.authLogout())
  await comeHome()
  expect([await scoreOf(web, one!.QuId), await scoreOf(web, other!.QuId)]).toEqual([one!.QuD1Score, 251])
  const refused = { user: 'bob', refusal: { code: 'APP_TOKEN_INVALID' } }
  expect((await computer.sync.conflicts()).items).toMatchObject([refused, refused, refused])
  await computer.sync.chooseConflict({ choice: 'local' })
  await computer.sync.sendPending({ choices: true })
  expect(await scoreOf(web, one!.QuId)).toBe(250)
  const payments = "SELECT MpParameter FROM ModulesParameters WHERE MpParameter LIKE 'pay.online%' ORDER BY MpParameter"
  expect(await web.query(payments)).toEqual([{ MpParameter: 'pay.online1' }, { MpParameter: 'pay.online2' }])
})

test('a day without a link is not lost', async () => {
  const [one] = await archersIn(here)
  await network.turn('gone')
  await dataOf(computer.remote.unlink())
  computer.workAs('')
  await computer.create('results').set(1, { QuId: one!.QuId, QuD1Score: 260 })
  const { host } = new URL(network.address)
  const unanswered = { ok: false, code: 'NO_WEB_THERE', address: `https://${host}` }
  expect(await computer.remote.link({ ...signIn('bob'), baseUrl: host })).toMatchObject(unanswered)
  await network.turn('fine')
  await dataOf(computer.remote.link(signIn('bob')))
  const refused = await computer.remote.pull('TEST1', { complete: true })
  expect(refused).toMatchObject({ ok: false, code: 'PENDING_CHANGES' })
  await comeHome()
  expect([await scoreOf(web, one!.QuId), await scoreOf(here, one!.QuId)]).toEqual([260, 260])
})

test('other competitions make room for one of the web, and keep all that is theirs', async () => {
  const rows = createCompetition({ tournamentId: 2, archers: 6, individualEvents: 2, teamEvents: 1, arrows: 36 })
  await insertTables(web, rows)
  // Another competition has the same ids here, and the one that was selected follows it.
  await insertTables(here, { ...rows, Tournament: [{ ...rows.Tournament![0]!, ToCode: 'LOCAL' }] })
  const selected = { MpModule: 'Marwen', MpTournament: 0, MpParameter: 'selectedTournamentId', MpValue: '2' }
  await insertTables(here, { ModulesParameters: [selected] })
  const pulled = await dataOf(computer.remote.pull('TEST2', { complete: true }))
  expect(pulled).toEqual({ code: 'TEST2', toId: 2, isMoved: true })
  const scores = await here.query<{ code: string; id: number; total: number }>(
    `SELECT ToCode AS code, ToId AS id, SUM(QuScore) AS total
     FROM Tournament JOIN Entries ON EnTournament = ToId JOIN Qualifications ON QuId = EnId
     WHERE ToId > 1 GROUP BY ToId ORDER BY ToCode`,
  )
  expect(scores).toEqual([
    // Beyond those that the web gives next.
    { code: 'LOCAL', id: 1_000_000_001, total: scores[1]!.total },
    { code: 'TEST2', id: 2, total: scores[1]!.total },
  ])
  const [setting] = await here.query("SELECT MpValue FROM ModulesParameters WHERE MpParameter = 'selectedTournamentId'")
  expect(setting).toEqual({ MpValue: String(scores[0]!.id) })
})

test('what others have decided since is not taken back, whatever the change is of', async () => {
  const [one, other] = await archersIn(here)
  const participants = computer.create('participants')
  const enIds = [one!.QuId, other!.QuId]
  await network.turn('gone')
  await participants.setStatus(1, { enIds, status: 1 })
  await participants.setFinals(1, { changes: [{ enId: one!.QuId, value: 0 }] })
  await computer.create('fieldPlan').setBlocked(1, { session: 1, target: 30, letter: 'D', label: 'Wheelchair' })
  await computer.create('results').saveTieBreaks(1, { items: [{ QuId: one!.QuId, tieBreak1: 9 }] })
  await computer.create('greffe').setExempt(1, { enIds, exempt: true })
  await computer.create('greffe').saveNote(1, one!.EnCode, { note: 'Pays by cheque', was: { note: '' } })
  const tied = (shootOff: number) => ({ decisions: [{ indId: one!.QuId, shootOff }] })
  await computer.create('finals').setIndividualShootOff(1, 'RM', tied(1))

  const there = createParticipantsStore(web)
  await there.setStatus(1, { enIds: [other!.QuId], status: 5 })
  await createFieldPlanStore(web).setBlocked(1, { session: 1, target: 30, letter: 'D', label: 'Press' })
  await createResultsStore(web, webResults).saveTieBreaks(1, { items: [{ QuId: one!.QuId, tieBreak1: 7 }] })
  // Decided in the same way, which is no conflict.
  await createGreffeStore(web).setExempt(1, { enIds: [other!.QuId], exempt: true })
  await createGreffeStore(web).saveNote(1, one!.EnCode, { note: 'Has paid' })
  await createFinalsGroupsStore(web).setIndividualShootOff(1, 'RM', tied(2))
  await comeHome()

  const { items } = await computer.sync.conflicts()
  expect(items.map(({ name, refusal: { stored } }) => [name, stored])).toEqual([
    ['setStatus', { status: { [other!.QuId]: 5 } }],
    ['setBlocked', { label: 'Press' }],
    ['saveTieBreaks', { items: { [one!.QuId]: expect.objectContaining({ tieBreak1: 7 }) } }],
    ['saveNote', { note: 'Has paid' }],
    ['setIndividualShootOff', { shootOff: { [one!.QuId]: 2 } }],
  ])
  expect(items.find(({ name }) => name === 'saveNote')!.here.who).toMatch(/\w/)
  await computer.sync.chooseConflict({ choice: 'local' })
  await computer.sync.sendPending({ choices: true })
  expect((await computer.sync.conflicts()).items).toEqual([])
  const statuses = 'SELECT EnStatus FROM Entries WHERE EnId IN (?, ?)'
  expect(await web.query(statuses, enIds)).toEqual([{ EnStatus: 1 }, { EnStatus: 1 }])
})

test('a copy of this morning takes nothing back, even while the web answers', async () => {
  const [one] = await archersIn(here)
  const enIds = [one!.QuId]
  await createParticipantsStore(web).setStatus(1, { enIds, status: 5 })
  await expect(computer.create('participants').setStatus(1, { enIds, status: 1 })).rejects.toMatchObject({
    ...{ code: 'CHANGED_MEANWHILE', stored: { status: { [one!.QuId]: 5 } } },
  })
})

test('what others type shows here while people go on typing', async () => {
  const [one, other] = await archersIn(here)
  await createResultsStore(web, webResults).set(1, { QuId: other!.QuId, QuD1Score: 111 })
  await computer.create('results').set(1, { QuId: one!.QuId, QuD1Score: 222, was: { QuD1Score: one!.QuD1Score } })
  await computer.sync.start()
  expect([await scoreOf(here, one!.QuId), await scoreOf(here, other!.QuId)]).toEqual([222, 111])
})

/** What the web says instead, of each refused change. */
const refusals = async () =>
  (await computer.sync.conflicts()).items.map(({ name, refusal: { code, stored } }) => [name, stored ?? code])

async function insist() {
  await computer.sync.chooseConflict({ choice: 'local' })
  await computer.sync.sendPending({ choices: true })
  expect(await refusals()).toEqual([])
}

test('whoever insists on a change has his way, whatever stands there', async () => {
  const [one, other] = await archersIn(here)
  const { events } = await computer.create('brackets').overview(1)
  const code = events[0]!.code
  const enIds = [one!.QuId, other!.QuId]
  const board = await createFieldPlanStore(here).board(1, { session: 1 })
  const [mover, holder] = board.archers.filter(({ QuTarget }) => QuTarget)
  const placeOf = ({ QuId, QuTarget, QuLetter }: (typeof board.archers)[number]) => ({ QuId, QuTarget, QuLetter })
  const freed = { ...placeOf(holder!), QuTarget: 0, QuLetter: '', was: placeOf(holder!) }
  const move = { ...placeOf(mover!), QuTarget: 5, QuLetter: 'A', was: placeOf(mover!) }
  const [{ FinMatchNo: matchNo }] = await draw(web, code)
  await dataOf(computer.remote.pull('TEST1', { complete: true }))

  await network.turn('gone')
  await computer.sync.checkOnline()
  await computer.create('participants').bulk(1, { op: 'status', filter: { enIds }, params: { status: 1 } })
  await computer.create('fieldPlan').placeArchers(1, { session: 1, moves: [move] })
  await computer.create('brackets').reset(1, code, { shotMatches: 0 })
  const row = { eventCode: code, teamEvent: 0, matchNo, target: '7', date: '2027-06-13', time: '10:00' }
  await computer.create('finals').saveSchedule(1, { rows: [{ ...row, was: { target: '', date: '', time: '' } }] })
  // Opens all that depends on it.
  await computer.create('tournament').setLock(1, { phase: phaseNamed('participant'), locked: false })

  await createParticipantsStore(web).setStatus(1, { enIds: [other!.QuId], status: 5 })
  await createFieldPlanStore(web).placeArchers(1, {
    session: 1,
    moves: [freed, { ...placeOf(mover!), QuTarget: 6, QuLetter: 'A', was: placeOf(mover!) }],
  })
  const sides = [0, 1].map((side) => ({ matchNo: matchNo + side, score: side ? 0 : 6 }))
  await createBracketStore(web).enterMatch(1, code, matchNo, { mode: 'result', sides } as never)
  await createFinalsGroupsStore(web).saveSchedule(1, { rows: [{ ...row, target: '9' }] })
  await createLocksStore(web).setLock(1, { phase: phaseNamed('flights'), locked: true })
  await comeHome()

  expect(await refusals()).toEqual([
    ['bulk', { archers: { [other!.QuId]: { EnStatus: 5 } } }],
    ['placeArchers', 'FIELD_CHANGED'],
    ['reset', { shotMatches: 1 }],
    ['saveSchedule', { target: '0009' }],
    ['setLock', { locked: { flights: true } }],
  ])
  await insist()
  expect((await createLocksStore(web).getLocks(1)).toBlock).toBe(0)
  expect(await web.query('SELECT QuTarget, QuLetter FROM Qualifications WHERE QuId = ?', [mover!.QuId])).toEqual([
    { QuTarget: 5, QuLetter: 'A' },
  ])
  expect(await web.query('SELECT DISTINCT FSTarget FROM FinSchedule WHERE FSMatchNo = ?', [matchNo])).toEqual([
    { FSTarget: '0007' },
  ])
})

test('what both sides add by themselves stays apart, and what both have set right is right', async () => {
  const tv = computer.create('tv')
  const there = createTvStore(web)
  await network.turn('gone')
  const { rules } = await tv.addRule(1, { name: 'Ours' })
  await tv.addPage(1, rules[0]!.id, { kind: 'text', text: 'Ours' })
  await there.addRule(1, { name: 'Theirs' })
  await there.addPage(1, 1, { kind: 'text', text: 'Theirs' })
  await comeHome()
  expect(await refusals()).toEqual([])
  for (const store of [there, createTvStore(here)]) {
    const { rules } = await store.state(1)
    expect(rules.map(({ name, pages }) => [name, pages.map((page) => 'text' in page && page.text)])).toEqual([
      ['Theirs', ['Theirs']],
      ['Ours', ['Ours']],
    ])
  }
})

test('a phase that is opened here lets pass what it has held up', async () => {
  const [one] = await archersIn(here)
  const tournament = computer.create('tournament')
  const qualification = phaseNamed('qualification')
  await network.turn('gone')
  await computer.create('results').set(1, { QuId: one!.QuId, QuD1Score: 299, was: { QuD1Score: one!.QuD1Score } })
  await createLocksStore(web).setLock(1, { phase: qualification, locked: true })
  await comeHome()
  expect([computer.sync.status().lastError?.code, await scoreOf(web, one!.QuId)]).toEqual(['LOCKED', one!.QuD1Score])
  for (const locked of [true, false]) await tournament.setLock(1, { phase: qualification, locked })
  await computer.sync.sendPending()
  expect([await scoreOf(web, one!.QuId), await computer.sync.countWaiting()]).toEqual([299, 0])
})

test('a competition that was made here goes to the web with its pictures, and on from there', async () => {
  const rows = createCompetition({ tournamentId: 5, archers: 6, individualEvents: 2, teamEvents: 1 })
  const [archer] = rows.Entries!
  const photo = { PhEnId: archer!.EnId!, PhPhoto: new Uint8Array([0, 39, 255]), PhPhotoEntered: '2027-01-01 00:00:00' }
  await insertTables(here, { ...rows, Photos: [photo] })
  const { localOnly } = await dataOf(computer.remote.tournaments())
  expect(localOnly).toEqual([expect.objectContaining({ code: 'TEST5', localId: 5 })])
  const sent = (await dataOf(computer.remote.push(5)))!
  expect(sent).toMatchObject({ code: 'TEST5', isMoved: true })
  for (const db of [web, here]) {
    const photos = await db.query(
      'SELECT HEX(PhPhoto) AS photo FROM Photos JOIN Entries ON EnId = PhEnId WHERE EnTournament = ? AND EnCode = ?',
      [sent.toId, archer!.EnCode!],
    )
    expect(photos).toEqual([{ photo: '0027FF' }])
  }
  await computer.create('tournament').updateTournament(sent.toId, { name: 'Renamed' })
  expect(await web.query('SELECT ToName FROM Tournament WHERE ToId = ?', [sent.toId])).toEqual([{ ToName: 'Renamed' }])
})

test('people sign in without the web once they have done so with it, and as who they are there', async () => {
  const login = async (user: string, typed = 'correct horse') => {
    const answer = await computer.remote.authLogin({ user, password: typed })
    return answer.ok ? [answer.data.state?.user?.user, answer.data.state?.offline] : answer.code
  }
  expect(await login('bob', 'wrong')).toBe('LOGIN_FAILED')
  expect(await login('bob')).toEqual(['bob', false])
  await network.turn('portal')
  expect(await login('Bob ')).toEqual(['bob', true])
  expect(await login('bob', 'wrong')).toBe('LOGIN_FAILED')
  expect(await login('eve')).toBe('NEVER_SIGNED_IN')
  const { state } = await dataOf(computer.remote.authState())
  expect(state).toMatchObject({ user: { user: 'bob' }, access: { features: { results: true } }, desktopLinked: true })
  const [kept] = await here.query<{ Token: Uint8Array; PasswordHash: string }>(
    "SELECT Token, PasswordHash FROM MwSyncUser WHERE UserName = 'bob'",
  )
  expect([new TextDecoder().decode(kept!.Token), kept!.PasswordHash]).toEqual([
    expect.stringMatching(/^sealed:/),
    expect.stringMatching(/^scrypt\$[\da-f]{32}\$[\da-f]{64}$/),
  ])
})
