/*
 * Builds the menu as markup from the routes, the user and the folded groups, and keeps no state
 * itself. The routes are first cut down to those offered here and sorted; settings is then set
 * aside for the footer and the rest is dealt out to sections. Clicks are handled by the shell,
 * which finds the buttons by data-group and data-role, changes its own state and draws the menu
 * again.
 */
import foldIcon from 'lucide-static/icons/chevron-down.svg?raw'
import updateIcon from 'lucide-static/icons/circle-arrow-up.svg?raw'
import menuIcon from 'lucide-static/icons/menu.svg?raw'
import type { Runtime } from '../../config'
import type { SignedInUser } from '../../engine/access/sign-in-state'
import type { Translator } from '../../i18n/i18n'
import type { NavConditions, NavGroup, RouteRecord } from '../feature'
import { type Html, html } from '../html'
import { icon, renderIcon } from '../icons/icons'
import { offeredRoutes } from '../offered-routes'
import type { Services } from '../services'
import { renderAccount } from './account'
import { renderBrandMark } from './brand-mark'

/** What the menu shows besides the routes, and what its entries may depend on. */
export interface ShellMeta extends NavConditions {
  runtime: Runtime
  version: string
  /** One that this user can install. */
  newVersion?: string
  currentUser: SignedInUser | null
}

export interface SidebarOptions {
  routes: readonly RouteRecord[]
  i18n: Translator
  featureAccessService: Pick<Services['featureAccessService'], 'canAccessFeature'>
  /**
   * Compared with the path of a route as a whole, so it has to be exactly that path.
   */
  activePath: string
  isSidebarCollapsed: boolean
  isMobileViewport: boolean
  /** The groups that the user has folded or unfolded, against how they begin. */
  turnedGroups?: ReadonlySet<string>
  shellMeta: ShellMeta
}

/** Stays in sight below all others, however many there are: people come back to it in a hurry. */
const isAtHand = ({ id }: RouteRecord) => id === 'settings'

/**
 * Expects routes that are already filtered and sorted, and keeps their order within each section.
 * Sections without entries are dropped, so no title stands above nothing.
 */
function sectionsOf(routes: readonly RouteRecord[], { t }: Translator) {
  const group = (name: NavGroup | '') =>
    routes.filter((route) => route.navSection === 'primary' && route.navGroup === name)
  const system = routes.filter((route) => route.navSection === 'system')
  // Folded at first, or only once somebody does so: without the preparation, the finals are in sight on their day.
  return [
    { id: 'start', title: '', entries: group('') },
    { id: 'prepare', title: t('shell.section.prepare', 'Preparation'), entries: group('prepare'), folds: 'later' },
    { id: 'day', title: t('shell.section.day', 'Competition day'), entries: group('day') },
    { id: 'more', title: t('shell.section.more', 'Other formats'), entries: group('more'), folds: 'first' },
    { id: 'modules', title: t('shell.section.modules', 'Modules'), entries: group('modules'), folds: 'first' },
    { id: 'system', title: t('shell.sectionSystem', 'System'), entries: system, folds: 'first' },
  ].filter((section) => section.entries.length)
}
type Section = ReturnType<typeof sectionsOf>[number]

