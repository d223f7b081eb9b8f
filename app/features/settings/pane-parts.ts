import { type Html, html } from '../../core/ui/html'

/** How every pane begins. */
export const paneHeader = (title: string, lead?: string, actions?: Html | false): Html => html`
  <header class="settings-pane__header">
    <h2 class="settings-pane__title">${title}</h2>
    ${actions && html`<div class="mw-row">${actions}</div>`}
    ${lead && html`<p class="mw-muted">${lead}</p>`}
  </header>`

type Fact = readonly [label: string, value: unknown]

/** What is so, line by line; a dash where nobody knows. */
export const facts = (rows: readonly Fact[]): Html => html`
  <dl class="settings-facts">
    ${rows.map(([label, value]) => html`<div><dt>${label}</dt><dd>${value === 0 ? 0 : value || '—'}</dd></div>`)}
  </dl>`
