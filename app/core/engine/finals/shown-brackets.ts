import { isSameCode } from '../rules/codes'
import { emptyFinalsRow, type FinalsState, hasResult, type Match, type MatchRow, matchesOf, treeOf } from './bracket'
import type { BracketDetail } from './bracket-detail'
import { enterMatch, type MatchEntry } from './match-entry'
import { STANDARD_PHASES, valueFirstPhase } from './phases'

/** The brackets that an answer shows, by their event's code: what screens draw matches and previews from. */
export function shownBrackets(detail: BracketDetail): ReadonlyMap<string, FinalsState> {
  const { team, grids, locRule } = detail
  const stateOf = (event: FinalsState['event'], rows: readonly MatchRow[]): FinalsState => {
    const slots = event.EvFinalFirstPhase ? Math.max(4, 4 * valueFirstPhase(event.EvFinalFirstPhase)) : 0
    const finals = new Map(Array.from({ length: slots }, (_, matchNo) => [matchNo, emptyFinalsRow(matchNo)]))
    for (const row of rows) finals.set(row.FinMatchNo, row)
    return {
      team,
      event,
      grids,
      locRule,
      finals,
      // Nobody is ranked here.
      phases: [],
      toCategory: 0,
      individuals: new Map(),
      below: [],
    }
  }
  const states = new Map([[detail.event.EvCode, stateOf(detail.event, detail.finals)]])
  for (const { event, isLevel, finals } of detail.classification) {
    const state = stateOf(event, finals)
    const above = [...states.values()].find((other) => isSameCode(other.event.EvCode, event.EvCodeParent))
    if (above && !isLevel) {
      state.above = above
      above.below.push(state)
    }
    states.set(event.EvCode, state)
  }
  return states
}

/** A later match that has a result already, and whose archer is replaced. */
export interface HandedOver {
  /** The event's code. */
  code: string
  matchNo: number
  /** Who stands there now, and who would; 0 for nobody yet. */
  leaves: number
  comes: number
}

const copyOf = (state: FinalsState, above?: FinalsState): FinalsState => {
  const copy: FinalsState = { ...state, event: { ...state.event }, above, below: [], finals: new Map() }
  for (const [matchNo, row] of state.finals) copy.finals.set(matchNo, { ...row })
  copy.below = state.below.map((below) => copyOf(below, copy))
  return copy
}

const allMatches = (state: FinalsState): Match[] => STANDARD_PHASES.flatMap((phase) => matchesOf(state, phase))

/**
 * The later matches that others would take over with all that was shot in them, if this were entered. That is right
 * where names were mixed up, and wrong where the other archer has shot.
 */
export function handedOver(state: FinalsState, matchNo: number, entry: MatchEntry): HandedOver[] {
  const copy = copyOf(state)
  enterMatch(copy, matchNo, entry)
  const after = treeOf(copy)
  return treeOf(state).flatMap((before, event) =>
    allMatches(before)
      .filter(hasResult)
      .flat()
      .flatMap(({ FinMatchNo, FinAthlete }) => {
        const comes = after[event]!.finals.get(FinMatchNo)!.FinAthlete
        if (!FinAthlete || comes === FinAthlete) return []
        return [{ code: before.event.EvCode, matchNo: FinMatchNo, leaves: FinAthlete, comes }]
      }),
  )
}
