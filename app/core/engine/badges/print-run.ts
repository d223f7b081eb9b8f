import { groupBy } from '../../collections'
import type { CardType } from './card-options'
import { cardFor, filterPeople, type PeopleFilter, type Person } from './people'
import { findTemplate } from './templates'

interface Printable {
  type: CardType
  number: number
  template: string
  categories: readonly string[]
}

/** Tells a model from the others of a competition: "A-1". */
export const cardKey = ({ type, number }: Pick<Printable, 'type' | 'number'>) => `${type}-${number}`

/** The cards that a choice of people comes to, by their models. One printed `card` takes the place of everybody's own. */
export function planPrintRun<Card extends Printable>(
  people: readonly Person[],
  cards: readonly Card[],
  { card: key, ...filter }: PeopleFilter & { card?: string },
) {
  const chosen = cards.find((card) => cardKey(card) === key)
  const type = chosen?.type ?? 'A'
  const passing = filterPeople(people, filter, type)
  const given = passing.flatMap((person) => {
    const card = chosen ?? cardFor(person, cards, type)
    return card && findTemplate(card.template) ? [{ card, person }] : []
  })
  const groups = [...groupBy(given, ({ card }) => card)].map(([card, each]) => ({
    card,
    people: each.map(({ person }) => person),
  }))
  return { type, groups, count: given.length, without: passing.length - given.length }
}
