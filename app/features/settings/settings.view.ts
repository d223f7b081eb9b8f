import './settings.css'
import foldIcon from 'lucide-static/icons/chevron-down.svg?raw'
import { sendPageEvent } from '../../core/page-events'
import { on } from '../../core/ui/dom'
import type { FeatureModule, ScreenContext } from '../../core/ui/feature'
import { type Html, html } from '../../core/ui/html'
import { icon } from '../../core/ui/icons/icons'
import { pageHeader } from '../../core/ui/page-header'
import type { ServiceLocator } from '../../core/ui/services'
import { offeredPanes, paneAt, type SettingsPane } from './panes'

interface SettingsViewModel {
  panes: SettingsPane[]
  pane: SettingsPane
  /** The code of the pane, and what it has read. */
  module: FeatureModule
  content: unknown
  /** On a phone, whether the panes to choose from stand there. */
  isUnfolded: boolean
}

const PROFILE = '/profile'

/** Older links look here for one's own account. */
const leadsToProfile = (locator: ServiceLocator) =>
  new URLSearchParams(location.hash.split('?')[1]).get('section') === 'account' &&
  locator.get('router').accessTo(PROFILE) === 'open'

/**
 * Tells where a reload leads, without a navigation. That is before anything is read: until then, the user may have
 * opened another pane.
 */
function nameInAddress({ id }: SettingsPane) {
  if (location.hash.split('?')[0] === '#/settings') {
    history.replaceState(history.state, '', `#/settings?section=${id}`)
  }
}

export async function createViewModel(locator: ServiceLocator): Promise<SettingsViewModel> {
  // In its place, so that the way back does not lead here again.
  if (leadsToProfile(locator)) location.replace(`#${PROFILE}`)
  const panes = offeredPanes(locator.get('runtime'), locator.get('featureAccessService'))
  const pane = paneAt(location.hash, panes)
  nameInAddress(pane)
  const module = await pane.load()
  return { panes, pane, module, content: await module.createViewModel(locator), isUnfolded: false }
}

/** A column beside the pane; on a phone, a list that unfolds from the name of the open one. */
function navigation({ panes, pane, isUnfolded }: SettingsViewModel, { i18n: { t } }: ScreenContext): Html {
  return html`
    <nav class="settings-nav" aria-label="${t('settings.navAria', 'Settings sections')}">
      <button class="settings-nav__open mw-btn mw-btn--secondary" type="button" aria-expanded="${String(isUnfolded)}" aria-controls="settings-panes">
        ${pane.name(t)}${icon(foldIcon)}
      </button>
      <ul id="settings-panes">
        ${panes.map(
          ({ id, name, note }) => html`
            <li>
              <a class="settings-nav__pane" href="#/settings?section=${id}" ${id === pane.id && html`aria-current="page"`}>
                <strong>${name(t)}</strong><span>${note(t)}</span>
              </a>
            </li>`,
        )}
      </ul>
    </nav>`
}

export const render = (vm: SettingsViewModel, context: ScreenContext): Html => html`
  <div class="mw-page settings">
    ${pageHeader({ title: context.i18n.t('nav.settings', 'Settings') })}
    ${vm.panes.length > 1 && navigation(vm, context)}
    <div class="settings-pane" data-role="pane">${vm.module.render(vm.content, context)}</div>
  </div>`

/** The panes draw themselves from what they have read and what was typed: nothing of that is lost to another look. */
export const isDrawnWhole = true

export function bind(container: HTMLElement, vm: SettingsViewModel) {
  const { module, content } = vm
  const opener = container.querySelector<HTMLElement>('.settings-nav__open')
  function unfold(isUnfolded: boolean) {
    vm.isUnfolded = isUnfolded
    opener!.setAttribute('aria-expanded', String(isUnfolded))
  }

  on(container, 'click', '.settings-nav__open', () => unfold(!vm.isUnfolded))
  on<HTMLElement>(container, 'click', '.settings-nav__pane', (link) => {
    if (link.ariaCurrent) sendPageEvent('marwen:route-retry')
    if (opener?.offsetParent) {
      unfold(false)
      opener.focus()
    }
    window.scrollTo(0, 0)
  })
  module.bind?.(container.querySelector<HTMLElement>('.settings-pane')!, content)
}
