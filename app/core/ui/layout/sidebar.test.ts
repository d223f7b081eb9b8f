// @vitest-environment jsdom
import { expect, test } from 'vitest'
import type { RouteRecord } from '../feature'
import { initialsOf } from './account'
import { renderShellSidebar, type SidebarOptions } from './sidebar'
import { tournamentNameOf } from './tournament-name'

const route = (id: string, more: Partial<RouteRecord> = {}): RouteRecord => ({
  id,
  path: `/${id}`,
  aliases: [],
  navLabel: `nav.${id}`,
  navLabelFallback: '',
  navSection: 'primary',
  navGroup: '',
  navOrder: 999,
  iconName: '',
  requiredFeature: null,
  requiresTournament: false,
  runtimeCompatibility: ['web', 'desktop'],
  visibleInNav: true,
  // Rejects only when called, and drawing the menu loads no screen.
  load: () => Promise.reject(),
  ...more,
})

/**
 * Listed out of order on purpose of the sort: results with 60 has to move ahead of display and
 * records, which share 65 and must keep the order they have here.
 */
const ROUTES = [
  route('login', { visibleInNav: false }),
  route('settings', { navSection: 'system', navOrder: 80 }),
  route('users', { navSection: 'system', navOrder: 70, visibleWhen: (meta) => meta.canManageUsers }),
  route('modules', { navGroup: 'modules' }),
  route('display', { navGroup: 'day', navOrder: 65 }),
  route('records', { navGroup: 'day', navOrder: 65 }),
  route('results', { navGroup: 'day', navOrder: 60 }),
  route('release', { runtimeCompatibility: ['desktop'] }),
  route('finals', { requiredFeature: 'finals' }),
  route('dashboard', { navOrder: 10 }),
]

/**
 * The second argument is merged into shellMeta, while a shellMeta among the options would replace
 * it whole. The translator returns the fallback wherever it stands, as second or third argument,
 * and fills in no placeholders.
 */
function draw(options: Partial<SidebarOptions> = {}, meta: Partial<SidebarOptions['shellMeta']> = {}) {
  document.body.innerHTML = renderShellSidebar({
    routes: ROUTES,
    i18n: { t: (key, variables, fallback) => String(fallback || (typeof variables === 'string' && variables) || key) },
    featureAccessService: { canAccessFeature: (id) => id !== 'finals' },
    activePath: '/results',
    isSidebarCollapsed: false,
    isMobileViewport: false,
    shellMeta: {
      runtime: 'web',
      version: '1.2.3',
      currentUser: null,
      canManageUsers: false,
      managesTeam: false,
      ...meta,
    },
    ...options,
  }).toString()
  return document.body
}

const textsOf = (selector: string) =>
  [...document.querySelectorAll(selector)].map((element) => element.textContent?.trim())

// Four routes drop out: login is not for the menu, release is for the desktop, finals lacks its
// feature and users lacks the permission. Modules starts folded, so just its title shows. Settings
// stands in the footer, which leaves the system section empty and without a title.
test('lists what the user may open here, section by section', () => {
  draw()
  expect(textsOf('.shell-nav__title, .shell-nav__item')).toEqual([
    'nav.dashboard',
    'Competition day',
    'nav.results',
    'nav.display',
    'nav.records',
    'Modules',
    'nav.settings',
  ])
  expect(textsOf('[aria-current=page]')).toEqual(['nav.results'])
  expect(textsOf('.shell-nav__version')).toEqual(['v1.2.3W'])

  // Two ways to open a folded group: modules opens because the active path lies in it, system
  // because it was turned.
  draw({ activePath: '/modules', turnedGroups: new Set(['system']) }, { runtime: 'desktop', canManageUsers: true })
  expect(textsOf('[aria-current=page]')).toEqual(['nav.modules'])
  expect(textsOf('.shell-nav__item')).toContain('nav.release')
  expect(textsOf('.shell-nav__item')).toContain('nav.users')
})

test('names who is signed in, unless sign-in is switched off', () => {
  const user = { user: 'anna', name: 'Anna Nord', enabled: true, authAdmin: true }
  draw({}, { currentUser: user })
  expect(textsOf('.shell-account__avatar, .shell-account__name, .shell-account__login')).toEqual([
    'AN',
    'Anna Nord',
    'anna · Owner',
  ])
  expect(document.querySelector('a[href="#/profile"]')).not.toBeNull()
  // The same user on a desktop gets no link to the profile.
  draw({}, { currentUser: user, runtime: 'desktop' })
  expect(document.querySelector('a[href="#/profile"]')).toBeNull()
  // A virtual user counts as nobody signed in, so the whole account block is gone.
  draw({}, { currentUser: { ...user, virtual: true } })
  expect(document.querySelector('.shell-account')).toBeNull()
})

// Several words give the first letters of the first and the last, a single word its first two
// letters, and surrounding spaces do not count.
test.each([
  ['admin', 'AD'],
  [' North Club Secretary ', 'NS'],
  ['', '?'],
])('the initials of %j are %s', (name, initials) => {
  expect(initialsOf(name)).toBe(initials)
})

// An empty tournament does not end the search, the short name serves when there is no long one,
// and a number in place of a tournament gives no name.
test.each([
  [{ state: { currentTournament: { tournament: { ToName: 'Spring Indoor' } } } }, 'Spring Indoor'],
  [{ state: { tournament: {} }, selectedTournament: { ToNameShort: 'SI' } }, 'SI'],
  [{ tournament: 7 }, ''],
  [undefined, ''],
])('a screen with %j works on %j', (vm, name) => {
  expect(tournamentNameOf(vm)).toBe(name)
})
