import { groupBy } from '../../collections'
import type { QualificationsRow } from '../../db/schema'
import { alignRows, type RowValues } from '../../db/statements'
import { DISTANCES, type Distance } from '../ranking/distances'
import type { Card } from '../results/card.store'
import { changeDistance } from '../results/score-card'
import { isFullDistance } from './staged-arrows'

/** A place of the field; without a letter it is the whole target. */
export interface DevicePlace {
  session: number
  target: number | null
  letter: string | null
}

export const placeKey = ({ session, target, letter }: DevicePlace) => `${session}/${target}/${letter ?? ''}`

export const placeOf = ({ QuSession, QuTarget, QuLetter }: QualificationsRow): DevicePlace => ({
  session: QuSession,
  target: QuTarget,
  letter: QuLetter.trim().toUpperCase(),
})

export const isConfirmed = ({ row }: Card, distance: Distance) => (row.QuConfirm & (2 ** distance)) !== 0

/** The archers of a competition by their places, with what is being written of their cards. */
export function openCards(cards: readonly Card[], distances: number) {
  const stored = cards.map(({ row }) => row)
  const current = new Map(cards.map((card) => [card.row.QuId, { ...card, row: { ...card.row } }]))
  const byPlace = groupBy([...current.values()], ({ row }) => placeKey(placeOf(row)))
  const byTarget = groupBy([...current.values()], ({ row }) => placeKey({ ...placeOf(row), letter: null }))
  const written: { card: Card; distance: Distance }[] = []

  return {
    all: () => [...current.values()],
    of: (id: number): Card | undefined => current.get(id),

    /** Whose card a place means. Without a letter, it is that of the only archer there. */
    on: ({ session, target, letter }: DevicePlace): readonly Card[] =>
      session < 1 || !target ? [] : ((letter ? byPlace : byTarget).get(placeKey({ session, target, letter })) ?? []),

    /** The distance of that number, where the competition has one. */
    distance: (number: number) => DISTANCES.find((known) => known === number && known <= distances),

    /** Writes arrows as if somebody had typed them. */
    write(card: Card, distance: Distance, arrows: string) {
      const { row, letters } = card
      const { QuSigned } = row
      Object.assign(row, changeDistance(row, distance, arrows, letters), { QuSigned })
      written.push({ card, distance })
    },
    /** For each distance that was written, whether all its arrows are there now. */
    areFull: () =>
      written.map(({ card, distance }) =>
        isFullDistance(card.row[`QuD${distance}Arrowstring`], card.layoutOf(distance)),
      ),

    /** A device that sends a signed card signs it. */
    sign({ row }: Card, distance: Distance) {
      row.QuSigned |= 2 ** distance
    },

    statements: () =>
      alignRows(
        'Qualifications',
        ['QuId'],
        stored as unknown as RowValues[],
        [...current.values()].map(({ row }) => row as unknown as RowValues),
        { QuTimestamp: cards[0]?.now ?? '' },
      ),
  }
}
export type DeviceCards = ReturnType<typeof openCards>
