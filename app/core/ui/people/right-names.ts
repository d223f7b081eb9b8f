import type { Area } from '../../engine/access/areas'
import type { Translate } from '../../i18n/i18n'

/** The parts of the application, as the rights of people name them. */
export const areaNames = (t: Translate): Record<Area | 'marwen.users', string> => ({
  'marwen.dashboard': t('account.roles.mod.dashboard', 'Dashboard'),
  'marwen.tournaments': t('account.roles.mod.tournaments', 'Tournament and rules'),
  'marwen.registrations': t('account.roles.mod.registrations', 'Registrations and registration desk'),
  'marwen.field': t('account.roles.mod.field', 'Targets and field layout'),
  'marwen.zedazire': t('account.roles.mod.zedazire', 'Field score entry'),
  'marwen.results': t('account.roles.mod.results', 'Results and prints'),
  'marwen.finals': t('account.roles.mod.finals', 'Finals and round robin'),
  'marwen.devices': t('account.roles.mod.devices', 'Scoring devices'),
  'marwen.live': t('account.roles.mod.live', 'Live'),
  'marwen.settings': t('account.roles.mod.settings', 'Settings'),
  'marwen.users': t('nav.userAdmin', 'Users and rights'),
})

/** What somebody may do there, from the lowest level to the highest. */
export const levelNames = (t: Translate) => [
  t('account.roles.none', 'None'),
  t('account.roles.read', 'Read'),
  t('account.roles.write', 'Write'),
]
