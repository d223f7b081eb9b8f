/*
 * Plays a linked competition from both ends: `web` and `here` are two databases, and the tests
 * change one or both and compare what they hold afterwards. What goes through `computer.create`
 * takes the way of the linked calls, while a store made straight over `web` acts as somebody else
 * there, of whom this computer hears nothing until it asks. A change typed while the network is
 * away waits here, so a test has to come home or send what is pending before it looks at the web.
 * The order of steps within a test is part of the case: who was first, and what this computer knew
 * by then, decides what is taken and what is refused.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { createCompetition } from '../../../../tests/support/competition'
import { archersIn, newcomer, PASSWORD, scoreOf, useLinkedClub } from '../../../../tests/support/linked-club'
import { insertTables } from '../../../../tests/support/whole-competition'
import type { Database } from '../../db/database'
import { createBadgesStore } from '../../engine/badges/badges.store'
import { createClubBadgesStore } from '../../engine/club-badges/club-badges.store'
import { createTvStore } from '../../engine/display/tv.store'
import { phaseNamed } from '../../engine/locks/locks'
import { createLocksStore } from '../../engine/locks/locks.store'
import { parseRegistrationsImportFile } from '../../engine/registration-import/read-import-file'
import { createParticipantsStore } from '../../engine/registrations/participants.store'
import { createRegistrationsStore } from '../../engine/registrations/registrations.store'
import { createResultsStore, webResults } from '../../engine/results/results.store'
import { createTournamentStore } from '../../engine/tournaments/tournament.store'
import { RELEASE_HEADER } from '../../http/release'
import { dataOf } from './remote-answer'

/**
 * Six bytes make eight base64 letters without padding, so a later test can append `AAAA` and has
 * another valid picture, of nine bytes.
 */
const PHOTO = `data:image/jpeg;base64,${Buffer.from([0xff, 0xd8, 0xff, 0xe0, 0, 16]).toString('base64')}`

const { web, here, network, computer, signIn, comeHome, refusals, insist } = useLinkedClub()
// Several tests replace the global `fetch` or the remote's `request`. Without this, one that fails
// halfway would leave its changed web to the next.
afterEach(() => vi.restoreAllMocks())

test('a score goes to the web and stays here, with a network or without one', async () => {
  const [one, other] = await archersIn(here)
  const results = computer.create('results')
  // `was` tells what its user saw before typing, so that the web can compare it with what it holds
  // by now.
  await results.set(1, { QuId: one!.QuId, QuD1Score: 301, was: { QuD1Score: one!.QuD1Score } })
  expect([await scoreOf(web, one!.QuId), await scoreOf(here, one!.QuId)]).toEqual([301, 301])

  // Each round has to end with nothing waiting, because the next one expects to find exactly one
  // change.
  for (const weather of ['portal', 'gone', 'lost', 'cut'] as const) {
    await network.turn(weather)
    // Read anew in each round: the round before has raised the score by 1, and a `was` of that
    // time would no longer fit what the web holds.
    const before = await scoreOf(here, other!.QuId)
    const typed = before! + 1
    await results.set(1, { QuId: other!.QuId, QuD1Score: typed, was: { QuD1Score: before } })
    expect([await scoreOf(here, other!.QuId), await computer.sync.countWaiting()]).toEqual([typed, 1])
    await network.turn('fine')
    // The write has noted its failure on the line, so the web is asked again before anything is
    // sent to it.
    await computer.sync.checkOnline()
    await computer.sync.sendPending()
    expect([await scoreOf(web, other!.QuId), await computer.sync.countWaiting()]).toEqual([typed, 0])
  }
  expect(await archersIn(here)).toEqual(await archersIn(web))
})

test.each(['sent there again', 'given up there'])(
  'a competition that somebody has deleted on the web is %s',
  async (end) => {
    // The default is there for the type checker, for which the list might be empty.
    const [{ QuId } = { QuId: 0 }] = await archersIn(here)
    await network.turn('gone')
    const results = computer.create('results')
    await results.set(1, { QuId, QuD1Score: 300, was: {} })
    // Straight on the web, and after a score was typed here: this computer learns of it only when
    // it comes home with that score.
    await createTournamentStore(web).deleteTournament(1)
    await comeHome()
    // People go on scoring here.
    await results.set(1, { QuId, QuD1Score: 301, was: {} })
    // Sending again does not bring the competition back: the refusal stands until somebody decides
    // in one of the two ways below.
    await computer.sync.sendPending()
    expect(computer.sync.status()).toMatchObject({ refused: 1, lastError: { code: 'GONE_FROM_WEB' } })

    if (end === 'given up there') {
      // Giving up concerns only what waits for the web: 301 still stands here, and people can go
      // on with it.
      await computer.sync.discardPending()
      expect(await scoreOf(here, QuId)).toBe(301)
    } else {
      await dataOf(computer.remote.push(1))
      // Compared by code and not by id, since a competition that is sent anew may get other ids on
      // the web.
      const scores = 'SELECT EnCode, QuD1Score FROM Qualifications JOIN Entries ON EnId = QuId ORDER BY EnCode'
      const stored = await web.query(scores)
      expect(stored).toContainEqual(expect.objectContaining({ QuD1Score: 301 }))
      expect(await here.query(scores)).toEqual(stored)
    }
    expect(await computer.sync.countWaiting()).toBe(0)
  },
)

