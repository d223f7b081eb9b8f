import type { Fields } from '../../../../core/records'

const TABLES = [
  'Divisions',
  'Classes',
  'SubClass',
  'Events',
  'EventClass',
  'TournamentDistances',
  'DistanceInformation',
  'TargetFaces',
  'Eliminations',
  'RoundRobinLevel',
  'RoundRobinGroup',
  'RoundRobinGrids',
] as const

const TOURNAMENT_COLUMNS = [
  'ToNumDist',
  'ToNumEnds',
  'ToMaxDistScore',
  'ToGolds',
  'ToXNine',
  'ToCategory',
  'ToElabTeam',
  'ToElimination',
  'ToDouble',
]

/** The competition that a row belongs to, and the set that it came from. */
const isIgnored = (column: string) => /Tournament$|TourRules$/.test(column) || column === 'SesName'

/** One edition, or a set, may hold a number as a text. */
const comparable = (value: unknown) => JSON.stringify(value === null ? null : String(value))

/** A row may leave out what its set does not decide, or what the collector does not keep. */
function differences(expected: Fields, created: Fields): string[] {
  const shared = Object.keys(expected).filter((column) => column in created && !isIgnored(column))
  return shared
    .map((column) => [column, comparable(expected[column]), comparable(created[column])] as const)
    .filter(([, before, after]) => before !== after)
    .map(([column, before, after]) => `${column}: ${before} -> ${after}`)
}

type Tables = { [Table in (typeof TABLES)[number]]?: readonly object[] } & { Tournament: object }

function compareTable(table: string, expected: readonly object[] = [], created: readonly object[] = []): string[] {
  const isShort =
    expected.length !== created.length ? [`${table}: ${expected.length} rows expected, ${created.length} created`] : []
  const pairs = expected.slice(0, created.length)
  return [
    ...isShort,
    ...pairs.flatMap((row, index) =>
      differences(row as Fields, created[index] as Fields).map((difference) => `${table}[${index}].${difference}`),
    ),
  ]
}

/** Tells in which rows two competitions differ. */
export function compareTables(expected: Tables, created: Tables): string[] {
  const details = ({ Tournament }: Tables) =>
    Object.fromEntries(TOURNAMENT_COLUMNS.map((column) => [column, (Tournament as Fields)[column] ?? '']))
  return [
    ...TABLES.flatMap((table) => compareTable(table, expected[table], created[table])),
    ...differences(details(expected), details(created)).map((difference) => `Tournament.${difference}`),
  ]
}
