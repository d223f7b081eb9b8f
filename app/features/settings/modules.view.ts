/*
 * Lists the installed modules with a switch for each, and stores which of them are turned on. The
 * view model holds one array of items that is changed in place: late manifests are filled in,
 * refused modules are taken out, and `turn` sets the switches. `render` draws that array as it
 * stands, and `bind` draws it again after each turn and whenever a late module reports. Turns wait
 * for one another, because each reads the stored choice and then writes a whole new list. The menu
 * follows only after a reload, which the notice offers.
 */
import { inTime } from '../../core/in-time'
import { createListeners } from '../../core/listeners'
import type { ListedModule } from '../../core/modules/bridge/discovery'
import type { ModuleManifest } from '../../core/modules/module-loader/manifest'
import { on, redraw } from '../../core/ui/dom'
import { emptyState } from '../../core/ui/empty-state'
import { type Html, html } from '../../core/ui/html'
import { renderIcon } from '../../core/ui/icons/icons'
import type { ServiceLocator } from '../../core/ui/services'
import { paneHeader } from './pane-parts'

/** Long enough to press what it offers; by then it gives way to the switches below it. */
const NOTICE_MILLISECONDS = 8_000

/** Whoever has answered by then is in the list from the beginning. */
const PATIENCE_MILLISECONDS = 500

/**
 * Without a manifest an item is not drawn, but it still counts when the choice is stored.
 */
interface Item {
  id: string
  enabled: boolean
  /** Nothing until the module has told what it is. */
  manifest?: ModuleManifest
}

export async function createViewModel(locator: ServiceLocator) {
  const { discover, getEnabledIds, setEnabledIds } = locator.get('installedModules')
  const [modules, enabledIds] = await Promise.all([discover(), getEnabledIds()])
  // Until somebody has chosen, all count.
  const items = modules.map(({ id }): Item => ({ id, enabled: enabledIds?.includes(id) ?? true }))
  const listeners = createListeners()
  // The end of the queue of turns. It starts out resolved, so the first turn need not wait.
  let latest: Promise<unknown> = Promise.resolve()

  /** One that is slow or silent holds up none of the others. */
  async function join({ id, found }: ListedModule) {
    const module = await found
    // Looked up after the wait, not before, because modules taken out meanwhile shift the rest:
    // once the second of three is gone, the third is at index 1 instead of 2.
    const place = items.findIndex((item) => item.id === id)
    // An empty answer takes the item out for good, so its id is also left out of the next list
    // that is stored.
    if (module) items[place]!.manifest = module.manifest
    else items.splice(place, 1)
    // While the view model is still being made nobody listens yet; this matters for modules that
    // answer after the list is on the screen.
    listeners.tell()
  }
  // Only the waiting ends when time is up; the joins themselves go on and report later. The empty
  // `catch` lets the pane open with the modules known so far.
  await inTime(Promise.all(modules.map(join)), PATIENCE_MILLISECONDS, 'A module is slow').catch(() => {})

  /** Turns one, over what somebody else may have chosen since the list was read. */
  async function store(id: string, enabled: boolean) {
    const now = await getEnabledIds()
    // The turned module gets its new value, and the others keep what is stored. With quiz, slow
    // and toss and nothing stored, turning quiz off writes slow and toss; with only toss stored,
    // turning quiz on writes quiz and toss.
    const isChosen = (item: { id: string }) => (item.id === id ? enabled : (now?.includes(item.id) ?? true))
    return setEnabledIds(items.filter(isChosen).map((item) => item.id))
  }

  return {
    i18n: locator.get('i18n'),
    toastService: locator.get('toastService'),
    items,
    onChange: listeners.add,
    async turn(id: string, enabled: boolean) {
      const item = items.find((one) => one.id === id)!
      // Set before anything is stored, so that a redraw in the meantime, such as for a late
      // module, shows the switch as it was pressed.
      item.enabled = enabled
      // Each change begins with what the one before it has left.
      const turning = latest.catch(() => {}).then(() => store(id, enabled))
      latest = turning
      try {
        const chosen = await turning
        // Takes over what was really stored, but only if no later turn is waiting. If quiz and
        // then toss are turned off quickly, the answer to the first still contains toss and would
        // switch it back on for a moment.
        if (turning === latest) for (const one of items) one.enabled = chosen.includes(one.id)
      } catch (error) {
        // Puts the switch back and passes the error on, so that `bind` can report it and draw the
        // old position.
        item.enabled = !enabled
        throw error
      }
    },
  }
}
type ViewModel = Awaited<ReturnType<typeof createViewModel>>

const renderModule = (
  id: string,
  { name, description, version }: ModuleManifest,
  enabled: boolean,
  { t }: ViewModel['i18n'],
) => html`
  <li class="mw-list__item" data-key="${id}">
    <span class="mw-list__text">
      <span class="mw-list__title">${t(`nav.module.${id}`, name)} ${version && html`<span class="mw-muted">v${version}</span>`}</span>
      ${description && html`<span class="mw-muted">${t(`settings.modules.notes.${id}`, description)}</span>`}
    </span>
    <label class="mw-check">
      <input type="checkbox" role="switch" data-role="module-toggle" data-id="${id}" ${enabled && html`checked`}>
      <span class="mw-visually-hidden">${t(`nav.module.${id}`, name)}: </span>${t('settings.modules.enable', 'Enabled')}
    </label>
  </li>`

/**
 * The empty state depends on the number of items, not of manifests: while a module is still
 * silent, the list appears without it instead of a claim that there are no modules.
 */
export const render = ({ i18n, items }: ViewModel): Html => html`
  ${paneHeader(
    i18n.t('settings.modules.title', 'Installed modules'),
    i18n.t(
      'settings.modules.subtitle',
      'Turn on modules dropped into this install’s modules/ directory. They then appear in the main menu.',
    ),
  )}
  <section class="mw-card">
    ${
      items.length
        ? html`<ul class="mw-list">${items.map(({ id, manifest, enabled }) => manifest && renderModule(id, manifest, enabled, i18n))}</ul>`
        : emptyState({
            icon: renderIcon('modules'),
            title: i18n.t('settings.modules.empty', 'No module found under modules/.'),
            level: 3,
          })
    }
  </section>`

export function bind(pane: HTMLElement, vm: ViewModel) {
  const { i18n, toastService } = vm
  const { t } = i18n
  let notice: number | null = null
  // A late module changes the items without any event in the pane, so this is what brings it onto
  // the screen.
  vm.onChange(pane, () => redraw(pane, render(vm)))

  /** One at a time: several would cover the list. */
  function tell(message: string) {
    const action = { label: t('settings.modules.reload', 'Reload'), run: () => location.reload() }
    const shown = toastService.success({ message, action, duration: NOTICE_MILLISECONDS })
    // The new notice is shown first and the earlier one dismissed afterwards. Should both have the
    // same number, dismissing would remove the one just shown, hence the second comparison.
    if (notice !== null && notice !== shown) toastService.dismiss(notice)
    notice = shown
  }

  on(pane, 'change', '[data-role=module-toggle]', async ({ dataset, checked }) => {
    try {
      await vm.turn(dataset.id!, checked)
      tell(
        checked
          ? t('settings.modules.feedback.enabled', 'Module enabled. Reload the app to see it in the menu.')
          : t('settings.modules.feedback.disabled', 'Module disabled. Reload the app to remove it from the menu.'),
      )
    } catch (error) {
      toastService.error(error as Error)
    }
    // Needed after a failure as well: the browser has already moved the checkbox, and drawing from
    // the items moves it back.
    redraw(pane, render(vm))
  })
}
