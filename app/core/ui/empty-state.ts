import { type Html, html } from './html'

interface EmptyState {
  icon: Html
  /** What is missing. */
  title: string
  /** Why, or what it takes. */
  text?: string | false
  /** The button or link that mends it, for those who may. */
  action?: Html | false
  /** The level of its heading; 1 where it stands in for the whole screen. */
  level?: number
  /** Tells screen readers at once. */
  isAlert?: boolean
}

/** In place of what is not there: on a screen, in a card or in a table. */
export const emptyState = ({ icon, title, text, action, level = 2, isAlert }: EmptyState): Html => html`
  <section class="mw-empty" ${isAlert && html`role="alert"`}>
    ${icon}
    <p class="mw-empty__title" role="heading" aria-level="${level}">${title}</p>
    ${text && html`<p class="mw-empty__text">${text}</p>`}
    ${action && html`<div class="mw-row">${action}</div>`}
  </section>`
