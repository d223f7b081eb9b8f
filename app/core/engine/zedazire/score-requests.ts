import type { TargetsRow } from '../../db/schema'
import { integer } from '../../numbers'
import type { Fields } from '../../records'
import { bothSides, type FinalsState, type Match, type MatchRow, WON_SHOOT_OFF } from '../finals/bracket'
import { readMode, readSides } from '../finals/entered-side'
import { formatOf } from '../finals/match'
import type { EnteredSide, MatchEntry } from '../finals/match-entry'
import type { Distance } from '../ranking/distances'
import type { TypedSums } from '../results/score-change'
import { encodeArrowsToLetters, resolveTargetFaceLetters } from '../scoring/arrows'
import type { PlacedArrows } from '../scoring/placed-arrows'

type Typed = number | string | null

/** What a phone says of one distance of an archer's card. What it does not mention stays. */
export interface QualificationScore {
  tournamentId: number
  qualificationId?: number
  QuId?: number
  entryId?: number
  distance?: number
  serie?: number
  /** All arrows of the distance as printed on the keys, or letters by their places. */
  arrows?: readonly string[] | PlacedArrows
  score?: Typed
  hits?: Typed
  gold?: Typed
  xnine?: Typed
  arrowString?: string
  confirm?: boolean
  /** All arrows as printed when the sender last heard of them: those that he sends back unchanged stay as they are now. */
  told?: readonly string[]
  /** What stood there before. */
  was?: { arrows?: PlacedArrows; score?: number; gold?: number; xnine?: number } & TypedSums
}

/** A side as it was typed: its result, or arrows as printed on the keys or as letters. */
interface TypedSide {
  matchNo: number
  setScore?: Typed
  score?: Typed
  arrows?: readonly string[]
  arrowString?: string
}

/** What a phone says of a match. With a `mode`, its sides are those of the brackets. */
export interface MatchScore {
  tournamentId: number
  teamEvent?: number
  eventCode?: string
  pairBase?: number
  matchNoA?: number
  mode?: MatchEntry['mode']
  sides?: readonly (TypedSide | EnteredSide)[]
  shootoffWinnerMatchNo?: number
  confirm?: boolean
  was?: MatchEntry
}

const isGiven = (value: unknown) => value !== undefined && value !== null && value !== ''

/** A number as typed, rounded; nothing where none was given. */
export function readNumber(value: unknown, refusal: string, most = Number.POSITIVE_INFINITY): number | undefined {
  if (!isGiven(value)) return undefined
  const number = typeof value === 'boolean' ? Number.NaN : Number(value)
  if (!Number.isFinite(number)) throw new Error(refusal)
  return Math.min(most, Math.max(0, Math.round(number)))
}

/** The entry that a card is of, and its distance. */
export const cardNamed = ({ qualificationId, QuId, entryId, distance, serie }: QualificationScore) => ({
  QuId: [qualificationId, QuId, entryId].map(integer).find(Boolean) ?? 0,
  distance: ([distance, serie].map(integer).find(Boolean) ?? 0) as Distance,
})

const MOST_SET_POINTS = 10
const MOST_POINTS = 999

/** What a request says of a match, in the form that brackets take. What it does not mention is as stored. */
export function matchEntryOf(
  { mode, sides = [], shootoffWinnerMatchNo: winner }: MatchScore,
  state: FinalsState,
  match: Match,
  { face, refusal }: { face?: TargetsRow; refusal: string },
): MatchEntry {
  if (readMode(mode)) return { mode, sides: readSides(sides) }

  const letters = resolveTargetFaceLetters(face as Fields | undefined)
  const read = (row: MatchRow) => {
    const side = (sides as readonly TypedSide[]).findLast(({ matchNo }) => integer(matchNo) === row.FinMatchNo)
    const setScore = readNumber(side?.setScore, refusal, MOST_SET_POINTS)
    const score = readNumber(side?.score, refusal, MOST_POINTS)
    const arrows = Array.isArray(side?.arrows)
      ? encodeArrowsToLetters(side.arrows.map(String), letters)
      : String(side?.arrowString ?? '').trimEnd()
    return { arrows, score: state.event.EvMatchMode ? (setScore ?? score) : (score ?? setScore) }
  }
  const given = bothSides(match, read)
  const isWinner = (row: MatchRow, stored: boolean) =>
    Number(isGiven(winner) ? row.FinMatchNo === Number(winner) : stored)
  if (given.every(({ arrows }) => arrows.trim())) {
    return {
      mode: 'arrows',
      sides: match.map((row, side) => ({
        matchNo: row.FinMatchNo,
        arrows: given[side]!.arrows,
        tiebreak: row.FinTiebreak,
        closest: isWinner(row, row.FinTbClosest === 1),
      })),
    }
  }
  const { ends, winAt } = formatOf(state, match)
  const scores = match.map((row, side) => given[side]!.score ?? (winAt ? row.FinSetScore : row.FinScore))
  // Where ends are still to be shot, nobody can have won a shoot-off.
  const mayBeTied = !winAt || scores.every((score) => score >= ends)
  return {
    mode: 'result',
    sides: match.map((row, side) => ({
      matchNo: row.FinMatchNo,
      score: scores[side],
      tie: isWinner(row, mayBeTied && row.FinTie === WON_SHOOT_OFF),
    })),
  }
}
