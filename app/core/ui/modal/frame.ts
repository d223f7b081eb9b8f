import type { Translator } from '../../i18n/i18n'
import { type HelpTexts, helpTooltipMarkup } from '../help-tooltip/help-tooltip'
import { type Html, html } from '../html'

interface Frame {
  i18n: Translator
  /** Of the title, by which the dialog is called. */
  id: string
  title?: string
  /** What the dialog is for, behind a "?". */
  help?: HelpTexts
  /** The id of what screen readers read besides the title. */
  message?: string
}

/** A dialog's window with its title and the × that closes it, around a body and a footer. */
export const renderFrame = ({ i18n, id, title, help, message }: Frame, content: Html): Html => html`
  <div class="mw-modal__overlay" data-mw-modal-overlay></div>
  <div class="mw-modal__dialog" role="dialog" aria-modal="true" aria-labelledby="${id}" ${message && html`aria-describedby="${message}"`} tabindex="-1">
    <div class="mw-modal__header">
      <div class="mw-row">
        <h2 class="mw-modal__title" id="${id}">${title}</h2>
        ${help && helpTooltipMarkup(help)}
      </div>
      <button class="mw-modal__close" type="button" data-mw-modal-close="dismiss" aria-label="${i18n.t('common.close', 'Close')}">×</button>
    </div>
    ${content}
  </div>`
