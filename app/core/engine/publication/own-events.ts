import { groupBy } from '../../collections'
import { folded } from '../../db/folded'
import type { EntriesRow, EventClassRow, EventsRow } from '../../db/schema'
import { categoryOf } from '../ranking/ranking'

type Event = Pick<EventsRow, 'EvCode' | 'EvTeamEvent' | 'EvCodeParent' | 'EvShootOff' | 'EvProgr'>
type Link = Pick<EventClassRow, 'EcCode' | 'EcTeamEvent' | 'EcDivision' | 'EcClass' | 'EcSubClass'>
type Archer = Pick<EntriesRow, 'EnDivision' | 'EnClass' | 'EnSubClass'>

/**
 * Finds the event by which an archer is placed. Somebody may stand in several, such as that of his category and a finals
 * group with others: his own is the one with the fewest categories, and of equals the one whose bracket is drawn.
 */
export function ownEvents<Row extends Event>(events: readonly Row[], links: readonly Link[]) {
  const individual = links.filter(({ EcTeamEvent }) => !EcTeamEvent)
  const linksOf = groupBy(individual, ({ EcCode }) => folded(EcCode))
  const categories = ({ EvCode }: Event) => linksOf.get(folded(EvCode))?.length ?? 0
  const main = events
    .filter((event) => !event.EvTeamEvent && !event.EvCodeParent && categories(event))
    .sort((a, b) => categories(a) - categories(b) || b.EvShootOff - a.EvShootOff || a.EvProgr - b.EvProgr)
  const places = new Map(main.map((event, place) => [folded(event.EvCode), place]))
  const byCategory = groupBy(individual, ({ EcDivision, EcClass }) => categoryOf(EcDivision, EcClass))

  return ({ EnDivision, EnClass, EnSubClass }: Archer): Row | undefined => {
    const open = (byCategory.get(categoryOf(EnDivision, EnClass)) ?? [])
      .filter(({ EcSubClass }) => !EcSubClass || folded(EcSubClass) === folded(EnSubClass))
      .flatMap(({ EcCode }) => places.get(folded(EcCode)) ?? [])
    return main[Math.min(...open)]
  }
}
