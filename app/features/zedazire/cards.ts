import { sum } from '../../core/collections'
import type { TargetsRow } from '../../core/db/schema'
import type { Distance } from '../../core/engine/ranking/distances'
import { arrowsOf, arrowValue, scoreArrowString } from '../../core/engine/scoring/arrows'
import { type CountingLetters, scoreLimits } from '../../core/engine/scoring/distance-rules'
import { changeArrows, type PlacedArrows } from '../../core/engine/scoring/placed-arrows'
import type { DistanceCard, QualificationContext } from '../../core/engine/zedazire/qualification-cards'
import type { QualificationScore } from '../../core/engine/zedazire/score-requests'
import type { Save } from '../../core/services/save'
import type { SaveService } from '../../core/services/save.service'
import type { SumCard } from '../../core/ui/scores/sum-typing'
import type { ScoreColumn } from '../../core/ui/scores/typed-scores'
import type { CardView } from './place'

export type CardSave = Save<[QualificationScore]>

/** What phones send of a card: arrows by their places. */
export const arrowsIn = ({ arrows }: QualificationScore) => (arrows ?? {}) as PlacedArrows

export const savesOf = (saveService: Pick<SaveService, 'of'>, tournamentId: number): CardSave[] =>
  saveService
    .of('zedazire', 'writeQualificationScore')
    .filter(({ args: [change] }) => change.tournamentId === tournamentId)

const arrowCount = ({ ends, arrowsPerEnd }: DistanceCard) => ends * arrowsPerEnd

function changeDistance(card: DistanceCard, change: QualificationScore, counting: CountingLetters): DistanceCard {
  const { score, gold, xnine, confirm } = change
  if (change.arrows) {
    const arrowString = changeArrows(card.arrowString, arrowsIn(change), arrowCount(card))
    const { score, hits, gold, xnine } = scoreArrowString(arrowString, counting.gold, counting.xnine)
    const status = hits < arrowCount(card) ? (hits ? 'partial' : 'empty') : 'complete'
    return { ...card, arrowString, score, hits, gold, xnine, status, confirmed: confirm === true }
  }
  const typed: DistanceCard = {
    ...card,
    ...(score !== undefined && { score: Number(score), status: 'complete' }),
    ...(gold !== undefined && { gold: Number(gold) }),
    ...(xnine !== undefined && { xnine: Number(xnine) }),
  }
  const isCorrected = (['score', 'gold', 'xnine'] as const).some((name) => typed[name] !== card[name])
  return { ...typed, confirmed: confirm === true || (card.confirmed && !isCorrected) }
}

/** A card as it is once a change is stored. */
export function withChange(card: QualificationContext, change: QualificationScore): QualificationContext {
  if (change.qualificationId !== card.qualificationId) return card
  const distances = card.distances.map((one) =>
    one.distance === change.distance ? changeDistance(one, change, card.counting) : one,
  )
  const typedTotal = change.arrows || change.score !== undefined ? 0 : card.typedTotal
  return { ...card, distances, typedTotal, score: typedTotal || sum(distances.map(({ score }) => score)) }
}

/** The card of one distance, which every archer on the list has or not. */
export const distanceOf = (card: QualificationContext, distance: Distance) =>
  card.distances.find((one) => one.distance === distance) ?? card.distances[0]!

const isFull = ({ arrowString, arrowsPerEnd }: DistanceCard, end: number) =>
  arrowsOf(arrowString.slice(end * arrowsPerEnd, (end + 1) * arrowsPerEnd)).length === arrowsPerEnd

/** The first end without all its arrows; nothing where all are there, or a total stands in their place. */
export function openEnd(own: DistanceCard): number | undefined {
  return own.status === 'complete' ? undefined : [...Array(own.ends).keys()].find((end) => !isFull(own, end))
}

/** Whether the score was typed without its arrows. */
const isTotal = ({ score, arrowString }: DistanceCard) => score !== arrowValue(arrowString)

/** What was typed as a whole, as a save of its parts names it. */
export const typedSumsOf = ({ typedTotal }: QualificationContext, own: DistanceCard) => ({
  typedScore: isTotal(own) ? own.score : 0,
  typedTotal,
})

/** The fields of a distance that is entered by its sum. */
export const sumColumns = ({ distance }: DistanceCard) =>
  (['Score', 'Gold', 'Xnine'] as const).map((kind): ScoreColumn => `QuD${distance}${kind}`)

