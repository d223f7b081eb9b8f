import { expect, test } from 'vitest'
import { isFound, normalizeSearchText } from './search'

test.each([
  ['Contrôle du  MATÉRIEL', 'controle du materiel'],
  [' l’arc/FFTA, c++ #2 1.5-m ', 'l arc ffta c++ #2 1.5-m'],
])('%j is looked for as %j', (text, normalized) => {
  expect(normalizeSearchText(text)).toBe(normalized)
})

test.each([
  ['', true],
  ['etienne salle 2026', true],
  ['salle 2025', false],
])('%j finds the competition: %j', (typed, found) => {
  expect(isFound(typed, ['Concours salle 2×18 m', '17–18 nov. 2026 · Saint-Étienne'])).toBe(found)
})
