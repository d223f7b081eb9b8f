import { sum } from '../../core/collections'
import { archerName } from '../../core/engine/names'
import type { Distance } from '../../core/engine/ranking/distances'
import { hasDistanceScores, typedScoreOf, typedTotalOf } from '../../core/engine/results/score-card'
import type { ArrowsChange, ScoreChange } from '../../core/engine/results/score-change'
import type { ScoreRow } from '../../core/engine/results/score-rows'
import type { I18n } from '../../core/i18n/i18n'
import type { SaveService } from '../../core/services/save.service'
import { createSumTyping, type SumCard } from '../../core/ui/scores/sum-typing'
import { tellTakenBack } from '../../core/ui/scores/taken-back'
import type { ScoreColumn, TypedScore, TypedScores } from '../../core/ui/scores/typed-scores'
import type { TypedSum } from '../../core/ui/scores/typed-sum'
import type { ToastService } from '../../core/ui/toast/toast.service'
import type { Spot } from './course'
import { cardRules, isOfArrows, type ScoreBook, type ScoringRules } from './score-book'
import { describeChange, placeOf, type ScoreLabels } from './score-texts'

/** How scores are typed: a sum for each distance, one for all of them, or each arrow. */
export type Mode = 'serie' | 'total' | 'arrow'

/** How somebody has set up his pad. He finds it again when he comes back. */
export const padSettings = {
  mode: 'serie' as Mode,
  hasTieBreaks: true,
  /** Whoever has no keys needs them on the screen. */
  hasKeypad: matchMedia('(hover: none)').matches,
}

/** Arrows go out together once nobody types any more, or when their end is full. */
const TYPING_MILLISECONDS = 1_500
const END_MILLISECONDS = 100

interface Typing {
  i18n: I18n
  saveService: SaveService
  toastService: ToastService
  rules: ScoringRules
  distances: readonly Distance[]
  labels: ScoreLabels
  book: ScoreBook
  typed: TypedScores
  isReadOnly: () => boolean
  /** Reads again what stands in the way of a save. */
  refresh: () => void
}

/** The distance of a column, or nothing for a total. */
const distanceOf = (column: ScoreColumn) => Number(column.match(/^QuD(\d)/)?.[1] ?? 0) as Distance | 0

