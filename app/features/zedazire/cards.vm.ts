import { BEURSAULT_TYPE } from '../../core/engine/beursault/beursault'
import type { Distance } from '../../core/engine/ranking/distances'
import { placeArrows } from '../../core/engine/scoring/placed-arrows'
import type { QualificationContext } from '../../core/engine/zedazire/qualification-cards'
import type { QualificationScore } from '../../core/engine/zedazire/score-requests'
import { distanceText } from '../../core/ui/scores/distance-text'
import { createScoreEntry } from '../../core/ui/scores/entry'
import { printOf } from '../../core/ui/scores/face-keys'
import { lowScoreQuestion, replacedQuestion } from '../../core/ui/scores/slips'
import { tellTakenBack } from '../../core/ui/scores/taken-back'
import { type ScoreColumn, typedScoresOf } from '../../core/ui/scores/typed-scores'
import type { ServiceLocator } from '../../core/ui/services'
import {
  distanceOf,
  firstOpen,
  mostOf,
  nextSpot,
  openDistance,
  openEnd,
  savesOf,
  typedSumOf,
  typedSumsOf,
  withChange,
} from './cards'
import type { CardView, FollowedPlace } from './place'

/** The numbers of a distance that is entered by its sum. */
const SUM_KINDS = ['Score', 'Gold', 'Xnine'] as const

