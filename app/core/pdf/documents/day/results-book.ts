/*
 * Binds the separate reports of a competition into one document behind a cover page. Each part is
 * built in full by its own builder, and then just its content is taken over; page settings come
 * from the common report frame. Rankings and records join only where there are some, and the cover
 * applies the same conditions to its list of contents, so the two have to change together.
 */
import { dayOf } from '../../../days'
import type { Translate } from '../../../i18n/i18n'
import { printTitles } from '../../../prints/print-titles'
import type { PrintedData } from '../../../prints/printed-data'
import { type Block, type DocumentDescription, documentInfo } from '../../description'
import { documentLabels } from '../../labels'
import { buildRegistrationReportBase } from '../report-frame'
import { buildEventRankingsDocument } from './event-rankings'
import { buildFinalStandingsDocument } from './final-standings'
import { buildMedalsDocument } from './medals'
import { type BeatenRecord, buildRecordsDocument, type PrintedRecord } from './records'

type Book = PrintedData['results-book'] & {
  /** Where the competition has any. */
  records?: readonly PrintedRecord[]
  /**
   * Has an effect only beside a filled `records`: without those the whole part is left out, beaten
   * records included.
   */
  broken?: readonly BeatenRecord[]
}

/** Pools and races have no qualification. */
const hasRankings = ({ rankings }: Book) => rankings.some(({ ranking }) => ranking.length)

function cover(book: Book, t: Translate): Block[] {
  const { tournament, records } = book
  const { ToName, ToWhere, ToWhenFrom, ToWhenTo } = tournament
  // The Set folds a competition of one day into a single date; otherwise first and last day are
  // joined with a dash. A day that comes out empty is dropped.
  const dates = [...new Set([dayOf(ToWhenFrom), dayOf(ToWhenTo)])].filter(Boolean).join(' – ')
  // Entries appear in the order of the parts below. A condition that fails leaves a false, 0 or
  // undefined here, which the filter on the last line of the cover removes.
  const contents = [
    t('prints.book.medals', 'Medals'),
    t('prints.book.standings', 'Final standings'),
    hasRankings(book) && t('prints.book.rankings', 'Qualification rankings'),
    records?.length && t('records.title', 'Records'),
  ]
  // `above` is the top margin; the 200 on the first line pushes the whole cover text down the
  // page.
  const line = (text: string, fontSize: number, above: number, bold = false): Block => ({
    text,
    fontSize,
    bold,
    alignment: 'center',
    margin: [0, above, 0, 0],
  })
  return [
    line(t('prints.book.kicker', 'Results book'), 14, 200),
    line(ToName, 28, 8, true),
    line([ToWhere, dates].filter(Boolean).join(' · '), 13, 10),
    line(contents.filter(Boolean).join(' · '), 11, 40),
  ]
}

/** All results of a competition in one file, each part with the heading that it has by itself. */
export function buildResultsBookDocument(book: Book, t: Translate): DocumentDescription {
  const { tournament, notice, medals, standings, rankings, records, broken } = book
  const heading = { tournament, notice }
  const parts = [
    buildMedalsDocument({ ...heading, medals }, t),
    buildFinalStandingsDocument({ ...heading, events: standings }, t),
    ...(hasRankings(book) ? [buildEventRankingsDocument({ ...heading, maxPlaces: 0, events: rankings }, t)] : []),
    ...(records?.length ? [buildRecordsDocument({ tournament, records, broken }, t)] : []),
  ]
  // The frame is built with empty content, then `info` and `content` replace its own, so they must
  // stay after the spread. The page break goes on a copy of the first block of each part; a part
  // without blocks adds nothing, not even a blank page.
  const title = printTitles(t)['results-book']
  return {
    ...buildRegistrationReportBase({ tournament, title, content: [], labels: documentLabels(t) }),
    info: documentInfo(`${tournament.ToName} - ${title}`),
    content: [
      ...cover(book, t),
      ...parts.flatMap(({ content: [first, ...rest] }): Block[] =>
        first ? [{ ...first, pageBreak: 'before' }, ...rest] : [],
      ),
    ],
  }
}
