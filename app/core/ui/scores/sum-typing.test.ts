// @vitest-environment jsdom
import { expect, test } from 'vitest'
import { createSumTyping, type SumCard } from './sum-typing'
import { typedScoresOf } from './typed-scores'

const COLUMNS = ['QuD1Score', 'QuD1Gold', 'QuD1Xnine'] as const
const i18n = { t: (key: string) => key }

const cardOf = (archer: number, score = 0): SumCard => ({
  archer,
  name: '2B',
  letters: { gold: 'KL', xnine: 'K' },
  numbers: { QuD1Score: score, QuD1Gold: 0, QuD1Xnine: 0 },
  isShot: () => score > 0,
  limitsOf: () => ({ score: 360, arrows: 36 }),
})

/**
 * Drafts lie in one store for the whole file, so `open` takes a new archer number each time; with
 * a used one, numbers typed in an earlier test would count here too.
 */
let archers = 0
const typed = typedScoresOf(1, 'anna')
function open(score?: number) {
  const sums = createSumTyping(typed, i18n)
  const card = cardOf(++archers, score)
  function type(...texts: readonly string[]) {
    for (const [index, text] of texts.entries()) sums.type(card, COLUMNS[index]!, text)
  }
  return { sums, card, type }
}

// 3100 has no more than four digits and fails by the limit of 360; 00123 would be 123 as a number
// and fails by its five digits. 5 over 310 is shorter and below 155, so it is asked about.
test.each([
  ['a whole card', ['310', '12', '4'], 'saved'],
  ['a score alone', ['310'], 'saved'],
  ['more points than there are', ['3100'], 'refused'],
  ['a licence', ['00123'], 'refused'],
  ['more X than tens', ['310', '4', '12'], 'refused'],
  ['more tens than arrows', ['310', '37'], 'refused'],
  ['fewer points than the tens alone are worth', ['28', '18'], 'asked about'],
  ['a score that is taken back', [''], 'saved', 310],
  ['one stray key over a stored score', ['5'], 'asked about', 310],
] as const)('%s is judged alike wherever it is typed', (_name, texts, outcome, stored: number = 0) => {
  const { sums, card, type } = open(stored)
  type(...texts)
  // The order counts: the first call sets `isAsked`, which lets the second one through, while a
  // wrong number is turned down before that is looked at.
  const [first, second] = [sums.maySave(card, COLUMNS), sums.maySave(card, COLUMNS)]
  expect({ first, second }).toEqual({ first: outcome === 'saved', second: outcome !== 'refused' })
})

test('what is begun anew over a refused number may be the next archer’s, and is confirmed once more', () => {
  const { sums, card, type } = open()
  type('3050')
  // 2 is more than one digit shorter than 3050, which is over 360, so 3050 is kept as `refused`.
  // Typing 285 keeps it, hence the question about a number that fits.
  type('2')
  type('285')
  expect(sums.maySave(card, COLUMNS)).toBe(false)
  // Whoever goes elsewhere meanwhile has not answered.
  sums.leave()
  expect(sums.maySave(card, COLUMNS)).toBe(false)
  expect(sums.maySave(card, COLUMNS)).toBe(true)
  expect(sums.take(card, COLUMNS)).toEqual({ values: { QuD1Score: 285 }, was: { QuD1Score: 0 } })
})

test('a number half typed takes the place of what its user has changed by arrows since, but not of a colleague’s', () => {
  const { sums, card, type } = open(60)
  type('3')
  // `was` begins as 60 and goes along to 70. The next call starts from 301, which is not 70, so it
  // changes nothing, and typing 310 keeps that 70 although the card still says 60.
  typed.follow(card.archer, { QuD1Score: 60 }, { QuD1Score: 70 })
  typed.follow(card.archer, { QuD1Score: 301 }, { QuD1Score: 310 })
  type('310')
  expect(sums.take(card, COLUMNS).was).toEqual({ QuD1Score: 70 })
})
