/*
 * Shows the guides: questions, search and the list at the side, and next to them one guide or the
 * cards of all. render builds the page from the view model, and bind then makes the same container
 * respond. Its handlers let the view model change its state first and redraw afterwards: only the
 * list while somebody searches, only the answer after a vote, and the whole page around a question
 * or when the window crosses the width at which the side folds.
 */
import './documentation.css'
import type { Vote } from '../../core/services/assistant.service'
import { COMPLEXITIES, type GuideEntry } from '../../core/services/doc.service'
import { find, on, redraw, whileShown } from '../../core/ui/dom'
import { foldOut } from '../../core/ui/fold-out'
import { type Html, html } from '../../core/ui/html'
import { type IconName, renderIcon } from '../../core/ui/icons/icons'
import { pageHeader } from '../../core/ui/page-header'
import { searchField } from '../../core/ui/search-field'
import { answerBlock } from './answer.view'
import type { DocumentationViewModel } from './documentation.vm'
import { guideAddress, infoBlock, renderGuide } from './guide.view'

export { createDocumentationViewModel as createViewModel } from './documentation.vm'

/**
 * Shared by sidebar, which reads it while rendering, and bind, which draws again when it changes.
 */
const narrow = matchMedia('(width <= 980px)')

/** The others have the icon of their own screen. */
const PAGE_ICONS: Record<string, IconName> = {
  'getting-started': 'documentation',
  ceremonies: 'awards',
  team: 'account',
}
/**
 * An id that is not in the table serves as the name of the icon itself, so a guide without an icon
 * of that name needs an entry there.
 */
const iconOf = ({ id }: GuideEntry) => renderIcon(PAGE_ICONS[id] ?? id, { size: 20 })

/**
 * Apart from the sidebar, so that bind can redraw it alone and leave the search field untouched.
 */
const guideList = (vm: DocumentationViewModel): Html => {
  // After a question without an answer these are the guides found for it, until the next search or
  // question clears them.
  const pages = vm.getFilteredPages()
  if (!pages.length) {
    return html`<p class="mw-muted">${vm.i18n.t('documentation.search.noResults', 'No guides match your search.')}</p>`
  }
  return html`
    <ul class="mw-list">
      ${pages.map(
        (page) => html`
          <li data-key="${page.id}">
            <a class="mw-list__item" href="${guideAddress(page.id)}" ${page.id === vm.pageId && html`aria-current="page"`}>
              ${iconOf(page)}<span class="mw-list__text"><span class="mw-list__title">${page.title}</span><span class="mw-list__note">${page.summary}</span></span>
            </a>
          </li>`,
      )}
    </ul>`
}

/** Beside the guide on a laptop; on a phone it folds, for the guide to come first. */
function sidebar(vm: DocumentationViewModel): Html {
  const { t } = vm.i18n
  // The roles ask, answer and guides and the field name question are what bind looks for; change
  // them in both places.
  const content = html`
    <form class="guides-ask" data-role="ask">
      <input class="mw-input" name="question" autocomplete="off" value="${vm.state.ask.question}" placeholder="${t('documentation.ask.placeholder', 'Ask a question…')}" aria-label="${t('documentation.ask.placeholder', 'Ask a question…')}">
      <button class="mw-btn mw-btn--secondary">${t('documentation.ask.submit', 'Ask')}</button>
    </form>
    <div data-role="answer" aria-live="polite">${answerBlock(vm)}</div>
    ${searchField(t('documentation.search.label', 'Search guides'), vm.state.search, t('documentation.search.placeholder', 'Search guides…'))}
    <nav data-role="guides" aria-label="${t('documentation.home.title', 'Marwen guides')}">${guideList(vm)}</nav>`
  // Exactly 980 pixels still counts as narrow and folds.
  if (!narrow.matches) return html`<aside class="guides-side mw-stack">${content}</aside>`
  return html`
    <aside class="guides-side">
      ${foldOut({ id: 'guides-more', title: t('documentation.more', 'Ask, search, all guides') }, html`<div class="mw-stack">${content}</div>`)}
    </aside>`
}