test('nobody who is registered on both sides gets the score of another', async () => {
  const registration = computer.create('registration')
  const results = computer.create('results')
  // This one is registered while the web answers, so both sides know her by the same id before
  // they part.
  await registration.upsertRegistration(newcomer('900001A', '9901'))
  await network.turn('gone')
  const added = []
  for (const code of ['900002B', '900003C']) added.push(await registration.upsertRegistration(newcomer(code, '9902')))
  // Ids given here without the web lie above 2,000,000,000, far from those that the web gives
  // next, so neither side can take the other's for its own.
  expect(added.map(({ entryId }) => entryId > 2_000_000_000)).toEqual([true, true])
  for (const [index, { entryId }] of added.entries()) {
    // 900002B gets 300 and 900003C gets 301, both under provisional ids. Different scores show
    // below whether they have landed with the right archers.
    await results.set(1, { QuId: entryId, QuD1Score: 300 + index, was: {} })
  }
  const participants = computer.create('participants')
  // These calls hold provisional ids, too, in a list this time. Each has to be renewed before the
  // call goes out, or the web would look for entries it has never had.
  await participants.setStatus(1, { enIds: added.map(({ entryId }) => entryId), status: 1 })
  const club = (await participants.clubs(1)).find(({ code }) => code === '9902')!
  await participants.saveClub(1, club.id, { name: 'Ours' })

  // Others go on at the desk, and the next ids are theirs. One of the archers asks there, too, for another club.
  const desk = createRegistrationsStore(web)
  // 900004D comes first, and so takes the id that would have been next for 900002B. Had this
  // computer counted on from the web's ids, the 300 would end up with 900004D, who must stay at 0.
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
  // The rows hold `QuId`, so equal lists also mean that no provisional id is left here once the
  // web has given its own.
  expect(await archersIn(here)).toEqual(stored)
  expect(await web.query("SELECT CoCode, CoName FROM Countries WHERE CoCode LIKE '990_' ORDER BY CoCode")).toEqual([
    { CoCode: '9901', CoName: 'Club 9901' },
    { CoCode: '9902', CoName: 'Ours' },
    { CoCode: '9903', CoName: 'Club 9903' },
  ])

  // A page that has not read again yet knows them by their former ids.
  await results.set(1, { QuId: added[0]!.entryId, QuD1Score: 310, was: { QuD1Score: 300 } })
  // The call above still had the provisional id, which `links.renewed` replaces before anything is
  // read or written. The real one is looked up by code here, to see that 310 went to the same
  // archer on both sides.
  const [own] = stored.filter(({ EnCode }) => EnCode === '900002B')
  expect([await scoreOf(web, own!.QuId), await scoreOf(here, own!.QuId)]).toEqual([310, 310])
  // The web had 9903 for 900003C, and this computer 9902, which was renamed to Ours. Insisting
  // makes the choice of this computer stand on both sides.
  await insist()
  const clubOf = "SELECT CoName FROM Countries JOIN Entries ON CoId = EnCountry WHERE EnCode = '900003C'"
  for (const db of [web, here]) expect(await db.query(clubOf)).toEqual([{ CoName: 'Ours' }])
})

