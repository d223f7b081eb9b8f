import { groupBy } from '../../collections'
import { folded } from '../../db/folded'
import type { EntriesRow, QualificationsRow } from '../../db/schema'
import { STATUS_WITHDRAWN } from './licence-statuses'
import { compareParticipationRegistrations } from './participation-flags'

/** A registration as the checks look at it. */
export type CheckedRegistration = Pick<
  EntriesRow & QualificationsRow,
  | ('EnId' | 'EnCode' | 'EnFirstName' | 'EnName' | 'EnDivision' | 'EnClass' | 'EnAgeClass' | 'EnIndFEvent')
  | ('EnAthlete' | 'EnStatus' | 'QuSession' | 'QuTarget' | 'QuLetter')
> & {
  CoCode: string
  /** The codes of his category that the competition's rules do not have, or not any more. */
  unknownCodes: string[]
}

/** Who has no licence is known by his registration alone. */
const archerOf = ({ EnCode, EnId }: CheckedRegistration) => EnCode.trim() || EnId

const groupsBy = (rows: readonly CheckedRegistration[], valuesOf: (row: CheckedRegistration) => unknown[]) =>
  [...groupBy(rows, (row) => folded(valuesOf(row).join('|'))).values()].filter(({ length }) => length > 1)

/** Of an archer's shoots of a category, the first one alone leads to the finals, unless he stays out of them. */
function finalsChanges(group: readonly CheckedRegistration[]) {
  if (!group.some(({ EnIndFEvent }) => EnIndFEvent)) return []
  return group.toSorted(compareParticipationRegistrations).flatMap(({ EnId, EnIndFEvent }, index) => {
    const value = Number(index === 0)
    return EnIndFEvent === value ? [] : [{ enId: EnId, value }]
  })
}

/** What is wrong with the registrations of a competition, each with those whom it concerns. */
export function checkRegistrations(rows: readonly CheckedRegistration[]) {
  const archers = rows.filter(({ EnAthlete }) => EnAthlete === 1)
  const shoots = groupsBy(archers, (row) => [archerOf(row), row.EnDivision, row.EnClass])
  const placed = archers.filter(({ QuTarget, QuLetter }) => QuTarget > 0 && QuLetter.trim())
  return {
    /** The changes that mend who takes part in the individual finals. */
    finals: shoots.flatMap(finalsChanges),
    /** Archers who are in one session more than once. */
    doubled: groupsBy(archers, (row) => [archerOf(row), row.QuSession]),
    incomplete: archers.filter(({ unknownCodes }) => unknownCodes.length),
    unplaced: archers.filter((row) => !placed.includes(row) && row.EnStatus !== STATUS_WITHDRAWN),
    /** Archers who share a place. */
    crowded: groupsBy(placed, ({ QuSession, QuTarget, QuLetter }) => [QuSession, QuTarget, QuLetter]),
  }
}
