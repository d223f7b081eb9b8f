/*
 * Shows entry figures as three totals on top and a series of two-column tables below, each
 * splitting the archers in another way. The counts arrive ready made; what happens here is to
 * bring sessions and events into the same label and count shape, so that one local helper can
 * build all the tables.
 */
import type { Translate } from '../../../i18n/i18n'
import { printTitles } from '../../../prints/print-titles'
import type { PrintedData } from '../../../prints/printed-data'
import type { DocumentDescription } from '../../description'
import { documentLabels } from '../../labels'
import { buildCountSummary } from '../report-frame'
import { buildDayReport, buildPart, sessionTitle, toRight, valueCell } from './day-report'

/**
 * The one shape that the table helper accepts; categories, divisions and clubs already come in it.
 */
interface Count {
  label: string
  count: number
}

/** How many archers there are, and of what kinds. */
export function buildStatisticsDocument(
  { stats, sessions, ...report }: PrintedData['statistics'],
  t: Translate,
): DocumentDescription {
  const labels = documentLabels(t)
  const archers = t('prints.col.archers', 'Archers')
  // Returns a list of blocks, not a single one, hence the spreads in the content below.
  const part = (title: string, header: string, counts: readonly Count[]) =>
    buildPart(
      { title },
      [
        { header, width: '*', cell: ({ label }) => valueCell(label) },
        { header: archers, width: 60, cell: ({ count }) => valueCell(count, toRight) },
      ],
      counts,
    )
  // A session is known by its order alone, so its title is looked up among the sessions of the
  // report.
  const bySession = stats.sessions.map(({ order, count }) => ({ label: sessionTitle(sessions, order, t), count }))
  const byEvent = stats.events.map(({ name, count }) => ({ label: name, count }))
  // Only the table by event is left out when it has no rows; the other four are passed on even
  // when empty.
  return buildDayReport(
    report,
    {
      title: printTitles(t).statistics,
      summary: [
        buildCountSummary(archers, stats.archers),
        buildCountSummary(t('prints.stats.entries', 'Entries (archer × session)'), stats.entries, 'success'),
        buildCountSummary(t('prints.col.clubs', 'Clubs'), stats.clubs, 'warning'),
      ],
      content: [
        ...part(t('prints.stats.byCategory', 'By category'), labels.category, stats.categories),
        ...part(t('prints.stats.byDivision', 'By bow type'), t('prints.col.division', 'Bow'), stats.divisions),
        ...part(t('prints.stats.bySession', 'By session'), labels.session, bySession),
        ...(byEvent.length
          ? part(t('prints.stats.byEvent', 'By individual event'), t('prints.col.event', 'Event'), byEvent)
          : []),
        ...part(t('prints.stats.byClub', 'By club'), labels.club, stats.clubsList),
      ],
    },
    t,
  )
}
