/*
 * Turns the medal data of a competition into two tables, a count of medals club by club and a list
 * of the winners, followed by the notes that openTieNotes gives for the ties. What remains of the
 * data goes untouched to buildDayReport, which puts the report together. A table without rows is
 * left out along with its heading. The translated medal names serve both tables, as column headers
 * in the first and as row values in the second.
 */
import type { Standing } from '../../../engine/day/standings'
import type { Translate } from '../../../i18n/i18n'
import { printTitles } from '../../../prints/print-titles'
import type { PrintedData } from '../../../prints/printed-data'
import type { Cell, DocumentDescription } from '../../description'
import { documentLabels } from '../../labels'
import { buildDayReport, buildPart, centred, noStandings, openTieNotes, valueCell } from './day-report'

/**
 * The order carries meaning: the winners' table looks a name up by rank, and the count table takes
 * its headers by position. `as const` keeps it a tuple of exactly three.
 */
const medalNames = (t: Translate) =>
  [t('prints.medals.gold', 'Gold'), t('prints.medals.silver', 'Silver'), t('prints.medals.bronze', 'Bronze')] as const

/** A team stands above who shoots for it. */
const winnerCell = ({ name, team, club }: Standing & { team: boolean }): Cell =>
  team && club ? { stack: [valueCell(name), valueCell(club, { muted: true })] } : valueCell(name)

/** The medals of each club, and who won them. */
export function buildMedalsDocument(
  { medals: { table, medallists, ties }, ...report }: PrintedData['medals'],
  t: Translate,
): DocumentDescription {
  const labels = documentLabels(t)
  const names = medalNames(t)
  const [gold, silver, bronze] = names
  // Flattens the podiums into one row per place. Just the first row of a podium names the event,
  // so three places give 'Name', '', ''. The podium lengths passed as groups below have to add up
  // to these rows, so dropping a place here means dropping it there too.
  const winners = medallists.flatMap(({ name, team, podium }) =>
    podium.map((place, index) => ({ ...place, team, event: index ? '' : name })),
  )
  return buildDayReport(
    report,
    {
      title: printTitles(t).medals,
      content: [
        ...(table.length
          ? buildPart(
              { title: t('prints.medals.table', 'Medal table') },
              [
                { header: labels.rank, width: 32, cell: ({ rank }) => valueCell(rank, centred) },
                { header: labels.club, width: '*', cell: ({ name }) => valueCell(name) },
                { header: gold, width: 44, cell: (club) => valueCell(club.gold, centred) },
                { header: silver, width: 44, cell: (club) => valueCell(club.silver, centred) },
                { header: bronze, width: 44, cell: (club) => valueCell(club.bronze, centred) },
                { header: labels.total, width: 44, cell: ({ total }) => valueCell(total, { ...centred, bold: true }) },
              ],
              table,
            )
          : []),
        ...(winners.length
          ? buildPart(
              { title: t('prints.medals.medallists', 'Medallists') },
              [
                {
                  header: t('prints.col.event', 'Event'),
                  width: 150,
                  cell: ({ event }) => valueCell(event, { bold: true }),
                },
                {
                  header: t('prints.medals.medal', 'Medal'),
                  width: 50,
                  // Ranks start at 1 and the tuple at 0: rank 3 reads names[2], bronze. Two places
                  // that share rank 3 both read bronze.
                  cell: ({ rank }) => valueCell(names[rank - 1]),
                },
                { header: t('prints.medals.winner', 'Archer / team'), width: '*', cell: winnerCell },
                { header: labels.club, width: 150, cell: ({ clubName }) => valueCell(clubName, { muted: true }) },
              ],
              winners,
              { groups: medallists.map(({ podium }) => podium.length) },
            )
          : []),
        ...openTieNotes(ties, t),
      ],
      empty: noStandings(t),
    },
    t,
  )
}
