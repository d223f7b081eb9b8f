import { arrowsOf, arrowValue, cutIntoEnds, decodeShootOff } from '../scoring/arrows'
import {
  type BracketEvent,
  type FinalsState,
  hasBye,
  type Match,
  type MatchRow,
  matchAt,
  phaseOf,
  WON_SHOOT_OFF,
  winnerOf,
} from './bracket'
import { computeFinalRanks } from './final-ranks'
import { evaluateMatch, formatOf, type MatchFormat, scoreArrows, scoreEnds } from './match'
import { advance } from './progression'

/** What was entered for one side of a match; each mode reads its own fields. */
export interface EnteredSide {
  matchNo: number
  /** Replaces the side's code where given, 0 included. */
  irm?: number

  arrows?: string
  /** One total an end, blank where none was typed. */
  ends?: readonly (string | number)[]
  /** Stands for the sum of the ends where the total counts. */
  total?: string | number
  golds?: number
  xnines?: number
  tiebreak?: string
  /** 1 where the last arrow of the shoot-off was the closest to the centre. */
  closest?: number

  /** Set points, or the total. */
  score?: number
  /** 1 for the winner of the shoot-off. */
  tie?: number
}

/** Arrow by arrow, by end totals, or the final result alone. */
export type EntryMode = 'arrows' | 'totals' | 'result'

const isBlank = (value: string | number = '') => `${value}`.trim() === ''
const toInteger = (value: string | number) => Number.parseInt(`${value}`, 10) || 0

const countLetters = (arrows: string, letters: string) =>
  arrowsOf(arrows).filter(({ letter }) => letters.includes(letter)).length

type Write = (row: MatchRow, side: EnteredSide, format: MatchFormat, event: BracketEvent) => void

const write: Record<EntryMode, Write> = {
  arrows(row, side, format, event) {
    row.FinArrowstring = (side.arrows ?? '').slice(0, format.maxArrows)
    row.FinGolds = countLetters(row.FinArrowstring, event.EvGoldsChars)
    row.FinXNines = countLetters(row.FinArrowstring, event.EvXNineChars)
  },

  totals(row, side, format) {
    const ends = (side.ends ?? []).map((end) => (isBlank(end) ? '' : toInteger(end)))
    const sum = ends.reduce<number>((total, end) => total + (end || 0), 0)
    row.FinArrowstring = ''
    row.FinSetPoints = ends.join('|').replace(/\|+$/, '')
    row.FinScore = format.winAt || isBlank(side.total) ? sum : toInteger(side.total!)
    row.FinGolds = side.golds ?? 0
    row.FinXNines = side.xnines ?? 0
  },

  result(row, side, format) {
    row[format.winAt ? 'FinSetScore' : 'FinScore'] = side.score ?? 0
    row.FinTie = side.tie === 1 ? WON_SHOOT_OFF : 0
  },
}

function writeShootOff(match: Match, row: MatchRow, { tiebreak = '', closest }: EnteredSide) {
  row.FinTiebreak = tiebreak.trimEnd()
  if (closest) for (const side of match) side.FinTbClosest = 0
  row.FinTbClosest = closest ? 1 : 0
}

/** The shoot-off as shown beside the score; Ianseo prints single arrows as such only where end totals were entered. */
function decodeTiebreak({ FinTiebreak, FinTbClosest }: MatchRow, { so }: MatchFormat, mode: EntryMode): string {
  const decoded =
    mode === 'arrows'
      ? cutIntoEnds(FinTiebreak, so).map(arrowValue).join(',')
      : decodeShootOff(FinTiebreak, so || 1, false)
  return decoded && FinTbClosest ? `${decoded}+` : decoded
}

/**
 * Writes what was entered for a match and brings the bracket up to date: the winner moves on, an open match takes back
 * whom it had sent on, and the final ranks follow. False, with nothing changed, where there is no match to shoot.
 */
export function enterMatch(
  state: FinalsState,
  matchNo: number,
  sides: readonly EnteredSide[],
  { mode = 'arrows' }: { mode?: EntryMode } = {},
): boolean {
  const match = matchAt(state, matchNo)
  if (!match || hasBye(match)) return false
  const entered = match.flatMap((row) => {
    const side = sides.find((side) => side.matchNo === row.FinMatchNo)
    return side ? [{ row, side }] : []
  })
  if (!entered.length) return true

  const format = formatOf(state, match)
  const former = winnerOf(match)
  for (const row of match) row.FinTie = 0
  for (const { row, side } of entered) {
    row.FinIrmType = side.irm ?? row.FinIrmType
    write[mode](row, side, format, state.event)
    if (mode !== 'result') writeShootOff(match, row, side)
  }
  if (mode === 'arrows') scoreArrows(state, match)
  if (mode === 'totals' && format.winAt) scoreEnds(state, match)

  const isTotal = mode === 'result' || (mode === 'totals' && entered.every(({ side }) => !isBlank(side.total)))
  evaluateMatch(state, match, isTotal && !format.winAt)
  if (mode !== 'result') for (const row of match) row.FinTbDecoded = decodeTiebreak(row, format, mode)

  advance(state, match, former)
  computeFinalRanks(state, phaseOf(matchNo))
  return true
}
