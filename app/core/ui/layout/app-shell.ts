/*
 * Draws the frame around the screens and holds its state in one closure: the collapsed menu, the
 * turned groups, the current route and its view model. Changes to the menu, the settings or the
 * sign-in go through drawBars, which redraws the frame but leaves the contents of data-kept
 * elements to those who fill them. A screen or route state goes through paint, which redraws the
 * bars and then puts a fresh main element in place. Call mount before either, since it creates the
 * elements that paint looks up. Requests such as opening a screen again leave as page events.
 */
import menuIcon from 'lucide-static/icons/menu.svg?raw'
import type { AppConfig, Runtime } from '../../config'
import { noteAskedAgain } from '../../http/release'
import type { I18n } from '../../i18n/i18n'
import { onPageEvent, sendPageEvent } from '../../page-events'
import { keepPreference, readPreference } from '../../storage/shell-preferences'
import { drawAfterPress, elementAt, find, focusPath, on, redraw } from '../dom'
import type { FeatureModule, RouteRecord } from '../feature'
import { type Html, html } from '../html'
import { icon } from '../icons/icons'
import { applyLocks } from '../lock/lock-scope'
import { navConditionsOf } from '../nav-conditions'
import { mountOutdatedMark } from '../outdated/outdated-mark'
import type { Services } from '../services'
import { confirmLogout } from '../unsaved/confirm-logout'
import { mountUnsavedMark } from '../unsaved/unsaved-mark'
import { renderShellHeader } from './header'
import { type RouteState, renderRouteState } from './route-state'
import { renderShellSidebar, type ShellMeta } from './sidebar'
import { createSidebarTooltip } from './sidebar-tooltip'
import { tournamentNameOf } from './tournament-name'

/** As wide as the style sheet lays the menu over the content. Paper is narrower, but moves no menu. */
const NARROW = 'screen and (max-width: 1080px)'

const COLLAPSED = 'sidebar-collapsed'
const TURNED_GROUPS = 'menu-groups'

/** Screens that work on no competition, whatever their view model holds. */
const FEATURE_ONLY_ROUTE_IDS = [
  'dashboard',
  'settings',
  'account',
  'profile',
  'archers',
  'devtools',
  'documentation',
  'release',
  'login',
]

export interface AppShellOptions {
  mountElementId: string
  routes: readonly RouteRecord[]
  i18n: I18n
  featureAccessService: Services['featureAccessService']
  runtime: Runtime
  appConfig: AppConfig
  toastService: Services['toastService']
  authService: Services['authService']
  sessionService: Services['sessionService']
  saveService: Services['saveService']
  syncCoordinator: Services['syncCoordinator']
}

