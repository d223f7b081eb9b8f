/*
 * Plays whole days of scoring against the devices and results stores, on each database dialect in
 * turn, and checks that no arrow is lost, doubled or put on another card. Simulated devices take
 * ends and send them when polled, importNow moves what arrived onto the cards, and phones or the
 * office write to the same cards through the results store. Each test keeps its own record of what
 * was shot, outside the database, and updates it together with each entry; the last comparisons
 * rest on that record. The first test lets writers collide, the second settles refused ends from
 * paper.
 */
import { describe, expect, test } from 'vitest'
import { createCompetition, insertCompetition } from '../../../../tests/support/competition'
import { DIALECTS, useDatabase } from '../../../../tests/support/databases'
import { createScorekeeper } from '../../../../tests/support/scorekeeper'
import { createRandom, shoot } from '../../../../tests/support/shooting'
import { groupBy, sum } from '../../collections'
import type { EntriesRow, QualificationsRow } from '../../db/schema'
import { placeLabel } from '../names'
import { recomputeQualificationRanking } from '../ranking/qualification-ranking.store'
import { createResultsStore } from '../results/results.store'
import { createDevicesStore } from './devices.store'

const ARCHERS = 80
const ENDS = 6
const ARROWS = 6
/**
 * A total without arrows. Setting it on a distance makes the ends that devices send for that card
 * wait with the reason `typed`.
 */
const TYPED = 300
const competition = { tournamentId: 1 }

