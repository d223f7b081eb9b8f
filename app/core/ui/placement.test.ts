// @vitest-environment jsdom
import { expect, test, vi } from 'vitest'
import { placeBeside } from './placement'

// The window is 400 by 600, the popover 200 by 100, the anchor 20 by 20, the gap 8. Under the
// anchor: 100 + 20 + 8 = 128. At the right edge: 400 - 200 - 8 = 192. Above: 500 - 8 - 100 = 392,
// since 528 + 100 passes 600.
test.each([
  ['under its anchor', 100, 100, 'left', { left: '100px', top: '128px' }],
  ['in line with the right edge', 300, 100, 'right', { left: '120px', top: '128px' }],
  ['inside the right edge of the window', 390, 100, 'left', { left: '192px', top: '128px' }],
  ['inside the left edge', 10, 100, 'right', { left: '8px', top: '128px' }],
  ['above, where the window ends', 100, 500, 'left', { left: '100px', top: '392px' }],
] as const)('lies %s', (_place, x, y, edge, position) => {
  const popover = document.createElement('div')
  // jsdom computes no layout, so every size has to be given.
  vi.spyOn(document.documentElement, 'offsetWidth', 'get').mockReturnValue(400)
  vi.spyOn(document.documentElement, 'clientHeight', 'get').mockReturnValue(600)
  vi.spyOn(popover, 'offsetWidth', 'get').mockReturnValue(200)
  vi.spyOn(popover, 'offsetHeight', 'get').mockReturnValue(100)
  const anchor = { getBoundingClientRect: () => new DOMRect(x, y, 20, 20) } as Element
  placeBeside(popover, anchor, edge)
  expect(popover.style).toMatchObject(position)
})
