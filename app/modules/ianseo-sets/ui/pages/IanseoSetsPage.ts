/*
 * Builds the page with its two tabs and connects the events in it to the view model. Drawing is a
 * plain function of the view model, and each handler changes state first and then draws again.
 * Handlers sit on the root and pick their targets by selector, so they keep working when the
 * content below is replaced. Slower work is drawn twice, once while it runs and once when it is
 * done.
 */
import { find, on, redraw } from '../../../../core/ui/dom'
import { bindForm } from '../../../../core/ui/form/form'
import { type Html, html } from '../../../../core/ui/html'
import { pageHeader } from '../../../../core/ui/page-header'
import { tabPanel, tabs } from '../../../../core/ui/tabs'
import type { IanseoSetsViewModel, Tab } from '../../application/ianseo-sets.vm'
import { renderExport } from '../export-tab'
import { renderFederations } from '../federations-tab'
import { openSet } from '../set-details'

export function buildHtml(vm: IanseoSetsViewModel): Html {
  const { i18n, state, exporter } = vm
  const { t } = i18n
  // These ids go into the address as `tab` and are compared with `state.tab`, so they have to
  // match the values of Tab.
  const names = [
    { id: 'federations', label: t('ianseoSets.tabs.federations', 'Federation sets') },
    { id: 'export', label: t('ianseoSets.tabs.export', 'Export the open competition') },
  ]
  // Only the selected tab's content is built; anything other than 'export' shows the federations.
  return html`
    <div class="mw-page ianseo-sets">
      ${pageHeader({
        title: t('ianseoSets.title', 'Ianseo rule sets'),
        lead: t(
          'ianseoSets.lead',
          'Rule sets of the federations, ready to use in Marwen, and the other way round: your competition as a set that Ianseo can install.',
        ),
      })}
      ${tabs({ id: 'ianseo-sets', label: t('ianseoSets.title', 'Ianseo rule sets'), tabs: names, selected: state.tab })}
      ${tabPanel('ianseo-sets', state.tab, state.tab === 'export' ? renderExport(exporter, i18n) : renderFederations(vm))}
    </div>`
}

export function mountIanseoSetsPage({ root, vm }: { root: HTMLElement; vm: IanseoSetsViewModel }) {
  // The handlers keep using these references later, so the view model has to change its state in
  // place and not replace the object.
  const { state, exporter } = vm
  const draw = () => redraw(root, buildHtml(vm))
  /** Shows that something is at work, then what has come of it. */
  async function drawAround(work: Promise<unknown>) {
    // The work has already begun by the time it is passed in, so this first draw shows what it set
    // before its first wait.
    draw()
    await work
    draw()
  }

  on<HTMLElement>(root, 'click', '[data-tab]', ({ dataset }) => {
    // A change of the theme or the language opens the screen anew.
    history.replaceState(history.state, '', `${location.hash.split('?')[0]}?tab=${dataset.tab}`)
    return drawAround(vm.setTab(dataset.tab as Tab))
  })
  on<HTMLSelectElement>(root, 'change', '[data-role=federation]', ({ value }) => drawAround(vm.selectFederation(value)))
  on<HTMLElement>(root, 'click', '[data-set]', ({ dataset }) => {
    // A button knows just the id of its set, so the groups are flattened to search them all. The
    // buttons were drawn from these same groups, which is why a match is expected.
    const sets = (state.groups ?? []).flatMap(({ sets }) => sets)
    return openSet(vm, sets.find(({ id }) => id === dataset.set)!)
  })

  bindForm(root, exporter.form, {
    draw,
    check: exporter.check,
    change: exporter.rebuild,
    save: exporter.download,
  })
  on(root, 'change', '[data-role=base]', async (input) => {
    const file = input.files![0]
    // A file dialog can leave the input without a file, and then there is nothing to read.
    if (!file) return
    exporter.setBaseManifest(await file.text(), file.name)
    // Emptied so that choosing the same file again counts as a change and fires the event.
    input.value = ''
    draw()
  })
  on(root, 'click', '[data-role=drop-base]', () => {
    exporter.clearBaseManifest()
    draw()
  })
  on<HTMLElement>(root, 'click', '[data-file]', ({ dataset }) => {
    exporter.state.preview = dataset.file!
    draw()
    // Comes after the draw, so that the newly chosen file starts at its top and not where the
    // previous one was scrolled to.
    find(root, 'preview').scrollTo(0, 0)
  })
}
