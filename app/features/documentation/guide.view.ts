/*
 * Turns one guide page into the markup of its article. renderGuide puts the parts together in
 * reading order: path back, header, list of contents, sections, checklist, links to features and
 * neighbouring guides. The page brings the texts, while the view model brings the translations,
 * the ticks, the open routes and the neighbours. The optional parts return nothing when they would
 * be empty, so no heading stands without content. Nothing here listens to events; buttons and
 * checkboxes carry data attributes that tell which section or item they belong to.
 */
import type { I18n } from '../../core/i18n/i18n'
import type { GuideBlock, GuidePage, GuideSection } from '../../core/services/doc.service'
import { type Html, html } from '../../core/ui/html'
import type { DocumentationViewModel } from './documentation.vm'
import { readingTimeOf } from './guides'

/**
 * The id is encoded because it sits in a query inside the hash: "a&b" becomes
 * "#/documentation?page=a%26b" and stays one value.
 */
export const guideAddress = (id: string) => `#/documentation?page=${encodeURIComponent(id)}`

/** From here on, a list of contents helps. */
const MANY_SECTIONS = 3

/**
 * The ending of the alert class for a block type. A type that is missing here is drawn as neutral
 * by infoBlock, so a new type needs an entry both here and among the labels there.
 */
const TONES: Record<string, string> = {
  tip: 'info',
  warning: 'warning',
  important: 'info',
  bestPractice: 'success',
  mistake: 'danger',
  advanced: 'neutral',
  mvp: 'success',
}

/** Something that stands out from the text around it. */
export function infoBlock({ type = 'tip', content }: GuideBlock, { t }: I18n): Html {
  // Built on each call because the words come from the translator that was passed in.
  const labels: Record<string, string> = {
    tip: t('documentation.block.tip', 'Tip'),
    warning: t('documentation.block.warning', 'Warning'),
    important: t('documentation.block.important', 'Important'),
    bestPractice: t('documentation.block.bestPractice', 'Best practice'),
    mistake: t('documentation.block.mistake', 'Common mistake'),
    advanced: t('documentation.block.advanced', 'Advanced'),
    mvp: t('documentation.block.mvp', 'Quick win'),
  }
  // An unknown type still gets drawn: "note" would have the neutral tone and the label of a tip. A
  // block without a type is a tip in both respects, through the default of the parameter.
  return html`
    <p class="mw-alert mw-alert--${TONES[type] ?? 'neutral'} guides-block"><span><strong>${labels[type] ?? labels.tip}</strong> ${content}</span></p>`
}

/**
 * Counts from one, so index 0 gives "guide-section-1". The sections and the buttons in the list of
 * contents both take their id from here and must go on doing so, or the buttons point at nothing.
 */
const sectionId = (index: number) => `guide-section-${index + 1}`

/**
 * Plain tips become blocks without a type, which infoBlock shows as tips. They follow the
 * section's own blocks, whatever their order in the data. A picture needs a source, and its
 * caption is optional.
 */
const renderSection = (
  { title, content, image, blocks = [], tips = [] }: GuideSection,
  index: number,
  i18n: I18n,
): Html => html`
  <section class="guides-section" id="${sectionId(index)}">
    <h2><span class="guides-section__number mw-muted">${index + 1}</span> ${title}</h2>
    <p>${content}</p>
    ${
      image?.src &&
      html`
        <figure>
          <img src="${image.src}" alt="${image.alt}" loading="lazy">
          ${image.caption && html`<figcaption class="mw-muted">${image.caption}</figcaption>`}
        </figure>`
    }
    ${[...blocks, ...tips.map((content): GuideBlock => ({ content }))].map((block) => infoBlock(block, i18n))}
  </section>`

/**
 * A tick belongs to the position of an item, not to its text: putting a new item first would hand
 * the tick of item 0 to the newcomer. The ticks are looked up under the view model's pageId, so
 * the page passed in has to be that same guide.
 */
function renderChecklist({ ticks, pageId, i18n: { t } }: DocumentationViewModel, { checklist = [] }: GuidePage) {
  if (!checklist.length) return
  return html`
    <section class="mw-card guides-checklist">
      <h2 class="mw-card__title">${t('documentation.checklist.title', 'Before moving on')}</h2>
      ${checklist.map(
        ({ label }, index) => html`
          <label class="mw-check">
            <input type="checkbox" data-item="${index}" ${ticks.has(pageId, index) && html`checked`}><span>${label}</span>
          </label>`,
      )}
    </section>`
}

/**
 * Routes that are not open to the user are dropped first, and the heading goes with them if none
 * is left. A route is written without its hash sign, which the link adds.
 */
function renderRoutes({ isOpen, i18n: { t } }: DocumentationViewModel, { relatedRoutes = [] }: GuidePage) {
  const open = relatedRoutes.filter(({ route }) => isOpen(route))
  if (!open.length) return
  return html`
    <section class="mw-stack">
      <h2 class="mw-card__title">${t('documentation.related.title', 'Open the matching feature')}</h2>
      <div class="mw-row">${open.map(({ route, label }) => html`<a class="mw-btn mw-btn--secondary" href="#${route}">${label}</a>`)}</div>
    </section>`
}

/**
 * The first guide has no previous one. An empty span then takes that place, so that the link to
 * the next guide remains the second child of the row.
 */
function renderFooter({ getAdjacentPages, i18n: { t } }: DocumentationViewModel) {
  const { prev, next } = getAdjacentPages()
  if (!prev && !next) return
  return html`
    <nav class="guides-footer" aria-label="${t('documentation.nav.more', 'Other guides')}">
      ${prev ? html`<a class="mw-card" href="${guideAddress(prev.id)}"><span class="mw-muted">← ${t('documentation.nav.prev', 'Previous')}</span><strong>${prev.title}</strong></a>` : html`<span></span>`}
      ${next && html`<a class="mw-card" href="${guideAddress(next.id)}"><span class="mw-muted">${t('documentation.nav.next', 'Next')} →</span><strong>${next.title}</strong></a>`}
    </nav>`
}

/**
 * Three sections bring a list of contents, two do not. Its entries are buttons because the hash of
 * the address already names the page: a link to "#guide-section-2" would replace it.
 */
export function renderGuide(vm: DocumentationViewModel, page: GuidePage): Html {
  const { t } = vm.i18n
  const { title, summary, eyebrow, sections = [] } = page
  return html`
    <article class="guides-content guides-page">
      <nav class="mw-muted"><a href="#/documentation">${t('documentation.nav.home', 'Documentation')}</a> › ${title}</nav>
      <header class="mw-stack">
        <p class="mw-muted">${eyebrow || t('documentation.page.eyebrow', 'Step by step')} · ${t('documentation.reading.minutes', { n: readingTimeOf(page) }, '{n} min read')}</p>
        <h1 class="mw-page__title" tabindex="-1" data-role="title">${title}</h1>
        <p class="guides-lead">${summary}</p>
      </header>
      ${
        sections.length >= MANY_SECTIONS &&
        html`
          <nav class="mw-card mw-card--secondary" aria-label="${t('documentation.toc.title', 'On this page')}">
            <p class="mw-card__title">${t('documentation.toc.title', 'On this page')}</p>
            <ol class="guides-contents">
              ${sections.map((section, index) => html`<li><button type="button" data-section="${sectionId(index)}">${section.title}</button></li>`)}
            </ol>
          </nav>`
      }
      ${sections.map((section, index) => renderSection(section, index, vm.i18n))}
      ${renderChecklist(vm, page)}
      ${renderRoutes(vm, page)}
      ${renderFooter(vm)}
    </article>`
}
