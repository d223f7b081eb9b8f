/*
 * Prints the timetable of the finals, one table per day. A slot is either a match or a warm-up,
 * told apart by its `warmup` flag, and the columns for round and match read that flag to decide
 * what they show. Without any days the report carries its empty text.
 */
import type { BracketMatch } from '../../../engine/day/bracket-matches'
import { phaseName } from '../../../engine/finals/round-names'
import type { Translate } from '../../../i18n/i18n'
import { printTitles } from '../../../prints/print-titles'
import type { PrintedData } from '../../../prints/printed-data'
import type { Cell, DocumentDescription } from '../../description'
import { documentLabels } from '../../labels'
import type { Column } from '../report-frame'
import { buildDayReport, buildPart, centred, valueCell } from './day-report'

type Slot = PrintedData['finals-schedule']['days'][number]['slots'][number]

/** Who shoots against whom, as far as it is known. */
function opponents({ a, b, status }: BracketMatch, t: Translate) {
  // A missing name means two different things: in a bye there is no opponent, otherwise the
  // opponent is not known yet.
  const open = status === 'bye' ? t('finals.bye', 'bye') : t('prints.finals.tbd', 'to be decided')
  // With one name known this gives "ROUX Anne  —  to be decided"; with none, the wording stands on
  // both sides.
  return [a, b].map(({ name }) => name || open).join('  —  ')
}

function matchCell(slot: Slot, t: Translate): Cell {
  // Must come first: what follows reads the duration and note of a warm-up.
  if (!slot.warmup) return valueCell(opponents(slot, t))
  const length = t('prints.schedule.warmupLength', { n: slot.duration }, '{n} min')
  // A warm-up of 20 minutes with the note "Field 2" reads "20 min · Field 2"; without a note the
  // length stands alone, with no dot after it.
  return valueCell([length, slot.note].filter(Boolean).join(' · '), { muted: true })
}

const columnsOf = (t: Translate): Column<Slot>[] => [
  { header: t('prints.col.time', 'Time'), width: 40, cell: ({ time }) => valueCell(time, { bold: true }) },
  { header: documentLabels(t).target, width: 46, cell: ({ target }) => valueCell(target, centred) },
  { header: t('prints.col.event', 'Event'), width: 120, cell: ({ event }) => valueCell(event) },
  {
    header: t('prints.col.round', 'Round'),
    width: 90,
    // A warm-up gets a fixed word here instead of the name of a round.
    cell: (slot) =>
      valueCell(slot.warmup ? t('prints.schedule.warmup', 'Warm-up') : phaseName(slot, t), { muted: true }),
  },
  { header: t('prints.col.match', 'Match'), width: '*', cell: (slot) => matchCell(slot, t) },
]

/** Every match that has a place or a time, day by day. */
export const buildFinalsScheduleDocument = (
  { days, ...report }: PrintedData['finals-schedule'],
  t: Translate,
): DocumentDescription =>
  buildDayReport(
    report,
    {
      title: printTitles(t)['finals-schedule'],
      content: days.flatMap(({ date, slots }) =>
        buildPart({ title: date || t('prints.schedule.noDate', 'No date yet') }, columnsOf(t), slots),
      ),
      empty: t('prints.schedule.empty', 'No finals match is scheduled yet.'),
    },
    t,
  )