/** The cards of the list: whose is open, and what is typed on it. */
export function createCardsViewModel(locator: ServiceLocator, followed: FollowedPlace) {
  const { i18n, tournamentId, user, state, place, saveService, toastService, draw, show, refresh } = followed
  const router = locator.get('router')
  const typed = typedScoresOf(tournamentId, user)

  /** The cards of the list, with what is on its way to the store already on them. */
  function cards(): QualificationContext[] {
    if (state.list?.type !== 'qualification') return []
    const changes = savesOf(saveService, tournamentId).filter((save) => save.state !== 'refused')
    return (state.list.contexts as QualificationContext[]).map((card) =>
      changes.reduce((card, { args: [change] }) => withChange(card, change), card),
    )
  }
  const card = () => cards().find(({ qualificationId }) => qualificationId === place.card)

  /** Several archers of one target are scored in turns; of others, one is chosen. */
  const isOneTarget = ([first, ...others]: readonly QualificationContext[]) =>
    others.every(
      ({ session, place }) =>
        place !== '' && session === first!.session && place.slice(0, -1) === first!.place.slice(0, -1),
    )

  function save(change: Omit<QualificationScore, 'tournamentId'>) {
    const own = card()
    if (!own) return
    const whole = { tournamentId, ...change }
    const { name, distance, arrowString, arrowsPerEnd, score } = distanceOf(withChange(own, whole), place.distance)
    const end = [...arrowString.slice(place.end * arrowsPerEnd, (place.end + 1) * arrowsPerEnd)]
    const what = change.arrows ? end.map((arrow) => printOf(arrow) || '—').join(' ') : score
    const label = `${own.place} ${own.listedName} · ${distanceText(name, distance, i18n)} ${what}`
    const take = ({ takenBack }: { takenBack: readonly string[] }) => {
      tellTakenBack(takenBack, i18n, toastService)
      const { list } = state
      if (list?.type !== 'qualification') return
      const contexts = (list.contexts as QualificationContext[]).map((card) => withChange(card, whole))
      show({ list: { ...list, contexts } })
    }
    const answer = saveService.save('zedazire', 'writeQualificationScore', [whole], { label, onStored: take })
    // A refusal stands on the card; by then, there may be news of others too.
    answer.catch(refresh)
    draw()
  }

  /** Enters an arrow by its place on the card, from 1. It goes out at once. */
  function enterArrow(number: number, letter: string) {
    const own = card()
    if (!own) return
    const shown = distanceOf(own, place.distance)
    const was = { arrows: { [number]: shown.arrowString[number - 1]?.trim() ?? '' }, ...typedSumsOf(own, shown) }
    const { qualificationId } = own
    save({ qualificationId, distance: shown.distance, arrows: { [number]: letter }, confirm: false, was })
  }

  /** The card and distance of which somebody has said that a number typed as a whole may go. */
  let replaced = ''
  const spotOf = (own: QualificationContext) => [own.qualificationId, place.distance].join()

  function typedSum(own: QualificationContext) {
    const isBySum = place.view === 'total'
    const sum = typedSumOf(own, distanceOf(own, place.distance), isBySum)
    return sum && { ...sum, isHeld: replaced !== spotOf(own) && (sum.of === 'total' || !isBySum) }
  }

  const columnOf = (distance: Distance, kind: (typeof SUM_KINDS)[number]): ScoreColumn => `QuD${distance}${kind}`

  /** Saves the numbers that were typed for the open distance. */
  function sendTotal(confirm: boolean) {
    const own = card()
    if (!own) return
    const { distance, score, gold, xnine } = distanceOf(own, place.distance)
    const [points, golds, xnines] = typedOf(own, distance)
    save({
      ...{ qualificationId: own.qualificationId, distance, score: points ? Number(points.text) : score, confirm },
      ...(golds && { gold: Number(golds.text) }),
      ...(xnines && { xnine: Number(xnines.text) }),
      was: {
        ...{ score: points?.was ?? score, gold: golds?.was ?? gold, xnine: xnines?.was ?? xnine },
        typedTotal: own.typedTotal,
      },
    })
    typed.drop(
      own.qualificationId,
      SUM_KINDS.map((kind) => columnOf(distance, kind)),
    )
  }
  const typedOf = ({ qualificationId }: QualificationContext, distance: Distance) =>
    SUM_KINDS.map((kind) => typed.of(qualificationId)[columnOf(distance, kind)])

  /** Asks about a sum that looks like a slip. */
  function questionAbout(own: QualificationContext): string | undefined {
    const { distance, ...shown } = distanceOf(own, place.distance)
    const typing = typedOf(own, distance)
    const numbers = typing.map((number) => number && Number(number.text))
    const [score = shown.score, golds = shown.gold, xnines = shown.xnine] = numbers
    return (
      replacedQuestion(`${own.place} ${own.listedName}`, typing, i18n) ??
      lowScoreQuestion({ score, golds, xnines }, own.counting, i18n)
    )
  }
  /** The question that was put last. */
  let asked: string | undefined

  /**
   * Sends what was typed before another card or distance is shown: whoever goes on by a touch means it, too. What cannot
   * be right or looks like a slip waits there, as do tens without their score.
   */
  function leaveTotal() {
    const own = place.view === 'total' ? card() : undefined
    if (!own) return
    const shown = distanceOf(own, place.distance)
    const numbers = typedOf(own, shown.distance)
    const canBe = numbers.every((number, index) => {
      const most = mostOf(shown)[SUM_KINDS[index]!]
      return !number || !most || Number(number.text) <= most
    })
    if (numbers.some(Boolean) && canBe && !questionAbout(own) && (numbers[0] || shown.status !== 'empty'))
      sendTotal(false)
  }

  return {
    ...followed,
    entry: createScoreEntry('card'),
    typed,
    all: cards,
    card,
    isOneTarget: () => isOneTarget(cards()),
    isBeursault: () => state.tournament.ToType === BEURSAULT_TYPE,
    mayOpenBeursault: () => router.accessTo('/beursault') === 'open',
    /** What this phone has still to save of cards. */
    saves: () => savesOf(saveService, tournamentId),

    /** Begins to score a list that is of one target. */
    begin(distance?: number) {
      const all = cards()
      const [first] = all
      if (!first || !isOneTarget(all)) return
      Object.assign(place, firstOpen(all, distance))
      const waiting = all.find((card) => openEnd(distanceOf(card, place.distance)) === place.end)
      place.card = (waiting ?? first).qualificationId
    },
    openCard(id: number) {
      const own = cards().find(({ qualificationId }) => qualificationId === id)
      if (!own) return
      leaveTotal()
      // Whoever turns to a neighbour stays at the same end.
      if (!place.card) Object.assign(place, firstOpen([own]))
      place.card = id
      replaced = ''
      draw()
    },
    closeCard() {
      leaveTotal()
      place.card = undefined
      draw()
    },
    leaveTotal,
    turn(change: { distance?: Distance; end?: number; view?: CardView }) {
      leaveTotal()
      Object.assign(place, change)
      draw()
    },

    /** A number that was typed as a whole, and whether it keeps its parts from being typed. */
    typedSum,
    /** Lets its parts take the place of that number. Arrows that are there do so at once. */
    replaceTypedSum() {
      const own = card()!
      replaced = spotOf(own)
      const { arrowString } = distanceOf(own, place.distance)
      const first = arrowString.search(/\S/)
      if (first >= 0) enterArrow(first + 1, arrowString[first]!)
      draw()
    },
    enterArrow,

    columnOf,
    /** The question that waits for its answer. */
    openQuestion: (own: QualificationContext) => (asked && asked === questionAbout(own) ? asked : undefined),
    /** Saves the numbers that were typed for the open distance, which then counts as confirmed; or asks about them first. */
    saveTotal(): boolean {
      const own = card()
      const question = own && questionAbout(own)
      asked = question === asked ? undefined : question
      if (!asked) sendTotal(true)
      return !asked
    },

    /** Marks a complete distance as confirmed, as it is shown here. */
    confirm() {
      const own = card()
      if (!own) return
      const shown = distanceOf(own, place.distance)
      const { distance, arrowString, ends, arrowsPerEnd } = shown
      const was = { arrows: placeArrows(arrowString, ends * arrowsPerEnd), ...typedSumsOf(own, shown) }
      save({ qualificationId: own.qualificationId, distance, confirm: true, was })
    },

    /** The distance to begin once the open one is done. */
    nextDistance: () => (isOneTarget(cards()) ? openDistance(cards()) : undefined),
    /** Where `next` leads. */
    nextSpot: () => nextSpot(cards(), { ...place, card: place.card ?? 0 }),
    next() {
      Object.assign(place, this.nextSpot())
      draw()
    },
  }
}
export type CardsViewModel = ReturnType<typeof createCardsViewModel>