test('what was added here and changed before the web knew of it is found there', async () => {
  await network.turn('gone')
  // Asked before the first change, so that the line is known to be away and `write` keeps the
  // change at once instead of trying the web first.
  await computer.sync.checkOnline()
  // The second line is no archer but a directive for session 2, into which the card below puts the
  // archer. The web has to get the import before the card.
  const lines = ['900002B;1;CL;S1H;;;;;;;ROE;Jo;M;ABC;;1990-05-14', '##SESSION##;2;Evening;20']
  const bytes = new TextEncoder().encode(['Licence;Session;Division;Class', ...lines].join('\n'))
  const file = await parseRegistrationsImportFile({ name: 'late.csv', type: 'text/csv', bytes })
  await computer.create('registrationImport').commitImportRegistrations({ tournamentId: 1, ...file })
  // Registered without the web, so this `QuId` is provisional. The card, the score and the teams
  // below all build on it before the web has heard of the archer.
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
  // The first team goes from GUESTS to OURS under the id that was given here. The second, OTHERS,
  // is added and deleted again before the web knows of either.
  await teams.saveTeam(1, { ...team, teamId, code: 'OURS' })
  const { teamId: other } = await teams.saveTeam(1, { ...team, code: 'OTHERS' })
  await teams.deleteTeam(1, { teamId: other })
  await comeHome()

  // Nobody has touched any of this on the web, so each of these changes must pass without a
  // question to the user.
  expect(await computer.sync.conflicts()).toEqual({ items: [], unsettled: 0 })
  const stored = await archersIn(web)
  expect(stored.find(({ EnCode }) => EnCode === '900002B')?.QuD1Score).toBe(250)
  expect(await archersIn(here)).toEqual(stored)
  // All three codes were typed, but only the last state of the first team may remain: neither its
  // former code nor the deleted team leaves a club behind.
  expect(await web.query("SELECT CoCode FROM Countries WHERE CoCode IN ('GUESTS', 'OURS', 'OTHERS')")).toEqual([
    { CoCode: 'OURS' },
  ])
})

test('who has paid, passed a gate or been photographed stands on the web with the time of it', async () => {
  const [{ QuId, EnCode } = { QuId: 0, EnCode: '' }] = await archersIn(here)
  const badges = computer.create('badges')
  const payment = { amountCents: 500, payer: { kind: 'person', key: EnCode } } as const
  // The time at the gate is among the columns, so a web that noted when the change arrived, and
  // not when it was made, would differ from what stands here.
  const rowsIn = (db: Database) =>
    Promise.all([
      db.query('SELECT GLEntry, GLDateTime, GLDirection FROM GateLog'),
      db.query("SELECT MpValue FROM ModulesParameters WHERE MpModule = 'MarwenGreffe' AND MpValue LIKE '%pay001%'"),
      db.query('SELECT PhEnId, HEX(PhPhoto) FROM Photos'),
    ])
  // Nobody at a gate waits for the web.
  await badges.scan(1, { code: EnCode, zone: 1 })
  // One change waits although the network is fine: what is marked `later` goes straight to `keep`,
  // which makes it here and leaves the sending to the next round.
  expect(await computer.sync.countWaiting()).toBe(1)
  await network.turn('gone')
  await computer.sync.checkOnline()
  await computer.create('greffe').savePayment(1, 'pay001', { payment })
  await badges.setPhoto(1, QuId, { photo: PHOTO })
  const stored = await rowsIn(here)
  // One row of each kind, so that the comparison below cannot succeed with empty lists.
  expect(stored.map(({ length }) => length)).toEqual([1, 1, 1])
  await comeHome()
  expect([await rowsIn(web), await rowsIn(here)]).toEqual([stored, stored])

  // Others take photos, too: they follow by themselves.
  const [, other, third] = await archersIn(web)
  for (const archer of [other!, third!]) await createBadgesStore(web).setPhoto(1, archer.QuId, { photo: PHOTO })
  await computer.sync.refresh()
  // `fetch` starts the pictures without waiting for them, so the test pulls them itself and waits
  // before it counts. One photo came from here and two from the web, which makes three.
  await dataOf(computer.remote.pullPictures(1))
  expect((await rowsIn(here))[2]).toHaveLength(3)
  await createBadgesStore(web).deletePhoto(1, third!.QuId)
  // A pull also takes away what was deleted there, or the third photo would stay here for good.
  await dataOf(computer.remote.pullPictures(1))
  expect(await rowsIn(here)).toEqual(await rowsIn(web))

  // So do the flags of clubs.
  const flagsIn = (db: Database) => db.query('SELECT FlCode, HEX(FlJPG) AS flag FROM Flags ORDER BY FlCode')
  const flags = createClubBadgesStore(web)
  // The store of flags takes a file with its bytes and not a data URL, so the part behind the
  // comma is decoded.
  const bytes = Uint8Array.from(atob(PHOTO.split(',')[1]!), (letter) => letter.charCodeAt(0))
  const file = { name: 'flag.jpg', type: 'image/jpeg', bytes }
  // The second code has a letter beyond ASCII and a slash, both of which have to be encoded
  // wherever a code becomes part of a URL path.
  for (const clubCode of ['9901', 'É/2']) await flags.uploadClubBadge({ tournamentId: 1, clubCode, file })
  await dataOf(computer.remote.pullPictures(1))
  expect(await flagsIn(here)).toHaveLength(2)
  await flags.deleteClubBadge('9901', { tournamentId: 1 })
  await dataOf(computer.remote.pullPictures(1))
  expect(await flagsIn(here)).toEqual(await flagsIn(web))

  await network.turn('gone')
  await computer.sync.checkOnline()
  await badges.deletePhoto(1, QuId)
  // Another picture than the one that was deleted here. Deleting it unseen would lose the work of
  // somebody else, so `deletePhoto` comes back as a conflict.
  await createBadgesStore(web).setPhoto(1, QuId, { photo: `${PHOTO}AAAA` })
  await comeHome()
  expect(await computer.sync.conflicts()).toMatchObject({ items: [{ name: 'deletePhoto' }] })
})

