import { isCoded } from '../../../core/errors'
import type { Translator } from '../../../core/i18n/i18n'

/** Why the organisation of an event stays as it is, by the code of the refusal. */
const refusals = ({ t }: Translator): Record<string, string> => ({
  MATCHES_STARTED: t('finals.setup.err.matchesStarted', 'Matches have been scored: the format can no longer change.'),
  BRACKET_DRAWN: t('finals.setup.teamLocked', 'The bracket is drawn: start it over to change how teams are made.'),
  MATCH_STARTED: t('finals.setup.err.matchStarted', 'This match has been scored: its opponents can no longer swap.'),
  LINEUP_INVALID: t(
    'finals.setup.err.lineup',
    'Pick a member of the team and an archer of the same club who can replace them.',
  ),
  LINEUP_GROUP: t(
    'finals.setup.err.lineupGroup',
    'The substitute must fill the same place in the team (same category group).',
  ),
  BRACKET_NOT_READY: t('finals.setup.err.notDrawn', 'The bracket has not been drawn yet.'),
})

/** A refusal in the words of the screen. */
export function inOwnWords(error: unknown, i18n: Translator): unknown {
  const text = isCoded(error) && refusals(i18n)[error.code]
  return text ? new Error(text) : error
}
