/*
 * Builds the qualification results: archers are filtered by session and club code, ranked by
 * category and printed as tables. rankCategories splits each category into the official ranking
 * and the others; the official tables come first with places, the others follow under their own
 * header without them. The same column definitions serve both kinds of table. Filtering comes
 * before ranking, so the ranking knows only the archers who are left.
 */
import { sum } from '../../collections'
import { BEURSAULT_TYPE } from '../../engine/beursault/beursault'
import { licenceOf } from '../../engine/names'
import { countDistances, DISTANCES, type Distance } from '../../engine/ranking/distances'
import { irmMark, losesRank } from '../../engine/ranking/irm'
import { shownRanking } from '../../engine/ranking/shown-ranking'
import type { Translate } from '../../i18n/i18n'
import type { Block, DocumentDescription } from '../description'
import type { ArcherRow, PdfContext } from '../pdf-context'
import {
  buildColumnTable,
  buildCountSummary,
  buildRegistrationReportBase,
  buildSectionHeader,
  type Column,
  tableCell,
} from './report-frame'
import { getArcherDisplayName, getCategoryLabel, getSessionLabel } from './row-labels'

/** More of them need the longer side of the page. */
const MOST_DISTANCES_UPRIGHT = 4

/** Room for "12 DNF". */
const PLACE_WIDTH = 32

const DISQUALIFIED_FOR_BEHAVIOUR = 20
const centred = { alignment: 'center' } as const

type Context = Pick<PdfContext, 'tournament' | 'labels' | 'archers'>
type ScoreColumn = 'QuArrow' | 'QuScore' | 'QuGold' | 'QuXnine' | `QuD${Distance}Score`

/** Clubs whose codes begin like the organiser's: two characters name the region, two more the department. */
export function resolveLocationFilter(
  tournament: PdfContext['tournament'],
  scope: PdfContext['pdfOptions']['locationScope'],
  t: Translate,
) {
  // No result means no filter, and the caller then keeps all clubs. That holds for other scopes
  // and for a code that is too short.
  if (scope !== 'region' && scope !== 'department') return
  const length = scope === 'region' ? 2 : 4
  const code = tournament?.ToCommitee.trim().slice(0, length) ?? ''
  // A code cut short would match more clubs than the scope names, so it gives no filter. From
  // "0712345" the region takes "07" and the department "0712".
  if (code.length < length) return
  const label =
    scope === 'region'
      ? t('pdf.results.locationFilterRegion', { code }, 'Filtered · region {code}')
      : t('pdf.results.locationFilterDepartment', { code }, 'Filtered · department {code}')
  return { prefix: code, label }
}

export const matchesLocationPrefix = (clubCode: string, prefix: string) =>
  clubCode.trim().toUpperCase().startsWith(prefix.toUpperCase())

/** As many distances as are shot; a single one is the total. */
function distancesOf({ tournament, archers }: Pick<Context, 'tournament' | 'archers'>) {
  // Without a tournament, two distances are assumed before the archers' own scores are looked at.
  const count = countDistances(tournament?.ToNumDist ?? 2, archers)
  // One distance would only repeat the total, so its column is dropped; with three, D1 to D3 are
  // shown.
  return DISTANCES.slice(0, count === 1 ? 0 : count)
}

const isBeursault = ({ tournament }: Pick<Context, 'tournament'>) => tournament?.ToType === BEURSAULT_TYPE

type Row = RankedCategory['rows'][number]

function resultColumns(context: Context): Column<Row>[] {
  const { tournament, labels } = context
  // Makes a centred column for one field of the archer; look is spread last and can override the
  // alignment.
  const score = (header: string, width: number, column: ScoreColumn, look = {}): Column<Row> => ({
    header,
    width,
    // Scores of an archer with this mark are blanked in each of these columns, while his name,
    // club and licence stay in the row.
    cell: ({ entry }) =>
      tableCell(entry.QuIrmType === DISQUALIFIED_FOR_BEHAVIOUR ? '' : entry[column], { ...centred, ...look }),
  })
  // Column order is print order. The headers for golds and X come from the tournament, and || lets
  // an empty one fall back to "10+X" or "X".
  return [
    { header: labels.name, width: '*', cell: ({ entry }) => tableCell(getArcherDisplayName(entry, labels)) },
    { header: labels.club, width: '*', cell: ({ entry }) => tableCell(entry.CoName, { muted: true }) },
    { header: labels.licence, width: 46, cell: ({ entry }) => tableCell(licenceOf(entry.EnCode)) },
    ...distancesOf(context).map((distance) => score(`D${distance}`, 24, `QuD${distance}Score`)),
    // They come before the points.
    ...(isBeursault(context) ? [score(labels.honours, 44, 'QuArrow', { bold: true })] : []),
    score(labels.total, 32, 'QuScore', { bold: true }),
    score(tournament?.ToGolds || '10+X', 26, 'QuGold'),
    score(tournament?.ToXNine || 'X', 18, 'QuXnine'),
  ]
}

