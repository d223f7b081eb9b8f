/*
 * Gives the roles of people their translated names for display.
 */
import type { RoleId } from '../../engine/access/roles'
import type { Translate } from '../../i18n/i18n'

const roleNames = (t: Translate): Record<RoleId, string> => ({
  owner: t('team.roles.owner', 'Owner'),
  organizer: t('team.roles.organizer', 'Organizer'),
  greffe: t('team.roles.greffe', 'Registration desk'),
  scoring: t('team.roles.scoring', 'Scoring'),
  referee: t('team.roles.referee', 'Referee'),
  reader: t('team.roles.reader', 'Read only'),
})

/**
 * `chief` counts for referees only; with any other role it is ignored. An unknown role such as
 * "judge" comes back unchanged instead of as undefined.
 */
export const roleName = (role: string, t: Translate, chief = false): string =>
  chief && role === 'referee' ? t('team.roles.chiefReferee', 'Chief referee') : (roleNames(t)[role as RoleId] ?? role)
