// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest'
import type { RouteRecord } from '../feature'
import { type CommandPaletteOptions, createCommandPalette } from './command-palette'
import { listenForPalette } from './listen'

/**
 * The id also serves as label and path, because the fake `t` below answers with the key it gets.
 * What `more` names replaces a default, so a route has to state nothing but its difference from
 * one that is offered.
 */
const route = (id: string, more: Partial<RouteRecord> = {}) => ({
  id,
  path: `/${id}`,
  navLabel: id,
  navLabelFallback: '',
  iconName: id,
  visibleInNav: true,
  requiredFeature: null,
  runtimeCompatibility: ['web'],
  ...more,
})
const routes = [
  route('archers'),
  route('finals', { requiredFeature: 'finals' }),
  route('league', { visibleInNav: false }),
  route('account', { visibleWhen: ({ canManageUsers }) => canManageUsers }),
  route('release', { runtimeCompatibility: ['desktop'] }),
]

const user = { authAdmin: false }
const canAccessFeature = vi.fn(() => true)
const navigate = vi.fn(async (_path: string) => {})
const error = vi.fn()

const input = () => document.querySelector<HTMLInputElement>('[role=combobox]')!
const labels = () => [...document.querySelectorAll('[role=option] strong')].map((label) => label.textContent)
const chosen = () => document.querySelector('[aria-selected=true] strong')?.textContent
const isOpen = () => !document.querySelector<HTMLElement>('.command-palette')!.hidden
/**
 * Goes to the focused element and bubbles up to the document, where the shortcut is heard. Arrows
 * and Enter are heard in the search field, so they need the focus that opening gives it.
 */
const press = (key: string, more?: KeyboardEventInit) =>
  document.activeElement!.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true, ...more }))
function type(text: string) {
  input().value = text
  // Setting `value` from a script fires no event, and the palette listens on its root, so this one
  // has to be sent and has to bubble.
  input().dispatchEvent(new Event('input', { bubbles: true }))
}

beforeEach(() => {
  vi.clearAllMocks()
  // jsdom has no `scrollIntoView`, which the palette calls when another command becomes the chosen
  // one.
  Element.prototype.scrollIntoView = vi.fn()
  document.body.innerHTML = '<input id="elsewhere">'
  document.getElementById('elsewhere')!.focus()
  const palette = createCommandPalette({
    routes,
    runtime: 'web',
    i18n: { t: (key: string) => key.replace('commandPalette.actions.', ''), getLocale: () => 'en' },
    featureAccessService: { canAccessFeature, canAsk: () => true },
    authService: { getState: () => ({ user, access: { features: {}, actions: {} } }) },
    sessionService: { getState: () => ({}) },
    router: { navigate },
    toastService: { error },
  } as unknown as CommandPaletteOptions)
  palette.mount()
  listenForPalette(palette.open)
})

test('opens from within a field, and runs by keyboard what is chosen', () => {
  press('k')
  expect(isOpen()).toBe(false)
  press('K', { ctrlKey: true })
  expect(document.activeElement).toBe(input())

  type('ARCHERS')
  // The exact label scores 80. The action has the word inside its label, 35, and gets 8 for being
  // an action: 43.
  expect(labels()).toEqual(['archers', 'importArchersDatabase'])
  // With two found, Up from the first goes to (0 + 2 - 1) % 2 = 1, and Down from there to (1 + 1)
  // % 2 = 0.
  press('ArrowUp')
  press('ArrowDown')
  expect(chosen()).toBe('archers')
  press('ArrowDown')
  press('Enter')
  expect(navigate).toHaveBeenCalledWith('/archers?action=import')
  expect(isOpen()).toBe(false)
})

test('runs nothing while nothing is found, and starts anew when it is opened again', () => {
  press('k', { metaKey: true })
  type('quiver')
  press('ArrowDown')
  press('Enter')
  expect([isOpen(), labels()]).toEqual([true, []])
  press('Escape')
  window.dispatchEvent(new CustomEvent('marwen:open-command-palette'))
  expect([input().value, chosen()]).toEqual(['', 'importArchersDatabase'])
})

test('offers what the user may open here and now', () => {
  press('k', { ctrlKey: true })
  // An empty query gives actions 80 and screens 60, hence the actions first, both groups by label.
  // The league is no screen here, as it is not in the menu, yet its action is offered.
  expect(labels()).toEqual(['importArchersDatabase', 'openFinals', 'openLeague', 'archers', 'finals'])
  canAccessFeature.mockReturnValue(false)
  user.authAdmin = true
  // Typing makes the palette list its commands anew, which is how the changed rights reach the
  // open list.
  type('')
  expect(labels()).toEqual(['importArchersDatabase', 'openLeague', 'account', 'archers'])
})

test('stays away while a dialog is open', () => {
  document.body.insertAdjacentHTML('beforeend', '<div class="mw-modal"></div>')
  press('k', { ctrlKey: true })
  expect(isOpen()).toBe(false)
})

test('says so when the screen does not open', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  navigate.mockRejectedValueOnce(new Error('offline'))
  press('k', { ctrlKey: true })
  document.querySelector<HTMLElement>('[role=option]')!.click()
  await vi.waitFor(() => expect(error).toHaveBeenCalledWith('commandPalette.navigationFailed'))
})
