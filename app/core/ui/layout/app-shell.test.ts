// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { find, on } from '../dom'
import type { RouteRecord } from '../feature'
import { html } from '../html'
import { type AppShellOptions, createAppShell } from './app-shell'

const route = (id: string) =>
  ({
    id,
    path: `/${id}`,
    navLabel: id,
    navSection: 'primary',
    navGroup: '',
    runtimeCompatibility: [],
  }) as unknown as RouteRecord
const [dashboard, results] = [route('dashboard'), route('results')]

const viewport = Object.assign(new EventTarget(), { matches: false })
function resizeTo(width: 'narrow' | 'wide') {
  // Set before the event goes out, because the listener in the shell reads viewport.matches and
  // not the event.
  viewport.matches = width === 'narrow'
  viewport.dispatchEvent(new Event('change'))
}

/**
 * Read anew by getLocale on each call, so assigning it changes the locale of a shell that is
 * already mounted.
 */
let language = 'en'
const state = { authenticated: true, user: null, access: { features: {}, actions: {} } }

/**
 * Clears the page but not localStorage, so a second call in one test acts like a reload: the new
 * shell knows only what the first one stored.
 */
function mountShell() {
  document.body.innerHTML = '<div id="app"></div>'
  const shell = createAppShell({
    mountElementId: 'app',
    routes: [dashboard, results],
    i18n: { t: (key: string) => key, getLocale: () => language },
    featureAccessService: {},
    runtime: 'web',
    appConfig: { appVersion: '1.0.0' },
    toastService: { mount() {} },
    authService: { getState: () => state },
    sessionService: { getState: () => ({}) },
    saveService: { list: () => [], onChange() {} },
  } as unknown as AppShellOptions)
  shell.mount()
  return shell
}

const click = (selector: string) => document.querySelector<HTMLElement>(selector)!.click()
const titleOf = () => document.querySelector('.shell-title')!.textContent!.replace(/\s+/g, ' ').trim()

/**
 * The spy passes calls on to the real method. It is set once for the file, and afterEach hands the
 * recorded names and listeners to removeEventListener, or a shell from an earlier test would
 * answer the page events of the next.
 */
const listening = vi.spyOn(window, 'addEventListener')
afterEach(() => {
  for (const [name, listener] of listening.mock.calls) window.removeEventListener(name, listener)
  listening.mockClear()
})

beforeEach(() => {
  viewport.matches = false
  localStorage.clear()
  vi.stubGlobal('matchMedia', () => viewport)
  vi.stubGlobal('scrollTo', vi.fn())
  Element.prototype.scrollIntoView = vi.fn()
})

test('the menu starts open on a wide window and closed on a narrow one, until somebody chooses', () => {
  expect(mountShell().getSidebarCollapsed()).toBe(false)
  viewport.matches = true
  expect(mountShell().getSidebarCollapsed()).toBe(true)
  expect(localStorage).toHaveLength(0)
  // On a narrow window the menu draws no toggle of its own, so this hits the button of the frame.
  // It stores '0', which outweighs the narrow width at the next mount.
  click('[data-role=sidebar-toggle]')
  expect(mountShell().getSidebarCollapsed()).toBe(false)
})

test('a window that becomes narrow closes the menu without forgetting the choice', () => {
  const shell = mountShell()
  shell.setSidebarCollapsed(false)
  // Closes the menu in memory only. The '0' stored by the call before stays, which is why the last
  // mount starts open.
  resizeTo('narrow')
  expect(shell.getSidebarCollapsed()).toBe(true)
  resizeTo('wide')
  expect(shell.getSidebarCollapsed()).toBe(true)
  expect(mountShell().getSidebarCollapsed()).toBe(false)
})

test('every drawing gets a fresh element, and a refresh keeps the focus where it was', () => {
  const shell = mountShell()
  const pressed = vi.fn()
  const screen = {
    createViewModel: () => ({}),
    render: (vm: object) => html`<p>${Object.keys(vm)}</p><button>Go</button>`,
    bind: (container: HTMLElement) => on(container, 'click', 'button', pressed),
  }
  shell.renderRoute(results, { tournament: { ToName: 'Spring Indoor' } }, screen)
  expect(titleOf()).toBe('Spring Indoor / results')
  document.querySelector<HTMLElement>('main button')!.focus()

  shell.renderRoute(results, { tournament: { ToName: 'Summer Field' } }, screen)
  expect(titleOf()).toBe('Summer Field / results')
  expect(document.activeElement).toBe(document.querySelector('main button'))
  // Both drawings bound a listener, but each to its own main element. On a shared one this click
  // would count twice.
  click('main button')
  expect(pressed).toHaveBeenCalledTimes(1)

  shell.renderRoute(dashboard, { tournament: { ToName: 'Summer Field' } }, screen)
  expect(titleOf()).toBe('dashboard')
  // The focused button went with the old screen, and its path is not looked up on another route,
  // so main itself takes the focus.
  expect(document.activeElement).toBe(document.querySelector('main'))
})

test('another language opens the screen again, unless it can follow in place or somebody has typed there', () => {
  const reopened = vi.fn()
  window.addEventListener('marwen:route-retry', reopened)
  const shell = mountShell()
  const screen = {
    createViewModel: () => ({}),
    render: () => html`<h1>${language}</h1><input name="club" value="">`,
  }
  const field = () => document.querySelector<HTMLInputElement>('main input')!
  function choose(next: string) {
    language = next
    window.dispatchEvent(new CustomEvent('marwen:settings-changed'))
  }

  shell.renderRoute(results, {}, screen)
  choose('en')
  expect(reopened).not.toHaveBeenCalled()
  // Nothing here answers the event by drawing, so the shell still counts the screen as drawn in
  // 'en'. The later 'fr' would therefore ask again, were it not for the input event.
  choose('de')
  expect(reopened).toHaveBeenCalledOnce()
  field().dispatchEvent(new Event('input', { bubbles: true }))
  choose('fr')
  expect(reopened).toHaveBeenCalledOnce()

  shell.renderRoute(results, {}, { ...screen, isDrawnWhole: true })
  const before = field()
  before.focus()
  before.value = 'Les Arch'
  choose('es')
  expect(document.querySelector('main h1')!.textContent).toBe('es')
  expect([field(), document.activeElement]).toEqual([before, before])
  expect(field().value).toBe('Les Arch')
  expect(reopened).toHaveBeenCalledOnce()
})

test('a screen’s actions stay in the header until another screen is drawn', () => {
  const shell = mountShell()
  const actions = find(document, 'shell-feature-actions')
  actions.innerHTML = '<button>Export</button>'
  window.dispatchEvent(new CustomEvent('marwen:shell-meta-changed'))
  expect(actions.textContent).toBe('Export')
  shell.renderRouteState(results, { kind: 'error', detail: '<b>No such table</b>' })
  // A detached element would give false here, so this also proves that the place itself was kept
  // and merely emptied.
  expect(actions.isConnected && actions.textContent).toBe('')
  expect(document.querySelector('main')!.textContent).toContain('<b>No such table</b>')
})
