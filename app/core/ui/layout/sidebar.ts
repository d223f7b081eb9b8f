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
  currentUser: SignedInUser | null
}

export interface SidebarOptions {
  routes: readonly RouteRecord[]
  i18n: Translator
  featureAccessService: Pick<Services['featureAccessService'], 'canAccessFeature'>
  activePath: string
  isSidebarCollapsed: boolean
  isMobileViewport: boolean
  shellMeta: ShellMeta
}

function sectionsOf(routes: readonly RouteRecord[], { t }: Translator) {
  const group = (name: NavGroup | '') =>
    routes.filter((route) => route.navSection === 'primary' && route.navGroup === name)
  return [
    { title: '', entries: group('') },
    { title: t('shell.section.prepare', 'Preparation'), entries: group('prepare') },
    { title: t('shell.section.day', 'Competition day'), entries: group('day') },
    { title: t('shell.section.more', 'Other formats'), entries: group('more') },
    { title: t('shell.section.modules', 'Modules'), entries: group('modules') },
    { title: t('shell.sectionSystem', 'System'), entries: routes.filter((route) => route.navSection === 'system') },
  ].filter((section) => section.entries.length)
}

export function renderShellSidebar(options: SidebarOptions): Html {
  const { routes, i18n, featureAccessService, activePath, isSidebarCollapsed, isMobileViewport, shellMeta } = options
  const { runtime, version, currentUser } = shellMeta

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

  const toggleLabel = isSidebarCollapsed
    ? i18n.t('shell.openMenu', 'Open menu')
    : i18n.t('shell.collapseMenu', 'Collapse menu')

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
      <div class="shell-nav__sections">
        ${sectionsOf(listed, i18n).map(
          ({ title, entries }) => html`
            <div class="shell-nav__section" ${title && html`role="group" aria-label="${title}"`}>
              ${title && html`<p class="shell-nav__title" aria-hidden="true">${title}</p>`}
              ${entries.map(entry)}
            </div>`,
        )}
      </div>
      ${currentUser && !currentUser.virtual && html`<footer class="shell-nav__footer">${renderAccount(currentUser, runtime, isSidebarCollapsed, i18n)}</footer>`}
    </nav>`
}
