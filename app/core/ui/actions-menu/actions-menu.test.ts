// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest'
import type { ActionEntry, ActionItem } from './action-items'
import { createFeatureActionsMenu } from './actions-menu'

const i18n = { t: (_key: string, text?: unknown) => String(text) }
/**
 * The label serves as id too, so labels within one menu must differ: a choice runs the first entry
 * with that id.
 */
const action = (label: string, more: Partial<ActionItem> = {}): ActionItem => ({
  id: label,
  label,
  handler: vi.fn(),
  ...more,
})

const separator = { type: 'separator' } as const

const trigger = () => document.querySelector<HTMLElement>('[data-role=trigger]')!
/**
 * Reads in document order. A line has no text and shows as '—'; a closed menu has left the page,
 * which gives an empty list.
 */
const shown = () =>
  [...document.querySelectorAll('[role=menuitem], .mw-actions__section > p, hr')].map(
    (element) => element.textContent!.trim() || '—',
  )
const focused = () => document.activeElement!.textContent!.trim()
/**
 * Looks up the focused element anew for each key, since the key before may have moved the focus.
 * The events bubble because the menu listens on itself, not on its items.
 */
const press = (...keys: string[]) => {
  for (const key of keys) document.activeElement!.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }))
}
const choose = (label: string) =>
  [...document.querySelectorAll<HTMLElement>('[role=menuitem]')]
    .find((item) => item.textContent!.includes(label))!
    .click()

function openMenu(items: ActionEntry[]) {
  const menu = createFeatureActionsMenu({ i18n, getItems: () => items })
  trigger().click()
  return menu
}

// The menu looks for its place in the header when it is created, so the header must stand first.
// The link is there to be clicked outside the menu.
beforeEach(() => {
  document.body.innerHTML = '<header><div data-role="shell-feature-actions"></div></header><a href="#">Elsewhere</a>'
})

test.each<[string, ActionEntry[], string[]]>([
  ['separators that part nothing', [separator, separator, action('Export'), separator], ['Export']],
  [
    'what is hidden, with the section that it leaves empty',
    [{ type: 'section', label: 'PDF', children: [action('List', { hidden: true })] }, separator, action('Export')],
    ['Export'],
  ],
  [
    'nothing else',
    [action('Import'), separator, { type: 'section', label: 'PDF', children: [action('List')] }],
    ['Import', '—', 'PDF', 'List'],
  ],
])('leaves out %s', (_name, items, expected) => {
  openMenu(items)
  expect(shown()).toEqual(expected)
})

test('is not there without anything to offer', () => {
  createFeatureActionsMenu({ i18n, getItems: () => [] })
  expect(trigger()).toBeNull()
})

test('goes by keyboard through what can be chosen, and unfolds what is below', () => {
  const children = [action('Random'), action('By team')]
  // 'Save' is disabled and skipped, which leaves Import, Place and Print at 0, 1 and 2. Up from 0
  // wraps to Print; down from 2 gives (2 + 1) % 3 = 0, Import, then Place, whose children the
  // right arrow unfolds.
  openMenu([action('Import'), action('Place', { children }), action('Save', { disabled: true }), action('Print')])
  expect(focused()).toBe('Import')
  press('ArrowUp')
  expect(focused()).toBe('Print')
  press('ArrowDown', 'ArrowDown', 'ArrowRight')
  expect(focused()).toBe('Random')
  press('ArrowLeft')
  expect([focused(), shown()]).toEqual(['Place', ['Import', 'Place', 'Save', 'Print']])
  press('End', 'Home', 'Escape')
  expect([document.activeElement, shown()]).toEqual([trigger(), []])
  press('ArrowDown')
  expect(focused()).toBe('Import')
})

test('disables what is below an entry that has become disabled', () => {
  const random = action('Random')
  const place = action('Place', { children: [random] })
  openMenu([place])
  choose('Place')
  // Nothing is drawn again here, so the button of 'Random' still takes the click. The choice asks
  // for the items anew, and there the child is disabled with its parent.
  place.disabled = true
  choose('Random')
  expect(random.handler).not.toHaveBeenCalled()
})

test('closes before it runs an action, and when the user turns elsewhere', () => {
  const print = action('Print', { handler: vi.fn(() => expect(shown()).toEqual([])) })
  openMenu([print])
  choose('Print')
  expect(print.handler).toHaveBeenCalledOnce()

  trigger().click()
  document.querySelector('a')!.click()
  expect(shown()).toEqual([])
})

test('of an earlier screen leaves the present one alone', () => {
  const earlier = openMenu([action('Old')])
  openMenu([action('New')])
  // The second menu has replaced the header's content, so the earlier one draws its button outside
  // the page. Its list was closed by the click on the new trigger, which lies elsewhere for it.
  earlier.render()
  expect(shown()).toEqual(['New'])
})
