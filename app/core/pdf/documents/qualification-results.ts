import { groupBy } from '../../collections'
import { irmMark, losesRank } from '../../engine/ranking/irm'
import { getParticipationFlags } from '../../engine/registrations/participation-flags'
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

/** The type of Beursault and Bouquet competitions. */
const BEURSAULT = 50
const DISQUALIFIED_FOR_BEHAVIOUR = 20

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

/** Whoever has lost his rank stands last. At Beursault, arrows that hit count before points. */
const createRankRowsComparison =
  ({ tournament, labels }: Context) =>
  (one: ArcherRow, other: ArcherRow) =>
    Number(losesRank(one.QuIrmType)) - Number(losesRank(other.QuIrmType)) ||
    (tournament?.ToType === BEURSAULT && other.QuArrow - one.QuArrow) ||
    other.QuScore - one.QuScore ||
    other.QuGold - one.QuGold ||
    other.QuXnine - one.QuXnine ||
    getArcherDisplayName(one, labels).localeCompare(getArcherDisplayName(other, labels))

function resultCells(row: ArcherRow, labels: Context['labels']): Cell[] {
  const centred = { alignment: 'center' } as const
  const score = (value: number, look = {}) =>
    tableCell(row.QuIrmType === DISQUALIFIED_FOR_BEHAVIOUR ? '' : value, { ...centred, ...look })
  return [
    tableCell(getArcherDisplayName(row, labels)),
    tableCell(row.CoName, { muted: true }),
    tableCell(row.EnCode),
    tableCell(getCategoryLabel(row, labels), centred),
    score(row.QuD1Score),
    score(row.QuD2Score),
    score(row.QuScore, { bold: true }),
    score(row.QuGold),
    score(row.QuXnine),
  ]
}

/** A table for each category; with places, or in their order alone. */
export function buildResultsSections(rows: readonly ArcherRow[], context: Context, withRank: boolean): Block[] {
  const { tournament, labels } = context
  const headers = [
    ...(withRank ? [labels.placement] : []),
    ...[labels.name, labels.club, labels.licence, labels.category, 'D1', 'D2', labels.total],
    ...[tournament?.ToGolds || '10+X', tournament?.ToXNine || 'X'],
  ]
  return [...groupBy(rows, (row) => getCategoryLabel(row, labels))]
    .sort(([one], [other]) => one.localeCompare(other))
    .flatMap(([category, archers]): Block[] => [
      { text: category, style: 'sectionTitle', margin: [0, 8, 0, 6], keepWithNext: true },
      {
        ...buildDataTable({
          headers,
          widths: withRank ? [PLACE_WIDTH, ...RESULT_COLUMN_WIDTHS] : RESULT_COLUMN_WIDTHS,
          rows: archers.toSorted(createRankRowsComparison(context)).map((row, index) => {
            const place = losesRank(row.QuIrmType) ? irmMark(row.QuIrmType) : index + 1
            return [...(withRank ? [tableCell(place, { alignment: 'center' })] : []), ...resultCells(row, labels)]
          }),
          rules: { padding: [4, 4, 4, 4] },
        }),
        margin: [0, 0, 0, 4],
      },
    ])
}

/** The results of a session, or of all sessions as one. */
export function buildQualificationResultsDocument(context: PdfContext): DocumentDescription {
  const { tournament, archers, allSessions, selectedSession, selectedSessionId, pdfOptions, labels, t } = context
  const filter = resolveLocationFilter(tournament, pdfOptions.locationScope, t)
  const rows = archers
    .filter(({ QuSession }) => allSessions || QuSession === selectedSessionId)
    .filter(({ CoCode }) => !filter || matchesLocationPrefix(CoCode, filter.prefix))
    .map((row) => ({ row, flags: getParticipationFlags(row) }))
    .filter(({ flags }) => flags.indQual)
  const official = rows.filter(({ flags }) => flags.indFinEvent).map(({ row }) => row)
  const others = rows.filter(({ flags }) => !flags.indFinEvent).map(({ row }) => row)
  const categories = new Set(official.map((row) => getCategoryLabel(row, labels)))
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
      buildCountSummary(labels.category, categories.size),
      buildCountSummary(labels.archer, official.length, 'success'),
      others.length ? buildCountSummary(labels.otherAttemptsSummary, others.length, 'warning') : undefined,
    ],
    content: content.length ? content : [{ text: labels.noQualificationData, style: 'sectionMeta' }],
    labels,
  })
}
