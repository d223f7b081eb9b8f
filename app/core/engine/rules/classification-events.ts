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
  const codes = new Map<number, string>()
  const events = []
  for (let first = 5; first < places; first += 4) {
    const archers = largestPowerOfTwoIn(first - 1)
    const EvCode = kept.get(first) ?? makeRankingEventCode(main.EvCode, first, inUse)
    inUse.add(EvCode)
    codes.set(first, EvCode)
    events.push({
      ...main,
      EvCode,
      EvEventName: `${main.EvEventName || main.EvCode} - ${first}-${first + archers - 1}`,
      EvProgr: Number(main.EvProgr) + events.length + 1,
      EvFinalFirstPhase: archers / 2,
      EvNumQualified: archers,
      EvFirstQualified: first,
      EvWinnerFinalRank: first,
      EvMedals: 0,
      EvCodeParent: first - 1 === archers ? main.EvCode : codes.get(first - archers)!,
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
