// @vitest-environment jsdom
import { expect, test } from 'vitest'
import { isReplaced, noteRelease, RELEASE_HEADER } from './release'

test('a page knows by the answers of the API that its server has another one', () => {
  document.head.innerHTML = '<script type="module" src="./assets/index-old.js"></script>'
  const after = (release: string) => {
    noteRelease(new Response('', { headers: { [RELEASE_HEADER]: release } }))
    return isReplaced()
  }
  // The module remembers the last release named, so the order counts: the first empty header finds
  // nothing remembered, while the last one leaves "index-new.js" standing.
  expect(['', 'assets/index-old.js', 'assets/index-new.js', ''].map(after)).toEqual([false, false, true, true])
})