/** A category's archers in their order, each with his place; 0 for who has none. */
interface RankedCategory {
  label: string
  rows: readonly { entry: ArcherRow; rank: number }[]
}

/** Whoever gave up keeps a place, and is marked beside it. */
const placeText = ({ entry, rank }: Row) => [rank || '', irmMark(entry.QuIrmType)].filter(Boolean).join(' ')

/** A table for each category; with places, or in their order alone. */
export function buildResultsSections(categories: readonly RankedCategory[], context: Context, withRank: boolean) {
  // The rank 0 of an archer without a place is left out of the text, so he shows his mark alone or
  // an empty cell; a rank of 12 with a mark shows both.
  const place: Column<Row> = {
    header: context.labels.placement,
    width: PLACE_WIDTH,
    cell: (row) => tableCell(placeText(row), centred),
  }
  // Built once and shared by all the tables, so the categories line up on the page.
  const columns = [...(withRank ? [place] : []), ...resultColumns(context)]
  return categories.map(
    ({ label, rows }): Block => ({
      ...buildColumnTable(columns, rows, {
        heading: { text: label, style: 'sectionTitle', margin: [0, 8, 0, 6] },
        rules: { padding: [4, 4, 4, 4] },
      }),
      margin: [0, 0, 0, 4],
    }),
  )
}

/** Both lists of each category: who is in the individual event, and who shot besides it. */
function rankCategories(rows: readonly ArcherRow[], context: Context) {
  const { labels } = context
  // The rows are copied with IrmShowRank added: 1 for who keeps a rank, 0 for who loses it through
  // his mark. The sort then works on the new list and leaves the context's archers in their order.
  const entries = rows
    .map((row) => ({ ...row, IrmShowRank: Number(!losesRank(row.QuIrmType)) }))
    .sort((one, other) => getArcherDisplayName(one, labels).localeCompare(getArcherDisplayName(other, labels)))
  // The others get rank 0 to fit the same row type as the ranked. Categories are sorted by their
  // printed label, not by their codes.
  const categories = shownRanking(entries, isBeursault(context))
    .map(({ division, archerClass, ranking, others }) => ({
      label: getCategoryLabel({ EnDivision: division, EnClass: archerClass }, labels),
      official: ranking,
      others: others.map((entry) => ({ entry, rank: 0 })),
    }))
    .sort((one, other) => one.label.localeCompare(other.label))
  // Picks one of the two lists by its name and drops categories where it is empty, so a category
  // can appear in both results, in one or in neither.
  const listOf = (list: 'official' | 'others') =>
    categories.map(({ label, [list]: rows }) => ({ label, rows })).filter(({ rows }) => rows.length)
  return { official: listOf('official'), others: listOf('others') }
}

const countArchers = (categories: readonly RankedCategory[]) => sum(categories.map(({ rows }) => rows.length))

/** The results of a session, or of all sessions as one. */
export function buildQualificationResultsDocument(context: PdfContext): DocumentDescription {
  const { tournament, archers, allSessions, selectedSession, selectedSessionId, pdfOptions, labels, t } = context
  // The filter is optional: without one the second step below lets every row pass, and the
  // subtitle shows the session alone.
  const filter = resolveLocationFilter(tournament, pdfOptions.locationScope, t)
  const rows = archers
    .filter(({ QuSession }) => allSessions || QuSession === selectedSessionId)
    .filter(({ CoCode }) => !filter || matchesLocationPrefix(CoCode, filter.prefix))
  const { official, others } = rankCategories(rows, context)
  // The header of the second part appears only if there are others. With both lists empty, content
  // stays empty and the page prints the sentence for missing data instead.
  const content = [
    ...buildResultsSections(official, context, true),
    ...(others.length ? [buildSectionHeader(labels.otherAttemptsSection, labels.otherAttemptsHint)] : []),
    ...buildResultsSections(others, context, false),
  ]
  const session = allSessions ? labels.allSessions : getSessionLabel(selectedSession, labels)
  // The category count covers the official list alone, and the count of others is left undefined
  // if there are none. Orientation follows the distances of all archers in the context, as the
  // columns do, so choosing a session does not change the layout. Five distances or more turn the
  // page.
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
    pageOrientation: distancesOf(context).length > MOST_DISTANCES_UPRIGHT ? 'landscape' : 'portrait',
    content: content.length ? content : [{ text: labels.noQualificationData, style: 'sectionMeta' }],
    labels,
  })
}
