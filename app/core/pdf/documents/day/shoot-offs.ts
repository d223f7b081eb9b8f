/*
 * Prints a form for the ties that have to be shot off, one table per event and one row per tied
 * archer. The groups of an event are flattened into a single list of rows, where the places at
 * stake stand beside the first archer of a group and so mark where it begins. The last column
 * stays blank for writing by hand.
 */
import type { Translate } from '../../../i18n/i18n'
import { printTitles } from '../../../prints/print-titles'
import type { PrintedData } from '../../../prints/printed-data'
import type { DocumentDescription, TableRules } from '../../description'
import type { Column } from '../report-frame'
import { tableCell } from '../report-frame'
import { buildDayReport, buildPart, centred, entrantHeaders, toRight, valueCell } from './day-report'

type Data = PrintedData['shootoff']
type Group = Data['events'][number]['groups'][number]
/**
 * The `places` of a row is text ready to print, unlike the list of the same name on the group.
 */
type Tied = Group['archers'][number] & { places: string }

/** "5–7", beside the first of those who share them. */
const tiedArchers = ({ rank, places, archers }: Group): Tied[] => {
  // First and last of the contested places, with the group's rank standing in when the list is
  // empty. The Set removes a repeat: [5, 6, 7] gives "5–7", while a single 5 gives just "5".
  const ends = [...new Set([places[0] || rank, places.at(-1) || rank])]
  // Only index 0 carries the text; the other archers of the group get a blank.
  return archers.map((archer, index) => ({ ...archer, places: index ? '' : ends.join('–') }))
}

/**
 * The order of the seven columns is tied to WRITTEN below, whose eight vertical lines are counted
 * from the left edge. The last two enclose the arrows column, so a column added or removed here
 * needs a matching entry there.
 */
function columnsOf({ tournament }: Data, team: boolean, t: Translate): Column<Tied>[] {
  // The first two headers depend on whether the event is for teams.
  const [archer, club] = entrantHeaders(team, t)
  return [
    {
      header: t('prints.shootoff.places', 'Places'),
      width: 40,
      cell: ({ places }) => valueCell(places, { ...centred, bold: true }),
    },
    { header: archer, width: '*', cell: ({ name }) => valueCell(name) },
    { header: club, width: 130, cell: ({ club }) => valueCell(club, { muted: true }) },
    { header: t('prints.col.score', 'Score'), width: 40, cell: ({ score }) => valueCell(score, toRight) },
    { header: tournament.ToGolds || '10', width: 28, cell: ({ gold }) => valueCell(gold, toRight) },
    { header: tournament.ToXNine || 'X', width: 28, cell: ({ xnine }) => valueCell(xnine, toRight) },
    { header: t('prints.shootoff.arrows', 'Shoot-off arrows'), width: 90, cell: () => tableCell('') },
  ]
}

/** The last column is written in by hand: room, and black lines around it. */
const WRITTEN: TableRules = {
  lines: { header: 0.5, rows: 0.5, bottom: 0.5 },
  columnLines: [0, 0, 0, 0, 0, 0, 0.5, 0.5],
  lineColor: '#000000',
  padding: [5, 9, 5, 9],
}

/** Who still has to shoot before the brackets can be drawn, with room for the arrows. */
export const buildShootOffDocument = (data: Data, t: Translate): DocumentDescription =>
  buildDayReport(
    data,
    {
      title: printTitles(t).shootoff,
      content: data.events.flatMap(({ name, team, groups }) =>
        buildPart(
          { title: name, meta: t('prints.shootoff.ties', { n: groups.length }, '{n} tie(s) to settle') },
          columnsOf(data, team, t),
          groups.flatMap(tiedArchers),
          { rules: WRITTEN },
        ),
      ),
      empty: t('prints.shootoff.none', 'No tie to settle: every bracket can be drawn.'),
    },
    t,
  )
