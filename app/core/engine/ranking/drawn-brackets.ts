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
  /** Not 0 for whoever the draw was about, even where a shoot-off left him behind the bracket. */
  mark: number
}

/**
 * Whoever a draw was about keeps his place while it stands, even after he has left the event. All others are ranked
 * among themselves behind them: `placeOf` turns a rank among them into one of the event.
 */
export function behindDraw(brackets: Brackets, event: DrawnEvent, stored: readonly Standing[]) {
  const idsOf = (events: readonly DrawnEvent[]) => new Set(slotsOf(brackets, events).map(({ id }) => id))
  const inBracket = idsOf([event])
  const playBelow = idsOf(treeOf(brackets.events, event).slice(1))
  const first = event.EvFirstQualified || 1
  // A draw that was made elsewhere may have left out whoever would be in the bracket by the scores of here.
  const isMeant = (mark: number) => mark > 0 || (mark < 0 && event.EvElimType !== 0)
  const ahead = stored.filter(({ id, rank, mark }) => isMeant(mark) || inBracket.has(id) || (rank && rank < first))
  const placed = new Set(ahead.map(({ id }) => id))
  // The place of somebody who was deleted stays empty.
  const places = Math.max(ahead.filter(({ rank }) => rank).length, ...ahead.map(({ rank }) => rank))
  const standings = new Map(stored.map((one) => [one.id, one]))
  return {
    keepsPlace: (id: number) => placed.has(id),
    placeOf(id: number, rank: number) {
      const place = rank && places + rank
      const before = standings.get(id) ?? { rank: 0, finalRank: 0 }
      // The brackets below give their players the final ranks.
      const isFinal = !playBelow.has(id) && before.finalRank === before.rank
      return { place, finalPlace: isFinal ? place : before.finalRank }
    },
  }
}
