// @vitest-environment jsdom
import { expect, test } from 'vitest'
import { keptDrafts } from './kept-drafts'

test('what was typed while nobody had to sign in belongs to who signs in next', () => {
  const open = (user: string) => keptDrafts<string>('typed', 7, user)
  open('anna').set(1, 'older')
  open('local').set(1, 'new')
  open('local').set(2, 'half')
  // Berta's opening takes over what 'local' typed, so the order counts: had Anna been opened again
  // before her, 'half' would be Anna's.
  expect(open('berta').get(2)).toBe('half')
  expect([open('anna').get(1), open('anna').get(2), open('local').get(2)]).toEqual(['older', undefined, undefined])
})
