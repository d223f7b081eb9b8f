// @vitest-environment jsdom
import { expect, test } from 'vitest'
import { createI18n } from '../../i18n/i18n'
import { comparedValues, type RefusedItem } from './compared-values'

/**
 * Prices are in hundredths: adults(1200) is expected to read 'Adult 12,00 / 8,00', its second
 * start staying at 800.
 */
const adults = (price: number) => ({ id: 'a', label: 'Adult', ranks: [price, 800] })

// Each case gives the arguments of the change, what the web has stored, the values of both sides,
// and the one row expected. The sides differ in more than that: in the second case distance 2
// stands at 280 and 0, yet distance 1 alone may appear, since the web refused nothing else.
test.each([
  [
    'the arrow of which the web has another one',
    [
      'results',
      'setArrowString',
      1,
      { QuId: 5, serie: 1, arrows: { 1: 'J', 2: 'K' }, was: { arrows: { 1: '', 2: '' } } },
    ],
    { arrows: { 1: 'L' } },
    { here: { QuD1Score: 19 }, web: { QuD1Score: 10 } },
    { name: 'Arrow 1 of the distance', before: '—', web: '10', here: '9' },
  ],
  [
    'the distance that was typed otherwise',
    ['results', 'set', 1, { QuId: 5, QuD1Score: 236, QuD2Score: 280, was: { QuD1Score: 200 } }],
    { QuD1Score: 240 },
    { here: { QuD1Score: 236, QuD2Score: 280 }, web: { QuD1Score: 240, QuD2Score: 0 } },
    { name: 'Distance 1', before: '200', web: '240', here: '236' },
  ],
  [
    'tariffs by their names and prices',
    ['greffe', 'saveConfig', 1, { config: { tariffs: [adults(1200)] }, was: { config: { tariffs: [] } } }],
    { config: { tariffs: [adults(1000), { id: 'b', classes: ['U15*'], ranks: [500] }] } },
    { here: {}, web: {} },
    { name: 'Tariffs', before: '—', web: 'Adult 10,00 / 8,00 · U15* 5,00', here: 'Adult 12,00 / 8,00' },
  ],
] as const)('people decide by %s', (_, [domain, name, ...args], stored, { here, web }, row) => {
  // Code and message stay empty, as the comparison itself reads just `stored` from the refusal.
  // `gone` is not set, so these cases take the path of two living sides.
  const item = { domain, name, args, refusal: { code: '', message: '', stored } }
  const sides = { here: { who: '', values: here }, web: { who: '', values: web } }
  expect(comparedValues({ ...item, ...sides } as unknown as RefusedItem, createI18n())).toEqual([row])
})
