// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest'
import { find, on } from '../dom'
import { bindScreenControls } from './screen-controls'

const button = (role: string) => find<HTMLButtonElement>(document, role)
/** The popovers that are open, each with the element that it lies in. */
const open = () =>
  [...document.querySelectorAll<HTMLElement>('.msc-popover:not([hidden])')].map((popover) => [
    popover.id,
    popover.parentElement!.tagName,
  ])
const point = (element: Element, pointerType = 'mouse') =>
  element.dispatchEvent(Object.assign(new Event('pointerover', { bubbles: true }), { pointerType }))

let unbind: () => void
beforeEach(() => {
  // Listeners on `document` and `window` outlive the markup, so the former binding ends first.
  // Before the first test there is none; after the test that unbinds by itself, this second call
  // finds nothing open.
  unbind?.()
  vi.useFakeTimers()
  // jsdom has no `ResizeObserver`, which `bindScreenControls` constructs at once; the heights do
  // not matter here.
  vi.stubGlobal(
    'ResizeObserver',
    class {
      observe() {}
      disconnect() {}
    },
  )
  document.body.innerHTML = `
    <main>
      <div class="msc-popover-wrap"><button data-role="sessions">Sessions</button>
        <div class="msc-popover" id="sessions" hidden><button data-role="morning">Morning</button></div></div>
      <div class="msc-popover-wrap msc-popover-wrap--hover"><button data-role="filters">Filters</button>
        <div class="msc-popover" id="filters" hidden><input data-role="club"></div></div>
    </main>
    <a href="#">Elsewhere</a>`
  unbind = bindScreenControls(document.querySelector('main')!)
})

test('opens one popover at a time, in the screen but out of the bar, with the focus in it', () => {
  button('sessions').click()
  button('filters').click()
  // Opening the second has closed the first; MAIN as the parent shows that `open` has moved the
  // popover from its wrap to the root.
  expect(open()).toEqual([['filters', 'MAIN']])
  expect(document.activeElement).toBe(find(document, 'club'))
  button('filters').click()
  expect(open()).toEqual([])
  // The focus was in the popover, so `close` hands it to the button before hiding would lose it.
  expect(document.activeElement).toBe(button('filters'))
})

test('closes before a choice acts, and stays open around a field in use', () => {
  const chosen = vi.fn(() => expect(open()).toEqual([]))
  // This handler runs while the click bubbles up, after the capturing one on `document` has closed
  // the popover.
  on(document.querySelector('main')!, 'click', '[data-role=morning]', chosen)
  button('sessions').click()
  button('morning').click()
  expect(chosen).toHaveBeenCalledOnce()

  button('filters').click()
  find(document, 'club').click()
  expect(open()).toHaveLength(1)
})

test.each([
  ['a press elsewhere', () => document.querySelector('a')!.click()],
  ['the focus leaving', () => document.querySelector('a')!.focus()],
  [
    'Escape',
    () => document.activeElement!.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true })),
  ],
  ['another size of the window', () => window.dispatchEvent(new Event('resize'))],
  ['the end of the binding', () => unbind()],
])('closes on %s', (_cause, act) => {
  button('sessions').click()
  act()
  expect(open()).toEqual([])
  // It has to be back in its wrap, where the next `open` looks for it.
  expect(document.getElementById('sessions')!.parentElement!.className).toBe('msc-popover-wrap')
})

test('opens under the pointer where wanted, until the pointer has left or the button is pressed', () => {
  point(button('filters'), 'touch')
  point(button('sessions'))
  expect(open()).toEqual([])
  point(button('filters'))
  point(document.body)
  // 150 is short of the 200 milliseconds; reaching the popover clears the timer, so another 500
  // close nothing.
  vi.advanceTimersByTime(150)
  point(document.getElementById('filters')!)
  vi.advanceTimersByTime(500)
  expect(open()).toHaveLength(1)
  point(document.body)
  vi.advanceTimersByTime(200)
  expect(open()).toEqual([])

  point(button('filters'))
  // The press opens it afresh with `isHovered` false, so no listener waits for the pointer to
  // leave.
  button('filters').click()
  point(document.body)
  vi.advanceTimersByTime(500)
  expect(open()).toHaveLength(1)
})
