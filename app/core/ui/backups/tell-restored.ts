import { onPageEvent } from '../../page-events'
import { selectedTournamentOf } from '../../services/session.service'
import type { Services } from '../services'
import { formatBackupDate } from './backup-labels'

/** Tells whoever works on a competition that somebody has taken it back to a copy: what he entered since is gone. */
export const tellRestored = ({
  sessionService,
  toastService,
  i18n,
}: Pick<Services, 'sessionService' | 'toastService' | 'i18n'>) =>
  onPageEvent('marwen:competition-restored', ({ tournamentId, to }) => {
    if (tournamentId !== selectedTournamentOf(sessionService.getState())) return
    toastService.warning({
      title: i18n.t('tournament.backup.others.title', 'This competition was taken back to a backup'),
      message: i18n.t(
        'tournament.backup.others.message',
        { date: formatBackupDate(to, i18n.getLocale()) },
        'It is again as it was on {date}. Scores and all else that was entered since are gone: compare with your score cards.',
      ),
      sticky: true,
      isOfCompetition: true,
    })
  })
