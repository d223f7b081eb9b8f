import type { TypedSums } from '../../engine/results/score-change'
import { areAllGolds, type CountingLetters, type ScoreLimits } from '../../engine/scoring/distance-rules'
import type { Translator } from '../../i18n/i18n'
import { lowScoreQuestion, replacedQuestion } from './slips'
import type { Numbers, ScoreColumn, TypedScore, TypedScores } from './typed-scores'
import { type TypedSum, typedSumOf } from './typed-sum'

/** An archer's card, as its sums are typed. */
export interface SumCard {
  archer: number
  /** What questions call him. */
  name: string
  /** What is stored. */
  numbers: Numbers
  /** Whether a 0 that is stored there was shot. */
  isShot: (column: ScoreColumn) => boolean
  /** What the distance of a column can hold, or all together. */
  limitsOf: (column: ScoreColumn) => ScoreLimits
  letters: CountingLetters
}

/** What is longer is a barcode, also where it begins with zeros. */
const MOST_DIGITS = 4

const beside = (column: ScoreColumn, kind: 'Score' | 'Gold' | 'Xnine') =>
  column.replace(/(Score|Gold|Xnine)$/, kind) as ScoreColumn

/**
 * The rule for sums that are typed on a card, by a laptop or a phone: what they may be at most, what looks like a slip,
 * and what stands in the way of one.
 */
export function createSumTyping(typed: TypedScores, i18n: Translator) {
  /** Whether somebody was asked about the open card, and has typed nothing since. */
  let isAsked = false
  /** Whether he has said that the number which was typed there as a whole may go. */
  let isReplaced = false

  /** Nothing where nobody has shot. Golds may have been typed before their score. */
  const storedText = ({ numbers, isShot }: SumCard, column: ScoreColumn) =>
    numbers[column] || isShot(column) ? String(numbers[column]) : ''

  /** What stands in a field. */
  const textOf = (card: SumCard, column: ScoreColumn) => typed.of(card.archer)[column]?.text ?? storedText(card, column)

  /** The most that a field takes. */
  function limitOf(card: SumCard, column: ScoreColumn): number {
    const { score, arrows } = card.limitsOf(column)
    if (column.endsWith('Score')) return score
    const isWithinGolds = column.endsWith('Xnine') && areAllGolds(card.letters)
    return isWithinGolds ? Math.min(arrows, Number(textOf(card, beside(column, 'Gold')))) : arrows
  }

  /** Whether a field holds more than it can, be it that its neighbour was changed. */
  function isWrong(card: SumCard, column: ScoreColumn): boolean {
    const numbers = typed.of(card.archer)
    const isTyped = numbers[column] ?? (column.endsWith('Xnine') && numbers[beside(column, 'Gold')])
    const text = textOf(card, column)
    return Boolean(isTyped) && (text.length > MOST_DIGITS || Number(text) > limitOf(card, column))
  }

  /** Asks about typed numbers that look like a slip. */
  function questionAbout(card: SumCard, columns: readonly ScoreColumn[]): string | undefined {
    const numbers = typed.of(card.archer)
    const own = columns.flatMap((column) => numbers[column] ?? [])
    const [score] = columns
    if (!score || !own.length) return undefined
    const replaced = replacedQuestion(card.name, own, i18n)
    if (replaced) return replaced
    // A score that is taken back takes all else along.
    if (numbers[score]?.text === '') return undefined
    const read = (kind: 'Score' | 'Gold' | 'Xnine') => Number(textOf(card, beside(score, kind)))
    return lowScoreQuestion({ score: read('Score'), golds: read('Gold'), xnines: read('Xnine') }, card.letters, i18n)
  }

  /** Whether the numbers can be right, and do not look like a slip either. */
  const isSound = (card: SumCard, columns: readonly ScoreColumn[]) =>
    !columns.some((column) => isWrong(card, column)) && !questionAbout(card, columns)

  return {
    storedText,
    textOf,
    limitOf,
    isWrong,
    isSound,
    questionAbout,

    /** Forgets what was asked and answered, once another card is open. */
    leave() {
      isAsked = false
      isReplaced = false
    },

    /**
     * Keeps a number as it is typed; nothing in its place gives it up, and so does what is stored, unless that `isRefused`:
     * only another number replaces one that the store has refused.
     */
    type(card: SumCard, column: ScoreColumn, text: string | null, isRefused = false) {
      const former = typed.of(card.archer)[column]?.text
      if (text !== former) isAsked = false
      if (text === null || (text === storedText(card, column) && !isRefused)) return typed.drop(card.archer, [column])
      // Whoever looks at his paper has not seen a refusal: what he begins in its place may be the next archer's.
      const isBegunAnew = former && text && text.length < former.length - 1 && isWrong(card, column)
      const refused = isBegunAnew ? former : undefined
      typed.set(card.archer, column, { text, was: card.numbers[column] ?? 0, refused })
    },

    /** Whether the question waits for its answer. */
    isAsked: () => isAsked,

    /** Answers false where the numbers cannot be right, and once where they look like a slip. */
    maySave(card: SumCard, columns: readonly ScoreColumn[]): boolean {
      if (columns.some((column) => isWrong(card, column))) return false
      if (isAsked || !questionAbout(card, columns)) return true
      isAsked = true
      return false
    },

    /** Takes the numbers out, to be saved in place of what their user saw there; null takes one back. */
    take({ archer }: SumCard, columns: readonly ScoreColumn[]) {
      const numbers = typed.of(archer)
      const own = columns.filter((column) => numbers[column])
      const each = <Value>(read: (number: TypedScore) => Value) =>
        Object.fromEntries(own.map((column) => [column, read(numbers[column]!)])) as { [Column in ScoreColumn]?: Value }
      typed.drop(archer, own)
      return { values: each(({ text }) => (text ? Number(text) : null)), was: each(({ was }) => was) }
    },

    /** A number that was typed as a whole where its parts are typed now, and whether it still keeps them out. */
    typedSum(typed: TypedSums, arrows: string, isByArrow: boolean): TypedSum | undefined {
      const sum = typedSumOf(typed, arrows, isByArrow)
      return sum && { ...sum, isHeld: sum.isHeld && !isReplaced }
    },

    /** Lets its parts take the place of that number. Arrows that are there do so at once. */
    replaceTypedSum(arrows: string, enterArrow: (place: number, letter: string) => void) {
      isReplaced = true
      const first = arrows.search(/\S/)
      if (first >= 0) enterArrow(first + 1, arrows[first]!)
    },
  }
}
