// @vitest-environment jsdom
import { expect, test } from 'vitest'
import { fitBox } from './pad-placement'

// The second box is pushed left to 1280 - 400 - 8 = 872. In the third, 400 - 16 = 384 is less than
// the least height, so 420 wins and the top stays at the margin.
test.each([
  ['stays where its user has put it', [300, 100, 400, 500], [1280, 800], [300, 100, 400, 500]],
  ['comes back into a smaller window', [5000, 100, 400, 500], [1280, 800], [872, 100, 400, 500]],
  ['keeps its least size in a low window', [300, 300, 200, 300], [1024, 400], [300, 8, 340, 420]],
])('the floating pad %s', (_name, [x, y, width, height], [windowWidth, windowHeight], expected) => {
  const box = { x: x!, y: y!, width: width!, height: height! }
  const fitted = fitBox(box, { width: windowWidth!, height: windowHeight! })
  expect([fitted.x, fitted.y, fitted.width, fitted.height]).toEqual(expected)
})
