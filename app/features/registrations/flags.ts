/*
 * Turns the participation flags of one registration into markup, as dots to read or as boxes to
 * tick. Both forms take their words from the same translated labels, keyed by the flag, so one
 * change of wording reaches both. Nothing is kept between calls: the caller passes the flags in
 * and gets the markup back.
 */
import type { ParticipationFlag } from '../../core/engine/registrations/participation-columns'
import type { ParticipationFlags } from '../../core/engine/registrations/participation-flags'
import type { Translator } from '../../core/i18n/i18n'
import { type Html, html } from '../../core/ui/html'

/** What a registration counts for, as it is named alone. */
export const flagLabels = ({ t }: Translator): Record<ParticipationFlag, string> => ({
  indQual: t('registrations.flags.indQual', 'Individual shoot'),
  indFinEvent: t('registrations.flags.indFinEvent', 'Individual event'),
  teamQual: t('registrations.flags.teamQual', 'Team shoot'),
  teamFinEvent: t('registrations.flags.teamFinEvent', 'Team event'),
  mixedTeamFinEvent: t('registrations.flags.mixedTeamFinEvent', 'Mixed team event'),
})

/** A dot for each flag, full where it is set. */
export function flagDots(flags: ParticipationFlags, i18n: Translator): Html {
  // The order of the keys in `flagLabels` is the order of the dots and of the words.
  const labels = Object.entries(flagLabels(i18n)) as [ParticipationFlag, string][]
  const set = labels.filter(([flag]) => flags[flag]).map(([, label]) => label)
  // With `indQual` and `teamQual` set this reads “Individual shoot, Team shoot”; with none set the
  // join is empty and the fallback steps in.
  const text = set.join(', ') || i18n.t('registrations.flags.none', 'Counts for nothing')
  return html`<span class="registrations-dots" role="img" aria-label="${text}" title="${text}">${labels.map(([flag]) => html`<i class="${flags[flag] && 'is-set'}"></i>`)}</span>`
}

/** Boxes for the flags: a row each for the archer, the team and the mixed team. */
export function flagMatrix(flags: ParticipationFlags, i18n: Translator, attributes: Html): Html {
  const { t } = i18n
  const labels = flagLabels(i18n)
  // The flag's key is the name of the box, so whoever reads the form finds the flag by it.
  const box = (flag: ParticipationFlag) => html`
    <td><label class="mw-check"><input type="checkbox" name="${flag}" aria-label="${labels[flag]}" ${flags[flag] && html`checked`} ${attributes}></label></td>`
  // No flag exists for a mixed team's shoot, so an empty cell keeps its box under “Event”.
  return html`
    <table class="registrations-flags">
      <thead>
        <tr>
          <td></td>
          <th scope="col">${t('registrations.participationMatrix.shoot', 'Shoot')}</th>
          <th scope="col">${t('registrations.participationMatrix.event', 'Event')}</th>
        </tr>
      </thead>
      <tbody>
        <tr><th scope="row">${t('registrations.participationMatrix.individual', 'Individual')}</th>${box('indQual')}${box('indFinEvent')}</tr>
        <tr><th scope="row">${t('registrations.participationMatrix.team', 'Team')}</th>${box('teamQual')}${box('teamFinEvent')}</tr>
        <tr><th scope="row">${t('registrations.participationMatrix.mixed', 'Mixed')}</th><td></td>${box('mixedTeamFinEvent')}</tr>
      </tbody>
    </table>`
}
