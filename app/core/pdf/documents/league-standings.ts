/*
 * Turns league standings into one table for each category that has rows.
 * buildLeagueStandingsDocument drops empty groups and hands the others to groupTable, which first
 * finds the legs with points and then builds widths, head and rows from that one list. Ranks,
 * totals and row order are printed as received; nothing is ranked or added up here.
 */
import type { Translate } from '../../i18n/i18n'
import { type Block, type Cell, type DocumentDescription, documentInfo } from '../description'
import { safeText } from './row-labels'

/** A league has at most as many legs. */
const MAX_STAGE_ORDER = 4
/**
 * The numbers 1 to 4, which are also the keys looked up in a row's stages.
 */
const STAGES = Array.from({ length: MAX_STAGE_ORDER }, (_, index) => index + 1)

export interface StandingsRow {
  /** 0 before the first ranking. */
  rank: number
  teamName: string
  /** The code of the club. */
  coCode: string
  /** By the number of the leg. */
  stages: Readonly<Record<number, { total: number } | undefined>>
  total: number
}

export interface StandingsGroup {
  categoryKey: string
  label: string
  /** In the order in which they stand. */
  rows: readonly StandingsRow[]
}

export interface LeagueStandings {
  standingsGroups: readonly StandingsGroup[]
  leagueName: string
  /** Above the tables. */
  note?: string
}

/**
 * A leg that a team did not shoot counts as 0, so it prints as 0 where another team has points.
 */
const pointsOf = ({ stages }: StandingsRow, stage: number) => stages[stage]?.total ?? 0

const standingsLabels = (t: Translate) => ({
  rank: t('pdf.common.rank', 'Rank'),
  team: t('pdf.league.team', 'Team'),
  club: t('pdf.common.club', 'Club'),
  total: t('pdf.common.total', 'Total'),
})

function groupTable({ label, categoryKey, rows }: StandingsGroup, t: Translate): Block {
  const labels = standingsLabels(t)
  // Decided for each group on its own, so two categories may show different legs. Points in legs 1
  // and 3 give [1, 3].
  const shot = STAGES.filter((stage) => rows.some((row) => pointsOf(row, stage) > 0))
  const centred = (text: string | number, look = {}): Cell => ({ text, alignment: 'center', ...look })
  const heading = { bold: true, fillColor: '#f0f3f8' }
  // Widths, head and rows must have the same number of cells, which is why all three spread shot
  // at the same place. With two legs that makes six columns.
  return {
    margin: [0, 0, 0, 8],
    table: {
      heading: { text: label || categoryKey, fontSize: 10, bold: true, margin: [0, 12, 0, 4] },
      headerRows: 1,
      keepWithHeaderRows: 1,
      widths: [24, '*', 60, ...shot.map(() => 32), 40],
      body: [
        [
          centred(labels.rank, heading),
          { text: labels.team, ...heading },
          { text: labels.club, ...heading },
          ...shot.map((stage) => centred(t('pdf.league.stage', { stage }, 'M{stage}'), heading)),
          centred(labels.total, heading),
        ],
        ...rows.map((row) => [
          centred(row.rank > 0 ? row.rank : '-'),
          { text: safeText(row.teamName, '-') },
          { text: safeText(row.coCode, '-') },
          ...shot.map((stage) => centred(pointsOf(row, stage))),
          centred(row.total, { bold: true }),
        ]),
      ],
    },
    rules: { lines: { top: 0.8, header: 0.8, rows: 0.5, bottom: 0.5 }, columnLines: 0.5, padding: [3, 3, 3, 3] },
  }
}

/** The standings of a league, a table for each category. */
export function buildLeagueStandingsDocument(
  { standingsGroups, leagueName, note }: LeagueStandings,
  t: Translate,
): DocumentDescription {
  const title = leagueName || t('pdf.league.title', 'League standings')
  // If no group has rows, the page shows the sentence for empty standings and drops the note too.
  const groups = standingsGroups.filter(({ rows }) => rows.length)
  return {
    info: documentInfo(title),
    pageSize: 'A4',
    pageOrientation: 'portrait',
    pageMargins: [22.68, 40, 22.68, 22.68],
    defaultStyle: { fontSize: 8 },
    header: { text: title, fontSize: 13, bold: true, alignment: 'center', margin: [22.68, 12, 22.68, 0] },
    content: groups.length
      ? [...(note ? [{ text: note, italics: true }] : []), ...groups.map((group) => groupTable(group, t))]
      : [{ text: t('pdf.league.empty', 'No standings available yet.') }],
  }
}
