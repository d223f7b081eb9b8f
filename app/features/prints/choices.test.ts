/*
 * Checks how rounds are gathered from several events, and how a link's parameters end up as print
 * options.
 */
import { expect, test } from 'vitest'
import { english } from '../../../tests/support/document-context'
import { choicesIn, optionsOf, roundsOf, START } from './choices'

test('offers the rounds that the events play, under all their names', () => {
  const rounds = roundsOf([{ firstPhase: 32 }, { firstPhase: 24 }, { firstPhase: 0 }], english.t)
  expect(rounds.map(({ value, label }) => `${value}: ${label}`)).toEqual([
    '32: 1/32 finals, 1/24 finals',
    ...['16: 1/16 finals', '8: 1/8 finals', '4: Quarter-finals', '2: Semi-finals'],
    ...['1: Bronze medal match', '0: Gold medal match'],
  ])
})

// In the first link, doc is no field of START and is dropped. In the second, the empty end stays
// null in the choices and becomes 0 in the options.
test.each([
  ['team=1&event=CLT&phase=next&doc=brackets', { team: true, event: 'CLT', phase: 'next' }],
  ['phase=4&from=12&to=', { phase: 4, from: 12, to: 0 }],
  ['session=2&perPage=1', { session: 2, perPage: 1 }],
])('takes up the choices of a link, %s', (address, expected) => {
  expect(optionsOf({ ...START, ...choicesIn(new URLSearchParams(address)) })).toMatchObject(expected)
})
