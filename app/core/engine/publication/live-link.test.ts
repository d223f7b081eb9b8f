/*
 * Checks what a stored live link allows for a given competition code, and which addresses pass as
 * web pages.
 */
import { expect, test } from 'vitest'
import { normalizeLiveSettings, stateOf, webAddress } from './live-link'

const LINK = { LiveInstanceId: 'page', PublishSecret: 'secret', LinkedTournamentCode: 'CUP' }

// The expected text joins the flags that are true, so it also settles those that are not: a bare
// 'linked' means neither mismatch nor publishing. An empty text means no link at all.
test.each([
  ['the competition itself', LINK, 'CUP', 'linked publishes'],
  ['a copy of it', LINK, 'CUP2', 'linked mismatch'],
  ['another spelling', LINK, 'cup', 'linked mismatch'],
  ['a competition without a code', LINK, '', 'linked'],
  ['whoever may not read the secret', { ...LINK, PublishSecret: '' }, 'CUP', 'linked'],
  ['a competition without a page', {}, 'CUP', ''],
])('%s: %j with the code %j is "%s"', (_who, stored, code, expected) => {
  const { isLinked, hasCodeMismatch, canPublish } = stateOf(normalizeLiveSettings(stored), code)
  const said = [isLinked && 'linked', hasCodeMismatch && 'mismatch', canPublish && 'publishes'].filter(Boolean)
  expect(said.join(' ')).toBe(expected)
})

test('a link from somebody else’s file opens web pages alone', () => {
  expect(['https://live.example/1', 'javascript:alert(1)', 'file:///etc'].map(webAddress)).toEqual([
    ...['https://live.example/1', '', ''],
  ])
})
