/*
 * Checks word search across case, accents and scripts, where one typed word missing from the texts
 * is a miss.
 */
import { expect, test } from 'vitest'
import { isFound } from './search'

/**
 * The query 'etienne salle 2026' takes its words from both entries, which are joined before the
 * search.
 */
const COMPETITION = ['Concours salle 2×18 m', '17–18 nov. 2026 · Saint-Étienne']

test.each([
  ['', COMPETITION, true],
  ['etienne salle 2026', COMPETITION, true],
  ['salle 2025', COMPETITION, false],
  ['jorgensen', ['Søren JØRGENSEN'], true],
  ['Jørgensen', ['SOREN JORGENSEN'], true],
  ['иванов', ['Алексей ИВАНОВ'], true],
  ['Иванов', COMPETITION, false],
  ['coeur strasse lodz', ['Sacré-Cœur, Hauptstraße, Łódź'], true],
  ["l'hostis", ['L’HOSTIS Gaël'], true],
])('%j finds %j: %j', (typed, texts, found) => {
  expect(isFound(typed, texts)).toBe(found)
})
