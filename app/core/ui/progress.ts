import { type Html, html } from './html'

interface Progress {
  /** What is being done: "Reading the archers of Birkenau". */
  label: string
  /** How far it is; without a total it only says that it goes on. */
  done?: number
  total?: number
}

/** Long work, drawn anew as it goes on. */
export const progress = ({ label, done = 0, total }: Progress): Html => html`
  <div class="mw-work">
    <span role="status">${label}</span>
    ${total !== undefined && html`<span class="mw-num mw-muted">${done} / ${total}</span>`}
    <progress class="mw-progress" aria-label="${label}" ${total !== undefined && html`value="${done}" max="${total}"`}></progress>
  </div>`
