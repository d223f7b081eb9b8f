import type { TargetsRow } from '../../db/schema'
import { arrowValue, encodeLetterFromPrint, resolveTargetFaceLetters } from '../../engine/scoring/arrows'
import type { Translator } from '../../i18n/i18n'
import { type ScoreCell, type ScoreEntry, type ScoreGrid, settle } from '../scores/entry'
import { faceKeys, printOf } from '../scores/face-keys'
import {
  decisionEnd,
  hasShootOff,
  type MatchDraft,
  type OpenedMatch,
  previewOf,
  setArrow,
  setEnd,
  shownEnds,
} from './match-draft'

/** Cells of one side have neighbouring columns, and the other side begins here. */
const OTHER_SIDE = 100
const MOST_DIGITS = 3

const placeOf = ({ row, column }: { row: number; column: number }) => ({
  end: row,
  side: Math.floor(column / OTHER_SIDE),
  index: column % OTHER_SIDE,
})

/** A match in its dialog. */
export interface ShownMatch {
  i18n: Translator
  opened: OpenedMatch
  draft: MatchDraft
  /** What is shot at. */
  face: TargetsRow | null
  sides: readonly { name: string; origin: string; seed: number }[]
  isReadOnly: boolean
  /** Where somebody is typing. */
  entry: ScoreEntry
}

export type MatchCells = Required<Pick<ScoreGrid, 'cells' | 'keys' | 'most' | 'enter'>>

/**
 * What the dialog fills: a row for each end, in which one side's arrows or total come before the other's, and at last
 * one for the shoot-off, in which both shoot in turns.
 */
export function matchCells(shown: ShownMatch): MatchCells {
  const { i18n, opened, draft, face, sides, isReadOnly, entry } = shown
  const { t } = i18n
  const { ends, arrows } = opened.format
  const preview = previewOf(draft, opened)
  const decided = decisionEnd(draft, opened)
  const totals = draft.mode === 'totals' && shownEnds(draft, opened)
  const upTo = (count: number) => [...Array(count).keys()]
  const letters = resolveTargetFaceLetters(face)
  const values = faceKeys(face).map(({ label }) => arrowValue(encodeLetterFromPrint(label, letters)))
  const most = arrows * Math.max(...values)

  /** Behind the decision nothing is typed any more, and what stands there is too much. */
  function behind(end: number, value: string): Partial<ScoreCell> {
    if (!decided || end < decided) return {}
    return value ? { state: 'wrong', note: overText(decided, i18n) } : { disabled: true }
  }

  function cellOf(end: number, side: number, index: number): ScoreCell {
    const own = draft.sides[side]!
    const value = totals ? totals[side]![end]! : printOf(own.arrows[end * arrows + index]!)
    const place = totals
      ? t('finals.endN', { n: end + 1 }, 'End {n}')
      : t('finals.arrowN', { end: end + 1, n: index + 1 }, 'End {end}, arrow {n}')
    return {
      row: end,
      column: side * OTHER_SIDE + index,
      value,
      label: `${sides[side]!.name}: ${place}`,
      disabled: isReadOnly,
      ...(totals && Number(value) > most && { state: 'wrong', note: tooMuchText(most, i18n) }),
      ...behind(end, value),
    }
  }

  const cells = upTo(ends).flatMap((end) =>
    [0, 1].flatMap((side) => upTo(totals ? 1 : arrows).map((index) => cellOf(end, side, index))),
  )
  if (hasShootOff(draft, preview, opened)) {
    const shot = Math.max(...draft.sides.map(({ tiebreak }) => tiebreak.length))
    for (const index of upTo(shot)) {
      for (const side of [0, 1]) {
        const value = printOf(draft.sides[side]!.tiebreak[index] ?? '')
        cells.push({
          row: ends,
          column: side * OTHER_SIDE + index,
          value,
          label: `${sides[side]!.name}: ${t('finals.tie.arrow', 'Shoot-off arrow')} ${index + 1}`,
          disabled: isReadOnly,
          ...behind(ends, value),
        })
      }
    }
  }

  return {
    cells,
    most,
    keys: totals && entry.at?.row !== ends ? MOST_DIGITS : faceKeys(face),
    enter(cell, value) {
      const { end, side, index } = placeOf(cell)
      const letter = value && encodeLetterFromPrint(value, letters)
      if (end === ends) draft.sides[side]!.tiebreak[index] = letter
      else if (totals) setEnd(draft, opened, side, end, value)
      else setArrow(draft, side, end * arrows + index, letter)
    },
  }
}

/** The match with the number that somebody is typing: that counts at once. */
export function withTyped(shown: ShownMatch): ShownMatch {
  const typed = { ...shown, draft: structuredClone(shown.draft) }
  settle({ ...matchCells(typed), entry: { ...shown.entry } })
  return typed
}

const tooMuchText = (limit: number, { t }: Translator) => t('results.pad.tooMuch', { limit }, 'At most {limit} here.')

const overText = (n: number, { t }: Translator) =>
  t('finals.preview.extraEnds', { n }, 'The match was over after end {n}: clear the ends after it.')

export const isOfSide = ({ column }: ScoreCell, side: number) => placeOf({ row: 0, column }).side === side
