/*
 * Prints the final places, one table per event, followed by notes on ties that are still open.
 * Columns for club and qualification are left out where no row of the event has a value for them.
 * Events without standings are dropped beforehand, so the report falls back to its empty text when
 * none is left.
 */
import { openTies } from '../../../engine/day/standings'
import type { Translate } from '../../../i18n/i18n'
import { printTitles } from '../../../prints/print-titles'
import type { PrintedData } from '../../../prints/printed-data'
import type { DocumentDescription } from '../../description'
import { documentLabels } from '../../labels'
import type { Column } from '../report-frame'
import {
  buildDayReport,
  buildPart,
  centred,
  entrantHeaders,
  noStandings,
  openTieNotes,
  rankCell,
  valueCell,
} from './day-report'

type Event = PrintedData['final-standings']['events'][number]

function eventPart({ name, team, standings }: Event, t: Translate) {
  const [archer, club] = entrantHeaders(team, t)
  // Pools and races have no qualification, and clubs no archers of their own there.
  const hasClub = standings.some(({ club }) => club)
  // One row with a qualification place is enough to keep the column for the whole event.
  const hasPlace = standings.some(({ place }) => place)
  // A column that does not apply is `false` here and is filtered out before the table is built.
  const columns: (Column<Event['standings'][number]> | false)[] = [
    { header: documentLabels(t).rank, width: 32, cell: ({ rank }) => rankCell(rank) },
    {
      header: archer,
      width: team && hasClub ? 120 : '*',
      cell: ({ name, rank }) => valueCell(name, { bold: rank <= 3 }),
    },
    hasClub && {
      header: club,
      width: team ? '*' : 170,
      cell: ({ club }) => valueCell(club, { muted: true }),
    },
    hasPlace && {
      header: t('prints.col.seed', 'Qualif.'),
      width: 44,
      // A missing place is 0 and must not be printed as a number.
      cell: ({ place }) => valueCell(place || '', centred),
    },
  ]
  return [
    ...buildPart(
      { title: name },
      columns.filter((column) => column !== false),
      standings,
    ),
    ...openTieNotes(openTies(standings), t),
  ]
}

/** The final places of each event. */
export const buildFinalStandingsDocument = (
  { events, ...report }: PrintedData['final-standings'],
  t: Translate,
): DocumentDescription =>
  buildDayReport(
    report,
    {
      title: printTitles(t)['final-standings'],
      content: events.filter(({ standings }) => standings.length).flatMap((event) => eventPart(event, t)),
      empty: noStandings(t),
    },
    t,
  )
