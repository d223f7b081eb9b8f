import { type CountingLetters, leastScore } from '../../engine/scoring/distance-rules'
import type { Translator } from '../../i18n/i18n'
import type { TypedScore } from './typed-scores'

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

/** Whether one stray key, or a digit left out, would explain what takes the place of a stored score. Golds may change so. */
const looksCut = ({ text, was }: TypedScore) =>
  was >= 100 && text !== '' && text.length < String(was).length && Number(text) < was / 2

/** Asks about numbers that may have taken another one's place by mistake: a refused one, or one that was stored. */
export function replacedQuestion(
  name: string,
  numbers: readonly (TypedScore | undefined)[],
  { t }: Translator,
): string | undefined {
  const number = numbers.find((number) => number && (number.refused || looksCut(number)))
  return (
    number &&
    t(
      'results.pad.instead',
      { name, typed: number.text, refused: number.refused ?? number.was },
      '{name}: {typed} in place of {refused}? Confirm once more if that is right.',
    )
  )
}
