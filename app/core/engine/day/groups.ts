/*
 * Divides participants into lists, by division and class or by individual event, and sorts each
 * list by name. Both ways match archers through the key of `categoryOf`. An archer stands in one
 * category, but in as many events as admit him, or in none.
 */
import { groupBy } from '../../collections'
import { folded } from '../../db/folded'
import type { ClassesRow, DivisionsRow, EventClassRow, EventsRow } from '../../db/schema'
import { compareText } from '../names'
import { categoryOf } from '../ranking/ranking'
import type { ParticipantRow } from './participants'

const byName = (a: ParticipantRow, b: ParticipantRow) => compareText(a.name, b.name)

/** Behind all categories of the competition. */
const UNKNOWN = 999

interface CategoryTables {
  divisions: readonly Pick<DivisionsRow, 'DivId' | 'DivViewOrder'>[]
  classes: readonly Pick<ClassesRow, 'ClId' | 'ClViewOrder'>[]
}

/** The archers of each division and class, in the order in which the competition lists them. */
export function groupByCategory(participants: readonly ParticipantRow[], { divisions, classes }: CategoryTables) {
  // Codes are folded here and again when the sort looks them up; folding on one side only could
  // send a known category to `UNKNOWN`.
  const divisionOrder = new Map(divisions.map(({ DivId, DivViewOrder }) => [folded(DivId), DivViewOrder]))
  const classOrder = new Map(classes.map(({ ClId, ClViewOrder }) => [folded(ClId), ClViewOrder]))
  const groups = [...groupBy(participants, ({ division, klass }) => categoryOf(division, klass)).values()]
  return groups
    .map((archers) => {
      // A group exists only through its archers, so there is a first one, and its division, class
      // and labels serve for the whole group.
      const { category, division, klass, divisionLabel, classLabel } = archers[0]!
      return {
        key: category,
        division,
        klass,
        label: [divisionLabel, classLabel].filter(Boolean).join(' · ') || category,
        archers: archers.toSorted((a, b) => byName(a, b) || a.session - b.session),
      }
    })
    .sort(
      (a, b) =>
        (divisionOrder.get(folded(a.division)) ?? UNKNOWN) - (divisionOrder.get(folded(b.division)) ?? UNKNOWN) ||
        (classOrder.get(folded(a.klass)) ?? UNKNOWN) - (classOrder.get(folded(b.klass)) ?? UNKNOWN) ||
        compareText(a.key, b.key),
    )
}

export interface EventTables {
  events: readonly Pick<EventsRow, 'EvCode' | 'EvEventName' | 'EvTeamEvent' | 'EvProgr'>[]
  event_class: readonly Pick<EventClassRow, 'EcCode' | 'EcTeamEvent' | 'EcDivision' | 'EcClass' | 'EcSubClass'>[]
}

/** The archers who shoot for each individual event; one may stand in several. */
export function groupByEvent(participants: readonly ParticipantRow[], { events, event_class }: EventTables) {
  // Rows of team events are left out first, or they could let archers into an individual event of
  // the same code.
  const categories = groupBy(
    event_class.filter(({ EcTeamEvent }) => !EcTeamEvent),
    ({ EcCode }) => folded(EcCode),
  )
  // Fitting the category is not enough: whoever lacks the `indFinal` flag is in no event.
  const finalists = participants.filter(({ flags }) => flags.indFinal)
  return events
    .filter(({ EvTeamEvent }) => !EvTeamEvent)
    .toSorted((a, b) => a.EvProgr - b.EvProgr || compareText(a.EvCode, b.EvCode))
    .map(({ EvCode, EvEventName }) => {
      // An event without rows gets an empty map, so nobody is in it and the last filter removes
      // it.
      const rows = groupBy(categories.get(folded(EvCode)) ?? [], (row) => categoryOf(row.EcDivision, row.EcClass))
      // A row without a subclass admits the whole category. If the only row names subclass A, an
      // archer of B stays out; a second row for B would let him in.
      const isIn = ({ division, klass, subClass }: ParticipantRow) =>
        rows
          .get(categoryOf(division, klass))
          ?.some(({ EcSubClass }) => !EcSubClass || folded(EcSubClass) === folded(subClass)) ?? false
      return { code: EvCode, name: EvEventName || EvCode, archers: finalists.filter(isIn).toSorted(byName) }
    })
    .filter(({ archers }) => archers.length)
}
