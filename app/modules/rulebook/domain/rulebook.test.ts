/*
 * Checks the rules and the search over them together: counts, unique ids and titles, the order of
 * matches and the folding of letters. The expected numbers and ids depend on rules.json, so
 * editing the rules can mean editing these tests.
 */
import { expect, test } from 'vitest'
import { normalizeSearchText, QUICK_RULES, SECTIONS, searchRules } from './rulebook'

const idsOf = (asked: Parameters<typeof searchRules>[0]) => searchRules(asked).map(({ id }) => id)

// The chapters add up to more than 73, because a rule counts for its section and for its
// discipline.
test.each([
  ['all', 73],
  ['general', 27],
  ['organisation', 39],
  ['outdoor', 18],
  ['indoor18m', 10],
  ['para', 9],
  ['runArchery', 1],
])('%s has %d rules', (discipline, count) => {
  // A blank query leaves no words, so it excludes nothing.
  expect(searchRules({ discipline, query: ' ' })).toHaveLength(count)
})

test('every rule is told from the others, and opens within its chapter', () => {
  for (const name of ['id', 'title'] as const) expect(new Set(QUICK_RULES.map((rule) => rule[name])).size).toBe(73)
  const chapters = SECTIONS.map(({ id }) => id)
  for (const { section, discipline, page, tags, summary } of QUICK_RULES) {
    expect(chapters).toContain(section)
    expect(chapters).toContain(discipline)
    expect(page).toBeGreaterThan(0)
    expect(tags.length).toBeGreaterThan(1)
    // Nobody types the other apostrophe.
    expect(summary).not.toContain('’')
  }
})

test('finds words wherever they stand, the best place first', () => {
  expect(idsOf({}).slice(0, 2)).toEqual(['official-season-version', 'main-summary'])
  expect(idsOf({ query: 'arbitre responsable' })[0]).toBe('judge-responsible-required')
  expect(idsOf({ query: 'ECLAIRAGE' })).toEqual(['indoor-light-categories'])
  // The search replaces the curly apostrophe before it folds the letters; the folding itself keeps
  // it, as the last check shows.
  expect(idsOf({ query: 'jury d’appel' })[0]).toBe('jury-appeal')
  // The 6 is 5 for the article and 1 for standing anywhere.
  expect(searchRules({ query: 'II.7' })).toMatchObject([{ id: 'run-archery-entry', score: 6 }])
  expect(idsOf({ query: 'xylophone' })).toEqual([])
  expect(normalizeSearchText('Tir à l’Arc Extérieur')).toBe('tir a l’arc exterieur')
})

test('shows favourites alone', () => {
  const favorites = ['records-france']
  expect(searchRules({ favorites, onlyFavorites: true })).toMatchObject([{ id: 'records-france', isFavorite: true }])
  expect(idsOf({ onlyFavorites: true })).toEqual([])
})
