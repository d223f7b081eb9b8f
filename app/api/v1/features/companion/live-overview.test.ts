/*
 * Checks the live overview and the device alerts on rows made in memory, without a database.
 * Archers are built from a target and a number of arrows, and the overview derives ends, lateness,
 * planning and ties from them. A shared counter gives each archer a new id, so expected ids are
 * taken from the rows and not written out.
 */
import { describe, expect, test } from 'vitest'
import { rowOf } from '../../../../core/db/rows'
import { Entries } from '../../../../core/db/schema/participants'
import { Qualifications } from '../../../../core/db/schema/qualification'
import type { Device } from '../../../../core/engine/devices/monitor'
import type { CardRow } from '../../../../core/engine/zedazire/qualification-cards'
import { deviceAlerts, liveOverview } from './live-overview'

/** Each session has one distance of six ends of three. */
const layouts = [1, 2].map((DiSession) => ({ DiSession, DiDistance: 1, DiType: 'Q', DiEnds: 6, DiArrows: 3 }))
const sessions = [1, 2].map((SesOrder) => ({
  SesOrder,
  SesName: '',
  SesTar4Session: 10,
  SesDtStart: '2026-05-16 09:00:00',
}))

let id = 0
/** An archer with so many nines. */
const archer = (target: number, arrows: number, more: Partial<CardRow> = {}): CardRow => ({
  ...rowOf(Entries, { EnId: ++id, EnDivision: 'CL', EnClass: 'S1F', EnFirstName: `A${id}`, EnAthlete: 1 }),
  ...rowOf(Qualifications, {
    QuId: id,
    QuSession: 1,
    QuTarget: target,
    QuLetter: 'A',
    QuScore: 9 * arrows,
    QuD1Score: 9 * arrows,
    QuD1Hits: arrows,
    QuD1Arrowstring: 'J'.repeat(arrows),
  }),
  ...more,
})
/**
 * Without a session the overview picks the current one itself.
 */
const overviewOf = (rows: CardRow[], session?: number) =>
  liveOverview({ rows, layouts, sessions, clubs: new Map(), session })

const DNS = { QuIrmType: 10 }

test('a target that is two ends behind is late, at the pace of its slowest archer', () => {
  // Ends are whole threes of arrows: 15 and 17 give 5, 11 gives 3, 12 gives 4. Target 2 goes by
  // its 3 and is 2 behind the leader, so late; target 3 is 1 behind and is not. Target 0 counts as
  // no place.
  const { current, planning } = overviewOf([archer(1, 15), archer(2, 17), archer(2, 11), archer(3, 12), archer(0, 0)])
  expect(current).toMatchObject({
    session: 1,
    leaderEnds: 5,
    ends: 6,
    late: [2],
    unplaced: [{ seat: null }],
    targets: [{ behind: 0 }, { ends: 3, behind: 2, archers: [{ ends: 5 }, { ends: 3 }] }, { ends: 4, behind: 1 }],
  })
  expect(planning).toMatchObject([{ status: 'running', archers: 5, placed: 4 }, { status: 'empty' }])
})

test('who does not shoot any more holds up neither a target nor the day', () => {
  // The third archer has a score for the distance but no arrows, and target 2 still counts as six
  // ends.
  const done = [archer(1, 18), archer(1, 0, DNS), archer(2, 0, { QuD1Score: 150, QuD1Status: 1, QuScore: 150 })]
  const later = archer(1, 0, { QuSession: 2 })
  const rows = [...done, archer(2, 0, { EnStatus: 5 }), archer(3, 0, DNS), later]
  // Five rows in session 1 give four placed, all four complete, so the day moves on to session 2.
  expect(overviewOf(rows).planning).toMatchObject([{ status: 'done', placed: 4, complete: 4 }, { status: 'upcoming' }])
  expect(overviewOf(rows).current).toMatchObject({ session: 2 })
  const { current, next } = overviewOf(rows, 1)
  expect(current).toMatchObject({ targets: [{ ends: 6 }, { ends: 6 }, { complete: true, behind: 0 }], late: [] })
  expect(next).toMatchObject({ session: 2, targets: [{ target: 1, archers: [{ id: later.EnId, seat: '1A' }] }] })
  expect(overviewOf(done).current).toMatchObject({ session: 2, targets: [] })
})

describe('a tie', () => {
  const level = [archer(1, 18), archer(1, 18), archer(2, 18)]

  test('is what neither score nor golds nor X can part', () => {
    // One gold more puts this archer first on the same 162 points, so the tie starts at rank 2.
    const best = archer(3, 18, { QuGold: 1 })
    expect(overviewOf([...level, best]).ties).toMatchObject([
      { rank: 2, podium: true, groupComplete: true, score: 162, archers: level.map(({ EnId }) => ({ id: EnId })) },
    ])
    expect(overviewOf([archer(1, 18, { EnClass: 'S1H' }), archer(1, 18)]).ties).toEqual([])
  })

  test('is behind whoever has retired with more, and not behind who is disqualified', () => {
    const rankBehind = (QuIrmType: number) =>
      overviewOf([...level, archer(3, 18, { QuGold: 1, QuIrmType })]).ties.map(({ rank }) => rank)
    // With 5 the better archer keeps the first place and the tie stays at rank 2; with 15 the
    // place is given up and the tie moves to 1.
    expect([rankBehind(5), rankBehind(15)]).toEqual([[2], [1]])
  })

  test('is provisional while somebody shoots, and not for who left', () => {
    const isFinal = (other: CardRow) => overviewOf([...level, other]).ties.map(({ groupComplete }) => groupComplete)
    // With 17 arrows of 18 one is still to come, which keeps the whole group provisional.
    expect(isFinal(archer(3, 17))).toEqual([false])
    expect(isFinal(archer(3, 18, DNS))).toEqual([true])
  })
})

test('devices that need somebody are named with the reason', () => {
  const now = Date.parse('2026-05-16T10:00:00Z')
  const device = (changes: Partial<Device>) =>
    ({
      label: 'Target 1',
      targetNo: '001',
      active: true,
      connected: true,
      battery: null,
      lastSeenAt: '2026-05-16T09:59:00.000Z',
      ...changes,
    }) as Device
  // The inactive device is left out, hence 3 of 4. Last seen 200 seconds before now is quiet, 60
  // seconds is not. A battery at 15 that is charging gives no reason, one at 19 that is not
  // charging does.
  const { total, alerts } = deviceAlerts(
    [
      device({}),
      device({ active: false, connected: false }),
      device({ lastSeenAt: '2026-05-16T09:56:40.000Z', battery: { level: 15, charging: true } }),
      device({ connected: false, battery: { level: 19, charging: false } }),
    ],
    now,
  )
  expect([total, alerts.map(({ reasons, battery }) => [battery, ...reasons])]).toEqual([
    3,
    [
      [15, 'quiet'],
      [19, 'disconnected', 'battery'],
    ],
  ])
})
