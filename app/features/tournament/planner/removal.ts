import type { Translate } from '../../../core/i18n/i18n'

/** What the planner asks before it deletes something. */
export const removalTexts = (t: Translate) => ({
  title: t('tournaments.planner.confirmDeleteTitle', 'Delete this item?'),
  message: t(
    'tournaments.planner.confirmDeleteMessage',
    'This removes the schedule item permanently. Archers already registered on this session may need to be reassigned.',
  ),
})
