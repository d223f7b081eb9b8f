import { groupBy } from '../../collections'
import { compareText } from '../names'
import type { Registration, RosterRow, SessionPlaces, SessionRegistrations } from './registration'

const ORDER = ['QuTargetNo', 'QuLetter', 'EnFirstName', 'EnName'] as const

export const compareRosterRows = (a: RosterRow, b: RosterRow) =>
  ORDER.map((column) => compareText(a[column], b[column])).find(Boolean) ?? 0

/** Whether an archer's session is gone, or was never named. A competition without sessions takes any number for one. */
export const isWithoutSession = (
  sessions: readonly Pick<SessionPlaces, 'SesOrder'>[],
  { QuSession }: Pick<Registration, 'QuSession'>,
) => !QuSession || (sessions.length > 0 && !sessions.some(({ SesOrder }) => SesOrder === QuSession))

/**
 * The archers of each session, and last, as session 0, those who are in none. A competition without sessions has those
 * that its archers are registered in.
 */
export function rosterOf(
  sessions: readonly Pick<SessionPlaces, 'SesOrder' | 'SesName'>[],
  rows: readonly RosterRow[],
): SessionRegistrations[] {
  const bySession = groupBy(rows, (row) => (isWithoutSession(sessions, row) ? 0 : row.QuSession))
  // Coaches and officials belong to no session.
  const left = bySession.get(0)?.filter(({ EnAthlete }) => EnAthlete === 1) ?? []
  bySession.set(0, left)
  const unnamed = [...bySession.keys()].filter(Boolean).sort((a, b) => a - b)
  return [
    ...(sessions.length ? sessions : unnamed.map((SesOrder) => ({ SesOrder, SesName: '' }))),
    ...(left.length ? [{ SesOrder: 0, SesName: '' }] : []),
  ].map(({ SesOrder, SesName }) => ({
    session: SesOrder,
    name: SesName,
    archers: (bySession.get(SesOrder) ?? []).toSorted(compareRosterRows),
  }))
}
