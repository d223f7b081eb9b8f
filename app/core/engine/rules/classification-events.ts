import type { EventsRow } from '../../db/schema'
import { isSameCode } from './codes'
import type { RuleRow } from './rule-set'

const CODE_WIDTH = 10

/** The code of the event for the places from `first` on, among those in use; all are compared in capitals. */
export function makeRankingEventCode(mainCode: string, first: number, inUse: ReadonlySet<string>): string {
  const place = String(first).padStart(2, '0')
  const endings = ['', ...Array.from({ length: 99 }, (_, index) => index + 1)].map((number) => `R${place}${number}`)
  const codes = endings.map((ending) => mainCode.slice(0, CODE_WIDTH - ending.length).toUpperCase() + ending)
  return codes.find((code) => !inUse.has(code)) ?? mainCode.slice(0, 6).toUpperCase() + place
}

/** The largest power of two that divides a number. */
export const largestPowerOfTwoIn = (number: number) => number & -number

/** Behind which places a bracket has eight slots that nobody can reach, by its first round. */
const GAPS: Record<number, readonly number[]> = { 48: [56, 80, 104] }

/** The slot for a place, from 1, among the losers of a bracket that begins with this round. */
const slotFor = (place: number, firstPhase: unknown) =>
  place + 8 * (GAPS[Number(firstPhase)] ?? []).filter((last) => place > last).length

/**
 * The events in which whoever has lost in a main event plays on, until all its first `places` are told apart. Each
 * takes the losers of one round: 5-8 those of the quarter-finals, 9-16 those of the round before, and 13-16 those who
 * lose first in 9-16. `kept` has the codes of those that stand already, by their first place.
 */
export function classificationEvents<Main extends RuleRow<EventsRow> & Pick<EventsRow, 'EvCode'>>(
  main: Main,
  places: number,
  codesInUse: Iterable<string>,
  kept: ReadonlyMap<number, string> = new Map(),
) {
  const inUse = new Set([...codesInUse].map((code) => code.toUpperCase()))
  /** By their first slot. */
  const codes = new Map([[1, main.EvCode]])
  const slotOf = (place: number) => slotFor(place, main.EvFinalFirstPhase)
  const events = []
  for (let first = 5; first < places; first += 4) {
    const slot = slotOf(first)
    const archers = largestPowerOfTwoIn(slot - 1)
    let last = first + archers - 1
    while (slotOf(last) >= slot + archers) last -= 8
    const EvCode = kept.get(first) ?? makeRankingEventCode(main.EvCode, first, inUse)
    inUse.add(EvCode)
    codes.set(slot, EvCode)
    events.push({
      ...main,
      EvCode,
      EvEventName: `${main.EvEventName || main.EvCode} - ${first}-${last}`,
      EvProgr: Number(main.EvProgr) + events.length + 1,
      EvFinalFirstPhase: archers / 2,
      EvNumQualified: archers,
      EvFirstQualified: first,
      EvWinnerFinalRank: first,
      EvMedals: 0,
      EvCodeParent: codes.get(slot - archers)!,
      EvCodeParentWinnerBranch: 0,
      // A copy of a drawn event is not drawn yet.
      EvShootOff: 0,
    })
  }
  return events
}

/** The classification events of an event, and theirs. */
export function descendantsOf<Event extends Pick<EventsRow, 'EvCode' | 'EvCodeParent'>>(
  { EvCode }: Pick<EventsRow, 'EvCode'>,
  events: readonly Event[],
): Event[] {
  const found = new Set<Event>()
  const codes = [EvCode]
  for (const code of codes) {
    for (const event of events) {
      if (found.has(event) || event.EvCode === EvCode || !isSameCode(event.EvCodeParent, code)) continue
      found.add(event)
      codes.push(event.EvCode)
    }
  }
  return [...found]
}
