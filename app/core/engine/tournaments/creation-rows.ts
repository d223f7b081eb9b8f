/*
 * Makes full database rows from the sparse rows of a rule template. Each row first has its
 * placeholders filled and its nulls dropped, then gets what its table takes from the competition,
 * and rowOf completes it by the table's columns. What the template says wins over what the
 * competition offers, except for the competition's id, which is always set here.
 */
import type { SqlValue } from '../../db/database'
import { rowOf } from '../../db/rows'
import { ianseoTables, type Row, type Table, ZERO_TIME } from '../../db/schema'
import { DISTANCES } from '../../db/schema/columns'
import type { RowValues } from '../../db/statements'
import { badRequest } from '../../errors'
import { EXTRA_TABLES, type RuleTemplate } from '../rules/rule-template'
import type { TournamentDetails } from './tournament-details'

/** The tables that a rule set may fill. */
const FILLABLE_TABLES: readonly string[] = [
  'Divisions',
  'Classes',
  'TargetFaces',
  'TournamentDistances',
  'Events',
  'EventClass',
  'DistanceInformation',
  'Session',
  'SubClass',
  ...EXTRA_TABLES,
]

/** Names the rule set that a competition's rules came from, as Ianseo does. */
export const buildTourRulesValue = ({ ToLocRule, ToTypeName, ToTypeSubRule }: TournamentDetails) =>
  [ToLocRule, ToTypeName, ToTypeSubRule]
    .map((part) => part.trim())
    .filter(Boolean)
    .join('|')

/** What rows take from their competition where the rule set leaves it out. */
const COMPLETIONS: Record<string, (row: RowValues, tournament: TournamentDetails) => RowValues> = {
  Events: (_, { ToTieBreaker3, ToTieBreaker3Chars }) => ({
    EvTieBreaker3: ToTieBreaker3,
    EvTieBreaker3Chars: ToTieBreaker3Chars,
  }),
  TargetFaces(row, tournament) {
    // Settled first because the columns for each distance repeat them: a row with TfGoldsChars 'L'
    // gets 'L' in TfGoldsChars1 too, unless it names that column itself. An empty text counts as
    // given.
    const letters = {
      TfGoldsChars: row.TfGoldsChars ?? tournament.ToGoldsChars,
      TfXNineChars: row.TfXNineChars ?? tournament.ToXNineChars,
      TfTieBreaker3Chars: row.TfTieBreaker3Chars ?? tournament.ToTieBreaker3Chars,
    }
    return {
      TfDefault: '0',
      TfGolds: tournament.ToGolds,
      TfXNine: tournament.ToXNine,
      TfTieBreaker3: tournament.ToTieBreaker3,
      TfWaTarget: row.TfT1 || row.TfT2 || 0,
      ...letters,
      ...Object.fromEntries(
        [...DISTANCES].flatMap((distance) =>
          Object.entries(letters).map(([column, value]) => [column + distance, value]),
        ),
      ),
    }
  },
  // A maximum of 0 in the competition means it is worked out at 10 points an arrow; missing ends
  // or arrows make it 0.
  DistanceInformation: ({ DiEnds, DiArrows }, { ToMaxDistScore, ToWhenFrom }) => ({
    DiMaxpoints: ToMaxDistScore || 10 * Number(DiEnds ?? 0) * Number(DiArrows ?? 0),
    DiDay: ToWhenFrom,
  }),
  Session: (_, { ToWhenFrom }) => ({
    SesDtStart: `${ToWhenFrom} ${ZERO_TIME}`,
    SesDtEnd: `${ToWhenFrom} ${ZERO_TIME}`,
  }),
}

/** What the placeholders of a template stand for. */
export type Variables = Record<string, SqlValue>

/**
 * The dates go by two names, so {StartDate} and {ToWhenFrom} give the same text.
 */
export const variablesOf = ({ ToId, ToCode, ToName, ToNameShort, ToWhenFrom, ToWhenTo }: TournamentDetails) => ({
  ToId,
  ToCode,
  ToName,
  ToNameShort,
  ToWhenFrom,
  ToWhenTo,
  StartDate: ToWhenFrom,
  EndDate: ToWhenTo,
})

/** The values that a row has, with those placeholders filled that stand for something. */
export function replacePlaceholders(row: object, variables: Variables): RowValues {
  // Unknown marks stay as written: for ToId 7 and ToCode CUP26, '{ToId}-{ToCode} {Nobody}' becomes
  // '7-CUP26 {Nobody}'.
  const fill = (text: string) =>
    text.replace(/\{(\w+)\}/g, (mark, name) => (Object.hasOwn(variables, name) ? String(variables[name]) : mark))
  // Nulls must go, or they would later overwrite the values taken from the competition. What is
  // not text becomes a number.
  return Object.fromEntries(
    Object.entries(row).flatMap(([column, value]) =>
      value === null || value === undefined ? [] : [[column, typeof value === 'string' ? fill(value) : Number(value)]],
    ),
  )
}

function enrichRuleTemplateRow(table: string, row: RowValues, tournament: TournamentDetails): RowValues {
  const columns = ianseoTables[table]!
  // Column prefixes differ by table, so the column is found by its ending, as ClTournament is by
  // 'Tournament'.
  const columnOf = (ending: string) => Object.keys(columns).find((column) => column.endsWith(ending))
  const stamp = columnOf('TourRules')
  // Later entries win: the template's row may replace the stamp and the completions, but a
  // ClTournament of 8 still becomes the competition's own id.
  const values: RowValues = {
    ...(stamp && { [stamp]: buildTourRulesValue(tournament) }),
    ...COMPLETIONS[table]?.(row, tournament),
    ...row,
    [columnOf('Tournament')!]: tournament.ToId,
  }
  return rowOf(columns, values as Row<Table>)
}

/** The rows that a template makes for a competition, whole, by table. */
export function rowsOfTemplate(
  { tables }: RuleTemplate,
  tournament: TournamentDetails,
  variables: Variables = variablesOf(tournament),
): Record<string, RowValues[]> {
  // Entries that are no lists are passed over, but a list under an unknown name is refused, even
  // an empty one.
  const lists = Object.entries(tables ?? {}).filter(([, rows]) => Array.isArray(rows))
  const filled = lists.map(([name, rows]: [string, object[]]) => {
    const table = name === 'Sessions' ? 'Session' : name
    if (!FILLABLE_TABLES.includes(table)) throw badRequest(`A rule set has no table ${name}`)
    return [
      table,
      rows.map((row) => enrichRuleTemplateRow(table, replacePlaceholders(row, variables), tournament)),
    ] as const
  })
  return Object.fromEntries(filled)
}
