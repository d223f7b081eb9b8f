import { expect, test } from 'vitest'
import { offeredPanes, paneAt } from './panes'

test.each([
  ['', 'appearance'],
  ['#/settings?section=about&x=1', 'about'],
  ['#/settings?section=remote', 'appearance'],
  ['#/settings?section=', 'appearance'],
])('the address %j opens %s', (address, id) => {
  expect(paneAt(address, offeredPanes('web', {} as never)).id).toBe(id)
})
