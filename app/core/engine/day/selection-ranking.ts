import { groupBy } from '../../collections'
import type { EventBracket } from '../finals/bracket-detail'
import { displayName, entrantClub } from '../finals/entrant-names'
import { competitionRanks } from '../ranking/ranking'
import { arrowValue } from '../scoring/arrows'

/** How much each place counts. */
export interface SelectionWeights {
  qual: number
  /** By the average arrow of the matches. */
  arrow: number
  rank: number
}

/** The place of each by a value, the smallest first; equal ones share it. */
function placesBy<Item>(items: readonly Item[], meritOf: (item: Item) => number): Map<Item, number> {
  const ordered = items.toSorted((a, b) => meritOf(a) - meritOf(b))
  const places = competitionRanks(ordered, (a, b) => meritOf(a) === meritOf(b))
  return new Map(ordered.map((item, index) => [item, places[index]!]))
}

/** To two decimals; rounded once the binary form of sums such as 1.005 is made up for. */
const rounded = (value: number) => Math.round(100 * value + 1e-6) / 100

/** Behind whoever has a final rank, those who have none follow by their qualification. */
const NO_FINAL_RANK = 1_000_000

/** The archers of an event for the selection of a team, by their weighted places; fewer points are better. */
export function selectionRanking(
  { entrants, finals }: Pick<EventBracket, 'entrants' | 'finals'>,
  { qual = 0.4, arrow = 0.2, rank = 0.4 }: Partial<SelectionWeights> = {},
) {
  const matches = groupBy(finals, ({ FinAthlete }) => FinAthlete)
  const archers = entrants
    .filter(({ place }) => place)
    .map((entrant) => {
      const arrows = (matches.get(entrant.id) ?? [])
        .map(({ FinArrowstring, FinTiebreak }) => FinArrowstring + FinTiebreak)
        .join('')
        .replaceAll(/\s/g, '')
      return { entrant, average: arrows ? arrowValue(arrows) / arrows.length : undefined }
    })
  const qualRanks = placesBy(archers, ({ entrant }) => entrant.place)
  const averageRanks = placesBy(
    archers.filter(({ average }) => average !== undefined),
    ({ average }) => -average!,
  )
  const finalPlaces = placesBy(archers, ({ entrant }) => entrant.finalRank || NO_FINAL_RANK + entrant.place)

  const rows = archers
    .map((archer) => {
      const { entrant, average } = archer
      const [qualRank, finalPlace] = [qualRanks.get(archer)!, finalPlaces.get(archer)!]
      const averageRank = averageRanks.get(archer)
      return {
        name: displayName(entrant),
        club: entrantClub(entrant),
        qualRank,
        qualScore: entrant.score,
        average: average === undefined ? undefined : rounded(average),
        averageRank,
        finalRank: entrant.finalRank || undefined,
        finalPlace,
        points: rounded(qual * qualRank + arrow * (averageRank ?? 0) + rank * finalPlace),
      }
    })
    .sort((a, b) => a.points - b.points || a.qualRank - b.qualRank)
  return rows.map((row, index) => ({
    /** Absent for whoever has as many points as the one before. */
    place: row.points === rows[index - 1]?.points ? undefined : index + 1,
    ...row,
  }))
}
