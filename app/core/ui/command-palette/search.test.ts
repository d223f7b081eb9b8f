/*
 * Pins down how typed text is normalized, what a match scores, and which commands come out in what
 * order, with three French commands shared by the scoring table and the ranking.
 */
import { expect, test } from 'vitest'
import { type Command, findCommands, normalizeSearchText, scoreCommand } from './search'

const command = (type: Command['type'], label: string, keywords = '', description = ''): Command => ({
  type,
  label,
  keywords,
  description,
  path: '/',
  iconName: '',
})
const finals = command('route', 'Finales', 'finals /finals', 'Ouvrir l’écran « Finales »')
const brackets = command('action', 'Ouvrir les tableaux', 'finals phases finales podium', 'Jusqu’au match pour l’or')
const lists = command('action', 'Imprimer les listes', 'greffe contrôle du matériel', 'Pour les arbitres')

test.each([
  ['Contrôle du  MATÉRIEL', 'controle du materiel'],
  [' l’arc/FFTA, c++ #2 1.5-m ', 'l arc ffta c++ #2 1.5-m'],
])('%j is looked for as %j', (text, normalized) => {
  expect(normalizeSearchText(text)).toBe(normalized)
})

// A word counts once, label before keywords before description, and an action that matches gets 8
// more: `finales` is in the keywords of `brackets`, 25 + 8 = 33. One word without a match makes
// the total 0.
test.each([
  ['', finals, 60],
  ['', brackets, 80],
  ['finales', finals, 80],
  ['fin', finals, 55],
  ['nales', finals, 35],
  ['finals', finals, 25],
  ['ecran', finals, 12],
  ['finales', brackets, 33],
  ['imprimer materiel arbitres', lists, 55 + 25 + 12 + 8],
  ['imprimer etiquettes', lists, 0],
])('%j scores %o with %i', (query, found, score) => {
  expect(scoreCommand(found, query)).toBe(score)
})

test('the best eight come first, those of equal score in the alphabet’s order', () => {
  const labels = (typed: string) =>
    findCommands([finals, lists, brackets, ...more], typed, 'fr').map(({ label }) => label)
  const more = ['Zone', 'Équipes', 'Épreuves', 'Départs', 'Fichiers', 'Appareils'].map((name) => command('route', name))
  expect(labels('FINALES')).toEqual(['Finales', 'Ouvrir les tableaux'])
  // Nine match an empty query and eight are kept: two actions at 80, then the screens at 60 by
  // label, so `Zone` drops out.
  expect(labels(' ')).toEqual([
    'Imprimer les listes',
    'Ouvrir les tableaux',
    'Appareils',
    'Départs',
    'Épreuves',
    'Équipes',
    'Fichiers',
    'Finales',
  ])
})
