import { sum } from '../../core/collections'
import { archerName } from '../../core/engine/names'
import type { Distance } from '../../core/engine/ranking/distances'
import { hasDistanceScores, typedScoreOf, typedTotalOf } from '../../core/engine/results/score-card'
import type { ArrowsChange, ScoreChange } from '../../core/engine/results/score-change'
import type { ScoreRow } from '../../core/engine/results/score-rows'
import { arrowsOf, arrowValue } from '../../core/engine/scoring/arrows'
import { areAllGolds } from '../../core/engine/scoring/distance-rules'
import type { I18n } from '../../core/i18n/i18n'
import type { SaveService } from '../../core/services/save.service'
import { lowScoreQuestion, replacedQuestion } from '../../core/ui/scores/slips'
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

/** The field of the golds, for the X/9 that stand beside them. */
const goldsBeside = (column: ScoreColumn) => column.replace(/Xnine$/, 'Gold') as ScoreColumn

/** Takes what is typed of the archers' cards, and saves it when its time has come. */
export function createScoreTyping(context: Typing) {
  const { i18n, saveService, toastService, rules, distances, labels, book, typed, isReadOnly, refresh } = context
  const tournamentId = rules.tournament.ToId

  const nameOf = (archer: ScoreRow) => `${placeOf(archer)} ${archerName(archer)}`

  function save(change: ScoreChange | ArrowsChange) {
    const archer = book.row(change.QuId!)
    if (!archer) return
    const options = {
      label: `${nameOf(archer)} · ${describeChange(change, archer, labels, i18n)}`,
      onStored({ takenBack }: { takenBack: readonly string[] }) {
        book.confirm(change)
        tellTakenBack(takenBack, i18n, toastService)
      },
    }
    const answer = isOfArrows(change)
      ? saveService.save('results', 'setArrowString', [tournamentId, change], options)
      : saveService.save('results', 'set', [tournamentId, change], options)
    // A refusal stands in the list; by then, there may be news of others too. While nobody answers, those come later.
    answer.catch(refresh).catch(() => {})
  }

  /** Nothing where nobody has shot. Golds may have been typed before their score. */
  function shownText(archer: ScoreRow, column: ScoreColumn): string {
    const distance = distanceOf(column)
    const isShot = distance
      ? archer[`QuD${distance}Status`] || archer[`QuD${distance}Score`]
      : archer.QuScore || hasDistanceScores(archer)
    return archer[column] || isShot ? String(archer[column]) : ''
  }

  /** Whether the field holds a number that the store has refused, which only another one replaces. */
  const isRefused = ({ QuId }: ScoreRow, column: ScoreColumn) =>
    book.saves().some(({ state, args: [, change] }) => state === 'refused' && change.QuId === QuId && column in change)

  /** What stands in a field. */
  const textOf = (archer: ScoreRow, column: ScoreColumn) =>
    typed.of(archer.QuId)[column]?.text ?? shownText(archer, column)

  /** The most that a field takes: what its distance allows, or all distances together. */
  function limitOf(archer: ScoreRow, column: ScoreColumn): number {
    const { limitsOf, letters } = cardRules(rules, archer)
    const distance = distanceOf(column)
    const kind = column.endsWith('Score') ? 'score' : 'arrows'
    const most = sum((distance ? [distance] : distances).map((each) => limitsOf(each)[kind]))
    const isWithinGolds = column.endsWith('Xnine') && areAllGolds(letters)
    return isWithinGolds ? Math.min(most, Number(textOf(archer, goldsBeside(column)))) : most
  }

  /** Whether a field holds more than it can, be it that its neighbour was changed. */
  function isWrong(archer: ScoreRow, column: ScoreColumn): boolean {
    const numbers = typed.of(archer.QuId)
    const isTyped = numbers[column] ?? numbers[goldsBeside(column)]
    return isTyped !== undefined && Number(textOf(archer, column)) > limitOf(archer, column)
  }

  /** The fields of the pad, the score first. */
  function columnsAt({ distance }: Spot): ScoreColumn[] {
    if (padSettings.mode === 'arrow') return []
    const prefix = padSettings.mode === 'total' ? 'Qu' : (`QuD${distance}` as const)
    return [`${prefix}Score`, ...(padSettings.hasTieBreaks ? ([`${prefix}Gold`, `${prefix}Xnine`] as const) : [])]
  }

  /** Asks about numbers that were typed on the pad and look like a slip. */
  function questionAbout(spot: Spot): string | undefined {
    const archer = book.row(spot.archer)
    const columns = columnsAt(spot)
    const [score] = columns
    const numbers = typed.of(spot.archer)
    const own = columns.flatMap((column) => numbers[column] ?? [])
    if (!archer || !score || !own.length) return undefined
    const replaced = replacedQuestion(nameOf(archer), own, i18n)
    if (replaced) return replaced
    // A score that is taken back takes all else along.
    if (numbers[score]?.text === '') return undefined
    const read = (kind: string) => Number(textOf(archer, score.replace('Score', kind) as ScoreColumn))
    const sums = { score: read('Score'), golds: read('Gold'), xnines: read('Xnine') }
    return lowScoreQuestion(sums, cardRules(rules, archer).letters, i18n)
  }

  /** Where somebody was asked, and has typed nothing since. */
  let asked: Spot | undefined

  /** Where somebody has said that a typed number may go. */
  let replaced: Spot | undefined

  /** The number that was typed as a whole where the pad takes its parts. */
  function typedSumAt(spot: Spot): TypedSum | undefined {
    const archer = book.row(spot.archer)
    if (!archer || padSettings.mode === 'total') return undefined
    const total = typedTotalOf(archer)
    if (total) return { of: 'total', typed: total }
    const typed = typedScoreOf(archer, spot.distance)
    const arrows = archer[`QuD${spot.distance}Arrowstring`]
    const isShot = arrowsOf(arrows).length > 0
    if (!typed || !(isShot || padSettings.mode === 'arrow')) return undefined
    return { of: 'distance', typed, ...(isShot && { arrows: arrowValue(arrows) }) }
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
      ...{ QuId: archer.QuId, serie: distance, arrows: { [place]: letter } },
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
    limitOf,
    isWrong,
    shownText,
    columnsAt,
    saveArrows,

    /** Keeps a number as it is typed, until Enter saves it; nothing in its place gives it up. */
    type(archer: ScoreRow, column: ScoreColumn, text: string | null) {
      const former = typed.of(archer.QuId)[column]?.text
      if (text !== former) asked = undefined
      const isSettled = text === shownText(archer, column) && !isRefused(archer, column)
      if (text === null || isSettled) return typed.drop(archer.QuId, [column])
      // Whoever looks at his paper has not seen a refusal: what he begins in its place may be the next archer's.
      const isBegunAnew = former && text && text.length < former.length - 1 && isWrong(archer, column)
      typed.set(archer.QuId, column, { text, was: archer[column], refused: isBegunAnew ? former : undefined })
    },

    /** Whether somebody else has stored another number meanwhile: then the card goes out as one, and nobody mixes the two. */
    isOvertaken({ archer }: Spot): boolean {
      const row = book.row(archer)
      const numbers = Object.entries(typed.of(archer)) as [ScoreColumn, TypedScore][]
      return row !== undefined && numbers.some(([column, { was }]) => row[column] !== was)
    },

    questionAbout,
    /** The question that waits for its answer. */
    openQuestion: (spot: Spot) => (spot === asked ? questionAbout(spot) : undefined),

    typedSumAt,

    /** Whether a number that was typed as a whole keeps its parts from being typed. */
    isHeld: (spot: Spot) => {
      const sum = spot === replaced ? undefined : typedSumAt(spot)
      return sum !== undefined && (sum.of === 'total' || padSettings.mode === 'arrow')
    },

    /** Lets its parts take the place of a number that was typed as a whole. Arrows that are there do so at once. */
    replaceTypedSum(spot: Spot) {
      replaced = spot
      const archer = book.row(spot.archer)!
      const place = archer[`QuD${spot.distance}Arrowstring`].search(/\S/)
      if (place >= 0) enterArrow(archer, spot.distance, place + 1, archer[`QuD${spot.distance}Arrowstring`][place]!)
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
      const numbers = typed.of(archer.QuId)
      if (columnsAt(spot).some((column) => isWrong(archer, column))) return false
      if (spot !== asked && questionAbout(spot)) {
        asked = spot
        return false
      }
      const columns = columnsAt(spot).filter((column) => numbers[column])
      if (!columns.length) return true
      const values = columns.map((column) => [column, numbers[column]!.text ? Number(numbers[column]!.text) : null])
      const was = columns.map((column) => [column, numbers[column]!.was])
      typed.drop(archer.QuId, columns)
      const typedTotal = typedTotalOf(archer)
      save({ QuId: archer.QuId, ...Object.fromEntries(values), was: { ...Object.fromEntries(was), typedTotal } })
      return true
    },
  }
}
export type ScoreTyping = ReturnType<typeof createScoreTyping>
