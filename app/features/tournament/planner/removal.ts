import type { Translate } from '../../../core/i18n/i18n'

/** What the planner asks before it deletes something; of a session, with how many archers it has. */
export const removalTexts = (t: Translate, countArchers: () => Promise<number> = async () => 0) => ({
  title: t('tournaments.planner.confirmDeleteTitle', 'Delete this item?'),
  async message() {
    const count = await countArchers()
    return [
      t('tournaments.planner.confirmDeleteMessage', 'This removes the schedule item permanently.'),
      count &&
        t(
          'tournaments.planner.archersStay',
          { count },
          'Archers in this session: {count}. They stay registered, and wait for another session under “Registrations”.',
        ),
    ]
      .filter(Boolean)
      .join(' ')
  },
})
