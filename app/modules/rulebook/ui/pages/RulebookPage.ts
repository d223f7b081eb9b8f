/*
 * Draws the rule book from the view model and passes clicks and typing back to it. The chapters
 * and the search narrow the results, and the chosen rule is drawn by renderRule both in its own
 * card and inside its entry in the list. The handlers read the ids from data attributes, so these
 * have to match the selectors at the end. Labels go through t, while the text of the rules stays
 * French and is marked so with lang.
 */
import starIcon from 'lucide-static/icons/star.svg?raw'
import type { ModuleBridgeContext } from '../../../../core/modules/bridge/module-bridge'
import { mountPage, type PagePlace } from '../../../../core/modules/module-kit'
import { on } from '../../../../core/ui/dom'
import { emptyState } from '../../../../core/ui/empty-state'
import { type Html, html } from '../../../../core/ui/html'
import { icon, renderIcon } from '../../../../core/ui/icons/icons'
import { pageHeader } from '../../../../core/ui/page-header'
import { searchField } from '../../../../core/ui/search-field'
import type { RulebookViewModel } from '../../application/rulebook.vm'
import { type FoundRule, getSection } from '../../domain/rulebook'

/**
 * An empty address gives no link, just like a missing one. The rel value keeps the opened page
 * from reaching this one through window.opener.
 */
const openDocument = (address: string | undefined, text: string): Html | undefined =>
  address
    ? html`<a class="mw-btn mw-btn--secondary" href="${address}" target="_blank" rel="noopener noreferrer">${text}</a>`
    : undefined

const pageLabel = (page: number, { t }: ModuleBridgeContext) => t('rulebook.labels.page', { page }, 'Page {page}')

/** The article, or the chapter in which it is to be looked for. */
const placeOf = ({ article, section }: FoundRule, { t }: ModuleBridgeContext) =>
  article || t(`rulebook.${getSection(section).titleKey}`)

/**
 * The page joins the address as a fragment, so for page 22 it ends in #page=22. The test of pdfUrl
 * before it keeps a missing address from turning into the text "undefined#page=22". Without an
 * article the note tells where the chapter begins, in place of the source hint.
 */
