import { groupBy } from '../../collections'
import { compareText } from '../names'
import type { RosterRow, SessionPlaces, SessionRegistrations } from './registration'

const ORDER = ['QuTargetNo', 'QuLetter', 'EnFirstName', 'EnName'] as const

export const compareRosterRows = (a: RosterRow, b: RosterRow) =>
  ORDER.map((column) => compareText(a[column], b[column])).find(Boolean) ?? 0

/** The archers of each session. A competition without sessions has those that its archers are registered in. */
export function rosterOf(
  sessions: readonly Pick<SessionPlaces, 'SesOrder' | 'SesName'>[],
  rows: readonly RosterRow[],
): SessionRegistrations[] {
  const bySession = groupBy(rows, ({ QuSession }) => QuSession)
  const unnamed = [...bySession.keys()].sort((a, b) => a - b).map((SesOrder) => ({ SesOrder, SesName: '' }))
  return (sessions.length ? sessions : unnamed).map(({ SesOrder, SesName }) => ({
    session: SesOrder,
    name: SesName,
    archers: (bySession.get(SesOrder) ?? []).toSorted(compareRosterRows),
  }))
}
