// @vitest-environment jsdom
import { beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { html } from '../html'
import { helpTooltipMarkup, initHelpTooltips } from './help-tooltip'

const bubble = () => document.querySelector('.mw-help-popover')!
const lines = () => [...bubble().children].map((line) => line.textContent)
/**
 * Queried anew on each call, because the buttons are replaced before each test.
 */
const triggers = () => [...document.querySelectorAll('button')]
const described = () => triggers().map((trigger) => [trigger.ariaExpanded, trigger.getAttribute('aria-describedby')])

// Set up once, while `main` is still empty: the handlers have to work for triggers that are drawn
// later.
beforeAll(() => {
  document.body.innerHTML = '<main></main>'
  initHelpTooltips()
})
beforeEach(() => {
  document.querySelector('main')!.innerHTML = html`
    ${helpTooltipMarkup({ label: 'Target', title: 'Target', text: '“1A” & <b>so on</b>' })}
    ${helpTooltipMarkup({ label: 'Score', text: 'The sum of all arrows' })}`.toString()
})

test('opens one bubble for the trigger last pressed, and closes it when pressed again', () => {
  const [target, score] = triggers()
  target!.click()
  // The tags must show as typed; parsed as markup, they would be missing from `textContent`.
  expect(lines()).toEqual(['Target', '“1A” & <b>so on</b>'])
  score!.click()
  expect(lines()).toEqual(['The sum of all arrows'])
  // The first trigger has to let go of the bubble when the second takes it over.
  expect(described()).toEqual([
    ['false', null],
    ['true', bubble().id],
  ])
  expect(bubble().role).toBe('tooltip')
  score!.click()
  // A closed bubble stays in the document, but without lines or role.
  expect([lines(), bubble().role]).toEqual([[], null])
})

// The scroll event here does not bubble, so listeners above `main` can hear it only while
// capturing.
test.each([
  ['a press elsewhere', () => document.body.click()],
  ['scrolling', () => document.querySelector('main')!.dispatchEvent(new Event('scroll'))],
  ['another size of the window', () => window.dispatchEvent(new Event('resize'))],
])('closes on %s, not on a press inside', (_cause, act) => {
  triggers()[0]!.click()
  bubble().querySelector<HTMLElement>('span')!.click()
  expect(lines()).toHaveLength(2)
  act()
  expect(lines()).toEqual([])
})

test('Escape closes the bubble first, then what lies behind it', () => {
  const pressed = vi.fn()
  document.querySelector('main')!.addEventListener('keydown', pressed)
  const pressEscape = () => triggers()[0]!.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true }))
  triggers()[0]!.click()
  pressEscape()
  // The first Escape is used up by the open bubble and must be stopped before `main` hears it.
  // With nothing open, the second passes through.
  expect([lines(), pressed.mock.calls.length]).toEqual([[], 0])
  pressEscape()
  expect(pressed).toHaveBeenCalledOnce()
})
