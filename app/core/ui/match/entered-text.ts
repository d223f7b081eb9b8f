import type { EnteredSide } from '../../engine/finals/match-entry'
import { irmMark } from '../../engine/ranking/irm'
import { printOf } from '../scores/face-keys'

export const irmName = (code: number) => irmMark(code) || 'IRM'

const printsOf = (arrows = '') => [...arrows].map(printOf).filter(Boolean).join(' ')

function sideText({ irm, score, tie, arrows, ends = [], total, tiebreak }: EnteredSide): string {
  const shootOff = printsOf(tiebreak)
  const parts = [
    irm && irmName(irm),
    score !== undefined && `${score}${tie ? '*' : ''}`,
    printsOf(arrows),
    total || ends.join(' ').trim(),
  ]
  return [...parts, shootOff && `(${shootOff})`].filter(Boolean).join(' ')
}

/** What was entered for a match, as its card has it: "X 9 9 – 10 8 7". A shoot-off stands in brackets, and * beside its winner. */
export const enteredText = (sides: readonly EnteredSide[]) => sides.map(sideText).join(' – ')
