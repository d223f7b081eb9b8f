// @vitest-environment jsdom
import { expect, test, vi } from 'vitest'
import { ignoreSecondTaps } from './second-tap'

// Every tap here follows the last within a few milliseconds, so place and target alone decide
// which ones get through.
test('a second tap does not press what has moved under it, but twice the same button, a field by its label, or a key', () => {
  document.body.innerHTML =
    '<main><button>Pay</button><button>Cancel</button><label>Paid <input type="checkbox"></label></main>'
  const main = document.querySelector('main')!
  const [pay, cancel] = document.querySelectorAll('button')
  ignoreSecondTaps(main)
  const pressed = vi.fn()
  main.addEventListener('click', ({ target }) => pressed((target as Element).textContent || 'field'))
  const tap = (element: Element, clientX = 10, detail = 1) =>
    element.dispatchEvent(new MouseEvent('click', { bubbles: true, cancelable: true, clientX, detail }))

  tap(pay!)
  tap(pay!)
  // Another button in the same place: swallowed. Both "Cancel" entries come from the next two
  // taps, one without a place (detail 0), one 190 pixels further on.
  tap(cancel!)
  tap(cancel!, 10, 0)
  tap(cancel!, 200)
  tap(document.querySelector('label')!, 90)
  expect(pressed.mock.calls.flat()).toEqual(['Pay', 'Pay', 'Cancel', 'Cancel', 'Paid ', 'field'])
})
