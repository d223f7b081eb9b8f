import { type CountingLetters, leastScore } from '../../engine/scoring/distance-rules'
import type { Translator } from '../../i18n/i18n'

interface TypedNumbers {
  score: number
  golds: number
  xnines: number
}

/** Asks about a score that is too low for the golds and X/9 beside it; nothing where it may be right. */
export function lowScoreQuestion(
  { score, golds, xnines }: TypedNumbers,
  letters: CountingLetters,
  { t }: Translator,
): string | undefined {
  const least = leastScore(golds, xnines, letters)
  if (score >= least) return undefined
  return t(
    'scores.low',
    { score, least },
    'Only {score} points? The numbers beside them are worth at least {least}. Confirm once more if that is right.',
  )
}
