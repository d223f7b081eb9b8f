/*
 * Builds two lists of archers for a day's report, one table for each category or each event. Both
 * builders split their data into `groups` and the rest, which goes to buildDayReport as it is, and
 * both leave the tables to groupParts. They differ in the title, the summary and one column: the
 * category list shows the session, the event list the category.
 */
import type { ParticipantRow } from '../../../engine/day/participants'
import type { Translate } from '../../../i18n/i18n'
import { printTitles } from '../../../prints/print-titles'
import type { PrintedData } from '../../../prints/printed-data'
import type { DocumentDescription } from '../../description'
import { documentLabels } from '../../labels'
import { buildCountSummary, type Column } from '../report-frame'
import { countArchers } from '../row-labels'
import { buildDayReport, buildPart, centred, nothingYet, valueCell } from './day-report'

interface Group {
  name: string
  archers: readonly ParticipantRow[]
}

/** One table a group; `column` stands between the club and the target. */
const groupParts = (groups: readonly Group[], column: Column<ParticipantRow>, t: Translate) => {
  // The archer's name takes the width that the fixed columns leave, so a change to one of those
  // widens or narrows the names.
  const labels = documentLabels(t)
  const columns: Column<ParticipantRow>[] = [
    { header: labels.archer, width: '*', cell: ({ name }) => valueCell(name) },
    { header: labels.licence, width: 60, cell: ({ code }) => valueCell(code, { muted: true }) },
    { header: labels.club, width: 160, cell: ({ club }) => valueCell(club, { muted: true }) },
    column,
    { header: labels.target, width: 44, cell: ({ target }) => valueCell(target, centred) },
  ]
  // No groups give no parts; the text for that case is handed to buildDayReport separately, as
  // `empty`.
  return groups.flatMap(({ name, archers }) =>
    buildPart({ title: name, meta: countArchers(archers.length, labels) }, columns, archers),
  )
}

/**
 * Groups come with a `label` here, which is renamed to the `name` that groupParts reads. A session
 * of 0 leaves its cell blank.
 */
export const buildCategoryListDocument = (
  { groups, ...report }: PrintedData['by-category'],
  t: Translate,
): DocumentDescription =>
  buildDayReport(
    report,
    {
      title: printTitles(t)['by-category'],
      summary: [buildCountSummary(t('prints.col.categories', 'Categories'), groups.length)],
      content: groupParts(
        groups.map(({ label, archers }) => ({ name: label, archers })),
        { header: documentLabels(t).session, width: 44, cell: ({ session }) => valueCell(session || '', centred) },
        t,
      ),
      empty: nothingYet(t),
    },
    t,
  )

/**
 * These groups already have the shape of Group and are passed on unchanged. The summary counts the
 * events, not the archers.
 */
export const buildEventListDocument = (
  { groups, ...report }: PrintedData['by-event'],
  t: Translate,
): DocumentDescription =>
  buildDayReport(
    report,
    {
      title: printTitles(t)['by-event'],
      summary: [buildCountSummary(t('prints.col.events', 'Events'), groups.length)],
      content: groupParts(
        groups,
        { header: documentLabels(t).category, width: 52, cell: ({ category }) => valueCell(category) },
        t,
      ),
      empty: nothingYet(t),
    },
    t,
  )
