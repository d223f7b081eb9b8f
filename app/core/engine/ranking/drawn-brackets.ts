import type { EventsRow } from '../../db/schema'

/** Who stands in a match, as far as rankings ask. */
export interface BracketSlot {
  event: string
  /** 1 for a team event. */
  team: number
  /** The archer, or the team's key. */
  id: number
  /** 1 once arrows or a score are entered. A bye is decided without any. */
  isShot: number
}

/** The conditions under which a side of a match was shot. */
export const SHOT = {
  individual: "(FinScore > 0 OR FinSetScore > 0 OR TRIM(FinArrowstring) <> '')",
  team: "(TfScore > 0 OR TfSetScore > 0 OR TRIM(TfArrowstring) <> '')",
}

type DrawnEvent = Pick<
  EventsRow,
  'EvCode' | 'EvTeamEvent' | 'EvCodeParent' | 'EvShootOff' | 'EvFinalFirstPhase' | 'EvFirstQualified' | 'EvElimType'
>

interface Brackets {
  events: readonly DrawnEvent[]
  slots: readonly BracketSlot[]
}

export const isDrawn = ({ EvShootOff, EvFinalFirstPhase }: DrawnEvent) => EvShootOff === 1 && EvFinalFirstPhase !== 0

/** An event and those below it: for the places of its losers, and for who did not qualify. */
function treeOf(events: readonly DrawnEvent[], root: DrawnEvent): DrawnEvent[] {
  const tree = [root]
  for (const { EvCode, EvTeamEvent } of tree) {
    const children = events.filter((event) => event.EvCodeParent === EvCode && event.EvTeamEvent === EvTeamEvent)
    tree.push(...children.filter((child) => !tree.includes(child)))
  }
  return tree
}

const slotsOf = ({ slots }: Brackets, events: readonly DrawnEvent[]) =>
  slots.filter(({ event, team }) => events.some(({ EvCode, EvTeamEvent }) => EvCode === event && EvTeamEvent === team))

/** Whether a match was shot in the event's bracket, or in one below it. */
export const isPlayed = (brackets: Brackets, event: DrawnEvent) =>
  slotsOf(brackets, treeOf(brackets.events, event)).some(({ isShot }) => isShot)

/** Whether somebody stands in the event's brackets who is not among its archers any more. */
export const holdsOthers = (brackets: Brackets, event: DrawnEvent, archers: ReadonlyMap<number, unknown>) =>
  slotsOf(brackets, treeOf(brackets.events, event)).some(({ id }) => !archers.has(id))

interface Standing {
  id: number
  rank: number
  finalRank: number
  /** Above 0 for whoever was in a shoot-off, and below 0 for whoever else was to go into the bracket. */
  mark: number
}

/**
 * Whoever stands in the drawn bracket of an event, or in one below it, keeps his place, even after he has left the event.
 * Behind them stand those who lost a shoot-off, as that has parted them, and then all others as they are ranked among
 * themselves: `placeOf` turns such a rank into one of the event.
 */
export function behindDraw(brackets: Brackets, event: DrawnEvent, stored: readonly Standing[]) {
  const inBrackets = new Set(slotsOf(brackets, treeOf(brackets.events, event)).map(({ id }) => id))
  const first = event.EvFirstQualified || 1
  // Where an elimination stage comes first, nobody stands in a match yet.
  const isInside = ({ id, rank, mark }: Standing) =>
    inBrackets.has(id) || (rank > 0 && rank < first) || (mark !== 0 && event.EvElimType !== 0)
  const inside = stored.filter(isInside)
  const lost = stored
    .filter((one) => one.rank && one.mark > 0 && !isInside(one))
    .sort((one, other) => one.rank - other.rank)
    .map(({ id }) => id)
  const places = Math.max(inside.filter(({ rank }) => rank).length, ...inside.map(({ rank }) => rank))
  const insiders = new Set(inside.map(({ id }) => id))
  const standings = new Map(stored.map((one) => [one.id, one]))
  return {
    keepsPlace: (id: number) => insiders.has(id) || lost.includes(id),
    placeOf(id: number, rank = 0) {
      const before = standings.get(id) ?? { rank: 0, finalRank: 0 }
      if (insiders.has(id)) return { place: before.rank, finalPlace: before.finalRank }
      const place = lost.includes(id) ? places + lost.indexOf(id) + 1 : rank && places + lost.length + rank
      return { place, finalPlace: before.finalRank === before.rank ? place : before.finalRank }
    },
  }
}
