/*
 * Puts the announcer page together: a fixed frame with title and refresh button, and in it a
 * content part with the tab bar, the time of the reading and the chosen tab. Handlers draw nothing
 * themselves: they hand their values to vm.change or ask for vm.refresh. The callback given to
 * vm.onChange then redraws the content part alone, so the frame stays as it is.
 */
import './speaker.css'
import refreshIcon from 'lucide-static/icons/refresh-cw.svg?raw'
import type { Translate } from '../../core/i18n/i18n'
import { competitionPage } from '../../core/ui/competition-page'
import { find, on, redraw } from '../../core/ui/dom'
import { type Html, html } from '../../core/ui/html'
import { icon } from '../../core/ui/icons/icons'
import { tabPanel, tabs } from '../../core/ui/tabs'
import { renderArcherTab } from './archer-tab'
import { renderFinalsTab } from './finals-tab'
import { renderQualificationTab } from './qualification-tab'
import type { SpeakerViewModel, Tab } from './speaker.vm'

export { createSpeakerViewModel as createViewModel } from './speaker.vm'

const tabNames = (t: Translate): { id: Tab; label: string }[] => [
  { id: 'qualif', label: t('speaker.tab.qualif', 'Qualification') },
  { id: 'finals', label: t('speaker.tab.finals', 'Finals') },
  { id: 'archer', label: t('speaker.tab.archer', 'Archer') },
]

/**
 * The Record type makes the compiler ask for a renderer as soon as Tab gets another value.
 */
const TABS: Record<Tab, (vm: SpeakerViewModel) => Html> = {
  qualif: renderQualificationTab,
  finals: renderFinalsTab,
  archer: renderArcherTab,
}

function renderContent(vm: SpeakerViewModel): Html {
  const { i18n, view } = vm
  const { t } = i18n
  // Tells when the data was last taken over, not when it was drawn: a reading is kept until the
  // participants are replaced. With h23 midnight reads 00:00.
  const time = vm
    .reading()
    .readAt.toLocaleTimeString(i18n.getLocale(), { hour: '2-digit', minute: '2-digit', hourCycle: 'h23' })
  return html`
    <div class="speaker-bar">
      ${tabs({ id: 'speaker', label: t('speaker.title', 'Announcer'), tabs: tabNames(t), selected: view.tab })}
      <span class="mw-muted">${t('speaker.updated', { time }, 'Updated at {time}')}</span>
    </div>
    ${tabPanel('speaker', view.tab, TABS[view.tab](vm))}`
}

export function render(vm: SpeakerViewModel): Html {
  const { t } = vm.i18n
  return competitionPage(
    vm,
    {
      title: t('speaker.title', 'Announcer'),
      look: 'mw-page--wide speaker',
      actions: html`<button class="mw-btn mw-btn--secondary" type="button" data-role="refresh">${icon(refreshIcon)}${t('speaker.refresh', 'Refresh')}</button>`,
    },
    html`<div class="mw-stack" data-role="content">${renderContent(vm)}</div>`,
  )
}

export function bind(container: HTMLElement, vm: SpeakerViewModel) {
  // Looked up once and kept, since redraws change what is inside this element.
  const content = find(container, 'content')
  on(container, 'click', '[data-role=refresh]', () => vm.refresh())
  on(container, 'click', '[data-tab]', ({ dataset }) => vm.change({ tab: dataset.tab as Tab }))
  on<HTMLSelectElement>(container, 'change', '[name=category]', ({ value }) => vm.change({ category: value }))
  // A select gives text, and the options compare strictly with numbers: '8' would leave the option
  // for 8 unselected.
  on<HTMLSelectElement>(container, 'change', '[name=top]', ({ value }) => vm.change({ top: Number(value) }))
  // Typing also drops the chosen archer, whose card would otherwise go on hiding the hits.
  on(container, 'input', '[data-role=search]', ({ value }) => vm.change({ search: value, archerId: 0 }))
  on(container, 'click', '[data-archer]', ({ dataset }) => vm.change({ archerId: Number(dataset.archer) }))

  vm.onChange(container, () => redraw(content, renderContent(vm)))
  vm.follow(container)
}
