/*
 * Builds modal dialogs whose outcome is awaited as a promise. The shared base draws the frame,
 * lets its caller bind listeners, opens the dialog and resolves with the reason for closing, so
 * giving up is an ordinary answer and not a rejection. The confirm and choice dialogs hand it
 * their markup and a bind callback that closes with 'confirm'; one turns the reason into a
 * boolean, the other returns what its click listener has stored.
 */
import type { Translator } from '../../i18n/i18n'
import { find, on } from '../dom'
import { type Html, html } from '../html'
import { renderFrame } from './frame'
import { createModalController, createModalRoot } from './modal'

interface DialogTexts {
  i18n: Translator
  title?: string
  message?: string
  cancelLabel?: string
}

interface DialogParts extends DialogTexts {
  className?: string
  /**
   * False lets a caller write a condition in front of the markup.
   */
  body?: Html | false
  /** The button beside the one that cancels. */
  action?: Html
  initialFocus: string
}

/**
 * Numbers the ids, since one dialog may open over another and aria-labelledby has to find its own
 * title. The first gets mw-confirm-title-1, and its message mw-confirm-title-1-message.
 */
let dialogs = 0

/** Shows a dialog that exists only while it is open; completes with the reason for closing it. */
export function ask(parts: DialogParts, bind?: (modal: HTMLElement, close: (reason: string) => void) => void) {
  const { i18n, title, message, cancelLabel, className = '', body, action, initialFocus } = parts
  const id = `mw-confirm-title-${++dialogs}`
  const modal = createModalRoot(`mw-confirm ${className}`)
  modal.innerHTML = renderFrame(
    { i18n, id, title, message: message && `${id}-message` },
    html`
      <form class="mw-modal__form" data-role="answer">
        <div class="mw-modal__body">
          ${message && html`<p id="${id}-message">${message}</p>`}
          ${body}
        </div>
        <div class="mw-modal__footer">
          <button class="mw-btn mw-btn--secondary" type="button" data-mw-modal-close="cancel">${cancelLabel || i18n.t('common.cancel', 'Cancel')}</button>
          ${action}
        </div>
      </form>`,
  ).toString()
  document.body.append(modal)

  return new Promise<string>((answer) => {
    const controller = createModalController(modal, {
      isOfScreen: true,
      initialFocus,
      onClose(reason) {
        modal.remove()
        answer(reason)
      },
    })
    // Bound before opening, so that the listeners are in place when the user can first act. The
    // caller gets close itself, and the reason it passes becomes the answer.
    bind?.(modal, controller.close)
    controller.open()
  })
}

export interface ConfirmOptions extends DialogTexts {
  confirmLabel?: string
  /** Something is lost by it: Enter alone does not confirm. */
  danger?: boolean
  /** What the user types before the dialog lets them confirm. */
  requireText?: string
  /** Nor does it here: for questions that come unasked. */
  isCareful?: boolean
  /** What can be done along with it; `isChosen` is as the user leaves it. */
  option?: { label: string; isChosen: boolean }
}

