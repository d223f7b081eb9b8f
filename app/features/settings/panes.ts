import type { Runtime } from '../../core/config'
import type { Translate } from '../../core/i18n/i18n'
import type { FeatureDescriptor } from '../../core/ui/feature'
import type { Services } from '../../core/ui/services'

/**
 * A part of the settings, made like a screen: `createViewModel` reads what it shows, `render` draws it, and `bind` listens
 * within it. The frame around it has the heading of the screen and the names of all panes.
 */
export interface SettingsPane extends Pick<FeatureDescriptor, 'load'> {
  /** Opens it by the address: `#/settings?section=about`. */
  id: string
  name: (t: Translate) => string
  /** What is found there, in the words by which people look for it. */
  note: (t: Translate) => string
  /** The edition that has it, where the other one does not. */
  runtime?: Runtime
  /** Who can use it; without this, all who get in. */
  isFor?: (access: Services['featureAccessService']) => boolean
}

/**
 * All panes in the order of their names on the screen. A new one joins by a record here, and by nothing else:
 *
 *     {
 *       id: 'updates',
 *       name: (t) => t('settings.nav.updates', 'Updates'),
 *       note: (t) => t('settings.nav.updatesNote', 'Version, new releases'),
 *       isFor: (access) => access.ownsInstallation(),
 *       load: () => import('./updates.view'),
 *     },
 *
 * Its module has the functions of a screen, and draws `paneHeader` before its cards. After a change it draws its own
 * element anew with `redraw`, or sends `marwen:route-retry` to be opened again with all that it reads. The frame draws it
 * by `render`, too, in another language, so that this always gives all that stands there.
 */
export const SETTINGS_PANES: SettingsPane[] = [
  {
    id: 'appearance',
    name: (t) => t('settings.nav.appearance', 'Appearance'),
    note: (t) => t('settings.nav.appearanceNote', 'Language, theme, text size'),
    load: () => import('./appearance.view'),
  },
  {
    id: 'preferences',
    name: (t) => t('settings.nav.preferences', 'Preferences'),
    note: (t) => t('settings.nav.preferencesNote', 'Organiser, logos, printing'),
    isFor: (access) => access.canChangeInstallation(),
    load: () => import('./preferences.view'),
  },
  {
    id: 'updates',
    name: (t) => t('settings.nav.updates', 'Updates'),
    note: (t) => t('settings.nav.updatesNote', 'Version, new releases'),
    isFor: (access) => access.ownsInstallation(),
    load: () => import('./updates.view'),
  },
  {
    id: 'data',
    name: (t) => t('settings.nav.data', 'Data & storage'),
    note: (t) => t('settings.nav.dataNote', 'Preferences as a file'),
    isFor: (access) => access.canChangeInstallation(),
    load: () => import('./data.view'),
  },
  {
    id: 'database',
    name: (t) => t('settings.nav.database', 'Database'),
    note: (t) => t('settings.nav.databaseNote', 'Connection, export, import'),
    runtime: 'web',
    isFor: (access) => access.ownsInstallation(),
    load: () => import('./database.view'),
  },
  {
    id: 'remote',
    name: (t) => t('settings.nav.remote', 'Marwen web'),
    note: (t) => t('settings.nav.remoteNote', 'Take competitions to the field'),
    runtime: 'desktop',
    load: () => import('./web-link.view'),
  },
  {
    id: 'backup',
    name: (t) => t('settings.nav.backup', 'Backups'),
    note: (t) => t('settings.nav.backupNote', 'Copies to go back to, kits'),
    // Each copy goes by the right to the settings of its competition.
    isFor: (access) => access.canAccessFeature('settings'),
    load: () => import('./backup.view'),
  },
  {
    id: 'modules',
    name: (t) => t('settings.nav.modules', 'Modules'),
    note: (t) => t('settings.nav.modulesNote', 'Which ones the menu shows'),
    isFor: (access) => access.canChangeInstallation(),
    load: () => import('./modules.view'),
  },
  {
    id: 'ianseoAuth',
    name: (t) => t('settings.nav.ianseoAuth', 'Sign-in'),
    note: (t) => t('settings.nav.ianseoAuthNote', 'Who can open Marwen'),
    isFor: (access) => access.ownsInstallation(),
    load: () => import('./authentication.view'),
  },
  {
    id: 'about',
    name: (t) => t('settings.nav.about', 'About'),
    note: (t) => t('settings.nav.aboutNote', 'Version, contact, first steps'),
    load: () => import('./about.view'),
  },
]

const FIRST = SETTINGS_PANES[0]!

/** The panes that this edition has and this user can use. */
export const offeredPanes = (runtime: Runtime, access: Services['featureAccessService']) =>
  SETTINGS_PANES.filter((pane) => (pane.runtime ?? runtime) === runtime && (pane.isFor?.(access) ?? true))

/** The pane that an address names; Appearance where it names none of these. */
export function paneAt(address: string, panes: readonly SettingsPane[]): SettingsPane {
  const named = new URLSearchParams(address.split('?')[1]).get('section')
  return panes.find(({ id }) => id === named) ?? FIRST
}
