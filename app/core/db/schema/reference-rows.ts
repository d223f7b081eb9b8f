import type { RowValues } from '../statements'
import { grids } from './brackets'
import { targets } from './target-faces'

const rows = (columns: string[], ...values: (string | number)[][]): RowValues[] =>
  values.map((row) => Object.fromEntries(columns.map((column, index) => [column, row[index] ?? null])))

/**
 * A phase with byes names the bracket that it is played in, others have the level -1. Individual events use the
 * phases with bit 1 and team events those with bit 2; some belong to one federation's rules.
 */
const phases = rows(
  ['PhId', 'PhDescr', 'PhLevel', 'PhIndTeam', 'PhRuleSets'],
  [0, 'Final', -1, 3, ''],
  [1, 'BronzeFinal', 0, 3, ''],
  [2, 'SemiFinal', -1, 3, ''],
  [4, '4Final', -1, 3, ''],
  [8, '8Final', -1, 3, ''],
  [12, '12Final', 16, 2, ''],
  [16, '16Final', -1, 3, ''],
  [24, '24Final', 32, 1, ''],
  [32, '32Final', -1, 1, ''],
  [48, '48Final', 64, 1, ''],
  [64, '64Final', -1, 1, ''],
  [7, '7final', 8, 1, 'FR'],
  [14, '14final', 16, 1, 'FR'],
)

/** Why an archer did not finish: 5 and 7 did not finish, 10 did not start, 15 and 20 disqualified. */
const irmTypes = rows(['IrmId', 'IrmShowRank'], [0, 1], [5, 1], [7, 1], [10, 0], [15, 0], [20, 0])

/** Lists of officials start with the highest `ItJudge`; the lowest above 0 stands in for an absent chairman. */
const involvedTypes = rows(
  ['ItId', 'ItDescription', 'ItJudge'],
  [1, 'Judge', 2],
  [5, 'ChairmanJudge', 3],
  [10, 'Jury', 0],
  [20, 'ChairmanJudgeDeputy', 1],
  [30, 'Speaker', 0],
  [40, 'OrgResponsible', 0],
)

const tournamentTypes = rows(
  ['TtId', 'TtType', 'TtDistance', 'TtOrderBy'],
  [3, 'Type_70m Round', 2, 1],
  [1, 'Type_1440 Round', 4, 2],
  [2, 'Type_2x1440 Round', 8, 3],
  [4, 'Type_Half 1440 Round', 4, 4],
  [5, 'Type_900 Round', 3, 5],
  [6, 'Type_Indoor 18', 2, 6],
  [7, 'Type_Indoor 25', 2, 7],
  [8, 'Type_Indoor 25+18', 4, 8],
  [9, 'Type_Field 12+12', 1, 9],
  [12, 'Type_2xField 12+12', 2, 10],
  [10, 'Type_Field 24+24', 2, 11],
  [11, 'Type_3D', 1, 12],
  [13, 'Type_2x3D', 2, 13],
  [48, 'Type_Run Archery', 1, 14],
  [50, 'Type_Beursault', 1, 15],
)

/** What a new database starts with, by table. */
export const referenceRows: Record<string, RowValues[]> = {
  Grids: grids,
  Phases: phases,
  IrmTypes: irmTypes,
  InvolvedType: involvedTypes,
  TourTypes: tournamentTypes,
  Targets: targets,
}
