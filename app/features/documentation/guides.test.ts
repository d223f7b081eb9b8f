/*
 * Checks the search, the matching of questions and the reading time against three short French
 * guides. Results are compared as ids joined by spaces, so their order counts as well as their
 * presence.
 */
import { expect, test } from 'vitest'
import { guidesFor, readingTimeOf, searchGuides } from './guides'

const pages = [
  { id: 'field', title: 'Plan de cibles', summary: 'Placer les archers de chaque départ.' },
  { id: 'results', title: 'Résultats', summary: 'Saisir les scores, corriger un score déjà classé.' },
  { id: 'finals', title: 'Finales', summary: 'Du tableau au podium, même après un score corrigé.' },
]
const idsOf = (found: { id: string }[]) => found.map(({ id }) => id).join(' ')

test.each([
  ['', 'field results finals'],
  ['depart', 'field'],
  [' FINALES', ''],
  ['podium', 'finals'],
])('the search %j finds %j', (typed, found) => expect(idsOf(searchGuides(pages, typed))).toBe(found))

// "corriger" and "score" both occur in results, but finals shares only "score", so results comes
// first. The words of the last question are all shorter than four letters and lead nowhere.
test.each([
  ['Comment corriger un score ?', 'results finals'],
  ['Où placer un archer qui arrive en retard au départ ?', 'field'],
  ['un de la', ''],
])('the question %j leads to %j', (question, found) => expect(idsOf(guidesFor(pages, question))).toBe(found))

test.each([
  [0, 1],
  [200, 1],
  [201, 2],
])('%i words take %i minutes', (words, minutes) => {
  // Summary and title stay empty, so the content alone decides the number of words.
  const [summary, title, content] = ['', '', Array.from({ length: words }, () => 'word').join(' ')]
  expect(readingTimeOf({ summary, sections: [{ title, content }] })).toBe(minutes)
})
