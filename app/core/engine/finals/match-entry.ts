import { sum } from '../../collections'
import { arrowsOf, arrowValue, cutIntoEnds, decodeShootOff } from '../scoring/arrows'
import {
  type FinalsEvent,
  type FinalsState,
  hasBye,
  type Match,
  type MatchRow,
  matchAt,
  WON_SHOOT_OFF,
  winnerOf,
} from './bracket'
import { ENTRY_MODES, type EntryMode } from './entry-modes'
import { computeFinalRanks } from './final-ranks'
import { formatOf, type MatchFormat, scoreArrows, scoreEnds } from './match'
import { evaluateMatch, leaveOpen } from './match-winner'
import { changeMatch, decide } from './progression'

/** What was entered for one side of a match; each mode reads its own fields. */
export interface EnteredSide {
  matchNo: number
  /** Who stood there: a score is nobody else's. */
  athlete?: number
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
  /** 1 where `tiebreak` and `closest` tell him: a result leaves both as they are otherwise. */
  shootOff?: number
}

export interface MatchEntry {
  mode?: EntryMode
  sides: readonly EnteredSide[]
  /** Whether this is the final word, as on a signed score card. */
  confirm?: boolean
  /** Whether the winner goes on only when somebody sends him. */
  isHeld?: boolean
}

const isBlank = (value: string | number = '') => `${value}`.trim() === ''
const toInteger = (value: string | number) => Number.parseInt(`${value}`, 10) || 0

const countLetters = (arrows: string, letters: string) =>
  arrowsOf(arrows).filter(({ letter }) => letters.includes(letter)).length

/** What scorers confirm, which an entry takes back. */
const MARKS: readonly (keyof MatchRow)[] = ['FinStatus', 'FinConfirmed']

const endsOf = ({ FinSetPoints }: MatchRow) => (FinSetPoints ? FinSetPoints.split('|') : [])

const readSide = (row: MatchRow): EnteredSide => ({
  matchNo: row.FinMatchNo,
  athlete: row.FinAthlete,
  irm: row.FinIrmType,
  tiebreak: row.FinTiebreak,
  closest: row.FinTbClosest,
})

const READ: Record<EntryMode, (row: MatchRow, event: FinalsEvent) => EnteredSide> = {
  arrows: (row) => ({ ...readSide(row), arrows: row.FinArrowstring }),
  totals: (row, { EvMatchMode }) => ({
    ...readSide(row),
    ends: endsOf(row),
    total: EvMatchMode || row.FinScore === sum(endsOf(row).map(Number)) ? '' : row.FinScore,
    golds: row.FinGolds,
    xnines: row.FinXNines,
  }),
  result: (row, { EvMatchMode }) => ({
    ...readSide(row),
    score: EvMatchMode ? row.FinSetScore : row.FinScore,
    tie: row.FinTie,
  }),
}

type Write = (row: MatchRow, side: EnteredSide, format: MatchFormat, event: FinalsEvent) => void