/** Asks before something is done; true only when the user confirms. */
export async function openConfirmDialog(options: ConfirmOptions) {
  const { i18n, danger, requireText = '', isCareful, option, ...texts } = options
  const confirmLabel = texts.confirmLabel || i18n.t('common.confirm', 'Confirm')
  // Blank text counts as none, so nothing has to be retyped. Otherwise both sides are compared
  // trimmed but case by case: for "Cup 1", " Cup 1 " enables the button and "cup 1" does not.
  const required = requireText.trim()
  // The first focus decides what Enter does. It begins in the field if text is required, where the
  // disabled submit button holds Enter back until the text matches; on cancel for a dangerous or
  // careful question; else on confirm.
  const reason = await ask(
    {
      ...texts,
      i18n,
      title: texts.title || confirmLabel,
      className: danger ? 'mw-confirm--danger' : '',
      body: html`
        ${option && html`<label class="mw-check"><input type="checkbox" data-role="option" ${option.isChosen && html`checked`}><span>${option.label}</span></label>`}
        ${
          required !== '' &&
          html`
            <label class="mw-field">
              <span class="mw-field__label">${i18n.t('confirm.retypeToConfirm', { value: required }, 'Type "{value}" to confirm')}</span>
              <input class="mw-input" data-role="retyped" autocomplete="off" autocapitalize="off" spellcheck="false">
            </label>`
        }`,
      action: html`
        <button class="mw-btn ${danger ? 'mw-btn--danger' : 'mw-btn--primary'}" data-role="confirm" ${required && html`disabled`}>${confirmLabel}</button>`,
      initialFocus: required
        ? '[data-role=retyped]'
        : danger || isCareful
          ? '[data-mw-modal-close=cancel]'
          : '[data-role=confirm]',
    },
    (modal, close) => {
      on(modal, 'input', '[data-role=retyped]', ({ value }) => {
        find<HTMLButtonElement>(modal, 'confirm').disabled = value.trim() !== required
      })
      // Writes into the caller's own object, which is read once the promise has settled. A change
      // stays there even if the user then cancels.
      on<HTMLInputElement>(modal, 'change', '[data-role=option]', ({ checked }) => {
        option!.isChosen = checked
      })
      // Catches both a click on the confirm button and Enter in the text field. Without
      // preventDefault the browser would send the form and load the page anew.
      on(modal, 'submit', 'form', (_form, event) => {
        event.preventDefault()
        close('confirm')
      })
    },
  )
  return reason === 'confirm'
}

/** Asks before a dialog closes over what was typed in it. */
export const confirmDrop = (i18n: Translator) =>
  openConfirmDialog({
    i18n,
    title: i18n.t('form.drop.title', 'Close without saving?'),
    message: i18n.t('form.drop.message', 'What you have typed here will be lost.'),
    confirmLabel: i18n.t('form.drop.confirm', 'Close without saving'),
    cancelLabel: i18n.t('form.drop.cancel', 'Go on typing'),
    danger: true,
  })

export interface Choice<Value> {
  label: string
  description?: string
  value: Value
}

interface ChoiceOptions<Value> extends DialogTexts {
  choices: Choice<Value>[]
  /** A free text that comes back with the choice. */
  note?: { label: string; value?: string; maxLength?: number }
}

/** Offers a few ways to go on; null when the user takes none. */
export function openChoiceDialog<Value>(
  options: ChoiceOptions<Value> & Required<Pick<ChoiceOptions<Value>, 'note'>>,
): Promise<{ value: Value; note: string } | null>
/**
 * Without a note the chosen value comes back bare, not wrapped in an object.
 */
export function openChoiceDialog<Value>(options: ChoiceOptions<Value>): Promise<Value | null>
export async function openChoiceDialog<Value>({ choices, note, ...texts }: ChoiceOptions<Value>) {
  // Stays null unless a choice is clicked, so the reason that the dialog closes with need not be
  // looked at.
  let chosen: Value | { value: Value; note: string } | null = null
  await ask(
    {
      ...texts,
      body: html`
        ${
          note &&
          html`
            <label class="mw-field">
              <span class="mw-field__label">${note.label}</span>
              <textarea class="mw-input" rows="2" data-role="note" ${note.maxLength && html`maxlength="${note.maxLength}"`}>${note.value}</textarea>
            </label>`
        }
        <div class="mw-confirm__choices">
          ${choices.map(
            ({ label, description }, index) => html`
              <button class="mw-confirm__choice" type="button" data-choice="${index}">
                <strong>${label}</strong>
                ${description && html`<span>${description}</span>`}
              </button>`,
          )}
        </div>`,
      initialFocus: '[data-choice]',
    },
    (modal, close) =>
      on(modal, 'click', '[data-choice]', (button) => {
        // The button carries only an index, as a value may be of a type that no attribute can
        // hold: data-choice "1" leads to choices[1]. A note left empty comes back as an empty
        // string, not as null.
        const { value } = choices[Number(button.dataset.choice)]!
        chosen = note ? { value, note: find<HTMLTextAreaElement>(modal, 'note').value.trim() } : value
        close('confirm')
      }),
  )
  return chosen
}
