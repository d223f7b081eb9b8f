import { groupBy } from '../../collections'
import { folded } from '../../db/folded'
import type { EventClassRow, EventsRow, IndividualsRow } from '../../db/schema'
import { hasPools, savedInPhase } from '../finals/phases'
import { DISTANCES, type Distance } from './distances'
import {
  averages,
  type BracketPlaces,
  categoryOf,
  hasShot,
  lockedTotals,
  type Placing,
  type RankingEntry,
  rankForBracket,
  type Scored,
  scoreFields,
  sortRows,
} from './ranking'

/** The members of each individual event by its code: all who entered, whether they have shot or not. */
export function buildIndividualsMembership(
  entries: readonly RankingEntry[],
  eventClasses: readonly Pick<EventClassRow, 'EcCode' | 'EcDivision' | 'EcClass' | 'EcSubClass'>[],
): Map<string, RankingEntry[]> {
  const entered = entries.filter((entry) => entry.EnIndFEvent === 1 && entry.EnStatus <= 1)
  const categories = groupBy(entered, (entry) => categoryOf(entry.EnDivision, entry.EnClass))
  const membersOf = (eventClass: (typeof eventClasses)[number]) =>
    (categories.get(categoryOf(eventClass.EcDivision, eventClass.EcClass)) ?? []).filter(
      (entry) => !eventClass.EcSubClass || folded(eventClass.EcSubClass) === folded(entry.EnSubClass),
    )
  const events = groupBy(eventClasses, ({ EcCode }) => EcCode)
  return new Map([...events].map(([code, rows]) => [code, [...new Set(rows.flatMap(membersOf))]]))
}

type RankedEvent = Pick<
  EventsRow,
  | 'EvFinalFirstPhase'
  | 'EvNumQualified'
  | 'EvFirstQualified'
  | 'EvElimType'
  | 'EvElim1'
  | 'EvElim2'
  | 'EvRunning'
  | 'EvLockResults'
  | 'EvQualBestOfDistances'
>

/** Where an elimination stage comes first, its places are the ones to qualify for. */
function bracketPlaces(event: RankedEvent): BracketPlaces | undefined {
  if (!event.EvFinalFirstPhase) return undefined
  const first = event.EvFirstQualified || 1
  if (!event.EvElimType) return { first, qualified: event.EvNumQualified, saved: savedInPhase(event.EvFinalFirstPhase) }
  const saved = hasPools(event) ? 2 : 0
  return { first, qualified: event.EvElim1 || event.EvElim2, saved }
}

/** The placing of each result, by its archer. */
function rankEvent(event: RankedEvent, rows: readonly (Scored & { id: number })[]): Map<number, Placing> {
  const ordered = sortRows(rows)
  const placings = rankForBracket(ordered, bracketPlaces(event))
  return new Map(ordered.map(({ id }, index) => [id, placings[index]!]))
}

/** What a ranking writes into a member's row. */
interface EventResult {
  /** Follows every score. */
  current: Pick<IndividualsRow, `IndD${Distance}Rank`> &
    Partial<Pick<IndividualsRow, 'IndScore' | 'IndHits' | 'IndGold' | 'IndXnine'>>
  /** Stands once the event's shoot-offs are settled. The final rank is absent where a bracket decides it. */
  standing: Pick<IndividualsRow, 'IndRank' | 'IndSO'> & Partial<Pick<IndividualsRow, 'IndRankFinal'>>
}

const UNRANKED = {
  IndD1Rank: 0,
  IndD2Rank: 0,
  IndD3Rank: 0,
  IndD4Rank: 0,
  IndD5Rank: 0,
  IndD6Rank: 0,
  IndD7Rank: 0,
  IndD8Rank: 0,
}

/** The results of an individual event's members, by entry; `distances` is how many the competition shoots. */
export function computeEventRanking(
  event: RankedEvent,
  members: readonly RankingEntry[],
  distances: number,
): Map<number, EventResult> {
  const countsSomeDistances = event.EvLockResults !== 0 || event.EvQualBestOfDistances !== 0
  const ranked = members.filter((entry) => entry.IrmShowRank === 1 && hasShot(scoreFields(entry)))
  const totals = ranked.map((entry) => {
    const counted = lockedTotals(entry, event)
    const { score, gold, xnine } = event.EvRunning === 1 ? averages(counted) : counted
    return { id: entry.EnId, honours: entry.honours, score, gold, xnine }
  })
  const placings = rankEvent(event, totals)

  const results = new Map<number, EventResult>()
  for (const entry of members) {
    const current: EventResult['current'] = { ...UNRANKED }
    if (countsSomeDistances) {
      const { score, hits, gold, xnine } = lockedTotals(entry, event)
      Object.assign(current, { IndScore: score, IndHits: hits, IndGold: gold, IndXnine: xnine })
    }
    const { rank, so } = placings.get(entry.EnId) ?? { rank: 0, so: 0 }
    const standing = { IndRank: rank, IndSO: so, ...(!event.EvFinalFirstPhase && { IndRankFinal: rank }) }
    results.set(entry.EnId, { current, standing })
  }
  for (const distance of DISTANCES.slice(0, distances)) {
    const scored = ranked.map((entry) => scoreFields(entry, distance)).filter(({ score }) => score)
    for (const [id, { rank }] of rankEvent(event, scored)) results.get(id)!.current[`IndD${distance}Rank`] = rank
  }
  return results
}

/** Whether the members of an event, or any of their shoot-off marks, are others than the stored ones. */
export const shootOffSituationChanged = (
  stored: readonly Pick<IndividualsRow, 'IndId' | 'IndSO'>[],
  results: ReadonlyMap<number, EventResult>,
): boolean =>
  stored.length !== results.size || stored.some(({ IndId, IndSO }) => results.get(IndId)?.standing.IndSO !== IndSO)
