import {
  bothSides,
  type FinalsState,
  hasResult,
  type Match,
  type MatchRow,
  WON_SHOOT_OFF,
  winnerOf,
} from '../../engine/finals/bracket'
import { formatOf, type MatchFormat } from '../../engine/finals/match'
import { entryOf, holds, type MatchEntry, previewMatch } from '../../engine/finals/match-entry'
import { isPlayed } from '../../engine/finals/match-winner'

type Entry = Required<Pick<MatchEntry, 'mode' | 'sides'>>

/** Arrow by arrow, or by the totals of the ends. */
export type DraftMode = 'arrows' | 'totals'

/** What stands in the dialog for one side of a match. */
interface SideDraft {
  matchNo: number
  athlete: number
  /** A letter each, empty where none is entered. */
  arrows: string[]
  ends: string[]
  tiebreak: string[]
  closest: boolean
  irm: number
}

export interface MatchDraft {
  /** In which way it is shown. */
  mode: DraftMode
  /** In which way somebody has typed last: that is what counts, whatever he looks at afterwards. */
  typed?: DraftMode
  sides: [SideDraft, SideDraft]
}

/** A match as its dialog was opened. */
export interface OpenedMatch {
  state: FinalsState
  match: Match
  format: MatchFormat
  /** What stood there, which a save may replace. */
  was: Entry
}

export const openMatch = (state: FinalsState, match: Match): OpenedMatch => ({
  state,
  match,
  format: formatOf(state, match),
  was: entryOf(state, match),
})

const cellsOf = (letters: string, count: number) =>
  Array.from({ length: Math.max(count, letters.trimEnd().length) }, (_, index) => (letters[index] ?? '').trim())

const endsOf = ({ FinSetPoints }: MatchRow, { ends }: MatchFormat) => {
  const totals = FinSetPoints.split('|')
  return Array.from({ length: ends }, (_, end) => totals[end] ?? '')
}

/** What is stored, to be gone on with. */
export const draftMatch = ({ match, format, was }: OpenedMatch): MatchDraft => ({
  mode: was.mode === 'totals' ? 'totals' : 'arrows',
  sides: bothSides(match, (row) => ({
    matchNo: row.FinMatchNo,
    athlete: row.FinAthlete,
    arrows: cellsOf(row.FinArrowstring, format.maxArrows),
    ends: endsOf(row, format),
    tiebreak: cellsOf(row.FinTiebreak, Math.max(1, format.so)),
    closest: row.FinTbClosest === 1,
    irm: row.FinIrmType,
  })),
})

export const lettersOf = (cells: readonly string[]) =>
  cells
    .map((cell) => cell || ' ')
    .join('')
    .trimEnd()

/** Whether a result tells of a shoot-off: in the set system, nothing else leaves a lead of one. */
const isShotOff = ([a = 0, b = 0]: readonly number[], { winAt }: MatchFormat) => winAt > 0 && Math.abs(a - b) === 1

/** Whether the shoot-off beside a result alone is no more the one that its winner was announced with. */
const isShotAnew = ({ typed, sides }: MatchDraft, { was }: OpenedMatch) =>
  !typed &&
  was.mode === 'result' &&
  sides.some(({ tiebreak, closest }, side) => {
    const stored = was.sides[side]!
    return lettersOf(tiebreak) !== stored.tiebreak?.trimEnd() || Number(closest) !== stored.closest
  })

/** What the draft would enter. Where no score was typed, the stored one stays beside another shoot-off or status. */
export function entryFrom(draft: MatchDraft, opened: OpenedMatch): Entry {
  const { typed } = draft
  const { was, format } = opened
  const isAnew = isShotAnew(draft, opened)
  const scores = was.sides.map(({ score = 0 }) => score)
  const level = isShotOff(scores, format) && { score: Math.min(...scores) }
  return {
    mode: typed ?? was.mode,
    sides: draft.sides.map(({ matchNo, athlete, arrows, ends, tiebreak, closest, irm }, index) => {
      const { golds, xnines, ...stored } = was.sides[index]!
      const rest = { matchNo, athlete, tiebreak: lettersOf(tiebreak), closest: Number(closest), irm }
      if (typed === 'arrows') return { ...rest, arrows: lettersOf(arrows) }
      if (isAnew) return { ...stored, ...rest, ...level, tie: 0, shootOff: 1 }
      return { ...rest, ...(typed ? { ends } : { ...stored, ...rest }), golds, xnines }
    }),
  }
}

