import { type Html, html } from '../../core/ui/html'

/** The main way in, or a step of it. It can take the focus, for when a button in it gives way to something else. */
export const card = (title: string, lead: string, content: Html) => html`
  <section class="mw-card" tabindex="-1" data-role="card">
    <header>
      <h1 class="mw-page__title">${title}</h1>
      <p class="mw-page__subtitle">${lead}</p>
    </header>
    ${content}
  </section>`

/** Another way in, below the main one. */
export const quietCard = (title: string, lead: string, content: Html) => html`
  <section class="mw-card mw-card--secondary">
    <header>
      <h2 class="mw-card__title">${title}</h2>
      <p class="mw-page__subtitle">${lead}</p>
    </header>
    ${content}
  </section>`

/** A way in that few people look for: one line until it is opened. */
export const aside = (title: string, lead: string, content: Html) => html`
  <details class="login-aside">
    <summary>${title}</summary>
    <p class="mw-muted">${lead}</p>
    ${content}
  </details>`
