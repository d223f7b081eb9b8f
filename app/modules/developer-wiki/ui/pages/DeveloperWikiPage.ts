/*
 * Draws the wiki as two panes, a searchable menu and one section, and handles its clicks.
 * `buildHtml` works out everything from the search text and the chosen id in the store. The
 * listeners write those two values back and leave the markup alone, so what is shown follows from
 * the store.
 */
import copyIcon from 'lucide-static/icons/copy.svg?raw'
import type { ModuleBridgeContext } from '../../../../core/modules/bridge/module-bridge'
import { mountPage, type PagePlace } from '../../../../core/modules/module-kit'
import { copyText } from '../../../../core/ui/copy-text'
import { on } from '../../../../core/ui/dom'
import { type Html, html } from '../../../../core/ui/html'
import { icon } from '../../../../core/ui/icons/icons'
import { pageHeader } from '../../../../core/ui/page-header'
import { searchField } from '../../../../core/ui/search-field'
import { type Step, searchSections, type WikiSection, wikiSections } from '../../domain/sections'
import type { mountModule } from '../../module.mount'

/**
 * Taken from what `mountModule` gives, so a change to the store there is checked here.
 */
type DeveloperWiki = Awaited<ReturnType<typeof mountModule>>['vm']

/** What stands between ` signs is code. */
const marked = (text: string) =>
  text.split('`').map((part, index) => (index % 2 ? html`<code>${part}</code>` : html`${part}`))

/**
 * The button must come directly after the `pre`, because the copy handler takes its text from the
 * element before the button. The `tabindex` lets somebody without a mouse reach the code and
 * scroll it.
 */
const renderCode = (code: string, { t }: ModuleBridgeContext): Html => html`
  <div class="wiki-code">
    <pre tabindex="0">${code}</pre>
    <button class="mw-btn mw-btn--secondary mw-btn--small" type="button" data-action="copy">${icon(copyIcon)}${t('developer-wiki.page.copy', 'Copy')}</button>
  </div>`

const renderStep = (step: Step, app: ModuleBridgeContext): Html =>
  typeof step === 'string'
    ? html`<li>${marked(step)}</li>`
    : html`<li>${marked(step.text)}${renderCode(step.code, app)}</li>`

const renderSection = (section: WikiSection, app: ModuleBridgeContext): Html => {
  // Missing lists become empty ones, so the checks on their length below leave out the `ol` or
  // `ul` altogether.
  const { titleKey, title, body = [], steps = [], checklist = [], code } = section
  return html`
    <article class="mw-card wiki-section" lang="en">
      <h2 class="mw-card__title">${app.t(titleKey, title)}</h2>
      ${body.map((paragraph) => html`<p>${marked(paragraph)}</p>`)}
      ${steps.length > 0 && html`<ol>${steps.map((step) => renderStep(step, app))}</ol>`}
      ${checklist.length > 0 && html`<ul class="wiki-checklist">${checklist.map((point) => html`<li>${marked(point)}</li>`)}</ul>`}
      ${code && renderCode(code, app)}
    </article>`
}

export function buildHtml({ store }: DeveloperWiki, app: ModuleBridgeContext): Html {
  const { t } = app
  // Both values are read anew at each drawing; nothing is remembered between two of them.
  const { query, activeSectionId } = store.getState()
  const found = searchSections(query)
  // Takes the chosen section if the search has found it, else the first hit, else the first
  // section of all. With `lab` chosen, a search for `certificate` shows the certification, since
  // the Lab's text lacks the word. The store still holds `lab`, so clearing the search brings it
  // back.
  const shown = found.find(({ id }) => id === activeSectionId) ?? found[0] ?? wikiSections[0]!
  return html`
    <div class="mw-page">
      ${pageHeader({
        title: t('developer-wiki.page.title', 'Write a module'),
        lead: t('developer-wiki.page.description', 'How the tools under “Modules” are made, and how to add your own.'),
      })}
      <div class="wiki-panes">
        <div class="mw-stack">
          ${searchField(t('developer-wiki.page.searchPlaceholder', 'Search'), query)}
          <nav aria-label="${t('developer-wiki.page.sections', 'Sections')}">
            ${found.map(
              ({ id, titleKey, title, level }) => html`
                <button class="mw-list__item" type="button" data-section="${id}" ${id === shown.id && html`aria-current="true"`}>
                  <span class="mw-list__text">${t(titleKey, title)}</span>
                  <span class="mw-muted" lang="en">${level}</span>
                </button>`,
            )}
            ${!found.length && html`<p class="mw-muted">${t('app.emptyState.noResult', 'No result.')}</p>`}
          </nav>
        </div>
        ${renderSection(shown, app)}
      </div>
    </div>`
}

/**
 * The listeners sit on `root` and pick their elements by selector, not on the buttons themselves,
 * which `buildHtml` writes anew.
 */
export const mountDeveloperWikiPage = (place: PagePlace<DeveloperWiki>) =>
  mountPage(place, 'developer-wiki', buildHtml, ({ store }, options) => {
    const { root, app } = place
    on<HTMLElement>(
      root,
      'click',
      '[data-section]',
      ({ dataset }) => store.setState({ activeSectionId: dataset.section }),
      options,
    )
    // Changes the query alone. The chosen id stays, even when the search hides its section.
    on(root, 'input', '[data-role=search]', ({ value }) => store.setState({ query: value }), options)
    on<HTMLElement>(
      root,
      'click',
      '[data-action=copy]',
      async (button) => {
        // The text content of the `pre` is the plain code, without the escapes of the markup.
        // Whatever fails in copying ends in the message below.
        try {
          await copyText(button.previousElementSibling!.textContent!)
          app.notify.success(app.t('developer-wiki.page.copied', 'Copied.'))
        } catch {
          app.notify.error(app.t('developer-wiki.page.notCopied', 'Unable to copy code.'))
        }
      },
      options,
    )
  })
