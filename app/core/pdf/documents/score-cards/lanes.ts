import { groupBy } from '../../../collections'
import type { ArcherRow } from '../../pdf-context'
import type { ScoreCardContext } from '../../score-card-context'

/** A place at a target, for which a card is printed even where nobody shoots from it. */
export interface Lane {
  /** 0 for who has no target yet. */
  target: number
  letter: string
  archer?: ArcherRow
}

const MOST = 8
const A = 'A'.charCodeAt(0)

const letterOf = ({ QuLetter }: ArcherRow) => QuLetter.trim().toUpperCase()
/** The first lane is that of who has no letter. */
const laneNumber = (row: ArcherRow) => Math.max(1, (letterOf(row) || 'A').charCodeAt(0) - A + 1)

const isNamed = ({ EnFirstName, EnName, EnCode }: ArcherRow) => (EnFirstName + EnName + EnCode).trim() !== ''

const rowsOf = ({ archers, selectedSessionId }: ScoreCardContext) =>
  archers.filter(({ QuSession }) => QuSession === selectedSessionId)

/** The letters of the lanes, the same for every target of the session. */
export function laneLetters(context: ScoreCardContext): string[] {
  const used = rowsOf(context).map(laneNumber)
  const count = Math.min(MOST, Math.max(1, context.selectedSession?.SesAth4Target ?? 0, ...used))
  return Array.from({ length: count }, (_, lane) => String.fromCharCode(A + lane))
}

/** The lanes of each target at which somebody shoots, target by target. */
export function lanesByTarget(context: ScoreCardContext): Lane[][] {
  const letters = laneLetters(context)
  const targets = [...groupBy(rowsOf(context), ({ QuTarget }) => QuTarget)].sort(([one], [other]) => one - other)
  const lanes = targets.map(([target, rows]) =>
    letters.map(
      (letter): Lane => ({
        target,
        letter,
        archer: rows.findLast((row) => letterOf(row) === letter && isNamed(row)),
      }),
    ),
  )
  // Who has no place yet would leave a page without a name.
  return lanes.filter((onTarget) => onTarget.some(({ archer }) => archer))
}

/** Who has no card: archers without a place or beyond the last lane, and the first of two on one place. */
export function archersWithoutCard(context: ScoreCardContext): ArcherRow[] {
  const withCard = new Set(lanesByTarget(context).flatMap((lanes) => lanes.map(({ archer }) => archer)))
  return rowsOf(context).filter((row) => !withCard.has(row))
}
