/*
 * Builds the texts and markup of matches: small functions for title, names, round and status, and
 * the list entry that renderDuel puts together from them. An entry is a button, and below it, for
 * the open match only, come its actions. The form for a result joins them where both opponents are
 * known and scoring is allowed. Nothing here listens to events or changes state: what is typed,
 * being read or still to be saved is asked of the view model at each render.
 */
import { isLevel } from '../../core/engine/finals/match-result'
import { namePhase } from '../../core/engine/finals/phases'
import { roundName } from '../../core/engine/finals/round-names'
import type { MatchDuel } from '../../core/engine/zedazire/match-duels'
import type { Translator } from '../../core/i18n/i18n'
import { type Html, html } from '../../core/ui/html'
import { lockScope } from '../../core/ui/lock/lock-scope'
import { lockNotice } from '../../core/ui/lock/lock-toggle'
import { matchDraftsOf, matchKey } from '../../core/ui/match/match-drafts'
import { lackText } from '../../core/ui/match/match-texts'
import { heldUp, renderUnsaved } from '../../core/ui/unsaved/unsaved-list'
import type { MatchesViewModel } from './matches.vm'
import { MATCHES } from './phases'

/** The event, after its target where it has one. */
export function matchTitle({ target, eventName, eventCode }: MatchDuel, { t }: Translator): string {
  // A match without a target leaves this falsy, and the filter below drops it together with its
  // separator. Target 5 and an event named Recurve Men give "Target 5 · Recurve Men", without a
  // target just "Recurve Men".
  const place = target && t('zedazire.match.target', { target }, 'Target {target}')
  return [place, eventName || eventCode].filter(Boolean).join(' · ')
}

/**
 * The fallback is for a match without sides. Two sides with empty names still join to a dash,
 * which counts as text, so it does not show for them.
 */
export const matchDetail = ({ sides }: Pick<MatchDuel, 'sides'>, { t }: Translator) =>
  sides.map(({ listedName }) => listedName).join(' – ') || t('zedazire.match.tbd', 'Archers to be decided')

export const matchRound = ({ firstPhase, gridPhase }: MatchDuel, { t }: Translator) =>
  roundName(namePhase(firstPhase, gridPhase), t)

export function matchStatusLabel(status: MatchDuel['status'], { t }: Translator): string {
  const texts: Partial<Record<MatchDuel['status'], string>> = {
    pending: t('zedazire.match.status.pending', 'To play'),
    in_progress: t('zedazire.match.status.inProgress', 'In progress'),
    completed: t('zedazire.match.status.completed', 'Finished'),
    confirmed: t('zedazire.match.status.confirmed', 'Confirmed'),
  }
  // A status that has no text above gives an empty label.
  return texts[status] ?? ''
}

const TONES: Partial<Record<MatchDuel['status'], string>> = {
  in_progress: 'mw-pill--info',
  completed: 'mw-pill--warning',
  confirmed: 'mw-pill--success',
}

/** Set points as most matches end. */
const QUICK_POINTS = [0, 1, 2, 3, 4, 5, 6]

/** Set points or totals, for those who read them from a signed card. */
function renderResult(vm: MatchesViewModel, duel: MatchDuel): Html {
  const { t } = vm.i18n
  // What was typed for this match comes before what is stored, so drawing again keeps the input.
  const typed = vm.resultOf(duel)
  // The scoreField of the match decides what its numbers mean. Totals also go without the quick
  // buttons below, which only reach from 0 to 6.
  const title =
    duel.scoreField === 'score'
      ? t('zedazire.scoring.matchScore', 'Total score')
      : t('zedazire.scoring.matchPoints', 'Set points')
  // Scores are compared as text, so the button 0 is pressed for a typed "0" but not for an empty
  // field. The shoot-off is asked only while isLevel holds for these values, and the save button
  // appears once something is typed.
  return html`
    <form class="zedazire-result" data-role="result" novalidate>
      <p class="zedazire-result__title">${title}</p>
      ${duel.sides.map(
        ({ listedName, winLose }, side) => html`
          <div class="zedazire-result__side">
            <label class="mw-field">
              <span class="mw-field__label">${listedName}${winLose === 1 && html` <span role="img" aria-label="${t('finals.bracket.winner', 'Winner')}">✓</span>`}</span>
              <input class="mw-input" name="score${side}" inputmode="numeric" maxlength="3" autocomplete="off" value="${typed.scores[side]}" aria-label="${title}: ${listedName}" ${typed.lacks && html`aria-invalid="true"`} data-lock-write>
            </label>
            ${
              duel.scoreField !== 'score' &&
              html`
                <div class="zedazire-result__points" role="group" aria-label="${title}: ${listedName}">
                  ${QUICK_POINTS.map(
                    (points) =>
                      html`<button class="mw-chip" type="button" data-points="${points}" data-side="${side}" aria-pressed="${String(typed.scores[side] === String(points))}" data-lock-write>${points}</button>`,
                  )}
                </div>`
            }
          </div>`,
      )}
      ${
        isLevel(typed) &&
        html`
          <p class="mw-field__label" id="shoot-off">${t('zedazire.scoring.shootoffWinner', 'Winner of the shoot-off')}</p>
          <div class="mw-segments" role="group" aria-labelledby="shoot-off">
            ${duel.sides.map(
              ({ listedName }, side) =>
                html`<button type="button" data-shoot-off="${side}" aria-pressed="${String(side === typed.shootOff)}">${listedName}</button>`,
            )}
          </div>`
      }
      ${
        typed.lacks &&
        html`
          <p class="mw-field__error" role="alert">${lackText(typed.lacks, duel.format, vm.i18n)}</p>`
      }
      ${vm.hasTypedResult(duel) && html`<button class="mw-btn mw-btn--primary" data-lock-write ${vm.isReadingMatch() && html`aria-busy="true"`}>${t('zedazire.scoring.saveMatch', 'Save match scores')}</button>`}
    </form>`
}

