/*
 * Counts a competition's entries and the people behind them, in total and by club, category,
 * division, session and event. Categories and events are grouped by the functions that also make
 * the lists, so counts and lists agree.
 */
import { groupBy } from '../../collections'
import { folded } from '../../db/folded'
import { compareText } from '../names'
import { type EventTables, groupByCategory, groupByEvent } from './groups'
import type { ParticipantRow } from './participants'

/** An archer has an entry for each start, and one licence. */
const countPeople = (participants: readonly ParticipantRow[]) =>
  new Set(participants.map(({ id, code }) => folded(code) || id)).size

function countBy(participants: readonly ParticipantRow[], labelOf: (archer: ParticipantRow) => string) {
  // Two entries with one licence in a group count once, but entries without a licence count by id.
  // Someone in two groups counts in both, so the sum can exceed `archers`.
  const groups = [...groupBy(participants, labelOf)].map(([label, archers]) => ({ label, count: countPeople(archers) }))
  return groups.sort((a, b) => b.count - a.count || compareText(a.label, b.label))
}

/** How many archers there are, and of what kinds. */
export function statistics(
  participants: readonly ParticipantRow[],
  tables: EventTables & Parameters<typeof groupByCategory>[1],
) {
  // The dash gathers those with neither club name nor code, and is one of the groups in `clubs`.
  const clubsList = countBy(participants, ({ club, clubCode }) => club || clubCode || '—')
  // Only `entries` and `sessions` count starts; the other numbers count people.
  return {
    archers: countPeople(participants),
    entries: participants.length,
    clubs: clubsList.length,
    categories: groupByCategory(participants, tables).map(({ key, label, archers }) => ({
      key,
      label,
      count: countPeople(archers),
    })),
    divisions: countBy(participants, ({ divisionLabel, division }) => divisionLabel || division),
    clubsList,
    sessions: [...groupBy(participants, ({ session }) => session)]
      .map(([order, archers]) => ({ order, count: archers.length }))
      .sort((a, b) => a.order - b.order),
    events: groupByEvent(participants, tables).map(({ code, name, archers }) => ({
      code,
      name,
      count: countPeople(archers),
    })),
  }
}
