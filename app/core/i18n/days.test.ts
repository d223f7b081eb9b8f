/*
 * Checks how a day and a span of days are written in French and English, in a stubbed browser that
 * prefers French of France and British English.
 */
import { expect, test, vi } from 'vitest'
import { formatDays } from './days'

vi.stubGlobal('navigator', { languages: ['fr-FR', 'en-GB'] })

test.each([
  ['fr', '2027-01-01', '2027-01-01', '1er janvier 2027'],
  ['fr', '2027-01-31', '2027-02-01', '31 janvier – 1er février 2027'],
  ['fr', '2027-01-11', '2027-01-12', '11–12 janvier 2027'],
  ['en', '2027-01-01', '2027-01-01', '1 January 2027'],
])('in %s, the days %s to %s are %j', (locale, from, to, text) => {
  const style = { day: 'numeric', month: 'long', year: 'numeric' } as const
  // `Intl` may put thin or unbreakable spaces between the parts; `\s` matches those too.
  expect(formatDays(locale, from, to, style).replaceAll(/\s/g, ' ')).toBe(text)
})
