/*
 * Renders the outcome of a question from the state that the view model keeps. The early returns go
 * from nothing asked through searching to no answer, and their order matters, because result is
 * null in all three; what is left is an answer with its links and vote buttons.
 */
import { type Html, html } from '../../core/ui/html'
import type { DocumentationViewModel } from './documentation.vm'
import { guideAddress } from './guide.view'

/** What became of the last question. */
export function answerBlock({ state, i18n, isOpen }: DocumentationViewModel): Html {
  const { t } = i18n
  const { attempted, loading, result, feedbackSent } = state.ask
  if (!attempted) return html``
  if (loading) return html`<p class="mw-muted">${t('documentation.ask.loading', 'Searching…')}</p>`
  // Where no guide fits either, their list says so.
  if (!result && state.found?.length === 0) return html``
  if (!result) {
    return html`<p class="mw-muted">${t('documentation.ask.noResult', 'No direct answer found — showing matching guides below instead.')}</p>`
  }
  // Related guides and routes may be missing from an answer and then count as none.
  const { answer, questionId, matches = [], suggestedRoutes = [] } = result
  // The click handler in bind reads data-vote and passes it to sendFeedback.
  const vote = (name: string, label: string) =>
    html`<button class="mw-btn mw-btn--ghost" type="button" data-vote="${name}">${label}</button>`
  // Routes that the reader may not open are left out. Voting needs a questionId, since
  // sendFeedback names the answer by it, and gives way to thanks once feedbackSent is set.
  return html`
    <div class="mw-card mw-card--secondary guides-answer">
      <p>${answer}</p>
      ${suggestedRoutes.filter(({ route }) => isOpen(route)).map(({ route, label }) => html`<a class="mw-btn mw-btn--secondary" href="#${route}">${label}</a>`)}
      ${
        matches.length > 0 &&
        html`
          <p class="mw-muted">${t('documentation.ask.matchesTitle', 'See also')}</p>
          <ul>${matches.map(({ pageId, title }) => html`<li><a href="${guideAddress(pageId)}">${title}</a></li>`)}</ul>`
      }
      ${
        questionId &&
        (feedbackSent
          ? html`<p class="mw-muted">${t('documentation.ask.feedbackThanks', 'Thanks for the feedback!')}</p>`
          : html`<div class="mw-row">${vote('up', t('documentation.ask.feedbackUp', 'Helpful'))}${vote('down', t('documentation.ask.feedbackDown', 'Not helpful'))}</div>`)
      }
    </div>`
}
