/*
 * Draws the accreditation page with its five tabs and keeps it up to date. `render` gives the
 * first markup; `bind` then attaches the listeners of each part once and redraws the figures and
 * the content whenever the view model or its pictures change. Which tab and whether the card
 * editor is shown come from `vm.place`, so nothing about the current view is stored here.
 */
import './accreditation.css'
import { competitionPage } from '../../core/ui/competition-page'
import { find, leavingOf, on, redraw } from '../../core/ui/dom'
import { type Html, html } from '../../core/ui/html'
import { tabPanel, tabs } from '../../core/ui/tabs'
import type { AccreditationViewModel } from './accreditation.vm'
import { bindCards, renderCards } from './cards.view'
import { bindCategories, renderCategories } from './categories.view'
import { bindEditor, renderEditor } from './editor.view'
import { bindGate, renderGate } from './gate.view'
import { bindPhotos, renderPhotos } from './photos.view'
import type { Tab } from './place'
import { bindPrint, renderPrint } from './print.view'

export { createAccreditationViewModel as createViewModel } from './accreditation.vm'

/**
 * Typed as a record over `Tab`, so a new tab does not compile until it has its content here.
 */
const CONTENTS: Record<Tab, (vm: AccreditationViewModel) => Html> = {
  // An open editor takes the place of the list of models; closing it clears `place.editor` and
  // brings the list back.
  cards: (vm) => (vm.place.editor ? renderEditor(vm.place.editor, vm) : renderCards(vm)),
  categories: renderCategories,
  photos: renderPhotos,
  print: renderPrint,
  gate: renderGate,
}

function renderStats({ state: { people }, i18n: { t } }: AccreditationViewModel): Html {
  // `printed` is a text that is empty while nothing was printed, so its truth is enough to count.
  // Three people, two with photos and one printed, give p 3, ph 2 and pr 1.
  const counts = {
    p: people.length,
    ph: people.filter(({ hasPhoto }) => hasPhoto).length,
    pr: people.filter(({ printed }) => printed).length,
  }
  return html`${t('acc.stats', counts, '{p} {p|person|people} · {ph} {ph|photo|photos} · {pr} {pr|badge|badges} printed')}`
}

/**
 * Used for the first markup and for each redraw, so both stay alike. The `data-key` changes with
 * the tab and marks its content as another element.
 */
function renderContent(vm: AccreditationViewModel): Html {
  const { t } = vm.i18n
  const { tab } = vm.place
  return html`
    ${tabs({
      id: 'accreditation',
      label: t('acc.title', 'Accreditation'),
      selected: tab,
      tabs: [
        { id: 'cards', label: t('acc.tab.cards', 'Badges and bibs') },
        { id: 'categories', label: t('acc.tab.categories', 'Categories and zones') },
        { id: 'photos', label: t('acc.tab.photos', 'Photos') },
        { id: 'print', label: t('acc.tab.print', 'Print') },
        { id: 'gate', label: t('acc.tab.gate', 'Entry control') },
      ],
    })}
    ${tabPanel('accreditation', tab, html`<div class="mw-stack" data-key="${tab}">${CONTENTS[tab](vm)}</div>`)}`
}

export const render = (vm: AccreditationViewModel): Html =>
  competitionPage(
    vm,
    {
      title: vm.i18n.t('acc.title', 'Accreditation'),
      lead: html`<span data-role="stats">${renderStats(vm)}</span>`,
      look: 'mw-page--wide acc',
    },
    html`<div class="mw-stack" data-role="content">${renderContent(vm)}</div>`,
  )

/**
 * Expects the markup of `render` in the container, since it looks up the 'stats' and 'content'
 * elements by role. The parts are bound to the content element whichever tab is open, because that
 * element remains while what is inside it changes.
 */
export function bind(container: HTMLElement, vm: AccreditationViewModel) {
  const content = find(container, 'content')
  const parts = [
    bindCards(content, vm),
    bindEditor(content, vm),
    bindCategories(content, vm),
    bindPhotos(content, vm),
    bindPrint(content, vm),
    bindGate(content, vm),
  ]

  function draw() {
    redraw(find(container, 'stats'), renderStats(vm))
    redraw(content, renderContent(vm))
    // Comes after both redraws, so that a part works on the new markup. Some parts may return no
    // function, hence the `?.`.
    for (const drawPart of parts) drawPart?.()
  }

  on<HTMLElement>(content, 'click', '[data-tab]', ({ dataset }) => vm.open(dataset.tab as Tab))

  // The first markup did not come through `draw`, so the parts get their turn once here.
  for (const drawPart of parts) drawPart?.()
  vm.onChange(container, draw)
  vm.pictures.onChange(container, draw)
  // Leaving the page aborts this signal, and the pictures held for it are let go.
  leavingOf(container).addEventListener('abort', vm.pictures.release)
  vm.follow(container)
  // On a phone, that of a gate stands outside of the window.
  content.querySelector('[role=tab][aria-selected=true]')?.scrollIntoView({ block: 'nearest', inline: 'nearest' })
}