test('finals that were shot here stand, although a score was corrected on the web', async () => {
  const brackets = computer.create('brackets')
  const { events } = await brackets.overview(1)
  const code = events[0]!.code
  await network.turn('gone')
  const { pendingTies } = await brackets.detail(1, code)
  // Each tie is settled in the order in which it is listed: the test needs some draw, not a
  // certain one.
  const order = Object.fromEntries(pendingTies.map(({ rank, ids }) => [rank, ids]))
  await brackets.shootOff(1, code, { order, shotMatches: 0 })
  const drawn = (await brackets.detail(1, code)).finals.filter(({ FinAthlete }) => FinAthlete)
  const [first, second] = drawn
  // The first side wins by 6 to 0, which the last query looks for on the web.
  const sides = [first!, second!].map(({ FinMatchNo }, side) => ({ matchNo: FinMatchNo, score: side ? 0 : 6 }))
  await brackets.enterMatch(1, code, first!.FinMatchNo, { mode: 'result', sides } as never)

  const [worst] = drawn.slice(-1)
  // The last of those drawn gets 360 on the web. If the web made the draw again from its own
  // scores, other archers could stand in the matches that were shot here.
  await createResultsStore(web, webResults).set(1, { QuId: worst!.FinAthlete, QuD1Score: 360 })
  await comeHome()
  expect((await computer.sync.conflicts()).items).toEqual([])
  const matches = (db: Database) =>
    db.query(
      'SELECT FinEvent, FinMatchNo, FinAthlete, FinSetScore, FinWinLose FROM Finals ORDER BY FinEvent, FinMatchNo',
    )
  expect(await matches(web)).toEqual(await matches(here))
  // Equal tables might still both be wrong, so the winner is also compared with the archer who got
  // the 6 points here.
  const [winner] = await web.query('SELECT FinAthlete FROM Finals WHERE FinWinLose = 1 AND FinSetScore = 6')
  expect(winner).toEqual({ FinAthlete: first!.FinAthlete })
})

test('who is shut out of the web keeps what he typed, and the others go on', async () => {
  const [one, other] = await archersIn(here)
  const results = computer.create('results')
  // Bob signs in while the web still answers, and only then works without it: `keep` stores the
  // name of the current user with each change.
  await dataOf(computer.remote.authLogin({ user: 'bob', password: PASSWORD }))
  await network.turn('gone')
  computer.workAs('bob')
  await results.set(1, { QuId: one!.QuId, QuD1Score: 250 })
  const { importPayments } = computer.create('greffe')
  // Two calls instead of one with two payments: with the score, Bob has three changes waiting,
  // which are the three refusals below.
  for (const id of ['online1', 'online2']) {
    const payment = { id, externalId: id, amountCents: 500, payer: { kind: 'person' as const, key: one!.EnCode } }
    await importPayments(1, { payments: [payment] })
  }
  computer.workAs('ada')
  // Typed after those of Bob, and so behind them in the queue. It shows that what is refused for
  // him does not hold up Ada.
  await results.set(1, { QuId: other!.QuId, QuD1Score: 251 })
  // Done before coming home, so that his changes meet a web that no longer lets him in.
  await web.execute("UPDATE AclUsers SET AclUsEnabled = 0 WHERE AclUsUser = 'bob'")
  await dataOf(computer.remote.authLogout())
  await comeHome()
  expect([await scoreOf(web, one!.QuId), await scoreOf(web, other!.QuId)]).toEqual([one!.QuD1Score, 251])
  const refused = { user: 'bob', refusal: { code: 'APP_TOKEN_INVALID' } }
  expect((await computer.sync.conflicts()).items).toMatchObject([refused, refused, refused])
  // A refused change does not go out again by itself. Somebody has to choose what was typed here,
  // and `choices` then sends it.
  await computer.sync.chooseConflict({ choice: 'local' })
  await computer.sync.sendPending({ choices: true })
  expect(await scoreOf(web, one!.QuId)).toBe(250)
  const payments = "SELECT MpParameter FROM ModulesParameters WHERE MpParameter LIKE 'pay.online%' ORDER BY MpParameter"
  // Both payments have to arrive: a second import must not take the place of the first as though
  // it were a later version of it.
  expect(await web.query(payments)).toEqual([{ MpParameter: 'pay.online1' }, { MpParameter: 'pay.online2' }])
})