const WRITE: Record<EntryMode, Write> = {
  arrows(row, side, format, event) {
    row.FinArrowstring = (side.arrows ?? '').slice(0, format.maxArrows)
    row.FinGolds = countLetters(row.FinArrowstring, event.EvGoldsChars)
    row.FinXNines = countLetters(row.FinArrowstring, event.EvXNineChars)
  },

  totals(row, side, format) {
    const isAnnounced = !format.winAt && !isBlank(side.total)
    const typed = (side.ends ?? []).map((end) => (isBlank(end) ? '' : toInteger(end)))
    const total = sum(typed.map(Number))
    row.FinScore = isAnnounced ? toInteger(side.total!) : total
    // Nothing more was shot where a total says no more than its ends.
    const isWhole = isAnnounced && row.FinScore === total
    const ends = isWhole ? Array.from({ length: format.ends }, (_, end) => typed[end] || 0) : typed
    row.FinSetPoints = ends.join('|').replace(/\|+$/, '')
    row.FinArrowstring = ''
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

/** Writes what was entered into a match, then who wins it. */
function write(state: FinalsState, match: Match, { mode = 'arrows', sides, confirm }: MatchEntry, decide: () => void) {
  const format = formatOf(state, match)
  const hasShootOff = mode !== 'result' || sides.some(({ shootOff }) => shootOff)
  for (const row of match) Object.assign(row, { FinTie: 0, FinStatus: 0, FinConfirmed: confirm ? 1 : 0 })
  for (const side of sides) {
    const row = match.find(({ FinMatchNo }) => FinMatchNo === side.matchNo)
    if (!row) continue
    row.FinIrmType = side.irm ?? row.FinIrmType
    WRITE[mode](row, side, format, state.event)
    if (hasShootOff) writeShootOff(match, row, side)
  }
  if (mode === 'arrows') scoreArrows(state, match)
  if (mode === 'totals' && format.winAt) scoreEnds(state, match)
  decide()
  if (hasShootOff) for (const row of match) row.FinTbDecoded = decodeTiebreak(row, format, mode)
}

/** The match as it would stand once this is entered; nothing else of the bracket is looked at. */
export function previewMatch(state: FinalsState, match: Match, entry: MatchEntry): Match {
  const copy: Match = [{ ...match[0] }, { ...match[1] }]
  write(state, copy, entry, () =>
    copy.every((side) => side.FinAthlete) ? evaluateMatch(state, copy) : leaveOpen(copy),
  )
  return copy
}

/** Whether those of whom an entry speaks stand in the match. */
export const isAbout = (match: Match, { sides }: Pick<MatchEntry, 'sides'>) =>
  sides.every(
    ({ matchNo, athlete }) =>
      athlete === undefined || match.every((row) => row.FinMatchNo !== matchNo || row.FinAthlete === athlete),
  )

/** Whether a match holds this already, so that entering it would change nothing. */
export function holds(state: FinalsState, match: Match, entry: MatchEntry): boolean {
  // Once both sides have confirmed it, even 3–1 is a result.
  const confirm = match.every(({ FinConfirmed }) => FinConfirmed)
  const entered = previewMatch(state, match, { ...entry, confirm })
  // Who has won it may be the word of a field device, or of another program.
  const ignored = winnerOf(match) ? [...MARKS, 'FinWinLose'] : MARKS
  const isSame = (row: MatchRow, other: MatchRow) =>
    (Object.keys(row) as (keyof MatchRow)[]).every(
      (column) => ignored.includes(column) || row[column] === other[column],
    )
  return match.every((row, side) => isSame(row, entered[side]!)) && isAbout(match, entry)
}

/** Whether this gives a match to the other side, be it only that another program or a former version decided otherwise. */
export function turnsRound(state: FinalsState, match: Match, entry: MatchEntry): boolean {
  const [before, after] = [winnerOf(match), winnerOf(previewMatch(state, match, entry))]
  return before !== undefined && after !== undefined && before.FinMatchNo !== after.FinMatchNo
}

/** A match as it stands, in the form in which it was entered last. */
export function entryOf(state: FinalsState, match: Match): Required<Pick<MatchEntry, 'mode' | 'sides'>> {
  const entries = ENTRY_MODES.map((mode) => ({ mode, sides: match.map((row) => READ[mode](row, state.event)) }))
  return entries.find((entry) => holds(state, match, entry)) ?? entries.at(-1)!
}

/**
 * Writes what was entered for a match and brings the bracket up to date: the winner moves on, an open match takes back
 * whom it had sent on, and the final ranks follow. False, with nothing changed, where there is no match to shoot.
 */
export function enterMatch(state: FinalsState, matchNo: number, entry: MatchEntry): boolean {
  const match = matchAt(state, matchNo)
  if (!match || hasBye(match)) return false
  const isEntered = entry.sides.some((side) => match.some((row) => row.FinMatchNo === side.matchNo))
  if (!isEntered) return true
  // What stands there already keeps its confirmation, and so a result that is none by its score alone.
  const isNew = entry.confirm || !holds(state, match, entry) || turnsRound(state, match, entry)
  const change = () => isNew && write(state, match, entry, () => decide(state, match))
  changeMatch(state, match, change, entry.isHeld)
  computeFinalRanks(state)
  return true
}
