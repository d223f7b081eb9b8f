/*
 * Builds one sheet of league standings and hands it to either the CSV or the workbook exporter, so
 * both formats carry the same rows and columns. Cells meet their columns by key, which is why a
 * stage's key is put together the same way in the rows and in the column list.
 */
import { csvExport, workbookExport } from '../../spreadsheets'
import type { Sheet } from '../../workbook'
import type { LeagueStage } from './league-settings'

interface Row {
  rank: number
  teamName: string
  coCode: string
  categoryKey: string
  total: number
  stages: Readonly<Record<number, { total: number }>>
}
interface Group {
  categoryKey: string
  label: string
  rows: readonly Row[]
}
type Stages = readonly Pick<LeagueStage, 'order' | 'label'>[]

const fileNameOf = (leagueName: string) =>
  leagueName
    .replace(/[^\w\s-]/g, '')
    .trim()
    .replace(/\s+/g, '_') || 'league-standings'

/** The standings category below category. */
function standingsSheet(groups: readonly Group[], stages: Stages): Sheet {
  // A title row borrows the first two columns: the label stands under Rank and the count, such as
  // "(12)", under Team. Its kind has no column of its own, and ranked rows carry none. A stage
  // without a result counts as 0.
  const rows = groups
    .filter(({ rows }) => rows.length)
    .flatMap(({ label, categoryKey, rows }) => [
      { kind: 'group', rank: label || categoryKey, teamName: `(${rows.length})` },
      ...rows.map(({ rank, teamName, coCode, categoryKey, total, stages: shot }) => ({
        rank,
        teamName,
        coCode,
        categoryKey,
        total,
        ...Object.fromEntries(stages.map(({ order }) => [`stage_${order}`, shot[order]?.total ?? 0])),
      })),
      { kind: 'blank' },
    ])
  // Slicing drops the blank row behind the last group, and leaves an empty list empty.
  return {
    name: 'Standings',
    columns: [
      { key: 'rank', header: 'Rank' },
      { key: 'teamName', header: 'Team' },
      { key: 'coCode', header: 'Club' },
      { key: 'categoryKey', header: 'Category' },
      ...stages.map(({ order, label }) => ({ key: `stage_${order}`, header: label || `Manche ${order}` })),
      { key: 'total', header: 'Total' },
    ],
    rows: rows.slice(0, -1),
  }
}

/** The standings for spreadsheet programs, as CSV. */
export const buildLeagueStandingsCsv = (groups: readonly Group[], stages: Stages, leagueName = '') =>
  csvExport(fileNameOf(leagueName), standingsSheet(groups, stages))

/** The standings as a workbook, with the categories in bold. */
export const buildLeagueStandingsXlsx = (groups: readonly Group[], stages: Stages, leagueName = '') =>
  workbookExport(fileNameOf(leagueName), standingsSheet(groups, stages))