/** An entry of no more than so many ends. */
const endAfter = ({ mode, sides }: Entry, end: number, format: MatchFormat): Entry => ({
  mode,
  sides: sides.map((side) => ({
    ...side,
    arrows: side.arrows?.slice(0, end * format.arrows),
    ends: side.ends?.slice(0, end),
    tiebreak: '',
    closest: 0,
  })),
})

/** After how many ends the score has decided the match; 0 while it is open, or where a shoot-off has to. */
export function decisionEnd(draft: MatchDraft, opened: OpenedMatch): number {
  const { state, match, format } = opened
  const { mode, sides } = entryFrom(draft, opened)
  if (mode === 'result') return 0
  const scores = { mode, sides: sides.map((side) => ({ ...side, irm: 0 })) }
  for (let end = format.winAt ? 1 : format.ends; end <= format.ends; end++) {
    if (winnerOf(previewMatch(state, match, endAfter(scores, end, format)))) return end
  }
  return 0
}

/** What a save of the draft enters: whatever stands behind the decision is no part of the match. */
export function playedFrom(draft: MatchDraft, opened: OpenedMatch): Entry {
  const entry = entryFrom(draft, opened)
  const end = decisionEnd(draft, opened)
  return end ? endAfter(entry, end, opened.format) : entry
}

/** The match as it would stand once the draft is saved. */
export const previewOf = (draft: MatchDraft, opened: OpenedMatch): Match =>
  previewMatch(opened.state, opened.match, playedFrom(draft, opened))

export const isChanged = (draft: MatchDraft, opened: OpenedMatch) =>
  !holds(opened.state, opened.match, entryFrom(draft, opened))

/** Whether a stored score was deleted by hand, which is what clearing the match is for. */
export const isEmptied = ({ typed, sides }: MatchDraft, { match }: OpenedMatch) =>
  hasResult(match) &&
  typed !== undefined &&
  !sides.some((side) => side[typed === 'arrows' ? 'arrows' : 'ends'].some(Boolean))

/** Takes back all that was entered. */
export const clearedEntry = (match: Match): Entry => ({
  mode: 'arrows',
  sides: match.map(({ FinMatchNo: matchNo, FinAthlete: athlete }) => ({
    matchNo,
    athlete,
    arrows: '',
    tiebreak: '',
    closest: 0,
    irm: 0,
  })),
})

export function setArrow(draft: MatchDraft, side: number, arrow: number, letter: string) {
  draft.sides[side]!.arrows[arrow] = letter
  draft.typed = 'arrows'
}

/** The ends as shown: their own totals, or those of the arrows. */
export const shownEnds = (draft: MatchDraft, opened: OpenedMatch): [string[], string[]] =>
  draft.typed === 'totals'
    ? [draft.sides[0].ends, draft.sides[1].ends]
    : bothSides(previewMatch(opened.state, opened.match, entryFrom(draft, opened)), (row) => endsOf(row, opened.format))

export function setEnd(draft: MatchDraft, opened: OpenedMatch, side: number, end: number, total: string) {
  const shown = shownEnds(draft, opened)
  for (const [index, own] of draft.sides.entries()) own.ends = [...shown[index]!]
  draft.sides[side]!.ends[end] = total
  draft.typed = 'totals'
}

export function setClosest(draft: MatchDraft, side: number, isClosest: boolean) {
  for (const [index, own] of draft.sides.entries()) own.closest = isClosest && index === side
}

export const scoreOf = ({ event }: FinalsState, side: MatchRow) =>
  event.EvMatchMode ? side.FinSetScore : side.FinScore

/** Whether a shoot-off has to decide, or has begun to. */
export function hasShootOff(draft: MatchDraft, preview: Match, { state, was, format }: OpenedMatch): boolean {
  if (draft.sides.some(({ tiebreak, closest }) => closest || tiebreak.some(Boolean))) return true
  const mode = draft.typed ?? was.mode
  const winner = winnerOf(preview)
  const scores = bothSides(preview, (side) => scoreOf(state, side))
  if (mode === 'result') {
    return isPlayed(preview, format) && (!winner || winner.FinTie === WON_SHOOT_OFF || isShotOff(scores, format))
  }
  const isComplete = draft.sides.every((side) => side[mode === 'arrows' ? 'arrows' : 'ends'].every(Boolean))
  return isComplete && scores[0] === scores[1] && !winner
}

/** Whether the shoot-off leaves open who has won. */
export function isLevel(draft: MatchDraft, opened: OpenedMatch): boolean {
  const preview = previewOf(draft, opened)
  return !winnerOf(preview) && hasShootOff(draft, preview, opened)
}
