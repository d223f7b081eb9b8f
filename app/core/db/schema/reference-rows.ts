import type { RowValues } from '../statements'
import { grids } from './brackets'
import type { PhasesRow } from './reference'

/** A phase of `level` −1 is played in its own bracket; others fill part of a larger one. `events`: 1 individual, 2 team, 3 both. */
const phase = (id: number, name: string, level: number, events: number, ruleSet = ''): PhasesRow => ({
  PhId: id,
  PhDescr: name,
  PhLevel: level,
  PhIndTeam: events,
  PhRuleSets: ruleSet,
})

const phases = [
  phase(0, 'Final', -1, 3),
  phase(1, 'BronzeFinal', 0, 3),
  phase(2, 'SemiFinal', -1, 3),
  phase(4, '4Final', -1, 3),
  phase(8, '8Final', -1, 3),
  phase(12, '12Final', 16, 2),
  phase(16, '16Final', -1, 3),
  phase(24, '24Final', 32, 1),
  phase(32, '32Final', -1, 1),
  phase(48, '48Final', 64, 1),
  phase(64, '64Final', -1, 1),
  phase(7, '7final', 8, 1, 'FR'),
  phase(14, '14final', 16, 1, 'FR'),
]

/** The rows that a new database starts with, by table. */
export const referenceRows: Record<string, RowValues[]> = { Grids: grids, Phases: phases }
