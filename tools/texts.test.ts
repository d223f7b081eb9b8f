/*
 * Passes a small sample source and two small locales through findUses and findFaults, where each
 * row overrides a few texts and expects exact fault lines. The last test runs checkTexts on the
 * app's own code and texts.
 */
import { expect, test } from 'vitest'
import { checkTexts, findFaults, findUses } from './texts'

const source = `
  t('day.title', 'Today')
  i18n.t('day.count', { n: archers.filter((one) => one.here).length }, '{n} archers')
  const route = { navLabel: 'day.menu', navLabelFallback: 'Day' }
  const label = i18n.t(\`day.kinds.\${kind}\`)
  throw codedError('CLOSED', 'day.closed')
  const page = html\`<p data-i18n-title="day.hint"></p>\`
  const file = 'release.json'
`
const english = {
  'day.title': 'Today',
  'day.count': '{n} archers',
  'day.menu': 'Day',
  'day.kinds.field': 'Field',
  'day.closed': 'The day is over.',
  'day.hint': 'Hint',
}
const french = {
  'day.title': 'Aujourd’hui',
  'day.count': '{n} archers',
  'day.menu': 'Journée',
  'day.kinds.field': 'Campagne',
  'day.closed': 'La journée est terminée.',
  'day.hint': 'Indication',
}

test.each([
  ['agree', {}, {}, []],
  ['lack a text', {}, { 'day.closed': undefined }, ['day.ts:6: fr lacks day.closed']],
  ['differ', { 'day.title': 'Now' }, {}, ['day.ts:2: day.title is "Now" in English, but "Today" here']],
  [
    'are of no use',
    { 'day.old': 'Old' },
    { 'day.old': 'Vieux' },
    ['en: nothing uses day.old', 'fr: nothing uses day.old'],
  ],
  ['break before a sign', {}, { 'day.title': 'Prêt ?' }, ['fr: a line of day.title may begin with a sign']],
  ['lose a value', {}, { 'day.count': 'Archers' }, ['fr: day.count lacks {n}']],
  [
    'misname a value',
    {},
    { 'day.count': '{n} {nombre}' },
    ['fr: day.count has {nombre}, which the English text lacks'],
  ],
])('says where texts %s', (_, en, fr, faults) => {
  // The trip through JSON drops keys set to undefined, so that day.closed is truly absent;
  // otherwise valuesOf would call match on undefined.
  const locales = JSON.parse(JSON.stringify({ en: { ...english, ...en }, fr: { ...french, ...fr } }))
  expect(findFaults(findUses('day.ts', source), locales)).toEqual(faults)
})

test('every text that the code shows exists in all languages', () => {
  expect(checkTexts()).toEqual([])
})