test('a day without a link is not lost', async () => {
  const [one] = await archersIn(here)
  await network.turn('gone')
  await dataOf(computer.remote.unlink())
  // Nobody is signed in without a link, so the change is kept under an empty name and still has to
  // find its way later.
  computer.workAs('')
  await computer.create('results').set(1, { QuId: one!.QuId, QuD1Score: 260 })
  const { host } = new URL(network.address)
  const unanswered = { ok: false, code: 'NO_WEB_THERE', address: `https://${host}` }
  expect(await computer.remote.link({ ...signIn('bob'), baseUrl: host })).toMatchObject(unanswered)
  await network.turn('fine')
  await dataOf(computer.remote.link(signIn('bob')))
  // A complete copy would put the web's old score over the 260 that waits here, so it is refused
  // until that has been sent.
  const refused = await computer.remote.pull('TEST1', { complete: true })
  expect(refused).toMatchObject({ ok: false, code: 'PENDING_CHANGES' })
  await comeHome()
  expect([await scoreOf(web, one!.QuId), await scoreOf(here, one!.QuId)]).toEqual([260, 260])
})

test('other competitions make room for one of the web, and keep all that is theirs', async () => {
  const rows = createCompetition({ tournamentId: 2, archers: 6, individualEvents: 2, teamEvents: 1, arrows: 36 })
  // The same rows go into both databases. Only the code of the competition differs, so that its id
  // and those of its archers collide on purpose.
  await insertTables(web, rows)
  // Another competition has the same ids here, and the one that was selected follows it.
  await insertTables(here, { ...rows, Tournament: [{ ...rows.Tournament![0]!, ToCode: 'LOCAL' }] })
  const selected = { MpModule: 'Marwen', MpTournament: 0, MpParameter: 'selectedTournamentId', MpValue: '2' }
  await insertTables(here, { ModulesParameters: [selected] })
  const pulled = await dataOf(computer.remote.pull('TEST2', { complete: true }))
  // The copy keeps the id 2 that it has on the web, and the local one has to give way. `isMoved`
  // tells that ids known to pages no longer hold, upon which `fetch` starts them anew.
  expect(pulled).toEqual({ code: 'TEST2', toId: 2, isMoved: true })
  const scores = await here.query<{ code: string; id: number; total: number }>(
    `SELECT ToCode AS code, ToId AS id, SUM(QuScore) AS total
     FROM Tournament JOIN Entries ON EnTournament = ToId JOIN Qualifications ON QuId = EnId
     WHERE ToId > 1 GROUP BY ToId ORDER BY ToCode`,
  )
  // LOCAL moves to 1,000,000,001, which is still below the provisional ids from 2,000,000,000 on.
  // Both totals are compared with that of TEST2: the rows were the same, so a lost or mixed score
  // would show.
  expect(scores).toEqual([
    // Beyond those that the web gives next.
    { code: 'LOCAL', id: 1_000_000_001, total: scores[1]!.total },
    { code: 'TEST2', id: 2, total: scores[1]!.total },
  ])
  const [setting] = await here.query("SELECT MpValue FROM ModulesParameters WHERE MpParameter = 'selectedTournamentId'")
  // The setting follows from 2 to the new id. Otherwise the user would find the web's competition
  // selected in place of his own.
  expect(setting).toEqual({ MpValue: String(scores[0]!.id) })
})

test('a copy of this morning takes nothing back, even while the web answers', async () => {
  const [one] = await archersIn(here)
  const enIds = [one!.QuId]
  await createParticipantsStore(web).setStatus(1, { enIds, status: 5 })
  // The call has no `was`, and `settleBefore` works from the copy here, which does not know of
  // status 5 yet. The web answers with what it holds, so that the page can show it instead of
  // overwriting it.
  await expect(computer.create('participants').setStatus(1, { enIds, status: 1 })).rejects.toMatchObject({
    code: 'CHANGED_MEANWHILE',
    stored: { status: { [one!.QuId]: 5 } },
  })
})