/** A match with its score. The open one shows what can be done with it. */
export function renderDuel(vm: MatchesViewModel, duel: MatchDuel): Html {
  const { i18n } = vm
  const { t } = i18n
  const { status, sides, pairBase, teamEvent, scoreField } = duel
  const isOpen = vm.isOpenDuel(duel)
  const phase = MATCHES[teamEvent]
  // Any status but pending shows the scores of both sides and offers to correct the ends instead
  // of entering them.
  const isShot = status !== 'pending'
  // Unsaved input can be in two places: the result typed in this list, or the match drafts, kept
  // under team flag, event and pairBase. Either one replaces the status by the warning.
  const isTyped = vm.hasTypedResult(duel) || matchDraftsOf(vm).get(matchKey(teamEvent === 1, duel.eventCode, pairBase))
  // All three parts must agree, since a pairBase can occur in several events. The tournament is
  // already settled by vm.saves().
  const saves = heldUp(vm.saves()).filter(
    ({ args: [score] }) =>
      score.pairBase === pairBase && score.eventCode === duel.eventCode && score.teamEvent === teamEvent,
  )
  // An undecided opponent has no participantId. With one of two known the count is 1, so there is
  // no result form and the scoring button is disabled.
  const hasBoth = sides.filter(({ participantId }) => participantId).length === 2
  // One side with a winLose other than 0 is enough. From then on the match can be confirmed, and
  // the button for its ends steps back to the secondary look.
  const isDecided = sides.some(({ winLose }) => winLose)
  // The open one names both above the fields of its result.
  const hasResult = isOpen && hasBoth && vm.mayScore()
  // The steps build on each other: a decided match can be confirmed, and only a confirmed one
  // advanced. Advancing is offered just for team events with a pairBase of 4 or more, and is
  // visible but disabled before the confirmation.
  return html`
    <li data-key="${duel.id}" ${lockScope(vm.tournamentId, phase)}>
      <button class="mw-list__item" type="button" data-duel="${duel.id}" aria-expanded="${String(isOpen)}">
        <span class="mw-list__text">
          <span class="mw-list__note">${[matchRound(duel, i18n), matchTitle(duel, i18n)].join(' · ')}</span>
          ${
            !hasResult &&
            (sides.length
              ? sides.map(
                  (side) => html`
                    <span class="zedazire-side ${side.winLose === 1 && 'is-winner'}"><span>${side.participantId ? side.listedName : t('finals.tbd', 'to be decided')}</span>${isShot && html`<strong>${side[scoreField]}</strong>`}</span>`,
                )
              : html`<span class="mw-list__title">${matchDetail(duel, i18n)}</span>`)
          }
        </span>
        ${
          isTyped
            ? html`<span class="mw-pill mw-pill--warning">${t('scores.unsaved', 'not saved yet')}</span>`
            : html`<span class="mw-pill ${TONES[status]}">${matchStatusLabel(status, i18n)}</span>`
        }
      </button>
      ${
        isOpen &&
        html`
          <div class="zedazire-match__actions">
            ${lockNotice({ i18n, tournamentId: vm.tournamentId, phase, isFixed: true })}
            ${saves.length > 0 && renderUnsaved(saves, i18n)}
            ${hasResult && renderResult(vm, duel)}
            <button class="mw-btn ${vm.hasTypedResult(duel) || isDecided ? 'mw-btn--secondary' : 'mw-btn--primary'}" type="button" data-role="score-match" ${!hasBoth && html`disabled`} ${vm.isReadingMatch() && html`aria-busy="true"`}>${isShot ? t('zedazire.match.correct', 'See or correct its ends') : t('zedazire.match.score', 'Enter it end by end')}</button>
            ${isDecided && status !== 'confirmed' && html`<button class="mw-btn mw-btn--primary" type="button" data-role="confirm-match" data-lock-write>${t('zedazire.scoring.confirmMatch', 'Confirm match')}</button>`}
            ${isDecided && teamEvent === 1 && pairBase >= 4 && html`<button class="mw-btn mw-btn--primary" type="button" data-role="advance" data-lock-write ${status !== 'confirmed' && html`disabled`}>${t('zedazire.scoring.advanceMatch', 'Advance winner to next round')}</button>`}
          </div>`
      }
    </li>`
}
