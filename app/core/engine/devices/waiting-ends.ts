import { groupBy } from '../../collections'
import type { Distance } from '../ranking/distances'
import type { Card } from '../results/card.store'
import { holdsTyped, typedScoreOf } from '../results/score-card'
import { type DeviceCards, isConfirmed, placeKey } from './device-cards'
import type { KeptEnds } from './kept-ends'
import { formerArcher } from './late-ends'
import type { SentEnd } from './sent-ends'
import { endsOf, readEnd, replaceEnd } from './staged-arrows'
import { stagedName } from './staged-rows'

/** An archer who may get what waits, with what stands on his card: arrows, or a score that was typed without any. */
interface Choice {
  id: string
  card: Card
  stands: string | number
}

/** Ends about which somebody decides together: one, or all that meet the same typed score. */
export interface Waiting {
  /** Changes with what was sent, and that of a choice with what stands: nobody decides about what he has not seen. */
  id: string
  ends: readonly SentEnd[]
  choices: readonly Choice[]
}

function standsOn({ row, layoutOf }: Card, sent: SentEnd): Choice['stands'] {
  const distance = sent.distance as Distance
  if (holdsTyped(row, distance)) return typedScoreOf(row, distance) || row.QuScore
  const arrows = row[`QuD${distance}Arrowstring`]
  return sent.end ? readEnd(arrows, sent, layoutOf(distance)) : arrows
}

const isOneDecision = ({ reason, place, distance, end, arrows }: SentEnd) =>
  [placeKey(place), distance, ...(reason === 'typed' ? [] : [end, arrows])].join('/')

/** What somebody has to decide about. */
export const waitingAmong = (received: readonly SentEnd[]): Waiting[] =>
  [
    ...groupBy(
      received.filter(({ reason }) => reason && reason !== 'validated'),
      isOneDecision,
    ).values(),
  ].map((ends) => {
    const [first] = ends as [SentEnd]
    const id = ends.map(({ row, end }) => `${stagedName(row)}/${end}`).join('+')
    const open = first.cards.filter((card) => !isConfirmed(card, first.distance as Distance))
    const choices = open.map((card) => {
      const stands = standsOn(card, first)
      return { id: `${card.row.QuId}/${stands}/${id}`, card, stands }
    })
    return { id, ends, choices }
  })

/** Writes what has waited on the card of an archer, in the place of what stands there. */
export function takeWaiting(
  { ends }: Waiting,
  archer: number,
  { cards, kept }: { cards: DeviceCards; kept: KeptEnds },
) {
  const card = cards.of(archer)!
  for (const { row, place, distance: number, end: only } of ends) {
    const distance = number as Distance
    const shape = card.layoutOf(distance)
    for (const end of endsOf(row, shape).filter(({ end }) => !only || end === only)) {
      cards.write(card, distance, replaceEnd(card.row[`QuD${distance}Arrowstring`], end, shape))
      kept.keep(place, { ...end, distance, archer, isDropped: false })
    }
    if (row.IskDtIsSigned === 1) cards.sign(card, distance)
  }
}

/** Keeps what has waited as if it had come, so that it does not do so again. */
export function dropWaiting({ ends }: Waiting, kept: KeptEnds) {
  for (const { place, distance, end, arrows, cards, reason } of ends) {
    const [card] = cards
    if (!card || reason === 'severalArchers') continue
    const archer = card.row.QuId
    const former = formerArcher({ distance, end, arrows }, { archer, kept: kept.at(place) })
    kept.keep(place, { distance, end, arrows, archer: former ?? archer, isDropped: true })
  }
}