test('what others type shows here while people go on typing', async () => {
  const [one, other] = await archersIn(here)
  await createResultsStore(web, webResults).set(1, { QuId: other!.QuId, QuD1Score: 111 })
  await computer.create('results').set(1, { QuId: one!.QuId, QuD1Score: 222, was: { QuD1Score: one!.QuD1Score } })
  await computer.sync.start()
  // The copy brings 111 and leaves 222 alone, because that score had gone to the web before the
  // copy was fetched.
  expect([await scoreOf(here, one!.QuId), await scoreOf(here, other!.QuId)]).toEqual([222, 111])
})

test('what both sides add by themselves stays apart, and what both have set right is right', async () => {
  const tv = computer.create('tv')
  const there = createTvStore(web)
  await network.turn('gone')
  const { rules } = await tv.addRule(1, { name: 'Ours' })
  await tv.addPage(1, rules[0]!.id, { kind: 'text', text: 'Ours' })
  await there.addRule(1, { name: 'Theirs' })
  // The first rule on the web has the id 1, while the one added here has a provisional id. The
  // page of each must end up under its own rule and not under whichever has that number.
  await there.addPage(1, 1, { kind: 'text', text: 'Theirs' })
  const model = { type: 'A' as const, template: 'badge-card' }
  await computer.create('badges').saveCard(1, { ...model, name: 'Ours' })
  // Type and template are the same as here, so only the name tells these cards apart, and neither
  // may replace the other.
  await createBadgesStore(web).saveCard(1, { ...model, name: 'Theirs' })
  await comeHome()
  await computer.create('badges').saveCard(1, { ...model, name: 'Both' })
  expect(await refusals()).toEqual([])
  for (const store of [there, createTvStore(here)]) {
    const { rules } = await store.state(1)
    // Theirs comes first because the web had it before ours arrived, and this computer takes over
    // that order.
    expect(rules.map(({ name, pages }) => [name, pages.map((page) => 'text' in page && page.text)])).toEqual([
      ['Theirs', ['Theirs']],
      ['Ours', ['Ours']],
    ])
  }
  for (const db of [web, here]) {
    const { cards } = await createBadgesStore(db).state(1)
    expect(cards.map(({ name }) => name).toSorted()).toEqual(['Both', 'Ours', 'Theirs'])
  }
})

test('an older web takes what follows a note that it cannot keep', async () => {
  const [one] = await archersIn(here)
  // Taken before the spy replaces it, so that all other requests still reach the web.
  const { request } = computer.remote
  vi.spyOn(computer.remote, 'request').mockImplementation(async (asked) =>
    asked.path.endsWith('/publication/online')
      ? { ok: false, code: 'NOT_FOUND', message: 'Route not found', status: 404 }
      : request(asked),
  )
  const published = { place: 'live', entries: [one!.QuId], version: 1, isSure: true } as const
  await computer.create('publication').notePublished(1, published)
  await computer.create('results').set(1, { QuId: one!.QuId, QuD1Score: 299 })
  await computer.sync.sendPending()
  // Nothing waits any more, not even the note: had it stayed at the head of the queue, the score
  // behind it would never have gone out.
  expect([await scoreOf(web, one!.QuId), await computer.sync.countWaiting()]).toEqual([299, 0])
})

