/*
 * Offers the marks for an invalid result in a choice dialog, together with a note that starts with
 * the one already stored. It changes nothing itself: the caller gets what the dialog returns and
 * has to save it.
 */
import { archerName } from '../../core/engine/names'
import { LONGEST_NOTE } from '../../core/engine/results/score-card'
import type { ScoreRow } from '../../core/engine/results/score-rows'
import type { Translator } from '../../core/i18n/i18n'
import { openChoiceDialog } from '../../core/ui/modal/dialogs'
import { placeOf } from './score-texts'

/** Asks for the mark of an archer's invalid result, with its reason; 0 takes it back. */
export function askForMark(i18n: Translator, archer: ScoreRow) {
  const { t } = i18n
  const { QuIrmType, QuNotes } = archer
  const name = [placeOf(archer), archerName(archer)].join(' ')
  // The removal has to stay last, because it is cut off by its position for an archer without a
  // mark. With QuIrmType 0 the dialog offers 5, 10, 15 and 20; with 10 it offers these and 0.
  const choices = [
    {
      value: 5,
      label: t('results.irm.dnf', 'DNF'),
      description: t('results.irm.dnfDescription', 'Did not finish / abandon'),
    },
    {
      value: 10,
      label: t('results.irm.dns', 'DNS'),
      description: t('results.irm.dnsDescription', 'Did not start / no show'),
    },
    {
      value: 15,
      label: t('results.irm.dsq', 'DSQ'),
      description: t('results.irm.dsqDescription', 'Disqualified: scores kept, no rank'),
    },
    {
      value: 20,
      label: t('results.irm.dqb', 'DQB'),
      description: t('results.irm.dqbDescription', 'Disqualified for unsporting behaviour: no rank, scores hidden'),
    },
    {
      value: 0,
      label: t('results.irm.remove', 'Remove the IRM'),
      description: t('results.irm.removeDescription', 'The archer is ranked again'),
    },
  ]
  return openChoiceDialog({
    i18n,
    title: t('results.irm.titleOf', { name }, 'IRM: {name}'),
    choices: QuIrmType ? choices : choices.slice(0, -1),
    note: { label: t('results.irm.note', 'Note (reason, judge decision…)'), value: QuNotes, maxLength: LONGEST_NOTE },
  })
}
