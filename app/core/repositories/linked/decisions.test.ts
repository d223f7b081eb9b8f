import { expect, test, vi } from 'vitest'
import { createCompetition } from '../../../../tests/support/competition'
import { archersIn, newcomer, PASSWORD, scoreOf, useLinkedClub } from '../../../../tests/support/linked-club'
import { insertRaces } from '../../../../tests/support/races'
import { insertTables } from '../../../../tests/support/whole-competition'
import { createRolesStore } from '../../../api/v1/features/roles/roles.store'
import { withAccountTables } from '../../../api/v1/lib/account-tables'
import type { Database } from '../../db/database'
import type { EventsRow } from '../../db/schema'
import { insertRow, type RowValues, updateRows } from '../../db/statements'
import { createBadgesStore } from '../../engine/badges/badges.store'
import { createFieldPlanStore } from '../../engine/field/field-plan.store'
import { createBracketStore } from '../../engine/finals/bracket.store'
import { createFinalsGroupsStore } from '../../engine/finals/groups/finals-groups.store'
import { createGreffeStore } from '../../engine/greffe/greffe.store'
import { phaseNamed } from '../../engine/locks/locks'
import { createLocksStore } from '../../engine/locks/locks.store'
import { createParticipantsStore } from '../../engine/registrations/participants.store'
import { createRegistrationsStore } from '../../engine/registrations/registrations.store'
import { createResultsStore, webResults } from '../../engine/results/results.store'
import { createRoundRobinStore } from '../../engine/round-robin/round-robin.store'
import { createRunArcheryStore } from '../../engine/run-archery/run-archery.store'
import { dataOf } from './remote-answer'

const { web, here, network, computer, addAccount, comeHome, refusals, insist } = useLinkedClub()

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

  // So has who types the arrows in place of their sum.
  await network.turn('gone')
  await type(other, 263, 241)
  await store.set(1, { QuId: other!.QuId, QuD1Score: 240 })
  await comeHome()
  expect(await asked()).toHaveLength(1)
  await results.setArrowString(1, { QuId: other!.QuId, serie: 1, arrowString: 'KLL' })
  expect([await asked(), await scoreOf(web, other!.QuId)]).toEqual([[], 30])

  // Not so arrows from before the sum, though somebody decides about them first.
  await network.turn('gone')
  const arrows = { 1: 'K', 2: 'L', 3: 'L' }
  await results.setArrowString(1, { QuId: one!.QuId, serie: 1, arrows, was: { typedScore: 236 } })
  await type(one, 250, (await scoreOf(here, one!.QuId))!)
  await store.set(1, { QuId: one!.QuId, QuD1Score: 240 })
  await comeHome()
  const { items } = await computer.sync.conflicts()
  expect(items.map(({ name }) => name)).toEqual(['setArrowString', 'set'])
  await computer.sync.chooseConflict({ choice: 'local', key: items[0]!.key })
  await computer.sync.sendPending({ choices: true })
  expect([await asked(), await scoreOf(web, one!.QuId)]).toEqual([[], 250])
})

test('the later side is chosen beforehand, unless something else of the archer has changed since', async () => {
  const [one, other, third] = await archersIn(here)
  await network.turn('gone')
  for (const { QuId, QuD1Score } of [one!, other!, third!]) {
    await computer.create('results').set(1, { QuId, QuD1Score: 222, was: { QuD1Score } })
  }
  const earlier = new Date(Date.now() - 2 * 3_600_000).toISOString()
  await here.execute('UPDATE MwSyncJournal SET CreatedAt = ? WHERE Args LIKE ?', [earlier, `%${other!.QuId}%`])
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

test.each(['at once', 'before the network went once more'])(
  'no side is chosen beforehand where this computer has sent another distance of the archer %s',
  async (when) => {
    const [one] = await archersIn(here)
    const { QuId, QuD1Score } = one!
    await createResultsStore(web, webResults).set(1, { QuId, QuD1Score: 111 })
    await web.execute('UPDATE Qualifications SET QuTimestamp = CURRENT_TIMESTAMP - INTERVAL 1 HOUR')
    await network.turn('gone')
    const results = computer.create('results')
    await results.set(1, { QuId, QuD2Score: 250 })
    await results.set(1, { QuId, QuD1Score: 222, was: { QuD1Score } })
    // Typed half an hour after the other score.
    await here.execute('UPDATE MwSyncJournal SET CreatedAt = ?', [new Date(Date.now() - 30 * 60_000).toISOString()])
    if (when !== 'at once') {
      const { request } = computer.remote
      const sending = vi.spyOn(computer.remote, 'request').mockImplementation(async (asked) => {
        const answer = await request(asked)
        if (asked.method === 'POST') await network.turn('gone')
        return answer
      })
      await comeHome()
      sending.mockRestore()
      expect(await computer.sync.countWaiting()).toBe(1)
      // Five minutes later.
      vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 5 * 60_000 })
      await web.execute('UPDATE Qualifications SET QuTimestamp = CURRENT_TIMESTAMP - INTERVAL 5 MINUTE')
    }
    await comeHome()
    vi.useRealTimers()
    const { items } = await computer.sync.conflicts()
    expect(items.map(({ choice, web }) => [choice, web?.values])).toEqual([[null, { QuD1Score: 111 }]])
  },
)

