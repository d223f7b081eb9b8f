import { groupBy } from '../../collections'
import type { IskDataRow } from '../../db/schema'
import { DISTANCES, type Distance } from '../ranking/distances'
import type { Card } from '../results/card.store'
import { holdsTyped } from '../results/score-card'
import { type DeviceCards, type DevicePlace, isConfirmed, placeOf } from './device-cards'
import { normalizeTarget } from './device-target'
import type { KeptEnds } from './kept-ends'
import { formerArcher, judgeEnd, type PlacedEnd } from './late-ends'
import { endsOf, readEnd, writeEnd } from './staged-arrows'

/** Why an end that a device sends does not reach a card. */
export type Reason =
  | 'unknownTarget'
  | 'severalArchers'
  | 'noDistance'
  | 'validated'
  | 'locked'
  | 'typed'
  | 'moved'
  | 'corrected'
  | 'nextDistance'

/** Whether somebody has to decide between what was sent and what stands. */
export const isDecidable = (reason?: Reason) =>
  reason === 'moved' || reason === 'corrected' || reason === 'nextDistance'

/** An end as it was sent, and what has become of it. */
export interface SentEnd extends PlacedEnd {
  /** What holds it, alone or with others of its distance. */
  row: IskDataRow
  place: DevicePlace
  /** Those whose it may be; who stands there comes first. */
  cards: readonly Card[]
  /** Without one, it is on the card. */
  reason?: Reason
  isNew?: boolean
}

interface Office {
  cards: DeviceCards
  kept: KeptEnds
  /** Whether a distance takes nothing from devices. */
  isLocked?: (session: number, distance: number) => boolean
}

const distanceKey = (session: number, distance: number) => `${session}/${distance}`

/** The distances on which sessions have arrows, with those that arrive. */
function shotDistances(rows: readonly IskDataRow[], cards: DeviceCards) {
  const onCards = cards
    .all()
    .flatMap(({ row }) =>
      DISTANCES.filter((distance) => row[`QuD${distance}Score`] || row[`QuD${distance}Arrowstring`].trim()).map(
        (distance) => distanceKey(row.QuSession, distance),
      ),
    )
  return new Set([...onCards, ...rows.map((row) => distanceKey(row.IskDtSession, row.IskDtDistance))])
}

/** Writes the ends that devices have sent on the cards, as far as that takes nothing from anybody. */
export function receiveEnds(rows: readonly IskDataRow[], { cards, kept, isLocked = () => false }: Office): SentEnd[] {
  const shot = shotDistances(rows, cards)

  function receive(card: Card, distance: Distance, sent: readonly IskDataRow[]): SentEnd[] {
    const { QuId: archer, QuSession: session } = card.row
    const stored = card.row[`QuD${distance}Arrowstring`]
    const place = placeOf(card.row)
    const shape = card.layoutOf(distance)
    const isNextShot = shot.has(distanceKey(session, distance + 1))
    const isTyped = holdsTyped(card.row, distance)
    const isClosed = isLocked(session, distance)
    let arrows = stored

    function judge(end: PlacedEnd): Pick<SentEnd, 'cards' | 'reason' | 'isNew'> {
      const before = kept.at(place)
      const verdict = judgeEnd(end, { archer, stored: readEnd(arrows, end, shape), kept: before, isNextShot })
      if (verdict === 'known') return { cards: [card] }
      if (verdict === 'moved') {
        const former = cards.of(formerArcher(end, { archer, kept: before })!)
        return { cards: [card, ...(former ? [former] : [])], reason: isClosed ? 'locked' : 'moved' }
      }
      const written = writeEnd(arrows, end, shape)
      const isNew = written.trimEnd() !== arrows.trimEnd()
      if (isNew) {
        const obstacle = isConfirmed(card, distance) ? 'validated' : isClosed ? 'locked' : isTyped ? 'typed' : verdict
        if (obstacle !== 'taken') return { cards: [card], reason: obstacle }
        arrows = written
      }
      kept.keep(place, { ...end, archer, isDropped: false })
      return { cards: [card], isNew }
    }

    const received = sent.flatMap((row) =>
      endsOf(row, shape).map((sent) => {
        const end = { ...sent, distance }
        return { ...end, row, place, ...judge(end) }
      }),
    )
    if (arrows !== stored) cards.write(card, distance, arrows)
    // Who has signed has signed these arrows.
    const stands = (end: SentEnd) => writeEnd(arrows, end, shape).trimEnd() === arrows.trimEnd()
    const isSigned = sent.some(({ IskDtIsSigned }) => IskDtIsSigned === 1)
    const isAsSigned = received.every((end) => end.row.IskDtIsSigned !== 1 || stands(end))
    if (isSigned && isAsSigned && !isClosed && !isTyped && !isConfirmed(card, distance)) cards.sign(card, distance)
    return received
  }

  /** Nobody stands there any more: an end that was shot before is that of who has moved. */
  function receiveLate(place: DevicePlace, distance: Distance, sent: readonly IskDataRow[]): SentEnd[] | undefined {
    const before = kept.at(place)
    const formerOf = (end: PlacedEnd) => cards.of(formerArcher(end, { archer: 0, kept: before }) ?? 0)
    const anybody = before[0] && formerOf(before[0])
    if (!anybody) return
    const shape = anybody.layoutOf(distance)
    return sent.flatMap((row) =>
      endsOf(row, shape).map((one): SentEnd => {
        const end = { ...one, distance }
        const former = formerOf(end)
        const stored = former ? readEnd(former.row[`QuD${distance}Arrowstring`], end, shape) : ''
        const isKnown = judgeEnd(end, { archer: 0, stored, kept: before, isNextShot: false }) === 'known'
        return { ...end, row, place, cards: former ? [former] : [], ...(!isKnown && { reason: 'moved' }) }
      }),
    )
  }

  const groups = groupBy(rows, (row) => `${row.IskDtSession}/${row.IskDtTargetNo}/${row.IskDtDistance}`)
  return [...groups.values()].flatMap((sent): SentEnd[] => {
    const { IskDtSession: session, IskDtTargetNo, IskDtDistance } = sent[0]!
    const { target, letter } = normalizeTarget(IskDtTargetNo, null, session)
    const place = { session, target, letter }
    const found = cards.on(place)
    const known = cards.distance(IskDtDistance)
    if (found.length === 1 && known) return receive(found[0]!, known, sent)
    const late = !found.length && known && receiveLate(place, known, sent)
    if (late) return late
    return sent.map((row) => ({
      row,
      place,
      distance: IskDtDistance,
      end: row.IskDtEndNo,
      arrows: row.IskDtArrowstring.toUpperCase(),
      cards: known ? found : [],
      reason: !found.length ? 'unknownTarget' : found.length > 1 ? 'severalArchers' : 'noDistance',
    }))
  })
}
