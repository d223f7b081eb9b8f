import { describe, expect, test } from 'vitest'
import { createCompetition, insertCompetition } from '../../../../tests/support/competition'
import { DIALECTS, useDatabase } from '../../../../tests/support/databases'
import { createScorekeeper } from '../../../../tests/support/scorekeeper'
import { createRandom, shoot } from '../../../../tests/support/shooting'
import { groupBy, sum } from '../../collections'
import type { QualificationsRow } from '../../db/schema'
import { recomputeQualificationRanking } from '../ranking/qualification-ranking.store'
import { createResultsStore } from '../results/results.store'
import { createDevicesStore } from './devices.store'

const ARCHERS = 80
const ENDS = 6
const ARROWS = 6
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
    const expected = new Map(cards.map(({ QuId }) => [QuId, ['', '']]))
    const targets = groupBy(cards, ({ QuSession, QuTarget }) => `${QuSession}/${QuTarget}`)
    const devices = await Promise.all(
      [...targets.values()].map(async (archers, index) => {
        const { QuSession, QuTarget } = archers[0]!
        const code = index.toString(36).padStart(4, '0').toUpperCase()
        const target = { IskDvTournament: 1, IskDvTarget: String(QuTarget), IskDvSchedKey: `Q${QuSession}` }
        return { archers, device: await scorekeeper.register(code, target) }
      }),
    )
    const typed = devices.slice(5, 10).map(({ archers }) => archers[2]!.QuId)
    const write = (id: number, distance: number, end: number, arrows: string) => {
      const shot = expected.get(id)!
      const start = (end - 1) * ARROWS
      shot[distance - 1] = shot[distance - 1]!.slice(0, start).padEnd(start) + arrows
    }

    /** Somebody turns the first arrow of the archer's last imported end into a miss, on a phone. */
    async function correctByPhone({ QuId }: QualificationsRow, distance: 1 | 2) {
      const [card] = await db.query<QualificationsRow>('SELECT * FROM Qualifications WHERE QuId = ?', [QuId])
      const stored = card![`QuD${distance}Arrowstring`].trimEnd()
      if (!stored) return
      const place = stored.length - ARROWS + 1
      const was = { arrows: { [place]: stored[place - 1]! } }
      await resultsStore.setArrowString(1, { QuId, serie: distance, arrows: { [place]: 'A' }, was })
      const shot = expected.get(QuId)!
      const all = shot[distance - 1]!
      shot[distance - 1] = `${all.slice(0, place - 1)}A${all.slice(place)}`
    }

    for (const distance of [1, 2] as const) {
      for (let end = 1; end <= ENDS; end++) {
        if (distance === 1 && (end === 3 || end === 5)) await devicesStore.toggleLock({ ...competition, key: 'Q|1|1' })
        const enter = ({ archers, device }: (typeof devices)[number], isCorrection: boolean) => {
          for (const { QuId, QuSession: session, QuTarget: target, QuLetter: letter } of archers) {
            if (isCorrection && letter !== 'A') continue
            const arrows = shoot(random, 2, ARROWS)
            device.enter({ session, target, letter, distance, end, arrows })
            write(QuId, distance, end, arrows)
          }
        }
        const score = async (target: (typeof devices)[number]) => {
          target.device.isOnline = random() > 0.2
          enter(target, false)
          await target.device.poll()
          enter(target, true)
          await target.device.poll()
        }
        // Where a tablet is silent, the office types from paper.
        const isTyping = distance === 2 && end === 4
        const typing = isTyping ? typed.map((QuId) => resultsStore.set(1, { QuId, QuD2Score: TYPED })) : []
        const phones = devices.slice(0, 3).map(({ archers }) => correctByPhone(archers[1]!, distance))
        await Promise.all([...devices.map(score), devicesStore.importNow(competition), ...phones, ...typing])
      }
    }
    for (const { device } of devices) {
      device.isOnline = true
      expect(await device.poll()).toBe(0)
    }
    await devicesStore.importNow(competition)

    const stored = await readCards()
    const arrowsOf = (card: QualificationsRow) =>
      [card.QuD1Arrowstring, card.QuD2Arrowstring].map((text) => text.trimEnd())
    const isTyped = ({ QuId }: QualificationsRow) => typed.includes(QuId)
    for (const id of typed) expected.delete(id)
    const byDevices = stored.filter((card) => !isTyped(card))
    expect(new Map(byDevices.map((card) => [card.QuId, arrowsOf(card)]))).toEqual(expected)
    expect(new Set(stored.filter(isTyped).map(({ QuD2Score }) => QuD2Score))).toEqual(new Set([TYPED]))
    const { pendingRows, refused } = await devicesStore.importStatus(competition)
    expect(sum(refused.map(({ ends }) => ends.length))).toBe(pendingRows)
    expect(refused.map(({ reason }) => reason)).toEqual(typed.map(() => 'typed'))
    await recomputeQualificationRanking(db, 1)
    const ranks = (rows: readonly QualificationsRow[]) => rows.map(({ QuScore, QuClRank }) => [QuScore, QuClRank])
    expect(ranks(await readCards())).toEqual(ranks(stored))
  })
})