/** One distance of a card, as its sum is typed. */
export function sumCard(card: QualificationContext, own: DistanceCard): SumCard {
  const numbers = [own.score, own.gold, own.xnine]
  const layout = { ends: own.ends, arrows: own.arrowsPerEnd }
  return {
    archer: card.qualificationId,
    name: `${card.place} ${card.listedName}`,
    letters: card.counting,
    numbers: Object.fromEntries(sumColumns(own).map((column, index) => [column, numbers[index]])),
    isShot: () => own.status !== 'empty' && !card.typedTotal,
    limitsOf: () => scoreLimits({ ToMaxDistScore: own.mostPoints }, layout),
  }
}

const distancesOf = (cards: readonly QualificationContext[]) => cards.flatMap((card) => card.distances)

/** The first distance of which somebody lacks an arrow: behind one that is done, somebody who was there. */
export function openDistance(cards: readonly QualificationContext[], done?: Distance): Distance | undefined {
  const shooting = done ? cards.filter((card) => distanceOf(card, done).status !== 'empty') : cards
  const open = distancesOf(shooting).filter(({ status, distance }) => status !== 'complete' && distance !== done)
  return open.map(({ distance }) => distance).sort((a, b) => a - b)[0]
}

/** Where the scoring of some archers goes on: at the first distance, and there at the first end, that lacks an arrow. */
export function firstOpen(cards: readonly QualificationContext[], scanned?: number) {
  const distances = distancesOf(cards)
  const named = distances.find(({ distance }) => distance === scanned)?.distance
  const distance = named ?? openDistance(cards) ?? distances[0]?.distance ?? 1
  const ends = cards.flatMap((card) => openEnd(distanceOf(card, distance)) ?? [])
  return { distance, end: ends.length ? Math.min(...ends) : 0 }
}

export interface Spot {
  card: number
  end: number
}

interface OpenSpot extends Spot {
  distance: Distance
  view?: CardView
}

/** A spot among those that were passed. */
export const spotKey = ({ card, end, distance, view }: OpenSpot) =>
  [card, distance, view === 'total' ? view : end].join()

/** Whether an archer still lacks arrows of an end; where a sum is typed, of the distance. */
export function isOpenAt(card: QualificationContext, { end, distance, view }: Omit<OpenSpot, 'card'>): boolean {
  const own = distanceOf(card, distance)
  return own.status !== 'complete' && (view === 'total' || (end < own.ends && !isFull(own, end)))
}

/**
 * Where scoring goes on after an archer's end: at the next archer who lacks an arrow of it, then at the next end, at ends
 * that lack one from before, and at last at those whose distance only has to be confirmed. Nothing once all is done.
 * Whatever was `passed` holds nobody up: an archer is not there, or an arrow was left out.
 */
export function nextSpot(
  cards: readonly QualificationContext[],
  at: OpenSpot,
  passed: ReadonlySet<string> = new Set(),
): Spot | undefined {
  const place = cards.findIndex(({ qualificationId }) => qualificationId === at.card)
  const others = [...cards.slice(place + 1), ...cards.slice(0, place)]
  const ends = [...Array(Math.max(0, ...cards.map((card) => distanceOf(card, at.distance).ends))).keys()]
  const inOrder = at.view === 'total' ? [at.end] : [...ends.slice(at.end), ...ends.slice(0, at.end)]
  const wasPassed = ({ qualificationId: card }: QualificationContext) =>
    ends.some((end) => passed.has(spotKey({ ...at, card, end })))
  const isThere = (card: QualificationContext) => distanceOf(card, at.distance).status !== 'empty' || !wasPassed(card)
  for (const end of inOrder) {
    const open = (end === at.end ? others : cards).filter((card) => isOpenAt(card, { ...at, end }))
    const next = open.find(({ qualificationId: card }) => !passed.has(spotKey({ ...at, card, end })))
    // Nobody shoots another end for the absent alone.
    if (next && (end === at.end || open.some(isThere))) return { card: next.qualificationId, end }
  }
  const unconfirmed = others.find((card) => {
    const { status, confirmed } = distanceOf(card, at.distance)
    return status === 'complete' && !confirmed
  })
  return unconfirmed && { card: unconfirmed.qualificationId, end: at.end }
}

export const faceOf = (faces: readonly TargetsRow[], { face }: DistanceCard) =>
  faces.find(({ TarId }) => TarId === face)