/** Takes what is typed of the archers' cards, and saves it when its time has come. */
export function createScoreTyping(context: Typing) {
  const { i18n, saveService, toastService, rules, distances, labels, book, typed, isReadOnly, refresh } = context
  const tournamentId = rules.tournament.ToId
  const sums = createSumTyping(typed, i18n)

  const nameOf = (archer: ScoreRow) => `${placeOf(archer)} ${archerName(archer)}`

  function save(change: ScoreChange | ArrowsChange) {
    const archer = book.row(change.QuId!)
    if (!archer) return
    const options = {
      label: `${nameOf(archer)} · ${describeChange(change, archer, labels, i18n)}`,
      onStored({ takenBack }: { takenBack: readonly string[] }, _: number, stored: ScoreChange | ArrowsChange) {
        book.confirm(stored)
        tellTakenBack(takenBack, i18n, toastService)
      },
    }
    const answer = isOfArrows(change)
      ? saveService.save('results', 'setArrowString', [tournamentId, change], options)
      : saveService.save('results', 'set', [tournamentId, change], options)
    typed.follow(archer.QuId, archer, book.row(archer.QuId))
    // A refusal stands in the list; by then, there may be news of others too. While nobody answers, those come later.
    answer.catch(refresh).catch(() => {})
  }

  /** An archer's card, as the rule for typed sums takes it. */
  const cardOf = (archer: ScoreRow): SumCard => {
    const { limitsOf, letters } = cardRules(rules, archer)
    return {
      archer: archer.QuId,
      name: nameOf(archer),
      numbers: archer,
      letters,
      isShot(column) {
        const distance = distanceOf(column)
        if (!distance) return archer.QuScore > 0 || hasDistanceScores(archer)
        return archer[`QuD${distance}Status`] > 0 || archer[`QuD${distance}Score`] > 0
      },
      limitsOf(column) {
        const distance = distanceOf(column)
        const limits = (distance ? [distance] : distances).map(limitsOf)
        return { score: sum(limits.map(({ score }) => score)), arrows: sum(limits.map(({ arrows }) => arrows)) }
      },
    }
  }

  /** Whether the field holds a number that the store has refused, which only another one replaces. */
  const isRefused = ({ QuId }: ScoreRow, column: ScoreColumn) =>
    book.saves().some(({ state, args: [, change] }) => state === 'refused' && change.QuId === QuId && column in change)

  /** The fields of the pad, the score first. */
  function columnsAt({ distance }: Spot): ScoreColumn[] {
    if (padSettings.mode === 'arrow') return []
    const prefix = padSettings.mode === 'total' ? 'Qu' : (`QuD${distance}` as const)
    return [`${prefix}Score`, ...(padSettings.hasTieBreaks ? ([`${prefix}Gold`, `${prefix}Xnine`] as const) : [])]
  }

  /** Asks about numbers that were typed on the pad and look like a slip. */
  function questionAbout(spot: Spot): string | undefined {
    const archer = book.row(spot.archer)
    return archer && sums.questionAbout(cardOf(archer), columnsAt(spot))
  }

  /** The number that was typed as a whole where the pad takes its parts. */
  function typedSumAt({ archer, distance }: Spot): TypedSum | undefined {
    const row = book.row(archer)
    if (!row || padSettings.mode === 'total') return undefined
    const typed = { typedScore: typedScoreOf(row, distance), typedTotal: typedTotalOf(row) }
    return sums.typedSum(typed, row[`QuD${distance}Arrowstring`], padSettings.mode === 'arrow')
  }

  let typing: ReturnType<typeof setTimeout> | undefined
  function saveArrows() {
    clearTimeout(typing)
    for (const change of book.takeArrows()) save(change)
  }

  /** Enters an arrow by its place on the card, from 1; an empty one takes it back. */
  function enterArrow(archer: ScoreRow, distance: Distance, place: number, letter: string) {
    const before = archer[`QuD${distance}Arrowstring`][place - 1]?.trim() ?? ''
    book.enterArrow({
      QuId: archer.QuId,
      serie: distance,
      arrows: { [place]: letter },
      was: {
        arrows: { [place]: before },
        typedScore: typedScoreOf(archer, distance),
        typedTotal: typedTotalOf(archer),
      },
    })
    clearTimeout(typing)
    typing = setTimeout(saveArrows, TYPING_MILLISECONDS)
  }

  return {
    nameOf,
    save,
    shownText: (archer: ScoreRow, column: ScoreColumn) => sums.storedText(cardOf(archer), column),
    limitOf: (archer: ScoreRow, column: ScoreColumn) => sums.limitOf(cardOf(archer), column),
    isWrong: (archer: ScoreRow, column: ScoreColumn) => sums.isWrong(cardOf(archer), column),
    columnsAt,
    saveArrows,

    /** Stores the arrows that were typed, before another card is shown. */
    leave() {
      saveArrows()
      sums.leave()
    },

    /** Keeps a number as it is typed, until Enter saves it; nothing in its place gives it up. */
    type: (archer: ScoreRow, column: ScoreColumn, text: string | null) =>
      sums.type(cardOf(archer), column, text, isRefused(archer, column)),

    /** Whether somebody else has stored another number meanwhile: then the card goes out as one, and nobody mixes the two. */
    isOvertaken({ archer }: Spot): boolean {
      const row = book.row(archer)
      const numbers = Object.entries(typed.of(archer)) as [ScoreColumn, TypedScore][]
      return row !== undefined && numbers.some(([column, { was }]) => row[column] !== was)
    },

    questionAbout,
    /** The question that waits for its answer. */
    openQuestion: (spot: Spot) => (sums.isAsked() ? questionAbout(spot) : undefined),

    typedSumAt,
    /** Whether a number that was typed as a whole keeps its parts from being typed. */
    isHeld: (spot: Spot) => typedSumAt(spot)?.isHeld ?? false,

    /** Lets its parts take the place of a number that was typed as a whole. Arrows that are there do so at once. */
    replaceTypedSum({ archer, distance }: Spot) {
      const row = book.row(archer)!
      sums.replaceTypedSum(row[`QuD${distance}Arrowstring`], (...arrow) => enterArrow(row, distance, ...arrow))
    },

    enterArrow,

    /** An end is stored before the next one is typed. */
    endIsFull() {
      clearTimeout(typing)
      typing = setTimeout(saveArrows, END_MILLISECONDS)
    },

    /** Saves what was typed in the fields. Answers false where that cannot be right, and once where it looks like a slip. */
    saveTyped(spot: Spot): boolean {
      saveArrows()
      const archer = book.row(spot.archer)
      if (!archer || isReadOnly()) return true
      const card = cardOf(archer)
      if (!sums.maySave(card, columnsAt(spot))) return false
      const { values, was } = sums.take(card, columnsAt(spot))
      if (!Object.keys(values).length) return true
      save({ QuId: archer.QuId, ...values, was: { ...was, typedTotal: typedTotalOf(archer) } })
      return true
    },
  }
}
export type ScoreTyping = ReturnType<typeof createScoreTyping>
