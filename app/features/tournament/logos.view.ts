/*
 * Draws a block for each logo slot and runs the choosing, resetting and removing of logos. Two
 * variables in the closure steer the display: work while an action runs, and answer for what came
 * of the last one. The handlers all go through run, which sets both, draws before and after the
 * action, and lets one action run at a time across all slots. The pictures come from
 * vm.state.logos, which a successful action has updated by the time run draws again.
 */
import type { LogoSlot } from '../../core/engine/tournaments/logos.store'
import { failureText } from '../../core/i18n/failures'
import type { I18n } from '../../core/i18n/i18n'
import { on } from '../../core/ui/dom'
import { html } from '../../core/ui/html'
import { type LogoAnswer, logoActions, SLOTS } from './logos'
import type { TournamentViewModel } from './tournament.vm'

const slotLabel = (slot: LogoSlot, { t }: I18n) =>
  ({
    L: t('settings.preferences.brandingLeft', 'Left logo (organizer)'),
    R: t('settings.preferences.brandingRight', 'Right logo (federation / region)'),
    B: t('settings.preferences.brandingBottom', 'Footer banner (partners)'),
  })[slot]

/** The logos in the settings dialog. They are not part of its form: each change of them is stored at once. */
export function createLogosForm(vm: TournamentViewModel) {
  const { i18n } = vm
  const { t } = i18n
  /** The logo that is being stored, and the button that asked for it. */
  let work: { slot: LogoSlot; button: string } | undefined
  // One answer serves the whole form. Its slot says below which logo the text stands, and the next
  // action replaces it.
  let answer: LogoAnswer & { slot?: LogoSlot } = { text: '' }

  function renderSlot(slot: LogoSlot) {
    // Undefined as long as state.logos is unset. A falsy address leaves out both the picture and
    // the Remove button.
    const address = vm.state.logos?.[slot]
    // Slot and button must both match. With work at slot L and button reset, the reset button of L
    // is busy, and the other controls, those of R and B included, are disabled.
    const isAtWork = (button: string) => work?.slot === slot && work.button === button
    // What was pressed keeps the focus.
    const state = (button: string) => work && (isAtWork(button) ? html`aria-busy="true"` : html`disabled`)
    return html`
      <div class="tournament-logo" data-key="${slot}">
        <h4 class="mw-field__label" id="logo-${slot}">${slotLabel(slot, i18n)}</h4>
        <span class="tournament-logo__place">${address && html`<img src="${address}" alt="">`}</span>
        <div class="mw-row" role="group" aria-labelledby="logo-${slot}">
          <label class="mw-btn mw-btn--secondary mw-btn--small" ${isAtWork('choose') && html`aria-busy="true"`}>
            <input class="mw-visually-hidden" type="file" accept="image/png,image/jpeg" data-logo="${slot}" data-lock-write ${state('choose')}>
            ${t('tournaments.branding.choose', 'Choose an image')}
          </label>
          <button class="mw-btn mw-btn--ghost mw-btn--small" type="button" data-reset-logo="${slot}" data-lock-write ${state('reset')}>${t('tournaments.branding.resetToDefault', 'Use global default')}</button>
          ${
            address &&
            html`<button class="mw-btn mw-btn--ghost mw-btn--small" type="button" data-remove-logo="${slot}" data-lock-write ${state('remove')}>${t('settings.preferences.brandingRemove', 'Remove')}</button>`
          }
        </div>
        <p class="${answer.isProblem ? 'mw-field__error' : 'mw-field__hint'}" role="status">${answer.slot === slot && answer.text}</p>
      </div>`
  }

  return {
    render: () => html`${SLOTS.map(renderSlot)}`,

    bind(dialog: HTMLElement, draw: () => void) {
      const actions = logoActions(vm, dialog)

      async function run(slot: LogoSlot, button: string, action: () => Promise<LogoAnswer>) {
        // An action asked for while another runs is dropped, not queued.
        if (work) return
        work = { slot, button }
        // The former message goes at once, so that it is not read as the result of the action that
        // now begins.
        answer = { text: '' }
        draw()
        try {
          answer = { slot, ...(await action()) }
        } catch (error) {
          // A failed action ends here as a text, so that work is cleared below and the controls
          // can be used again.
          const reason = failureText(error, i18n)
          answer = {
            slot,
            text: `${t('tournaments.branding.saveFailed', 'Could not save this logo.')} ${reason}`,
            isProblem: true,
          }
        }
        work = undefined
        draw()
        // There is nothing more to remove.
        if (!dialog.contains(document.activeElement)) dialog.querySelector<HTMLElement>(`[data-logo=${slot}]`)?.focus()
      }

      on(dialog, 'change', '[data-logo]', async (field) => {
        const slot = field.dataset.logo as LogoSlot
        // The list can be empty when the user gives up choosing. Then file is undefined and
        // nothing is stored.
        const [file] = field.files!
        if (file) await run(slot, 'choose', () => actions.choose(slot, file))
        // The same file, corrected meanwhile, is a new choice.
        field.value = ''
      })
      on<HTMLElement>(dialog, 'click', '[data-reset-logo]', ({ dataset }) => {
        const slot = dataset.resetLogo as LogoSlot
        run(slot, 'reset', () => actions.reset(slot))
      })
      on<HTMLElement>(dialog, 'click', '[data-remove-logo]', ({ dataset }) => {
        const slot = dataset.removeLogo as LogoSlot
        run(slot, 'remove', () => actions.remove(slot))
      })
    },
  }
}