test.each(['while the web answers', 'without a network'])(
  'what a former version of the web would lose waits until that is updated, and holds up nothing: %s',
  async (how) => {
    const [one, other] = await archersIn(here)
    // The real `fetch` is kept first, or the replacement would call itself without end.
    const { fetch } = globalThis
    const former = vi.spyOn(globalThis, 'fetch').mockImplementation(async (url, init) => {
      const { status, headers, body } = await fetch(url, init)
      const isDescription = String(url).endsWith('/openapi.yaml')
      // In the description that the web gives of itself, `localBib:` and `EMAIL` become
      // `xlocalBib:` and `xEMAIL`, so that it seems not to know them. For other addresses `text`
      // is false, and the body passes unread.
      const text = isDescription && (await new Response(body).text()).replace(/\b(localBib:|EMAIL\b)/g, 'x$1')
      return new Response(text || body, {
        status,
        headers: { ...Object.fromEntries(headers), [RELEASE_HEADER]: 'former' },
      })
    })
    await computer.sync.checkOnline()
    if (how === 'without a network') await network.turn('gone')
    const participants = computer.create('participants')
    // One call with something the web knows and something it does not: the e-mail address goes
    // out, and the number waits.
    await participants.saveDetails(1, one!.QuId, { email: 'one@example.org', localBib: '7' })
    // Emptied again while the first number still waits. Both have to go out in this order later,
    // or the 7 would come back.
    await participants.saveDetails(1, one!.QuId, { localBib: '' })
    const lineOf = (kind: string, value: string) => ({ kind, licenseNumber: other!.EnCode, value })
    const simpleDirectives = [lineOf('EMAIL', 'other@example.org'), lineOf('WHEELCHAIR', '1')]
    await computer.create('registrationImport').commitImportRegistrations({ tournamentId: 1, simpleDirectives })
    await computer.create('results').set(1, { QuId: one!.QuId, QuD1Score: 299, was: { QuD1Score: one!.QuD1Score } })
    await comeHome()

    const known = async (db: Database) => {
      const store = createParticipantsStore(db)
      const { email, localBib } = await store.details(1, one!.QuId)
      const { wheelchair, email: imported } = await store.details(1, other!.QuId)
      return [email, await scoreOf(db, one!.QuId), wheelchair, localBib, imported]
    }
    const typed = ['one@example.org', 299, true, '', 'other@example.org']
    // Here all five values stand. The web has the first three, and lacks what its description does
    // not name.
    expect([await known(here), await known(web)]).toEqual([typed, [...typed.slice(0, 3), '', '']])
    // Three changes wait: the two numbers and the `EMAIL` line of the import. They count as
    // pending and not as refused, since nobody has to decide anything.
    expect(computer.sync.status()).toMatchObject({ pending: 3, refused: 0, lastError: { code: 'WEB_IS_OLDER' } })

    // What others do there shows here nevertheless.
    await createResultsStore(web, webResults).set(1, { QuId: other!.QuId, QuD1Score: 288 })
    await computer.sync.refresh()
    // The web's copy lacks the values that wait, and must not wipe them out here when it brings
    // 288.
    expect([await scoreOf(here, other!.QuId), await known(here)]).toEqual([288, typed])

    // From here on the web describes itself in full, as after an update, and what has waited goes
    // out without being typed again.
    former.mockRestore()
    await comeHome()
    expect([await known(here), await known(web), await computer.sync.countWaiting()]).toEqual([typed, typed, 0])
  },
)

test('nothing waits for what the web says of itself where a proxy keeps that back', async () => {
  const { fetch } = globalThis
  vi.spyOn(globalThis, 'fetch').mockImplementation(async (url, init) => {
    // The proxy answers with a page of its own instead of the description. That proves nothing
    // about what the web lacks, so the score must not be held back for it.
    if (String(url).endsWith('/openapi.yaml')) return new Response('<h1>Forbidden</h1>', { status: 403 })
    const { status, headers, body } = await fetch(url, init)
    return new Response(body, { status, headers: { ...Object.fromEntries(headers), [RELEASE_HEADER]: 'behind' } })
  })
  await computer.sync.checkOnline()
  const [one] = await archersIn(here)
  await computer.create('results').set(1, { QuId: one!.QuId, QuD1Score: 299, was: { QuD1Score: one!.QuD1Score } })
  expect([await scoreOf(web, one!.QuId), await computer.sync.countWaiting()]).toEqual([299, 0])
})

test('what an older web has no table for stays here, with those who were added meanwhile', async () => {
  const { fetch } = globalThis
  vi.spyOn(globalThis, 'fetch').mockImplementation(async (url, init) => {
    const { status, headers, body } = await fetch(url, init)
    // Cuts the table out of whatever the web answers, so that its copy looks like one from a web
    // without it.
    const text = (await new Response(body).text()).replace(/"MwGates":\[[^\]]*\],/, '')
    // A response with status 304 may not have a body, and the constructor throws even for an empty
    // text.
    return new Response(status === 304 ? null : text, { status, headers })
  })
  await network.turn('gone')
  await computer.create('registration').upsertRegistration(newcomer('900002B', '9901'))
  await computer.create('badges').scan(1, { code: '900002B' })
  await comeHome()
  // The archer was scanned under a provisional id. Finding the row through the join, below
  // 2,000,000,000, shows that `GaEntry` was renewed along with the entry, although the copy
  // brought no such table.
  const gates = 'SELECT EnCode FROM MwGates JOIN Entries ON EnId = GaEntry WHERE EnId < 2000000000'
  expect([await here.query(gates), await computer.sync.countWaiting()]).toEqual([[{ EnCode: '900002B' }], 0])
})

