import type { EventsRow } from '../../db/schema'
import { windowOf } from '../finals/bracket'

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
  | 'EvCode'
  | 'EvTeamEvent'
  | 'EvCodeParent'
  | 'EvShootOff'
  | 'EvFinalFirstPhase'
  | 'EvFirstQualified'
  | 'EvNumQualified'
  | 'EvElimType'
>

interface Brackets {
  events: readonly DrawnEvent[]
  slots: readonly BracketSlot[]
}

export const isDrawn = ({ EvShootOff, EvFinalFirstPhase }: Pick<EventsRow, 'EvShootOff' | 'EvFinalFirstPhase'>) =>
  EvShootOff === 1 && EvFinalFirstPhase !== 0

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
 * Behind them, or between two brackets, stand those who lost a shoot-off, as that has parted them, and then all others as
 * they are ranked among themselves: `placeOf` turns such a rank into one of the event.
 */
export function behindDraw(brackets: Brackets, event: DrawnEvent, stored: readonly Standing[]) {
  const tree = treeOf(brackets.events, event)
  const inBrackets = new Set(slotsOf(brackets, tree).map(({ id }) => id))
  const { first } = windowOf(event)
  // Nobody stands in a match yet where an elimination stage comes first, or a file came without them.
  const isByMark = event.EvElimType !== 0 || !inBrackets.size
  const isInside = ({ id, rank, mark }: Standing) =>
    inBrackets.has(id) || (rank > 0 && rank < first) || (mark !== 0 && isByMark)
  const inside = stored.filter(isInside)
  const insiders = new Set(inside.map(({ id }) => id))
  const taken = inside.map(({ rank }) => rank).filter(Boolean)
  const last = Math.max(taken.length, ...taken)

  const isBetween = (place: number) =>
    event.EvElimType === 0 &&
    place > first &&
    !taken.includes(place) &&
    !tree.map(windowOf).some((window) => window.first <= place && place <= window.last)
  const places = Array.from({ length: last + stored.length }, (_, index) => index + 1)
  const open = places.filter((place) => place > last || isBetween(place))
  const lost = new Map<number, number>()
  const parted = stored.filter((one) => one.rank && one.mark > 0 && !isInside(one))
  for (const { id, rank } of parted.sort((one, other) => one.rank - other.rank)) {
    const cut = Math.max(0, ...taken.filter((place) => place < rank))
    const [place = 0] = open.splice(
      open.findIndex((place) => place > cut),
      1,
    )
    lost.set(id, place)
  }

  const standings = new Map(stored.map((one) => [one.id, one]))
  return {
    keepsPlace: (id: number) => insiders.has(id) || lost.has(id),
    placeOf(id: number, rank = 0) {
      const before = standings.get(id) ?? { rank: 0, finalRank: 0 }
      if (insiders.has(id)) return { place: before.rank, finalPlace: before.finalRank }
      const place = lost.get(id) ?? (rank && (open[rank - 1] ?? places.length + rank - open.length))
      return { place, finalPlace: before.finalRank === before.rank ? place : before.finalRank }
    },
  }
}
