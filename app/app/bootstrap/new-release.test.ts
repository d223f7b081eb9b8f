// @vitest-environment jsdom
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { followNewRelease } from './new-release'

beforeAll(() => {
  document.head.innerHTML = '<script type="module" src="./assets/index-old.js"></script>'
  // Registered once for all cases, since each further call would add listeners and raise the
  // counts.
  followNewRelease()
})
afterAll(() => vi.unstubAllGlobals())

// The cases share the module's state and must run in this order: the last serves the same script
// as the second, yet reloads because the third got no answer.
test.each([
  ['starts anew where the server has another release', './assets/index-new.js', 1],
  ['stays where the server merely failed', './assets/index-old.js', 0],
  ['stays where nobody answers', null, 0],
  ['starts anew where nobody had answered before', './assets/index-old.js', 1],
])('a page that misses a part %s', async (_, served, reloads) => {
  const reload = vi.fn()
  vi.stubGlobal('location', { reload })
  const answer = vi.fn(async () => {
    if (!served) throw new TypeError('Failed to fetch')
    return new Response(`<script src="${served}"></script>`)
  })
  vi.stubGlobal('fetch', answer)
  window.dispatchEvent(new Event('vite:preloadError'))
  expect(answer).toHaveBeenCalledOnce()
  // A macrotask lets the pending promises settle before reloads are counted.
  await new Promise((resolve) => setTimeout(resolve))
  expect(reload).toHaveBeenCalledTimes(reloads)
})