test('a phase that is opened here lets pass what it has held up', async () => {
  const [one] = await archersIn(here)
  const tournament = computer.create('tournament')
  const qualification = phaseNamed('qualification')
  await network.turn('gone')
  await computer.create('results').set(1, { QuId: one!.QuId, QuD1Score: 299, was: { QuD1Score: one!.QuD1Score } })
  // Locked on the web after the score was typed here, so the score meets the lock only on its way
  // out.
  await createLocksStore(web).setLock(1, { phase: qualification, locked: true })
  await comeHome()
  expect([computer.sync.status().lastError?.code, await scoreOf(web, one!.QuId)]).toEqual(['LOCKED', one!.QuD1Score])
  // Both calls go through this computer. After the second, the score is sent without anybody
  // having to choose it again.
  for (const locked of [true, false]) await tournament.setLock(1, { phase: qualification, locked })
  await computer.sync.sendPending()
  expect([await scoreOf(web, one!.QuId), await computer.sync.countWaiting()]).toEqual([299, 0])
})

test('a competition that was made here goes to the web with its pictures, and on from there', async () => {
  const rows = createCompetition({ tournamentId: 5, archers: 6, individualEvents: 2, teamEvents: 1 })
  const [archer] = rows.Entries!
  // The bytes 0, 39 and 255 read back as `0027FF`, so the picture has gone out and come back byte
  // for byte.
  const photo = { PhEnId: archer!.EnId!, PhPhoto: new Uint8Array([0, 39, 255]), PhPhotoEntered: '2027-01-01 00:00:00' }
  await insertTables(here, { ...rows, Photos: [photo] })
  const { localOnly } = await dataOf(computer.remote.tournaments())
  expect(localOnly).toEqual([expect.objectContaining({ code: 'TEST5', localId: 5 })])
  const sent = (await dataOf(computer.remote.push(5)))!
  // The web gives the competition an id of its own, so whatever follows has to use `sent.toId` and
  // no longer 5.
  expect(sent).toMatchObject({ code: 'TEST5', isMoved: true })
  for (const db of [web, here]) {
    const photos = await db.query(
      'SELECT HEX(PhPhoto) AS photo FROM Photos JOIN Entries ON EnId = PhEnId WHERE EnTournament = ? AND EnCode = ?',
      [sent.toId, archer!.EnCode!],
    )
    expect(photos).toEqual([{ photo: '0027FF' }])
  }
  // An ordinary change under the new id reaches the web at once, which shows that the competition
  // is linked after being sent.
  await computer.create('tournament').updateTournament(sent.toId, { name: 'Renamed' })
  expect(await web.query('SELECT ToName FROM Tournament WHERE ToId = ?', [sent.toId])).toEqual([{ ToName: 'Renamed' }])
})

test('people sign in without the web once they have done so with it, and as who they are there', async () => {
  // Gives the name and whether the sign-in was made offline, or just the code of the refusal.
  const login = async (user: string, typed = 'correct horse') => {
    const answer = await computer.remote.authLogin({ user, password: typed })
    return answer.ok ? [answer.data.state?.user?.user, answer.data.state?.offline] : answer.code
  }
  expect(await login('bob', 'wrong')).toBe('LOGIN_FAILED')
  // Has to come before the network turns: only a sign-in that the web has confirmed leaves
  // something here to compare with later.
  expect(await login('bob')).toEqual(['bob', false])
  await network.turn('portal')
  // Typed with a capital and a space behind it, and still the same user, under the name that the
  // web has for him.
  expect(await login('Bob ')).toEqual(['bob', true])
  expect(await login('bob', 'wrong')).toBe('LOGIN_FAILED')
  // Eve has never signed in on this computer, so nothing here can tell whether her password is
  // right. She gets another code than somebody who has mistyped his.
  expect(await login('eve')).toBe('NEVER_SIGNED_IN')
  const { state } = await dataOf(computer.remote.authState())
  expect(state).toMatchObject({ user: { user: 'bob' }, access: { features: { results: true } }, desktopLinked: true })
  const [kept] = await here.query<{ Token: Uint8Array; PasswordHash: string }>(
    "SELECT Token, PasswordHash FROM MwSyncUser WHERE UserName = 'bob'",
  )
  // Neither the token nor the password is stored as it came: the token is sealed, and the password
  // is a scrypt hash. Two hex digits make a byte, so its parts have 16 and 32 bytes.
  expect([new TextDecoder().decode(kept!.Token), kept!.PasswordHash]).toEqual([
    expect.stringMatching(/^sealed:/),
    expect.stringMatching(/^scrypt\$[\da-f]{32}\$[\da-f]{64}$/),
  ])
})
