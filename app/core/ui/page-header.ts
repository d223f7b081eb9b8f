import { type HelpTexts, helpTooltipMarkup } from './help-tooltip/help-tooltip'
import { type Html, html } from './html'

export interface PageHeader {
  title: string
  /**
   * What the screen is for, where its title does not say it. On a phone, a text opens by a "?" beside the title; what
   * has to stay in sight comes as `Html`.
   */
  lead?: string | Html | false
  help?: HelpTexts
  /** The buttons beside the title; on a phone they stand below it. */
  actions?: Html | false
  /** The padlock of what the screen writes, always in the corner. */
  lock?: Html | false
}

/** How every screen begins, so that nothing moves from one to the next. */
export const pageHeader = ({ title, lead, help, actions, lock }: PageHeader): Html => html`
  <header class="mw-page__header">
    <div class="mw-page__heading">
      <h1 class="mw-page__title" tabindex="-1" data-role="title">${title}</h1>
      ${help && helpTooltipMarkup(help)}
      ${!help && lead && typeof lead === 'string' && html`<span class="mw-page__fold">${helpTooltipMarkup({ label: title, text: lead })}</span>`}
    </div>
    ${lead && html`<p class="mw-page__subtitle">${lead}</p>`}
    ${actions && html`<div class="mw-page__actions">${actions}</div>`}
    ${lock}
  </header>`