describe.each(DIALECTS)('on %s', (dialect) => {
  const db = useDatabase(dialect)
  const devicesStore = createDevicesStore(db)
  const resultsStore = createResultsStore(db)
  const readCards = () => db.query<QualificationsRow>('SELECT * FROM Qualifications ORDER BY QuId')

  test('every end of a day stands once and on its card, whatever devices, phones and the office do at once', async () => {
    await insertCompetition(db, createCompetition({ archers: ARCHERS, arrows: 0 }))
    const random = createRandom(7)
    const scorekeeper = createScorekeeper(db, 1)
    const cards = await readCards()
    // What each card should hold at the end, one arrow string for each of the two distances. It
    // follows the entries, never the database, so a lost import shows up as a difference.
    const expected = new Map(cards.map(({ QuId }) => [QuId, ['', '']]))
    // Session and target together make the key, since the same target number in two sessions is
    // shot by different archers and needs a device of its own.
    const targets = groupBy(cards, ({ QuSession, QuTarget }) => `${QuSession}/${QuTarget}`)
    const devices = await Promise.all(
      [...targets.values()].map(async (archers, index) => {
        const { QuSession, QuTarget } = archers[0]!
        // Base 36 keeps the code at four characters: index 10 gives 000A, index 36 gives 0010.
        const code = index.toString(36).padStart(4, '0').toUpperCase()
        const target = { IskDvTournament: 1, IskDvTarget: String(QuTarget), IskDvSchedKey: `Q${QuSession}` }
        return { archers, device: await scorekeeper.register(code, target) }
      }),
    )
    // The third archer on five targets. The phones below work on the first three targets, so a
    // card typed as a total is not corrected by phone as well.
    const typed = devices.slice(5, 10).map(({ archers }) => archers[2]!.QuId)
    const write = (id: number, distance: number, end: number, arrows: string) => {
      const shot = expected.get(id)!
      const start = (end - 1) * ARROWS
      // Cuts the string where this end starts, so entering an end a second time replaces it. For
      // end 3 the first 12 characters stay, padded with blanks if there are fewer, and the six new
      // arrows make 18. Later ends would be cut off, so ends have to come in ascending order.
      shot[distance - 1] = shot[distance - 1]!.slice(0, start).padEnd(start) + arrows
    }

    /** Somebody turns the first arrow of the archer's last imported end into a miss, on a phone. */
    async function correctByPhone({ QuId }: QualificationsRow, distance: 1 | 2) {
      const [card] = await db.query<QualificationsRow>('SELECT * FROM Qualifications WHERE QuId = ?', [QuId])
      const stored = card![`QuD${distance}Arrowstring`].trimEnd()
      if (!stored) return
      // Positions count from 1. With 12 arrows stored the last end starts at 7, which is index 6
      // in the string.
      const place = stored.length - ARROWS + 1
      // The arrow as it was read goes along with the change, because an import may write to the
      // card between this read and the write.
      const was = { arrows: { [place]: stored[place - 1]! } }
      await resultsStore.setArrowString(1, { QuId, serie: distance, arrows: { [place]: 'A' }, was })
      // Read only after the write has succeeded, so that what a device entered in the meantime is
      // kept in the record.
      const shot = expected.get(QuId)!
      const all = shot[distance - 1]!
      shot[distance - 1] = `${all.slice(0, place - 1)}A${all.slice(place)}`
    }

    for (const distance of [1, 2] as const) {
      for (let end = 1; end <= ENDS; end++) {
        // Toggled at end 3 and again at end 5, so ends 3 and 4 of the first distance are entered
        // under the lock and must still reach the cards afterwards.
        if (distance === 1 && (end === 3 || end === 5)) await devicesStore.toggleLock({ ...competition, key: 'Q|1|1' })
        const enter = ({ archers, device }: (typeof devices)[number], isCorrection: boolean) => {
          for (const { QuId, QuSession: session, QuTarget: target, QuLetter: letter } of archers) {
            if (isCorrection && letter !== 'A') continue
            // The devices share one random sequence and interleave, so which arrows a correction
            // draws can depend on timing. The record gets the very arrows that the device gets,
            // which keeps the comparison exact.
            const arrows = shoot(random, 2, ARROWS)
            device.enter({ session, target, letter, distance, end, arrows })
            write(QuId, distance, end, arrows)
          }
        }
        const score = async (target: (typeof devices)[number]) => {
          // Roughly one device in five is offline for an end. Its entries wait for a later poll.
          target.device.isOnline = random() > 0.2
          enter(target, false)
          await target.device.poll()
          // Archers with letter A get new arrows for the same end after the first poll, so an
          // import may already have written the earlier version.
          enter(target, true)
          await target.device.poll()
        }
        // Where a tablet is silent, the office types from paper.
        const isTyping = distance === 2 && end === 4
        const typing = isTyping ? typed.map((QuId) => resultsStore.set(1, { QuId, QuD2Score: TYPED })) : []
        const phones = devices.slice(0, 3).map(({ archers }) => correctByPhone(archers[1]!, distance))
        // Everything starts together on purpose. Each device enters its end before its first wait,
        // so the import and the phones run while polls are still under way.
        await Promise.all([...devices.map(score), devicesStore.importNow(competition), ...phones, ...typing])
      }
    }
    // Whatever was held back offline goes out now, and a poll has to return 0 before the final
    // import, or the comparison would run too early.
    for (const { device } of devices) {
      device.isOnline = true
      expect(await device.poll()).toBe(0)
    }
    await devicesStore.importNow(competition)

    const stored = await readCards()
    const arrowsOf = (card: QualificationsRow) =>
      [card.QuD1Arrowstring, card.QuD2Arrowstring].map((text) => text.trimEnd())
    const isTyped = ({ QuId }: QualificationsRow) => typed.includes(QuId)
    // Their second distance was replaced by a total, so their arrows are left out here and the
    // total is checked instead.
    for (const id of typed) expected.delete(id)
    const byDevices = stored.filter((card) => !isTyped(card))
    expect(new Map(byDevices.map((card) => [card.QuId, arrowsOf(card)]))).toEqual(expected)
    expect(new Set(stored.filter(isTyped).map(({ QuD2Score }) => QuD2Score))).toEqual(new Set([TYPED]))
    const { pendingRows, refused } = await devicesStore.importStatus(competition)
    expect(sum(refused.map(({ ends }) => ends.length))).toBe(pendingRows)
    // One refusal for each typed card and none for another reason: no other collision may leave an
    // end waiting.
    expect(refused.map(({ reason }) => reason)).toEqual(typed.map(() => 'typed'))
    await recomputeQualificationRanking(db, 1)
    const ranks = (rows: readonly QualificationsRow[]) => rows.map(({ QuScore, QuClRank }) => [QuScore, QuClRank])
    // The ranks that the imports left behind have to equal those of a full ranking. `stored` was
    // read before it, and both lists are in the order of QuId.
    expect(ranks(await readCards())).toEqual(ranks(stored))
  })

  test('over two days, who has the paper cards and the list of what waits gets every arrow right', async () => {
    // Thirty tablets with the letters A to D make 120 places, so 119 archers leave one free for
    // the move to 30D.
    await insertCompetition(db, createCompetition({ archers: 119, arrows: 0 }))
    const random = createRandom(11)
    const scorekeeper = createScorekeeper(db, 1)
    const people = await db.query<QualificationsRow & EntriesRow>(
      'SELECT * FROM Qualifications JOIN Entries ON EnId = QuId ORDER BY QuId',
    )
    /** What was shot, by archer, distance and end. */
    const paper = new Map<string, string>()
    const paperOf = (id: number, distance: number, end: number) => paper.get(`${id}/${distance}/${end}`)
    const placed = new Map(people.map((archer) => [placeLabel(archer), archer]))
    const tablets = await Promise.all(
      Array.from({ length: 30 }, (_, index) => {
        const target = { IskDvTournament: 1, IskDvTarget: String(index + 1), IskDvSchedKey: 'Q1' }
        return scorekeeper.register(String(index + 1).padStart(4, 'T'), target)
      }),
    )
    const tabletOn = (target: number) => tablets[target - 1]!

    const type = (QuId: number, distance: number, end: number, arrows: string) =>
      resultsStore.setArrowString(1, {
        QuId,
        serie: distance,
        arrows: Object.fromEntries([...arrows].map((arrow, index) => [ARROWS * (end - 1) + index + 1, arrow])),
      })
    const move = async (from: string, to: string) => {
      // Both are looked up before anything is written, since the first round of the loop
      // overwrites the entry of `to`. If nobody stands there, `from` is simply freed; otherwise
      // the two swap.
      const [archer, other] = [placed.get(from)!, placed.get(to)]
      for (const [place, one] of [[to, archer] as const, [from, other] as const]) {
        if (!one) {
          placed.delete(place)
          continue
        }
        const { 0: target, 1: letter } = place.split(/(?=[A-D])/) as [string, string]
        // Changes the row itself, so the next end is entered under the new target and letter.
        placed.set(place, Object.assign(one, { QuTarget: Number(target), QuLetter: letter }))
        const sql = 'UPDATE Qualifications SET QuTarget = ?, QuLetter = ? WHERE QuId = ?'
        await db.execute(sql, [Number(target), letter, one.QuId])
      }
    }

    /** Shoots an end, and enters it on the tablets as they understand it. */
    function shootEnd(distance: number, end: number, { setTo = {} as Record<number, number> } = {}) {
      for (const { QuId, QuTarget: target, QuLetter: letter } of placed.values()) {
        const arrows = shoot(random, 2, ARROWS)
        paper.set(`${QuId}/${distance}/${end}`, arrows)
        tabletOn(target).enter({ session: 1, target, letter, distance: setTo[target] ?? distance, end, arrows })
      }
    }

    const reasons: string[] = []
    /** Decides by the papers alone, and types what neither version has. */
    async function decide() {
      // Each round settles one refusal and reads the status anew, since a decision can change what
      // else waits. It ends only when nothing is refused.
      for (;;) {
        await devicesStore.importNow(competition)
        const [one] = (await devicesStore.importStatus(competition)).refused
        if (!one) return
        reasons.push(one.reason)
        const [end, arrows] = [one.ends[0]!, one.arrows[0]!]
        const cards = one.archers.map((archer) => {
          const { QuId } = placed.get(archer.place)!
          return { ...archer, QuId, shot: paperOf(QuId, one.distance, end) }
        })
        // The version from the tablet belongs to the archer whose paper shows the same arrows,
        // which need not be the one on whose place it was entered.
        const right = cards.find(({ shot }) => shot === arrows)
        if (right) await devicesStore.importNow({ ...competition, choices: [right.id] })
        else await devicesStore.discardPending({ ...competition, refused: [one.id] })
        const [own] = cards
        // After a discard the card may still be wrong, so the paper is typed unless the card
        // already agrees with it.
        if (!right && own?.shot && own.shot !== own.stands) await type(own.QuId, one.distance, end, own.shot)
      }
    }
    async function collect() {
      await Promise.all(tablets.map((tablet) => tablet.poll()))
      await devicesStore.importNow(competition)
    }

    for (let end = 1; end <= ENDS; end++) {
      if (end === 3) tabletOn(5).isOnline = false
      shootEnd(1, end)
      await collect()
      // The judge calls a miss, and on the tablet another arrow is corrected.
      if (end === 2) {
        const { QuId } = placed.get('3B')!
        const shot = paperOf(QuId, 1, 2)!
        await type(QuId, 1, 2, `A${shot.slice(1)}`)
        // With abcdef shot, the card now reads Abcdef, the tablet sends abcdeB and the paper says
        // AbcdeB. Neither version is right, so `decide` has to discard one and type the third.
        paper.set(`${QuId}/1/2`, `A${shot.slice(1, 5)}B`)
        const corrected = { distance: 1, end: 2, arrows: `${shot.slice(0, 5)}B` }
        tabletOn(3).enter({ session: 1, target: 3, letter: 'B', ...corrected })
      }
      // A silent tablet’s ends are typed from paper; one was entered wrongly there.
      if (end === 3 || end === 4) {
        for (const letter of 'ABCD') {
          const { QuId } = placed.get(`5${letter}`)!
          await type(QuId, 1, end, paperOf(QuId, 1, end)!)
        }
        if (end === 4) tabletOn(5).enter({ session: 1, target: 5, letter: 'C', distance: 1, end, arrows: 'BBBBBB' })
      }
    }
    await decide()

    for (let end = 1; end <= ENDS; end++) {
      // One tablet stands on the first day’s distance still.
      shootEnd(2, end, { setTo: end === 1 ? { 8: 1 } : {} })
      if (end === 2) {
        tabletOn(5).isOnline = true
        for (const letter of 'ABCD') {
          const arrows = paperOf(placed.get(`8${letter}`)!.QuId, 2, 1)!
          tabletOn(8).enter({ session: 1, target: 8, letter, distance: 2, end: 1, arrows })
        }
        // Offline before the collection, they keep this end under the old places. The archers move
        // afterwards, and the end arrives only then, with the reason `moved`.
        for (const target of [12, 20]) tabletOn(target).isOnline = false
      }
      if (end === 4) tabletOn(25).battery = 0
      await collect()
      if (end === 2) {
        await move('12A', '12B')
        await move('20D', '30D')
        for (const target of [12, 20]) tabletOn(target).isOnline = true
      }
      if (end === 4) await decide()
    }
    // The tablet with the empty battery hands over its card as text, which must fill all four
    // places without a refusal.
    expect(await devicesStore.importOffline({ ...competition, text: tabletOn(25).codeText(1) })).toMatchObject({
      refused: [],
      filled: [...'ABCD'].map((letter) => expect.stringContaining(`25${letter} `)),
    })
    await decide()

    const stored = await readCards()
    const shot = (id: number, distance: number) =>
      Array.from({ length: ENDS }, (_, index) => paperOf(id, distance, index + 1)).join('')
    // Compared untrimmed: each distance must be exactly 36 characters, with no gap or trailing
    // blank.
    expect(stored.map(({ QuD1Arrowstring, QuD2Arrowstring }) => [QuD1Arrowstring, QuD2Arrowstring])).toEqual(
      stored.map(({ QuId }) => [shot(QuId, 1), shot(QuId, 2)]),
    )
    expect(await devicesStore.importStatus(competition)).toMatchObject({ pendingRows: 0 })
    // Each of the three reasons has to occur at least once, and no other, which proves that the
    // staged mishaps really happened.
    expect(new Set(reasons)).toEqual(new Set(['corrected', 'nextDistance', 'moved']))
  })
})
