/*
 * Puts the console's screen together and redraws it whenever something it shows has changed.
 * render lays out an empty panel, the scan panel and the tab bar; bind attaches the listeners once
 * and then draws. Each draw settles the place first, then shows the panel of the open tab, fills
 * it and marks its button. Scanning has a panel of its own, so redrawing the other tabs leaves its
 * video alone.
 */
import { pageHeader } from '../../core/ui/page-header'
import './zedazire.css'
import liveIcon from 'lucide-static/icons/activity.svg?raw'
import moreIcon from 'lucide-static/icons/ellipsis.svg?raw'
import infoIcon from 'lucide-static/icons/info.svg?raw'
import scoreIcon from 'lucide-static/icons/pencil.svg?raw'
import scanIcon from 'lucide-static/icons/scan-line.svg?raw'
import type { Translator } from '../../core/i18n/i18n'
import { find, on, redraw, whileShown } from '../../core/ui/dom'
import { type Html, html } from '../../core/ui/html'
import { icon } from '../../core/ui/icons/icons'
import { lockScope } from '../../core/ui/lock/lock-scope'
import { bindLive, renderLive } from './live.view'
import { bindMore, renderInfos, renderMore } from './more.view'
import { QUALIFICATION } from './phases'
import type { Tab } from './place'
import { bindScan, renderScan } from './scan.view'
import { bindScoring, renderScoring } from './scoring.view'
import { createZedazireViewModel, type ZedazireViewModel } from './zedazire.vm'

export const createViewModel = createZedazireViewModel

function renderTabs(selected: Tab, { t }: Translator): Html {
  const tabs: [Tab, string, string][] = [
    ['live', t('zedazire.tabs.live', 'Live'), liveIcon],
    ['scoring', t('zedazire.tabs.scoring', 'Scoring'), scoreIcon],
    ['scan', t('zedazire.tabs.scan', 'Scan'), scanIcon],
    ['infos', t('zedazire.tabs.infos', 'Infos'), infoIcon],
    ['more', t('zedazire.tabs.more', 'More'), moreIcon],
  ]
  return html`${tabs.map(
    ([tab, label, image]) => html`
      <button class="is-${tab}" type="button" data-tab="${tab}" ${tab === selected && html`aria-current="page"`}>${icon(image)}<span>${label}</span></button>`,
  )}`
}

export function render(vm: ZedazireViewModel): Html {
  const { i18n } = vm
  // The panel and the tab bar start empty and get their content from the first draw in bind. The
  // scan panel is filled here, once, and starts hidden.
  return html`
    <div class="mw-page mw-standing zedazire">
      ${pageHeader({ title: i18n.t('zedazire.title', 'ZedazIre') })}
      <div class="zedazire-panel" data-role="panel" ${lockScope(vm.tournamentId, QUALIFICATION)}></div>
      <div class="zedazire-panel" data-role="scan" hidden>${renderScan(vm)}</div>
      <nav class="zedazire-tabs" data-role="tabs" aria-label="${i18n.t('zedazire.title', 'ZedazIre')}"></nav>
    </div>`
}

export function bind(container: HTMLElement, vm: ZedazireViewModel) {
  const screen = container.querySelector<HTMLElement>('.zedazire')!
  const panel = find(screen, 'panel')
  const scanPanel = find(screen, 'scan')
  // The binders find their elements or listen on the panels, so they run on the rendered screen
  // and before the first draw, which uses what two of them return.
  const card = bindScoring(panel, vm)
  const scan = bindScan(scanPanel, vm)
  bindLive(panel, vm)
  bindMore(panel, vm)
  on(screen, 'click', '[data-tab]', ({ dataset }) => vm.openTab(dataset.tab as Tab))

  // The scan tab has no entry, as its content is not drawn from here. For it the shared panel is
  // emptied.
  const contents: Partial<Record<Tab, () => Html>> = {
    live: () => renderLive(vm),
    scoring: () => renderScoring(vm),
    infos: () => renderInfos(vm),
    more: () => renderMore(vm),
  }

  function draw() {
    // What was asked for is opened before the place is kept and read, so a place that this changes
    // is the one that is stored and drawn.
    vm.openAsked()
    vm.keepPlace()
    const { tab } = vm.place
    const hasCard = tab === 'scoring' && vm.cards.card() !== undefined
    screen.classList.toggle('has-card', hasCard)
    panel.hidden = tab === 'scan'
    scanPanel.hidden = tab !== 'scan'
    // begin runs before the redraw and focus after it, because the card's fields are in the page
    // only then. Without an open card, begin is not called.
    const hasBegun = hasCard && card.begin()
    redraw(panel, contents[tab]?.() ?? html``)
    if (hasBegun) card.focus()
    // This is told of the other tabs too, since leaving the scan tab is what stops the camera.
    scan.draw(tab === 'scan')
    redraw(find(screen, 'tabs'), renderTabs(tab, vm.i18n))
  }

  draw()
  // The same draw answers changes of the view model, of the save service and of the locks, so it
  // must give the right screen from any state and however often it runs.
  vm.onChange(screen, draw)
  vm.follow(screen)
  vm.saveService.onChange(screen, draw)
  whileShown(screen, window, 'mw:locks-changed', draw)
}
