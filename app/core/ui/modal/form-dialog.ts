import { failureText } from '../../i18n/failures'
import { find, on, redraw } from '../dom'
import type { FormTexts } from '../form/check-fields'
import { bindComboboxes, type OptionSource } from '../form/combobox'
import { bindForm, createForm, type Form, type FormHandlers, submitButton, submitProblem } from '../form/form'
import type { HelpTexts } from '../help-tooltip/help-tooltip'
import { type Html, html } from '../html'
import { lockScope } from '../lock/lock-scope'
import { type LockToggle, lockNotice } from '../lock/lock-toggle'
import { confirmDrop, openConfirmDialog } from './dialogs'
import { renderFrame } from './frame'
import { createModalController, createModalRoot } from './modal'

interface FormDialogOptions<Values extends object, Saved> extends Pick<FormHandlers<Values>, 'check' | 'change'> {
  i18n: FormTexts
  title: string
  /** What the dialog is for, behind a "?". */
  help?: HelpTexts
  /** What the fields show at first. */
  values: Values
  /** How many characters its texts may have, as `lengthsOf` reads them from their columns. */
  lengths?: Form['lengths']
  /** The user has typed them already, in another dialog. */
  isTyped?: boolean
  /** Draws the fields; called again after each change, so that one may depend on another. */
  fields: (form: Form<Values>) => Html
  /** The section to begin in, as a selector; without one, the first. */
  startIn?: string
  /** Listens to what the dialog holds besides fields; `draw` shows what that has changed, `drop` closes it unasked. */
  listen?: (dialog: HTMLElement, draw: () => void, drop: () => void) => void
  /** Where the comboboxes among them search, by name. */
  sources?: Record<string, OptionSource>
  saveLabel?: string
  /** What protects the data: while it is locked, the dialog says so, and can only be read. */
  lock?: LockToggle
  /** A failure is shown in the dialog, which stays open with all that was typed. */
  save: (values: Values) => Saved | Promise<Saved>
  /** Deletes what the dialog is about, once the user has confirmed it. */
  remove?: { title: string; message: string | (() => Promise<string>); run: () => Promise<unknown> }
  /** Stays open after a save, for another one. */
  isLasting?: boolean
  /** Whether the user has changed something that no field holds, which closing would lose. */
  isChanged?: () => boolean
  /** At the window's side, beside the list that it is about. */
  isDrawer?: boolean
  /** For tables of fields. */
  isWide?: boolean
}

let dialogs = 0

/**
 * Asks for the fields of one thing and saves it. The dialog holds what is typed until then, whatever the screen behind it
 * draws meanwhile. Completes with what `save` answered, null when the user gave up:
 *
 *     const archer = await openFormDialog({
 *       i18n,
 *       title: t('archers.add', 'Add an archer'),
 *       values: { name: '', club: null as Option | null },
 *       fields: (form) => html`${textField(form, 'name', …)}${comboboxField(form, 'club', …)}`,
 *       sources: { club: optionsOf(clubs) },
 *       save: (values) => service.addArcher(values),
 *     })
 */
export function openFormDialog<Values extends object, Saved>(
  options: FormDialogOptions<Values, Saved>,
): Promise<Saved | null> {
  const {
    i18n,
    title,
    help,
    values,
    lengths,
    isTyped,
    fields,
    startIn,
    listen,
    sources = {},
    saveLabel,
    lock,
    save,
    remove,
    check,
    change,
    isLasting,
    isChanged,
    isDrawer,
    isWide,
  } = options
  const { t } = i18n
  const id = `mw-form-${++dialogs}`
  const form = createForm({ id, i18n, values, lengths })
  const modal = createModalRoot(`mw-form-dialog ${isDrawer ? 'mw-drawer' : ''} ${isWide ? 'is-wide' : ''}`)
  modal.innerHTML = renderFrame(
    { i18n, id, title, help },
    html`<form class="mw-modal__form" data-form="${id}" data-role="form" novalidate autocomplete="off" ${lock && lockScope(lock.tournamentId, lock.phase)}></form>`,
  ).toString()
  document.body.append(modal)
  const element = find<HTMLFormElement>(modal, 'form')

  const draw = () =>
    redraw(
      element,
      html`
        ${lock && lockNotice(lock)}
        <div class="mw-modal__body" ${form.isSaving && html`inert`}>${fields(form)}</div>
        <div class="mw-modal__footer">
          ${remove && html`<button class="mw-btn mw-btn--secondary mw-form-dialog__remove" type="button" data-role="remove" data-lock-write>${t('common.delete', 'Delete')}</button>`}
          ${submitProblem(form)}
          <button class="mw-btn mw-btn--secondary" type="button" data-mw-modal-close="cancel">${isLasting ? t('common.close', 'Close') : t('common.cancel', 'Cancel')}</button>
          ${submitButton(form, saveLabel || t('common.save', 'Save'))}
        </div>`,
    )
  function firstField() {
    const section = modal.querySelector<HTMLElement>(startIn ?? '.mw-modal__body')!
    section.scrollIntoView()
    return section.querySelector<HTMLElement>(':is(input, select, textarea, button):enabled')
  }
  /** All that stands in the fields, also what cannot be read. */
  const typed = () => JSON.stringify([...new FormData(element)])

  return new Promise((answer) => {
    let saved: Saved | null = null
    draw()
    let untouched = isTyped ? '' : typed()
    const hasUnsaved = () => form.isSaving || typed() !== untouched || Boolean(isChanged?.())

    const controller = createModalController(modal, {
      isOfScreen: true,
      initialFocus: firstField,
      hasUnsaved,
      onBeforeClose(reason) {
        if (reason === 'saved' || reason === 'dropped' || !hasUnsaved()) return
        if (!form.isSaving) askToDrop()
        return false
      },
      onClose() {
        modal.remove()
        answer(saved)
      },
    })

    async function askToDrop() {
      if (await confirmDrop(i18n)) controller.close('dropped')
    }

    async function removeIt({ title, message, run }: NonNullable<typeof remove>) {
      if (form.isSaving) return
      const confirmLabel = t('common.delete', 'Delete')
      const loss = typeof message === 'string' ? message : await message()
      if (!(await openConfirmDialog({ i18n, title, message: loss, confirmLabel, danger: true }))) return
      Object.assign(form, { problem: '', isSaving: true })
      draw()
      try {
        await run()
        controller.close('saved')
      } catch (error) {
        Object.assign(form, { problem: failureText(error, i18n), isSaving: false })
        draw()
      }
    }

    listen?.(modal, draw, () => controller.close('dropped'))
    on(modal, 'click', '[data-role=remove]', () => removeIt(remove!))
    bindComboboxes(modal, i18n, sources)
    bindForm(modal, form, {
      draw,
      check,
      change,
      async save(draft) {
        // The fields, which had it, take no more until the answer is there.
        modal.querySelector<HTMLElement>('[role=dialog]')!.focus()
        saved = await save(draft)
        if (isLasting) untouched = typed()
        else controller.close('saved')
      },
    })
    controller.open()
  })
}