export function renderShellSidebar(options: SidebarOptions): Html {
  const { routes, i18n, featureAccessService, activePath, isSidebarCollapsed, isMobileViewport, shellMeta } = options
  const { turnedGroups = new Set() } = options
  const { runtime, version, newVersion, currentUser } = shellMeta

  // The sort works on the new array that filter returns, so the caller's routes keep their order.
  // Entries with equal navOrder stay as they were listed.
  const listed = offeredRoutes(routes, featureAccessService, shellMeta)
    .filter(({ visibleInNav }) => visibleInNav)
    .sort((a, b) => a.navOrder - b.navOrder)

  const entry = ({ path, iconName, navLabel, navLabelFallback }: RouteRecord) => {
    const label = i18n.t(navLabel, navLabelFallback)
    const isActive = path === activePath
    return html`
      <a class="shell-nav__item${isActive && ' is-active'}" href="#${path}" data-tooltip="${label}" ${isActive && html`aria-current="page"`}>
        ${renderIcon(iconName, { size: 24, className: 'mw-icon shell-nav__icon' })}
        <span class="shell-nav__label">${label}</span>
      </a>`
  }

  function section({ id, title, entries, folds }: Section) {
    // Where the user is, nothing folds away.
    const isFixed = !folds || entries.some(({ path }) => path === activePath)
    // The set holds departures from the start, not open groups. 'more' folds at first: absent from
    // the set it is closed, present it is open. 'prepare' folds later: absent it is open, present
    // it is closed.
    const isOpen = isFixed || turnedGroups.has(id) === (folds === 'first')
    // The title of a fixed section is a plain paragraph without data-group, so no click can fold
    // it. A hidden title loses nothing for screen readers, because the group carries it as
    // aria-label.
    return html`
      <div class="shell-nav__section" ${title && html`role="group" aria-label="${title}"`}>
        ${
          title &&
          (isFixed
            ? html`<p class="shell-nav__title" aria-hidden="true">${title}</p>`
            : html`
              <button class="shell-nav__title" type="button" data-group="${id}" data-tooltip="${title}" aria-expanded="${String(isOpen)}">
                <span>${title}</span>${icon(foldIcon)}
              </button>`)
        }
        ${isOpen && entries.map(entry)}
      </div>`
  }

  // Takes the version to install, which hides the running version of the outer scope.
  function updateLink(version: string) {
    const label = i18n.t('shell.newVersion', { version }, 'Update to {version}')
    return html`
      <a class="shell-nav__item" href="#/settings?section=updates" data-tooltip="${label}">
        ${icon(updateIcon, { size: 24, className: 'mw-icon shell-nav__icon' })}<span class="shell-nav__label">${label}</span>
      </a>`
  }

  // Taken out here and filtered from the sections below, so settings appears once, in the footer.
  const atHand = listed.filter(isAtHand)
  // False or null without a real user. The footer is then drawn only if settings is among the
  // listed routes.
  const account = currentUser && !currentUser.virtual && renderAccount(currentUser, runtime, isSidebarCollapsed, i18n)
  const toggleLabel = isSidebarCollapsed
    ? i18n.t('shell.openMenu', 'Open menu')
    : i18n.t('shell.collapseMenu', 'Collapse menu')

  // The toggle in here is for wide windows; on a narrow one the shell's own menu button does its
  // work, since this menu may be out of sight.
  return html`
    <nav class="shell-nav${isSidebarCollapsed && ' is-collapsed'}" aria-label="${i18n.t('shell.menu', 'Main menu')}">
      <div class="shell-nav__brand">
        ${renderBrandMark()}
        <p class="shell-nav__product">
          <strong>Marwen</strong>
          <span class="shell-nav__version" title="${i18n.t('shell.version', { version, runtime }, 'Version {version} ({runtime})')}">v${version}${runtime === 'desktop' ? 'D' : 'W'}</span>
        </p>
        ${
          !isMobileViewport &&
          html`<button class="mw-btn mw-btn--ghost mw-btn--icon" type="button" data-role="sidebar-toggle" aria-label="${toggleLabel}" title="${toggleLabel}">${icon(menuIcon)}</button>`
        }
      </div>
      ${newVersion && html`<div class="shell-nav__update">${updateLink(newVersion)}</div>`}
      <div class="shell-nav__sections">
        ${sectionsOf(
          listed.filter((route) => !isAtHand(route)),
          i18n,
        ).map(section)}
      </div>
      ${(atHand.length > 0 || account) && html`<footer class="shell-nav__footer">${atHand.map(entry)}${account}</footer>`}
    </nav>`
}