test('keeping the web gives up no arrow that only this computer has', async () => {
  const [one] = await archersIn(here)
  const { QuId } = one!
  for (const db of [here, web])
    await db.execute("UPDATE Qualifications SET QuD1Score = 0, QuD1Arrowstring = '', QuScore = 0")
  await network.turn('gone')
  const was = { arrows: { 1: '', 2: '', 3: '' }, typedScore: 0, typedTotal: 0 }
  await computer.create('results').setArrowString(1, { QuId, serie: 1, arrows: { 1: 'J', 2: 'K', 3: 'L' }, was })
  await createResultsStore(web, webResults).setArrowString(1, { QuId, serie: 1, arrows: { 1: 'I' } })
  await comeHome()
  expect(await refusals()).toEqual([['setArrowString', { arrows: { 1: 'I' } }]])
  await computer.sync.chooseConflict({ choice: 'web' })
  await computer.sync.sendPending({ choices: true })
  expect(await refusals()).toEqual([])
  const arrows = 'SELECT QuD1Arrowstring AS arrows FROM Qualifications WHERE QuId = ?'
  for (const db of [web, here]) expect(await db.query(arrows, [QuId])).toEqual([{ arrows: 'IKL' }])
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
  // Until then, scores go out without a reading of the whole web after each.
  const pull = vi.spyOn(computer.remote, 'pull')
  const [archer] = await archersIn(here)
  await computer.create('results').set(1, { QuId: archer!.QuId, QuD2Score: 222 })
  await computer.sync.sendPending()
  expect([pull.mock.calls.length, await computer.sync.countWaiting()]).toEqual([0, 1])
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

test.each([
  ['the same draw', 'local', 1],
  ['the same draw', 'web', 1],
  ['another draw', 'local', 0],
  ['another draw', 'web', 0],
] as const)('where the web has made %s, keeping %s loses no other match', async (drawn, choice, sentBefore) => {
  const brackets = computer.create('brackets')
  const { code } = (await brackets.overview(1)).events[0]!
  const there = createBracketStore(web)
  await network.turn('gone')
  const { pendingTies } = await brackets.detail(1, code)
  const order = Object.fromEntries(pendingTies.map(({ rank, ids }) => [rank, ids]))
  const { finals } = await brackets.shootOff(1, code, { order, shotMatches: 0 })
  const pairs = finals.filter(({ FinMatchNo }) => [4, 5, 6, 7].includes(FinMatchNo))
  const [first, second] = [pairs.slice(0, 2), pairs.slice(2)]
  await brackets.enterMatch(1, code, 4, resultOf(first, 6, 0))
  // A phone at this computer enters the same matches.
  const { mode, sides: scored } = resultOf(second, 6, 2)
  const sides = scored.map((side, index) => ({ ...side, athlete: second[index]!.FinAthlete }))
  await computer
    .create('zedazire')
    .writeMatchScore({ tournamentId: 1, teamEvent: 0, eventCode: code, pairBase: 6, mode, sides, confirm: true })

  if (drawn === 'another draw') {
    const { QuId } = (await archersIn(web)).find(({ QuId }) => QuId === pairs[3]!.FinAthlete)!
    await createResultsStore(web, webResults).set(1, { QuId, QuD1Score: 360 })
  }
  await draw(web, code)
  await there.enterMatch(1, code, 4, { ...resultOf(first, 0, 6), was: undefined })
  const matches = (db: Database) =>
    db.query<{ FinSetScore: number }>(
      'SELECT FinMatchNo, FinAthlete, FinSetScore FROM Finals WHERE FinEvent = ? AND FinMatchNo > 3 ORDER BY FinMatchNo',
      [code],
    )
  const scores = async (db: Database) => (await matches(db)).map(({ FinSetScore }) => FinSetScore).join()
  await comeHome()

  expect(await scores(web)).toBe(sentBefore ? '0,6,6,2' : '0,6,0,0')
  expect((await computer.sync.conflicts()).items.map(({ name }) => name)).toEqual([
    sentBefore ? 'enterMatch' : 'shootOff',
  ])
  expect(computer.sync.status()).toMatchObject({ refused: 1, pending: sentBefore ? 0 : 2 })

  await computer.sync.chooseConflict({ choice })
  await computer.sync.sendPending({ choices: true })
  if (drawn === 'another draw' && choice === 'web') {
    // Others meet there, and what was entered for these is nobody else's.
    const { items } = await computer.sync.conflicts()
    expect(items.map(({ answers }) => answers)).toEqual([['web'], ['web']])
    expect(await scores(web)).toBe('0,6,0,0')
    await computer.sync.chooseConflict({ choice })
    await computer.sync.sendPending({ choices: true })
  }
  expect(await computer.sync.countWaiting()).toBe(0)
  expect(await scores(web)).toBe(choice === 'local' ? '6,0,6,2' : sentBefore ? '0,6,6,2' : '0,6,0,0')
  expect(await matches(here)).toEqual(await matches(web))
})

test('a draw that waits for a decision keeps the matches of the bracket below it, too', async () => {
  const [event] = await web.query<EventsRow>('SELECT * FROM Events WHERE EvTeamEvent = 0 ORDER BY EvProgr LIMIT 1')
  const code = event!.EvCode
  const below = { EvCode: 'LOW', EvCodeParent: code, EvFirstQualified: 5, EvNumQualified: 2, EvFinalFirstPhase: 1 }
  await web.transaction([
    updateRows('Events', { EvFinalFirstPhase: 2, EvNumQualified: 4 }, { EvCode: code, EvTeamEvent: 0 }),
    insertRow('Events', { ...event!, ...below }),
  ])
  await dataOf(computer.remote.pull('TEST1', { complete: true }))
  await network.turn('gone')
  const brackets = computer.create('brackets')
  const { finals } = await brackets.shootOff(1, code, { shotMatches: 0 })
  const match = (await brackets.detail(1, 'LOW')).finals.filter(({ FinMatchNo }) => FinMatchNo < 2)
  await brackets.enterMatch(1, 'LOW', 0, resultOf(match, 6, 2))
  const last = finals.find(({ FinMatchNo }) => FinMatchNo === 7)!
  await createResultsStore(web, webResults).set(1, { QuId: last.FinAthlete, QuD1Score: 360 })
  const drawn = await draw(web, code)
  await createBracketStore(web).enterMatch(1, code, drawn[0].FinMatchNo, { ...resultOf(drawn, 0, 6), was: undefined })
  await comeHome()
  await insist()
  const results = (db: Database) =>
    db.query("SELECT FinAthlete, FinSetScore FROM Finals WHERE FinEvent = 'LOW' AND FinAthlete > 0")
  expect(await results(web)).toMatchObject([{ FinSetScore: 6 }, { FinSetScore: 2 }])
  expect(await results(here)).toEqual(await results(web))
})

test('a new draw that is meant to clear results does so, and one that knows of fewer asks', async () => {
  const brackets = computer.create('brackets')
  const { code } = (await brackets.overview(1)).events[0]!
  const match = await draw(web, code)
  const there = createBracketStore(web)
  await there.enterMatch(1, code, match[0].FinMatchNo, resultOf(match, 6, 2))
  await dataOf(computer.remote.pull('TEST1', { complete: true }))
  const shot = async () => (await there.detail(1, code)).finals.some(({ FinSetScore }) => FinSetScore)
  for (const isAsked of [true, false]) {
    await network.turn('gone')
    await brackets.shootOff(1, code, { shotMatches: 1 })
    const others = { FinMatchNo: match[0].FinMatchNo ^ 2, FinAthlete: 0 }
    const [first, second] = [others, { ...others, FinMatchNo: others.FinMatchNo + 1 }]
    if (isAsked)
      await there.enterMatch(1, code, first.FinMatchNo, { ...resultOf([first, second], 6, 4), was: undefined })
    await comeHome()
    expect(await shot()).toBe(isAsked)
    await insist()
    expect(await shot()).toBe(false)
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
      group,
      round,
      was: { sides: sides.map(({ matchNo }) => ({ matchNo, ends: [], irm: 0 })) },
      ...seen,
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

test('who was moved after he was registered stays there, although his first place was taken', async () => {
  await network.turn('gone')
  const first = { targetNo: 30, targetLetter: 'B' }
  const { entryId: QuId } = await computer
    .create('registration')
    .upsertRegistration({ ...newcomer('900002B', '9902'), ...first })
  const move = { QuId, QuTarget: 29, QuLetter: 'A', was: { QuId, QuTarget: 30, QuLetter: 'B' } }
  await computer.create('fieldPlan').placeArchers(1, { session: 1, moves: [move] })
  await createRegistrationsStore(web).upsertRegistration({ ...newcomer('900003C', '9902'), ...first })
  await comeHome()
  await insist()
  const sql = "SELECT QuTarget, QuLetter FROM Qualifications JOIN Entries ON EnId = QuId WHERE EnCode = '900002B'"
  expect(await web.query(sql)).toEqual([{ QuTarget: 29, QuLetter: 'A' }])
})

test('an athlete whom the web has deleted comes back with his races and his photo', async () => {
  await insertRaces(web, { archers: 56, individualEvents: 4, teamEvents: 1, tournamentId: 3 })
  const race = [3, 0, 'CLS1F'] as const
  const there = createRunArcheryStore(web)
  const keys = (await there.participants(...race, 0)).rows.slice(0, 2).map(({ key }) => key)
  await there.setParticipants(...race, { keys })
  const id = Number.parseInt(keys[0]!, 10)
  const jpeg = Buffer.from([0xff, 0xd8, 0xff, 0xe0, 0, 16]).toString('base64')
  await createBadgesStore(web).setPhoto(3, id, { photo: jpeg })
  await dataOf(computer.remote.pull('TEST3', { complete: true }))

  await network.turn('gone')
  const races = computer.create('runArchery')
  await races.saveAthlete(...race, 0, keys[0]!, { running: 600, was: { running: 0 } })
  await races.saveLap(...race, 0, keys[0]!, 1, { hits: 3, was: { hits: 0 } })
  const rows = (db: Database) =>
    Promise.all([
      db.query('SELECT RarEntry, RarTimeTotal FROM RunArcheryRank ORDER BY RarPhase, RarEntry'),
      db.query('SELECT RaEntry, RaLap, RaHits FROM RunArchery ORDER BY RaPhase, RaEntry, RaLap'),
      db.query('SELECT RapEntry FROM RunArcheryParticipants ORDER BY RapEntry'),
      db.query('SELECT PhEnId, HEX(PhPhoto) FROM Photos'),
    ])
  const before = await rows(here)
  await createRegistrationsStore(web).removeArcherFromSession(id)
  await comeHome()
  expect((await computer.sync.conflicts()).items).toMatchObject([{ gone: id, keys: { length: 2 } }])
  await insist()
  expect(await rows(web)).toEqual(before)
})

test('what an earlier version has set aside loses nobody who still stands here', async () => {
  const [one] = await archersIn(here)
  await network.turn('gone')
  await computer.create('results').set(1, { QuId: one!.QuId, QuD1Score: 222 })
  await here.execute(
    `INSERT INTO MwSyncConflict (ToCode, TableName, RowKey, Data) SELECT ToCode, Repository, Id, ? FROM MwSyncJournal`,
    [JSON.stringify({ label: 'Somebody', refusal: { code: 'NOT_FOUND', message: 'Not found' } })],
  )
  await createRegistrationsStore(web).removeArcherFromSession(one!.QuId)
  await comeHome()
  await computer.sync.refresh()
  expect(await scoreOf(here, one!.QuId)).toBeUndefined()
  await insist()
  expect([await scoreOf(web, one!.QuId), await scoreOf(here, one!.QuId)]).toEqual([222, 222])
})

test('only who may register and score brings somebody back; for others, the question stays', async () => {
  const [one] = await archersIn(here)
  await addAccount('eve')
  await createRolesStore(withAccountTables(web)).set({ user: 'eve', tournamentId: 1, roles: ['greffe'], by: 'ada' })
  await network.turn('gone')
  await computer.create('results').set(1, { QuId: one!.QuId, QuD1Score: 299, was: {} })
  await createRegistrationsStore(web).removeArcherFromSession(one!.QuId)
  await createLocksStore(web).setLock(1, { phase: phaseNamed('participant'), locked: true })
  await comeHome()
  for (const [user, isAsked] of [
    ['eve', true],
    ['ada', false],
  ] as const) {
    await dataOf(computer.remote.authLogin({ user, password: PASSWORD }))
    await computer.sync.chooseConflict({ choice: 'local' })
    await computer.sync.sendPending({ choices: true })
    expect((await computer.sync.conflicts()).items.map(({ refusal }) => refusal.code)).toEqual(
      isAsked ? ['FORBIDDEN'] : [],
    )
    expect(await scoreOf(web, one!.QuId)).toBe(isAsked ? undefined : 299)
  }
})

test('whom somebody else has brought back meanwhile is not overwritten', async () => {
  const [one] = await archersIn(here)
  const rowsOf = async (table: string, column: string) => ({
    [table]: await web.query<RowValues>(`SELECT * FROM ${table} WHERE ${column} = ?`, [one!.QuId]),
  })
  const rows = { ...(await rowsOf('Entries', 'EnId')), ...(await rowsOf('Qualifications', 'QuId')) }
  await network.turn('gone')
  await computer.create('results').set(1, { QuId: one!.QuId, QuD1Score: 299, was: { QuD1Score: one!.QuD1Score } })
  await createRegistrationsStore(web).removeArcherFromSession(one!.QuId)
  await comeHome()
  await computer.sync.chooseConflict({ choice: 'local' })
  await insertTables(web, rows)
  await createResultsStore(web, webResults).set(1, { QuId: one!.QuId, QuD1Score: 298 })
  await computer.sync.sendPending({ choices: true })
  expect(await refusals()).toEqual([['set', { QuD1Score: 298 }]])
  expect(await scoreOf(web, one!.QuId)).toBe(298)
})

test('whoever was deleted and registered anew on the web starts there once, with the scores of this computer', async () => {
  const [one, other] = await archersIn(here)
  await network.turn('gone')
  const desk = createRegistrationsStore(web)
  const ids: number[] = []
  for (const { QuId, EnCode, QuD1Score } of [one!, other!]) {
    await computer.create('results').set(1, { QuId, QuD1Score: 299, was: { QuD1Score } })
    await desk.removeArcherFromSession(QuId)
    // The first one had stood in the wrong class.
    const [entry] = await here.query<RowValues>('SELECT EnClass FROM Entries WHERE EnId = ?', [QuId])
    const classCode = ids.length || entry!.EnClass !== 'S1H' ? String(entry!.EnClass) : 'S1F'
    const place = { targetNo: 30, targetLetter: ids.length ? 'A' : 'B' }
    ids.push((await desk.upsertRegistration({ ...newcomer(EnCode, '9902'), classCode, ...place })).entryId)
  }
  // The other one has shot there since.
  await createResultsStore(web, webResults).set(1, { QuId: ids[1]!, QuD1Score: 111 })
  await comeHome()
  expect((await computer.sync.conflicts()).items.map(({ answers }) => answers.length)).toEqual([2, 1])
  await computer.sync.chooseConflict({ choice: 'local' })
  await computer.sync.chooseConflict({ choice: 'web', key: (await computer.sync.conflicts()).items[1]!.key })
  await computer.sync.sendPending({ choices: true })
  expect(await refusals()).toEqual([])
  const codes = [one!.EnCode, other!.EnCode]
  const starts = `SELECT QuId, QuD1Score, QuLetter FROM Entries JOIN Qualifications ON QuId = EnId
    WHERE EnCode IN (?, ?) AND EnTournament = 1 ORDER BY QuId`
  expect(await web.query(starts, codes)).toEqual([
    { QuId: ids[0], QuD1Score: 299, QuLetter: 'B' },
    { QuId: ids[1], QuD1Score: 111, QuLetter: 'A' },
  ])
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