function guideCard(page: GuideEntry, { i18n: { t } }: DocumentationViewModel): Html {
  // A guide that names no complexity counts as standard.
  const { id, title, summary, complexity = 'standard', readingTime } = page
  const names: Record<string, string> = {
    beginner: t('documentation.complexity.beginner', 'Beginner'),
    standard: t('documentation.complexity.standard', 'Standard'),
    advanced: t('documentation.complexity.advanced', 'Advanced'),
  }
  // A level that is not among the known ones is shown as the manifest spells it.
  const level = COMPLEXITIES.find((known) => known === complexity)
  // A reading time that is missing or 0 is given as 5 minutes.
  return html`
    <a class="mw-card guides-card" href="${guideAddress(id)}">
      <span class="guides-card__title">${iconOf(page)}<strong>${title}</strong></span>
      <span>${summary}</span>
      <span class="mw-muted">${(level && names[level]) ?? complexity} · ${t('documentation.reading.minutes', { n: readingTime || 5 }, '{n} min read')}</span>
    </a>`
}

/**
 * The cards come from all pages, not from the filtered ones, so a search changes only the list at
 * the side.
 */
const home = (vm: DocumentationViewModel): Html => {
  const { t } = vm.i18n
  return html`
    <div class="guides-content mw-stack">
      ${infoBlock({ type: 'tip', content: t('documentation.home.tip', 'Start with Getting started — it gives you the right operational order before touching anything else.') }, vm.i18n)}
      <div class="guides-cards">${vm.pages.map((page) => guideCard(page, vm))}</div>
    </div>`
}

export const render = (vm: DocumentationViewModel): Html => {
  const { t } = vm.i18n
  return html`
    <div class="mw-page guides">
      ${
        !vm.page &&
        pageHeader({
          title: t('documentation.home.title', 'Marwen guides'),
          lead: t('documentation.home.subtitle', 'Step-by-step guides to run archery competitions without guessing.'),
        })
      }
      <div class="guides-panes">
        ${sidebar(vm)}
        ${vm.page ? renderGuide(vm, vm.page) : home(vm)}
      </div>
    </div>`
}

export function bind(container: HTMLElement, vm: DocumentationViewModel) {
  // Renders from the state at the time of the call, so the view model has to be changed before it.
  const draw = () => redraw(container, render(vm))

  on(container, 'input', '[data-role=search]', ({ value }) => {
    // This also drops the guides found for a question, so that typing searches all guides again.
    vm.setSearch(value)
    redraw(find(container, 'guides'), guideList(vm))
  })
  on<HTMLFormElement>(container, 'submit', '[data-role=ask]', async (form, event) => {
    // Otherwise the browser would send the form itself and load the page anew.
    event.preventDefault()
    const field = form.elements.namedItem('question') as HTMLInputElement
    // Not awaited yet: askQuestion sets loading before it first waits, so the draw right after it
    // shows that the search is on, and the one after the await shows the outcome.
    const answered = vm.askQuestion(field.value)
    draw()
    await answered
    draw()
    // The next question can be typed at once, even if the button was clicked.
    field.focus()
  })
  on<HTMLElement>(container, 'click', '[data-vote]', async ({ dataset }) => {
    // feedbackSent is set only when the service has taken the vote, so the thanks appear with the
    // redraw after it.
    await vm.sendFeedback(dataset.vote as Vote)
    redraw(find(container, 'answer'), answerBlock(vm))
  })
  // Ticks belong to a guide, so its id goes along with the number of the item.
  on(container, 'change', '[data-item]', ({ dataset }) => vm.ticks.toggle(vm.pageId, Number(dataset.item)))
  // The hash of the address names the guide that is open, so a section is scrolled to instead of
  // linked by its id.
  on<HTMLElement>(container, 'click', '[data-section]', ({ dataset }) =>
    container.querySelector(`#${dataset.section}`)?.scrollIntoView({ behavior: 'smooth' }),
  )
  // The side has different markup on either side of the limit, which a style sheet alone could not
  // change.
  whileShown(container, narrow, 'change', draw)
}
