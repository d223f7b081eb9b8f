import { sum } from '../../collections'
import { BEURSAULT_TYPE } from '../../engine/beursault/beursault'
import { licenceOf } from '../../engine/names'
import { irmMark, losesRank } from '../../engine/ranking/irm'
import { liveRanking } from '../../engine/ranking/live-ranking'
import type { Translate } from '../../i18n/i18n'
import type { Block, Cell, DocumentDescription } from '../description'
import type { ArcherRow, PdfContext } from '../pdf-context'
import {
  buildCountSummary,
  buildDataTable,
  buildRegistrationReportBase,
  buildSectionHeader,
  tableCell,
} from './report-frame'
import { getArcherDisplayName, getCategoryLabel, getSessionLabel } from './row-labels'

const PLACE_WIDTH = 18
const RESULT_COLUMN_WIDTHS = [96, 130, 46, 38, 28, 28, 36, 24, 18]

const DISQUALIFIED_FOR_BEHAVIOUR = 20
const centred = { alignment: 'center' } as const

type Context = Pick<PdfContext, 'tournament' | 'labels'>

/** Clubs whose codes begin like the organiser's: two characters name the region, two more the department. */
export function resolveLocationFilter(
  tournament: PdfContext['tournament'],
  scope: PdfContext['pdfOptions']['locationScope'],
  t: Translate,
) {
  if (scope !== 'region' && scope !== 'department') return
  const length = scope === 'region' ? 2 : 4
  const code = tournament?.ToCommitee.trim().slice(0, length) ?? ''
  if (code.length < length) return
  const label =
    scope === 'region'
      ? t('pdf.results.locationFilterRegion', { code }, 'Filtered · region {code}')
      : t('pdf.results.locationFilterDepartment', { code }, 'Filtered · department {code}')
  return { prefix: code, label }
}

export const matchesLocationPrefix = (clubCode: string, prefix: string) =>
  clubCode.trim().toUpperCase().startsWith(prefix.toUpperCase())

function resultCells(row: ArcherRow, labels: Context['labels']): Cell[] {
  const score = (value: number, look = {}) =>
    tableCell(row.QuIrmType === DISQUALIFIED_FOR_BEHAVIOUR ? '' : value, { ...centred, ...look })
  return [
    tableCell(getArcherDisplayName(row, labels)),
    tableCell(row.CoName, { muted: true }),
    tableCell(licenceOf(row.EnCode)),
    tableCell(getCategoryLabel(row, labels), centred),
    score(row.QuD1Score),
    score(row.QuD2Score),
    score(row.QuScore, { bold: true }),
    score(row.QuGold),
    score(row.QuXnine),
  ]
}

/** A category's archers in their order, and who of them has a place. */
interface RankedCategory {
  label: string
  rows: readonly { entry: ArcherRow; hasPlace: boolean }[]
}

/** A table for each category; with places, or in their order alone. */
export function buildResultsSections(categories: readonly RankedCategory[], context: Context, withRank: boolean) {
  const { tournament, labels } = context
  const headers = [
    ...(withRank ? [labels.placement] : []),
    ...[labels.name, labels.club, labels.licence, labels.category, 'D1', 'D2', labels.total],
    ...[tournament?.ToGolds || '10+X', tournament?.ToXNine || 'X'],
  ]
  return categories.flatMap(({ label, rows }): Block[] => [
    { text: label, style: 'sectionTitle', margin: [0, 8, 0, 6], keepWithNext: true },
    {
      ...buildDataTable({
        headers,
        widths: withRank ? [PLACE_WIDTH, ...RESULT_COLUMN_WIDTHS] : RESULT_COLUMN_WIDTHS,
        rows: rows.map(({ entry, hasPlace }, index) => [
          ...(withRank ? [tableCell(hasPlace ? index + 1 : irmMark(entry.QuIrmType), centred)] : []),
          ...resultCells(entry, labels),
        ]),
        rules: { padding: [4, 4, 4, 4] },
      }),
      margin: [0, 0, 0, 4],
    },
  ])
}

/** Both lists of each category: who is in the individual event, and who shot besides it. */
function rankCategories(rows: readonly ArcherRow[], { tournament, labels }: Context) {
  const entries = rows
    .map((row) => ({ ...row, IrmShowRank: Number(!losesRank(row.QuIrmType)) }))
    .sort((one, other) => getArcherDisplayName(one, labels).localeCompare(getArcherDisplayName(other, labels)))
  const categories = liveRanking(entries, tournament?.ToType === BEURSAULT_TYPE)
    .map(({ division, archerClass, ranking, others }) => ({
      label: getCategoryLabel({ EnDivision: division, EnClass: archerClass }, labels),
      official: ranking.map(({ entry, rank }) => ({ entry, hasPlace: rank > 0 })),
      others: others.map((entry) => ({ entry, hasPlace: false })),
    }))
    .sort((one, other) => one.label.localeCompare(other.label))
  const listOf = (list: 'official' | 'others') =>
    categories.map(({ label, [list]: rows }) => ({ label, rows })).filter(({ rows }) => rows.length)
  return { official: listOf('official'), others: listOf('others') }
}

const countArchers = (categories: readonly RankedCategory[]) => sum(categories.map(({ rows }) => rows.length))

/** The results of a session, or of all sessions as one. */
export function buildQualificationResultsDocument(context: PdfContext): DocumentDescription {
  const { tournament, archers, allSessions, selectedSession, selectedSessionId, pdfOptions, labels, t } = context
  const filter = resolveLocationFilter(tournament, pdfOptions.locationScope, t)
  const rows = archers
    .filter(({ QuSession }) => allSessions || QuSession === selectedSessionId)
    .filter(({ CoCode }) => !filter || matchesLocationPrefix(CoCode, filter.prefix))
  const { official, others } = rankCategories(rows, context)
  const content = [
    ...buildResultsSections(official, context, true),
    ...(others.length ? [buildSectionHeader(labels.otherAttemptsSection, labels.otherAttemptsHint)] : []),
    ...buildResultsSections(others, context, false),
  ]
  const session = allSessions ? labels.allSessions : getSessionLabel(selectedSession, labels)
  return buildRegistrationReportBase({
    tournament,
    title: labels.resultsTitle,
    subtitle: [session, filter?.label].filter(Boolean).join(' · '),
    notice: pdfOptions.notice?.trim(),
    summary: [
      buildCountSummary(labels.category, official.length),
      buildCountSummary(labels.archer, countArchers(official), 'success'),
      others.length ? buildCountSummary(labels.otherAttemptsSummary, countArchers(others), 'warning') : undefined,
    ],
    content: content.length ? content : [{ text: labels.noQualificationData, style: 'sectionMeta' }],
    labels,
  })
}