function renderRule(rule: FoundRule, { pdfUrl }: RulebookViewModel, app: ModuleBridgeContext): Html {
  const { t } = app
  const { id, page, article, isFavorite, summary, tags } = rule
  return html`
    <p lang="fr">${summary}</p>
    <p class="mw-row" lang="fr">${tags.map((tag) => html`<span class="mw-pill">${tag}</span>`)}</p>
    <p class="mw-muted">${article ? rule.sourceHint : t('rulebook.labels.chapter', { page }, 'Its chapter begins on page {page}.')}</p>
    <div class="mw-row">
      ${openDocument(pdfUrl && `${pdfUrl}#page=${page}`, t('rulebook.actions.openPdfAtPage', { page }, 'Open at page {page}'))}
      <button class="mw-btn mw-btn--ghost" type="button" data-favorite="${id}" aria-pressed="${String(isFavorite)}">${icon(starIcon)}${isFavorite ? t('rulebook.actions.removeFavorite', 'Remove from favourites') : t('rulebook.actions.addFavorite', 'Add to favourites')}</button>
    </div>`
}

/** Beside the list stands the chosen rule; on a phone it unfolds in the list. */
function renderResults(vm: RulebookViewModel, app: ModuleBridgeContext): Html {
  const { t } = app
  const results = vm.getResults()
  // Searches once more over the same state, so the rule shown is one of the results and is missing
  // only when there are none.
  const shown = vm.getSelectedEntry()
  if (!shown) {
    return emptyState({
      icon: renderIcon('rulebook'),
      title: t('rulebook.empty.title', 'No rule found'),
      text: t('rulebook.empty.description', 'Try another word, or all chapters.'),
    })
  }
  // The rule shown and the rule selected can differ. With selectedEntryId still null, the first
  // result fills the card and carries aria-current, but no entry in the list has content until one
  // is clicked. The entries share the name "rule", by which the browser keeps at most one of them
  // open.
  return html`
    <section class="rulebook-results" aria-label="${t('rulebook.results.title', 'Rules')}">
      <p class="mw-muted" role="status">${t('rulebook.results.count', { count: results.length }, 'Rules: {count}')}</p>
      ${results.map(
        (rule) => html`
          <details class="mw-fold" name="rule" data-key="${rule.id}">
            <summary data-rule="${rule.id}" ${rule.id === shown.id && html`aria-current="true"`}>
              <span class="mw-fold__head">
                <span class="mw-fold__title" lang="fr">${rule.title}</span>
                <span class="mw-muted">${placeOf(rule, app)}</span>
              </span>
            </summary>
            <div class="mw-fold__content">${rule.id === vm.state.selectedEntryId && renderRule(rule, vm, app)}</div>
          </details>`,
      )}
    </section>
    <article class="mw-card rulebook-rule">
      <header class="mw-card__header">
        <h2 class="mw-card__title" lang="fr">${shown.title}</h2>
        <p class="mw-card__note">${placeOf(shown, app)}</p>
      </header>
      ${renderRule(shown, vm, app)}
    </article>`
}

export function buildHtml(vm: RulebookViewModel, app: ModuleBridgeContext): Html {
  const { t } = app
  // The number on the favourites button counts all that are kept, whatever the search or chapter.
  const { query, selectedDiscipline, showOnlyFavorites, favorites } = vm.state
  // The id "all" is the value that searchRules takes for no restriction. This entry has no page,
  // which is why the button tests for one before it shows it.
  const chapters = [
    { id: 'all', name: t('rulebook.disciplines.all', 'All chapters') },
    ...vm.sections.map(({ id, titleKey, page }) => ({
      id,
      name: t(`rulebook.${titleKey}`),
      page: pageLabel(page, app),
    })),
  ]
  // ARIA states are words, so the booleans become "true" or "false" through String.
  return html`
    <div class="mw-page rulebook">
      ${pageHeader({
        title: t('rulebook.title', 'Rule book'),
        lead: t(
          'rulebook.description',
          { version: vm.meta.version, pages: vm.meta.pageCount },
          'What the French federation’s regulations settle, and where: {version}, {pages} pages. Only the regulations themselves count.',
        ),
        actions: openDocument(vm.pdfUrl, t('rulebook.actions.openPdf', 'Open the regulations')),
      })}
      <div class="mw-toolbar">
        ${searchField(t('rulebook.search.label', 'Search the rules'), query, t('rulebook.search.placeholder', 'jury, duels, time …'))}
        <button class="mw-btn mw-btn--secondary" type="button" data-action="favorites" aria-pressed="${String(showOnlyFavorites)}">${icon(starIcon)}${t('rulebook.actions.favorites', 'Favourites')} (${favorites.length})</button>
      </div>
      <div class="rulebook-panes">
        <nav class="rulebook-chapters" aria-label="${t('rulebook.sections.title', 'Chapters')}">
          ${chapters.map(({ id, name, ...place }) => html`<button type="button" data-chapter="${id}" aria-pressed="${String(id === selectedDiscipline)}"><span>${name}</span><span class="mw-muted">${'page' in place && place.page}</span></button>`)}
        </nav>
        ${renderResults(vm, app)}
      </div>
    </div>`
}

export const mountRulebookPage = (place: PagePlace<RulebookViewModel>) =>
  mountPage(place, 'rulebook', buildHtml, (vm, options) => {
    const { root } = place
    // The listener stands on the root and matches by selector, so it also serves buttons that are
    // drawn later.
    const listen = (selector: string, act: (data: DOMStringMap) => unknown) =>
      on<HTMLElement>(root, 'click', selector, ({ dataset }) => void act(dataset), options)
    listen('[data-chapter]', ({ chapter }) => vm.selectDiscipline(chapter))
    // The click lands on a summary, so the browser folds the entry by itself; selecting the rule
    // is what gives the entry its content.
    listen('[data-rule]', ({ rule }) => vm.selectEntry(rule!))
    listen('[data-favorite]', ({ favorite }) => vm.toggleFavorite(favorite!))
    // Passed on as it is: the method takes no argument and ignores the dataset.
    listen('[data-action=favorites]', vm.toggleFavoritesFilter)
    // Runs at each input event, so the results follow the typing. The field comes from searchField
    // and has to carry this data-role.
    on(root, 'input', '[data-role=search]', ({ value }) => vm.setQuery(value), options)
  })
