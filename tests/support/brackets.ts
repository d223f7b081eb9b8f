/*
 * Builds the state of a finals bracket in memory, so that tests can play it without a database. A
 * bracket starts undrawn, with ranked archers and a tree of classification events linked through
 * above and below. Drawing it puts the archers into matches; entering sides or playing whole
 * rounds then changes that same state, from which the final ranks are read.
 */
import type { GridsRow, PhasesRow } from '../../app/core/db/schema'
import { referenceRows } from '../../app/core/db/schema/reference-rows'
import { type FinalsEvent, type FinalsState, matchesOf, type RankingRow } from '../../app/core/engine/finals/bracket'
import type { EntryMode } from '../../app/core/engine/finals/entry-modes'
import { arrowsParams } from '../../app/core/engine/finals/match'
import { type EnteredSide, enterMatch } from '../../app/core/engine/finals/match-entry'
import { numQualifiedByPhase } from '../../app/core/engine/finals/phases'
import { resolveShootOff } from '../../app/core/engine/finals/seeding'
import { classificationEvents } from '../../app/core/engine/rules/classification-events'

const grids = referenceRows.Grids as GridsRow[]
const phases = referenceRows.Phases as PhasesRow[]

/**
 * Values that every bracket starts from. The team flag, first phase and number of qualified are
 * replaced for each bracket, and a test's own event values go over all of these.
 */
const EVENT: FinalsEvent = {
  EvCode: 'MAIN',
  EvEventName: 'Recurve Men',
  EvProgr: 1,
  EvFinalTargetType: 5,
  EvRunning: 0,
  EvLockResults: 0,
  EvQualBestOfDistances: 0,
  ToType: 3,
  EvMixedTeam: 0,
  EvTeamEvent: 0,
  EvMatchMode: 1,
  EvMatchArrowsNo: 0,
  EvElimEnds: 5,
  EvElimArrows: 3,
  EvElimSO: 1,
  EvFinEnds: 5,
  EvFinArrows: 3,
  EvFinSO: 1,
  EvCheckGolds: 0,
  EvCheckXNines: 0,
  EvGoldsChars: 'KL',
  EvXNineChars: 'K',
  GoldChars: 'KL',
  XNineChars: 'K',
  TarStars: 'a-jl',
  EvFinalFirstPhase: 0,
  EvNumQualified: 0,
  EvFirstQualified: 1,
  EvWinnerFinalRank: 1,
  EvElimType: 0,
  EvElim1: 0,
  EvElim2: 0,
  EvCodeParent: '',
  EvShootOff: 0,
}

export const rankingRow = (rank: number, row: Partial<RankingRow> = {}): RankingRow => ({
  IndRank: rank,
  IndSO: -rank,
  IndRankFinal: 0,
  IndIrmTypeFinal: 0,
  IndTieBreak: '',
  IndTbClosest: 0,
  IndTbDecoded: '',
  ...row,
})

interface Options extends Partial<Omit<FinalsState, 'event' | 'below' | 'above'>> {
  event?: Partial<FinalsEvent>
  /** How many places its classification events tell apart; without them, four. */
  places?: number
}

/** An event's bracket before its draw; the archer ranked n has the id 100 + n. */
export function bracketOf(startPhase: number, archers: number, { event, places = 4, ...state }: Options = {}) {
  const locRule = state.locRule ?? ''
  // Phases that name a rule set stay only if it is the local rule; those that name none always
  // stay. The given state comes after the defaults, so a test can bring its own finals or
  // individuals.
  const main: FinalsState = {
    team: false,
    grids,
    phases: phases.filter(({ PhRuleSets }) => !PhRuleSets || PhRuleSets === locRule),
    locRule,
    toCategory: 1,
    finals: new Map(),
    individuals: new Map(Array.from({ length: archers }, (_, index) => [101 + index, rankingRow(index + 1)])),
    below: [],
    ...state,
    event: {
      ...EVENT,
      EvTeamEvent: state.team ? 1 : 0,
      EvFinalFirstPhase: startPhase,
      EvNumQualified: numQualifiedByPhase(startPhase),
      ...event,
    },
  }
  // Each event looks up its parent here, so a parent has to come before its children in the list.
  const brackets = new Map([['MAIN', main]])
  for (const event of classificationEvents(main.event, places, [])) {
    const above = brackets.get(event.EvCodeParent)!
    // The copy is shallow: all brackets of the tree share one map of individuals, while each has
    // its own finals and its own list of brackets below.
    const below: FinalsState = { ...main, event, above, below: [], finals: new Map() }
    above.below.push(below)
    brackets.set(event.EvCode, below)
  }
  return main
}

/**
 * Throws when the draw does not succeed, so that no test goes on with an undrawn bracket.
 */
export function drawnBracketOf(...options: Parameters<typeof bracketOf>): FinalsState {
  const state = bracketOf(...options)
  if (!resolveShootOff(state, new Map(), new Map())) throw new Error('The bracket cannot be drawn')
  return state
}

export type Side = Omit<EnteredSide, 'matchNo'>

/** Enters a match, the first side in its even slot. */
export const enterSides = (state: FinalsState, matchNo: number, sides: readonly Side[], mode?: EntryMode) =>
  enterMatch(state, matchNo, { mode, sides: sides.map((side, index) => ({ matchNo: matchNo + index, ...side })) })

/** Plays the matches of a round that two archers stand in; the better seed wins, the other shoots `arrows`. */
export function playRound(state: FinalsState, phase: number, arrows: (id: number) => string = () => 'JJJJJJJJJ') {
  const { maxArrows, winAt } = arrowsParams(state.event, phase)
  // A match with an empty side is left out, as its athlete is 0.
  for (const match of matchesOf(state, phase).filter((match) => match.every((side) => side.FinAthlete))) {
    // The lower id is the better seed only because ids follow the ranks: of 101 and 108, 101 wins.
    const best = Math.min(...match.map((side) => side.FinAthlete))
    const sides = match.map(({ FinAthlete }) => ({
      arrows: FinAthlete === best ? 'L'.repeat(winAt ? 12 : maxArrows) : arrows(FinAthlete),
    }))
    // The second side gets the next match number, so each match must list its even slot first.
    enterSides(state, match[0].FinMatchNo, sides)
  }
}

/**
 * In the order in which the individuals were put into the map, which by default is their
 * qualification rank: the first number belongs to archer 101.
 */
export const finalRanks = ({ individuals }: FinalsState) => [...individuals.values()].map((row) => row.IndRankFinal)