/** The frame around every screen: menu, header, the place of the screen and the place of the toasts. */
export function createAppShell(options: AppShellOptions) {
  const { routes, i18n, featureAccessService, runtime, appConfig, toastService, authService } = options
  const root = document.getElementById(options.mountElementId)!
  const viewport = window.matchMedia(NARROW)

  const chosen = readPreference(COLLAPSED)
  // A stored '1' or '0' decides alone; only without one does the width of the window count.
  let isCollapsed = chosen === '1' || (chosen !== '0' && viewport.matches)
  // The ids are stored with spaces between them, so 'more system' gives a set of two. With nothing
  // stored, split is skipped and Set starts empty from undefined.
  const turnedGroups = new Set(readPreference(TURNED_GROUPS)?.split(' '))
  let route = routes[0]!
  let newVersion = ''
  let drawSync: (() => void) | undefined
  /** Nothing while a route state stands in the screen's place. */
  let vm: unknown
  /** Draws the screen where it stands, if it can do that. */
  let redrawScreen: (() => void) | undefined
  /** In which the screen was opened. */
  let language = ''
  let isTypedIn = false

  /** The sign-in screen stands alone. Until a screen is drawn, whoever is not signed in yet is led to that one. */
  const isBare = () => (vm === undefined ? !authService.getState().authenticated : route.id === 'login')
  const isDrawerOpen = () => viewport.matches && !isCollapsed
  const tooltip = createSidebarTooltip(root, () => isCollapsed && !viewport.matches)
  // Looks the element up on each call. A kept reference to main would go stale, because paint
  // replaces that element.
  const part = (selector: string) => root.querySelector<HTMLElement>(selector)
  const content = () => part('#app-shell-main')!
  const activeEntry = () => part('.shell-nav [aria-current]')

  function shellMeta(): ShellMeta {
    const state = authService.getState()
    return {
      runtime,
      version: appConfig.appVersion,
      newVersion,
      currentUser: state.authenticated ? state.user : null,
      ...navConditionsOf(options),
    }
  }

  function frame(): Html {
    const openMenu = i18n.t('shell.openMenu', 'Open menu')
    return html`
      <div class="app-shell${isCollapsed && ' is-sidebar-collapsed'}${viewport.matches && ' is-mobile-shell'}${isBare() && ' is-bare'}">
        <a class="mw-skip-link" href="#app-shell-main" data-role="skip-link">${i18n.t('shell.skipToContent', 'Skip to main content')}</a>
        <div class="app-shell__sidebar">${renderShellSidebar({
          routes,
          i18n,
          featureAccessService,
          activePath: route.path,
          isSidebarCollapsed: isCollapsed,
          isMobileViewport: viewport.matches,
          turnedGroups,
          shellMeta: shellMeta(),
        })}</div>
        <button class="app-shell__overlay" type="button" data-role="sidebar-overlay" aria-label="${i18n.t('shell.closeMenu', 'Close menu')}"></button>
        <button class="app-shell__menu mw-btn mw-btn--ghost mw-btn--icon" type="button" data-role="sidebar-toggle" aria-label="${openMenu}" title="${openMenu}">${icon(menuIcon)}</button>
        ${renderShellHeader({
          i18n,
          title: i18n.t(route.navLabel, route.navLabelFallback),
          tournamentName: FEATURE_ONLY_ROUTE_IDS.includes(route.id) ? '' : tournamentNameOf(vm),
        })}
        <main class="app-shell__main" id="app-shell-main" tabindex="-1" data-kept></main>
        <div data-role="toast-region" data-kept></div>
      </div>`
  }

  // The order matters: the tooltip goes before the entry it names may change, and inert is set on
  // the elements as they stand after the redraw. While the drawer lies over the page, inert keeps
  // focus and clicks out of the header and the screen beneath.
  function drawBars() {
    tooltip.hide()
    redraw(root, frame())
    drawSync?.()
    for (const covered of root.querySelectorAll<HTMLElement>('.app-shell__topbar, .app-shell__main')) {
      covered.inert = isDrawerOpen()
    }
  }

  /** Draws into a fresh element, so that the listeners of what stood there before leave with it. */
  function paint(
    next: { route: RouteRecord; vm?: unknown; isDrawnWhole?: boolean },
    markup: () => Html,
    bind?: (content: HTMLElement) => void,
  ) {
    // Compared before route and vm are overwritten below. A route state leaves vm undefined, so
    // the screen drawn after 'loading' counts as a new one even on the same route. Both must then
    // be set before drawBars, since the frame takes its title and active entry from them.
    const isSameScreen = next.route === route && vm !== undefined
    route = next.route
    vm = next.vm
    // Somebody may sign out from the open menu, which keeps the screen below it shut.
    if (isBare() && viewport.matches) isCollapsed = true
    // This place is data-kept, so without clearing it the buttons of the last screen would stay
    // under the new title.
    find(root, 'shell-feature-actions').replaceChildren()
    drawBars()

    const before = content()
    const focused = focusPath(before)
    // A shallow clone carries over the attributes, among them the id that content() looks for and
    // the inert that drawBars has just set, but neither children nor listeners. The focus path is
    // taken before this, because removing the old element loses the focus.
    const after = before.cloneNode(false) as HTMLElement
    after.innerHTML = markup().toString()
    applyLocks(after)
    before.replaceWith(after)
    // Holds this very element and its markup function. Calling that function again renders the
    // same view model with the texts of the language then in force.
    redrawScreen = next.isDrawnWhole ? () => redraw(after, markup()) : undefined
    language = i18n.getLocale()
    isTypedIn = false
    if (!isSameScreen) {
      window.scrollTo(0, 0)
      activeEntry()?.scrollIntoView({ block: 'nearest' })
    }
    bind?.(after)

    // On a refresh the same path leads to the matching element, if there is still one. Otherwise
    // main takes the focus, but only if it was in the old content and would now be lost.
    const place = isSameScreen && focused ? elementAt(after, focused) : undefined
    // A new screen may have begun where its user goes on.
    if (place || (focused && document.activeElement === document.body)) (place ?? after).focus({ preventScroll: true })
  }

  /** Other settings take nothing away that somebody has begun to type: he meets another language on the next screen. */
  function showSettings() {
    drawBars()
    // A screen drawn in 'en' asks to be opened again once the locale is 'de', but not when some
    // other setting changes. The paint that follows records the new language.
    if (redrawScreen) redrawScreen()
    else if (language !== i18n.getLocale() && !isTypedIn) sendPageEvent('marwen:route-retry')
  }

  // Stores the choice at any window width, unlike the change listener in listen, which sets
  // isCollapsed directly.
  function setSidebarCollapsed(collapsed: boolean) {
    isCollapsed = collapsed
    keepPreference(COLLAPSED, collapsed ? '1' : '0')
    drawBars()
    if (!viewport.matches) return
    // Follows drawBars, which has just opened or closed the drawer. Closing leads the focus back
    // to the menu button, opening leads it to the active entry or, without one, to the first.
    const next = collapsed ? part('.app-shell__menu') : (activeEntry() ?? part('.shell-nav__item'))
    next?.focus()
  }

  async function logout() {
    if (!(await confirmLogout(options))) return
    // Finished before the hash changes, so that the login screen opens for somebody already signed
    // out. If it fails, the user stays on the present screen.
    await authService.logout()
    location.hash = '#/login'
  }

  // Runs once, from mount. The click and input listeners sit on root and match by selector, so
  // they outlast every redraw; a second call would toggle the menu twice per click.
  function listen() {
    on(root, 'click', '[data-role=sidebar-toggle]', () => setSidebarCollapsed(!isCollapsed))
    on(root, 'click', '[data-role=sidebar-overlay]', () => setSidebarCollapsed(true))
    on<HTMLElement>(root, 'click', '[data-group]', ({ dataset: { group = '' } }) => {
      // delete tells whether the group was in the set, so one click adds it and the next takes it
      // out.
      if (!turnedGroups.delete(group)) turnedGroups.add(group)
      keepPreference(TURNED_GROUPS, [...turnedGroups].join(' '))
      drawBars()
    })
    on(root, 'click', '[data-role=command-search]', () => sendPageEvent('marwen:open-command-palette'))
    on(root, 'click', '[data-role=shell-logout]', logout)
    on(root, 'click', '[data-role=route-retry]', () => {
      noteAskedAgain()
      sendPageEvent('marwen:route-retry')
    })
    on(root, 'click', '[data-role=access-retry]', () => sendPageEvent('marwen:auth-refresh'))
    on(root, 'click', '.shell-nav__item, .shell-nav__systemLink', () => {
      if (!viewport.matches) return
      // Comes first: until the drawer is closed, main is inert and cannot take the focus, and
      // closing puts the focus on the menu button.
      setSidebarCollapsed(true)
      content().focus()
    })
    on(root, 'click', '[data-role=skip-link]', (_link, event) => {
      // The hash holds the route, so following this link would replace it.
      event.preventDefault()
      content().focus()
    })
    on(root, 'input', '#app-shell-main *', () => {
      isTypedIn = true
    })
    root.addEventListener('keydown', (event) => {
      if (event.key === 'Escape' && isDrawerOpen()) setSidebarCollapsed(true)
    })
    viewport.addEventListener('change', () => {
      // Not stored: the choice made on a wide window outlives a narrow one.
      if (viewport.matches) isCollapsed = true
      drawBars()
    })
    onPageEvent('marwen:settings-changed', () => drawAfterPress(content(), showSettings))
    onPageEvent('marwen:shell-meta-changed', (change) => {
      // An event that names no version leaves the known one standing.
      newVersion = change?.newVersion ?? newVersion
      drawBars()
    })
    onPageEvent('marwen:auth-changed', drawBars)
  }

  /** How things stand with the web edition to which a desktop may be linked. */
  async function showSync() {
    const { syncCoordinator } = options
    if (!syncCoordinator) return
    const { mountSyncMark } = await i18n.withTexts(import('../sync/sync-mark'))
    drawSync = mountSyncMark(find(root, 'shell-sync'), { ...options, syncCoordinator })
  }

  return {
    mount() {
      // Creates the places that the lines below look up. They are data-kept, so each mark is
      // mounted just once and later redraws leave it there.
      drawBars()
      mountOutdatedMark(find(root, 'shell-outdated'), options)
      mountUnsavedMark(find(root, 'shell-unsaved'), options)
      // Not awaited, and a failure leaves the frame without this mark instead of stopping the
      // mount.
      showSync().catch(() => {})
      toastService.mount(find(root, 'toast-region'), { label: i18n.t('toast.regionLabel', 'Notifications') })
      listen()
    },

    // Expects a view model other than undefined, which paint and isBare take to mean that no
    // screen is drawn.
    renderRoute(nextRoute: RouteRecord, nextVm: unknown, featureModule: FeatureModule) {
      paint(
        { route: nextRoute, vm: nextVm, isDrawnWhole: featureModule.isDrawnWhole },
        () => featureModule.render(nextVm, { i18n, route: nextRoute, runtime }),
        (container) => featureModule.bind?.(container, nextVm),
      )
    },

    renderRouteState(nextRoute: RouteRecord, state: RouteState) {
      paint({ route: nextRoute }, () => renderRouteState(state, i18n))
    },

    setSidebarCollapsed,
    getSidebarCollapsed: () => isCollapsed,
  }
}
