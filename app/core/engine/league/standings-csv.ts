/*
 * Turns ranked league groups into one CSV text with its file name, type and row count. Groups
 * without rows are left out, and each remaining one becomes a title line, its ranked lines and an
 * empty line. All lines are as wide as the header, so a stage adds one column everywhere.
 */
import { csvOf, nameCell } from '../../csv'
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

/**
 * Accented letters go as well, since \w is ASCII only: "Été 2027!" becomes "t_2027". A name with
 * nothing left falls back to the fixed one.
 */
const fileNameOf = (leagueName: string) =>
  leagueName
    .replace(/[^\w\s-]/g, '')
    .trim()
    .replace(/\s+/g, '_') || 'league-standings'

/** The standings as spreadsheet programs read them, category below category. */
export function buildLeagueStandingsCsv(
  groups: readonly Group[],
  stages: readonly Pick<LeagueStage, 'order' | 'label'>[],
  leagueName = '',
) {
  const head = [
    'Rank',
    'Team',
    'Club',
    'Category',
    ...stages.map(({ order, label }) => label || `Manche ${order}`),
    'Total',
  ]
  const blank = head.map(() => '')
  const shown = groups.filter(({ rows }) => rows.length)
  // The separator after the last group is cut off below; without groups only the header remains.
  const lines = shown.flatMap(({ label, categoryKey, rows }) => [
    [label || categoryKey, `(${rows.length})`, ...blank.slice(2)],
    ...rows.map((row) => [
      String(row.rank),
      nameCell(row.teamName),
      row.coCode,
      row.categoryKey,
      ...stages.map(({ order }) => String(row.stages[order]?.total ?? 0)),
      String(row.total),
    ]),
    blank,
  ])
  return {
    filename: `${fileNameOf(leagueName)}.csv`,
    content: csvOf([head, ...lines.slice(0, -1)], ','),
    mimeType: 'text/csv;charset=utf-8',
    rowCount: shown.reduce((sum, { rows }) => sum + rows.length, 0),
  }
}
