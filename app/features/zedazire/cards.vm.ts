import { BEURSAULT_TYPE } from '../../core/engine/beursault/beursault'
import { arrowValue } from '../../core/engine/scoring/arrows'
import { placeArrows } from '../../core/engine/scoring/placed-arrows'
import type { QualificationContext } from '../../core/engine/zedazire/qualification-cards'
import type { QualificationScore } from '../../core/engine/zedazire/score-requests'
import { distanceText } from '../../core/ui/scores/distance-text'
import { createScoreEntry } from '../../core/ui/scores/entry'
import { printOf } from '../../core/ui/scores/face-keys'
import { createSumTyping } from '../../core/ui/scores/sum-typing'
import { tellTakenBack } from '../../core/ui/scores/taken-back'
import { typedScoresOf } from '../../core/ui/scores/typed-scores'
import type { ServiceLocator } from '../../core/ui/services'
import {
  distanceOf,
  firstOpen,
  isOpenAt,
  nextSpot,
  openDistance,
  openEnd,
  savesOf,
  spotKey,
  sumCard,
  sumColumns,
  typedSumsOf,
  withChange,
} from './cards'
import type { FollowedPlace } from './place'

/** The cards of the list: whose is open, and what is typed on it. */
export function createCardsViewModel(locator: ServiceLocator, followed: FollowedPlace) {
  const { i18n, tournamentId, user, state, place, saveService, toastService, draw, show, refresh } = followed
  const router = locator.get('router')
  const typed = typedScoresOf(tournamentId, user)
  const sums = createSumTyping(typed, i18n)
  /** Where somebody went on although arrows are missing. */
  const passed = new Set<string>()

  /** The cards of the list, with what is on its way to the store already on them. */
  function cards(): QualificationContext[] {
    if (state.list?.type !== 'qualification') return []
    const changes = savesOf(saveService, tournamentId).filter((save) => save.state !== 'refused')
    return (state.list.contexts as QualificationContext[]).map((card) =>
      changes.reduce((card, { args: [change] }) => withChange(card, change), card),
    )
  }
  const card = () => cards().find(({ qualificationId }) => qualificationId === place.card)
  const openSpot = () => ({ ...place, card: place.card ?? 0 })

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
    const next = withChange(own, whole)
    const { name, distance, arrowString, arrowsPerEnd, score } = distanceOf(next, place.distance)
    const end = [...arrowString.slice(place.end * arrowsPerEnd, (place.end + 1) * arrowsPerEnd)]
    const what = change.arrows ? end.map((arrow) => printOf(arrow) || '—').join(' ') || '—' : score
    const label = `${own.place} ${own.listedName} · ${distanceText(name, distance, i18n)} ${what}`
    const take = ({ takenBack }: { takenBack: readonly string[] }, stored: QualificationScore) => {
      tellTakenBack(takenBack, i18n, toastService)
      const name = state.list?.type === 'qualification' ? 'list' : 'cards'
      const list = state[name]
      if (!list) return
      const contexts = (list.contexts as QualificationContext[]).map((card) => withChange(card, stored))
      show({ [name]: { ...list, contexts } })
    }
    const answer = saveService.save('zedazire', 'writeQualificationScore', [whole], { label, onStored: take })
    typed.follow(own.qualificationId, sumOf(own).sum.numbers, sumOf(next).sum.numbers)
    // A refusal stands on the card; by then, there may be news of others too. While nobody answers, those come later.
    answer.catch(refresh).catch(() => {})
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

  /** The open distance of a card, as its sum is typed. */
  function sumOf(own: QualificationContext) {
    const shown = distanceOf(own, place.distance)
    return { shown, sum: sumCard(own, shown), columns: sumColumns(shown) }
  }

  /** Saves the numbers that were typed for the open distance. */
  function sendTotal(own: QualificationContext, confirm: boolean) {
    const { shown, sum, columns } = sumOf(own)
    const { distance, score, gold, xnine } = shown
    const { values, was } = sums.take(sum, columns)
    const [points = score, golds, xnines] = columns.map((column) => values[column])
    const [wasScore = score, wasGold = gold, wasXnine = xnine] = columns.map((column) => was[column])
    const { qualificationId, typedTotal } = own
    if (points === null) {
      // Taken back, it leaves the arrows that are there, if any.
      const typedScore = wasScore === arrowValue(shown.arrowString) ? 0 : wasScore
      return save({ qualificationId, distance, arrows: {}, was: { typedScore, typedTotal } })
    }
    save({
      qualificationId,
      distance,
      score: points,
      confirm,
      ...(golds !== undefined && { gold: Number(golds) }),
      ...(xnines !== undefined && { xnine: Number(xnines) }),
      was: { score: wasScore, gold: wasGold, xnine: wasXnine, typedTotal },
    })
  }

  /** Sends what was typed of a sum. What cannot be right or looks like a slip waits there, as does what lacks its score. */
  function sendTyped() {
    const own = place.view === 'total' ? card() : undefined
    if (!own) return
    const { shown, sum, columns } = sumOf(own)
    const numbers = typed.of(own.qualificationId)
    const score = numbers[columns[0]!]
    const hasScore = score ? score.text !== '' : shown.status !== 'empty'
    if (hasScore && columns.some((column) => numbers[column]) && sums.isSound(sum, columns)) sendTotal(own, false)
  }

  /** Before another card or distance is shown: whoever goes on by a touch means what he has typed, too. */
  function leave() {
    sendTyped()
    sums.leave()
  }

  function turn(to: Partial<Pick<FollowedPlace['place'], 'card' | 'distance' | 'end' | 'view'>>) {
    if ('card' in to || 'distance' in to) leave()
    else sendTyped()
    Object.assign(place, to)
    draw()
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
      sums.leave()
      Object.assign(place, firstOpen(all, distance))
      const waiting = all.find((card) => openEnd(distanceOf(card, place.distance)) === place.end)
      place.card = (waiting ?? first).qualificationId
    },
    openCard(id: number) {
      const own = cards().find(({ qualificationId }) => qualificationId === id)
      // Whoever turns to a neighbour stays at the same end.
      if (own) turn({ ...(!place.card && firstOpen([own])), card: id })
    },
    closeCard: () => turn({ card: undefined }),
    turn,
    leave,

    /** A number that was typed as a whole, and whether it keeps its parts from being typed. */
    typedSum(own: QualificationContext) {
      const { shown } = sumOf(own)
      return sums.typedSum(typedSumsOf(own, shown), shown.arrowString, place.view !== 'total')
    },
    /** Lets its parts take the place of that number. */
    replaceTypedSum() {
      sums.replaceTypedSum(sumOf(card()!).shown.arrowString, enterArrow)
      draw()
    },
    enterArrow,

    sums,
    sumOf,
    /** The question that waits for its answer. */
    openQuestion(own: QualificationContext) {
      const { sum, columns } = sumOf(own)
      return sums.isAsked() ? sums.questionAbout(sum, columns) : undefined
    },
    /**
     * Saves the numbers that were typed for the open distance, which then counts as confirmed. Answers false where they
     * cannot be right, and once where they look like a slip.
     */
    saveTotal(): boolean {
      const own = card()!
      const { sum, columns } = sumOf(own)
      const maySave = sums.maySave(sum, columns)
      if (maySave) sendTotal(own, true)
      return maySave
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
    nextDistance: () => (isOneTarget(cards()) ? openDistance(cards(), place.distance) : undefined),
    /** Where `next` leads. */
    nextSpot: () => nextSpot(cards(), openSpot(), passed),
    next() {
      const [own, spot] = [card(), this.nextSpot()]
      if (own && isOpenAt(own, place)) passed.add(spotKey(openSpot()))
      turn(spot ?? {})
    },
  }
}
export type CardsViewModel = ReturnType<typeof createCardsViewModel>
