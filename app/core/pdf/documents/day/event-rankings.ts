/*
 * Prints the qualification ranking as one table per event. The columns depend on the event: an
 * individual event shows the club, a team event shows its archers in a small table inside the
 * cell. The columns are built from the whole event, the rows from the part of the ranking that is
 * to be printed. An event without rows adds nothing, and if that holds for all of them the report
 * shows its empty text.
 */
import { irmMark } from '../../../engine/ranking/irm'
import type { Translate } from '../../../i18n/i18n'
import type { PrintedData } from '../../../prints/printed-data'
import type { Block, Cell, DocumentDescription } from '../../description'
import { documentLabels } from '../../labels'
import { type Column, tableCell } from '../report-frame'
import { buildDayReport, buildPart, entrantHeaders, nothingYet, rankCell, toRight, valueCell } from './day-report'

type Data = PrintedData['event-rankings']
type Event = Data['events'][number]
type Ranked = Event['ranking'][number]

const isLeftOut = ({ counted }: Ranked['archers'][number]) => !counted

/** Who shoots for a team, each with the own score; a star marks what the team's score leaves out. */
const teamArchersCell = ({ archers }: Ranked): Cell => ({
  table: {
    widths: ['*', 34],
    body: archers.map((archer) => {
      // The star and the italics hang on the same flag, so a score of 112 that does not count is
      // printed as "112*" in italics.
      const look = { muted: true, italics: isLeftOut(archer) }
      const score = `${archer.score}${isLeftOut(archer) ? '*' : ''}`
      return [valueCell(archer.name, { muted: true }), tableCell(score, { ...look, ...toRight })]
    }),
  },
  rules: { padding: [0, 0, 0, 1] },
})

function columnsOf({ team, ranking }: Event, { tournament }: Data, t: Translate): Column<Ranked>[] {
  const labels = documentLabels(t)
  const [archer, club] = entrantHeaders(team, t)
  // Builds a right-aligned column of numbers; `read` picks the number from the row.
  const figure = (header: string, width: number, read: (row: Ranked) => number, bold = false): Column<Ranked> => ({
    header,
    width,
    cell: (row) => valueCell(read(row), { ...toRight, bold }),
  })
  return [
    // Whoever gave up keeps a place, and is marked beside it.
    { header: labels.rank, width: 32, cell: ({ rank, irm }) => rankCell(rank, irmMark(irm)) },
    {
      header: archer,
      width: team ? 120 : '*',
      // Names and clubs trade widths: whichever column has to hold more, the club cell with the
      // archers for a team, takes the space that is left.
      cell: ({ name }) => valueCell(name),
    },
    {
      header: club,
      width: team ? '*' : 150,
      // The choice is made row by row: a row without archers falls back to its club.
      cell: (row) => (row.archers.length ? teamArchersCell(row) : valueCell(row.club, { muted: true })),
    },
    // They come before the points.
    ...(ranking.some(({ honours }) => honours) ? [figure(labels.honours, 44, ({ honours = 0 }) => honours, true)] : []),
    figure(t('prints.col.score', 'Score'), 44, ({ score }) => score, true),
    figure(tournament.ToGolds || '10', 32, ({ gold }) => gold),
    figure(tournament.ToXNine || 'X', 32, ({ xnine }) => xnine),
  ]
}

function eventPart(event: Event, data: Data, t: Translate): Block[] {
  const { name, team, ranking } = event
  // A limit of 0 means no limit. The cut counts rows and not ranks, so with a limit of 8 a ninth
  // row is dropped even if it shares the eighth place.
  const rows = data.maxPlaces > 0 ? ranking.slice(0, data.maxPlaces) : ranking
  if (!rows.length) return []
  const meta = team ? t('prints.common.team', 'Team event') : t('prints.common.individual', 'Individual event')
  const notCounted = t(
    'prints.teams.notCounted',
    'Score not counted in the team total: the club has more archers than the team takes.',
  )
  return [
    ...buildPart({ title: name, meta }, columnsOf(event, data, t), rows),
    ...(rows.some(({ archers }) => archers.some(isLeftOut))
      ? [{ text: `* ${notCounted}`, style: 'tinyNote', italics: true, margin: [0, -7, 0, 10] } as Block]
      : []),
  ]
}

/** The qualification of each event, by which its bracket is drawn. */
export const buildEventRankingsDocument = (data: Data, t: Translate): DocumentDescription =>
  buildDayReport(
    data,
    {
      title: t('prints.rankings.title', 'Qualification ranking by event'),
      content: data.events.flatMap((event) => eventPart(event, data, t)),
      empty: nothingYet(t),
    },
    t,
  )
