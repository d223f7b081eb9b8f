/*
 * Builds the markup of the card with the locks from the view model, keeping no state and binding
 * no events of its own. LOCK_PHASES is split by whether MARWEN_PHASES has the id of a phase: those
 * it has stand open in the card, the others inside a fold. One function draws both lists, and
 * since the two filters are opposites, a phase stands in one list or the other.
 */
import { LOCK_PHASES, MARWEN_PHASES } from '../../core/engine/locks/locks'
import { tournamentOperations } from '../../core/engine/tournaments/tournament.operations'
import type { I18n } from '../../core/i18n/i18n'
import { type Html, html } from '../../core/ui/html'
import { lockPhaseLabel, lockToggleMarkup } from '../../core/ui/lock/lock-toggle'
import type { TournamentViewModel } from './tournament.vm'

/** What each phase protects, as far as it has a screen of its own here. */
const lockHints = ({ t }: I18n): Record<string, string> => ({
  tournamentData: t('locks.hint.tournamentData', 'Settings, rules, events, sessions, bracket sizes, schedule.'),
  participant: t('locks.hint.participant', 'Archers, targets and clubs (also locks the tournament data).'),
  accreditation: t('locks.hint.accreditation', 'Registration desk: check-in, documents, payments, invoices.'),
  qualification: t('locks.hint.qualification', 'Qualification scores and team composition.'),
  individualFinals: t('locks.hint.individualFinals', 'Individual brackets: matches and shoot-offs.'),
  teamFinals: t('locks.hint.teamFinals', 'Team brackets: matches and shoot-offs.'),
  roundRobin: t('locks.hint.roundRobin', 'Round robin pools.'),
  publication: t('locks.hint.publication', 'Live publication (also locks everything before it).'),
})

/** All phases of the competition with their padlocks. */
export function renderLocksBoard({ i18n, state, may }: TournamentViewModel): Html {
  const { t } = i18n
  // The texts are looked up at each rendering with the i18n of the view model, so they are not
  // fixed when the module loads.
  const hints = lockHints(i18n)
  const isOwn = ({ id }: { id: number }) => MARWEN_PHASES.includes(id)
  // Who may not set locks still sees the phases. The flag goes to the padlocks and also leaves out
  // the explanation of locking in the header.
  const isFixed = !may(tournamentOperations.setLock)

  // The id chooses the label and the padlock, the key chooses the hint: the key roundRobin finds
  // "Round robin pools." A key that lockHints lacks gives undefined, so a new phase needs an entry
  // there to have its note.
  const renderPhases = (phases: typeof LOCK_PHASES) => html`
    <ul class="mw-list">
      ${phases.map(
        ({ id, key }) => html`
          <li class="mw-list__item">
            <span class="mw-list__text">
              <strong class="mw-list__title">${lockPhaseLabel(id, i18n)}</strong>
              <span class="mw-list__note">${hints[key]}</span>
            </span>
            ${lockToggleMarkup({ i18n, tournamentId: state.tournament.ToId, phase: id, isFixed })}
          </li>`,
      )}
    </ul>`

  return html`
    <section class="mw-card mw-card--flush tournament-locks">
      <header class="mw-card__header">
        <div>
          <p class="mw-eyebrow">${t('locks.panel.eyebrow', 'Protection')}</p>
          <h2 class="mw-card__title">${t('locks.panel.title', 'Locks')}</h2>
        </div>
        ${
          !isFixed &&
          html`<p class="mw-card__note">${t(
            'locks.panel.intro',
            'Lock a phase once it is finished: its data stays readable but can no longer be changed, here or in Ianseo. Like in Ianseo, locking a phase also locks the ones before it.',
          )}</p>`
        }
      </header>
      ${renderPhases(LOCK_PHASES.filter(isOwn))}
      <details class="mw-fold">
        <summary>${t('locks.panel.otherIanseo', 'Other Ianseo locks')}</summary>
        ${renderPhases(LOCK_PHASES.filter((phase) => !isOwn(phase)))}
      </details>
    </section>`
}
