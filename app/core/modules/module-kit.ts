// What the modules that come along share.
import { redraw } from '../ui/dom'
import { type Html, html } from '../ui/html'
import { openConfirmDialog } from '../ui/modal/dialogs'
import type { ModuleBridgeContext } from './bridge/module-bridge'

type Patch<State> = { [Name in keyof State]?: State[Name] | undefined }

/** The state of a page. `derive` adds what follows from the rest; `changed` hears first of what a change has brought. */
export function createStore<State extends object>(
  first: State,
  {
    derive = (state) => state,
    changed,
  }: { derive?: (state: State) => State; changed?: (patch: Patch<State>) => void } = {},
) {
  let state = derive(first)
  const listeners = new Set<(state: State) => void>()
  return {
    getState: () => state,
    setState(patch: Patch<State>, { silent = false } = {}) {
      state = derive({ ...state, ...patch })
      changed?.(patch)
      if (!silent) for (const listener of listeners) listener(state)
    },
    subscribe(listener: (state: State) => void): () => void {
      listeners.add(listener)
      return () => void listeners.delete(listener)
    },
  }
}
/** Does something for a page, which shows meanwhile that it is busy, and afterwards what has failed. */
export async function work<State extends { error: string | null }>(
  store: { setState(patch: Patch<State>): void },
  busy: 'isBusy' | 'isLoading',
  run: () => Promise<Patch<State>>,
  tell: (error: unknown) => string,
) {
  const show = (patch: object) => store.setState(patch)
  show({ [busy]: true, error: null })
  try {
    show({ ...(await run()), [busy]: false })
  } catch (error) {
    show({ [busy]: false, error: tell(error) })
  }
}

export type KeyValueStorage = Pick<Storage, 'getItem' | 'setItem'>

/** A small value that outlives the visit: in what the host offers for that, else in the browser's storage. */
export function keptValue<Value>(key: string, read: (stored: unknown) => Value, storage?: KeyValueStorage) {
  return {
    get(): Value {
      try {
        return read(JSON.parse((storage ?? localStorage).getItem(key) ?? 'null'))
      } catch {
        return read(null)
      }
    },
    set(value: Value) {
      try {
        ;(storage ?? localStorage).setItem(key, JSON.stringify(value))
      } catch {
        // It then lasts as long as the visit.
      }
    },
  }
}

export interface PagePlace<ViewModel> {
  root: HTMLElement
  vm?: ViewModel
  app: ModuleBridgeContext
}

/** Under which a module registers its view model among the services of its visit. */
const viewModelId = (moduleId: string) => `${moduleId}.vm`

/** Tells the host what a module brings, and gives its page what it works with. */
export async function enter<ViewModel>(
  app: ModuleBridgeContext,
  id: string,
  {
    texts,
    namespace = id,
    routes,
  }: {
    /** `import.meta.glob('./i18n/*.json', { import: 'default' })` */
    texts: Parameters<ModuleBridgeContext['i18n']['addNamespace']>[1]
    /** How the keys of its texts begin. */
    namespace?: string
    routes: readonly { path: string; labelKey: string }[]
  },
  createViewModel: () => ViewModel | Promise<ViewModel>,
) {
  await app.i18n.addNamespace(namespace, texts)
  for (const route of routes) {
    app.routes.register(route)
    app.menu.register({ id, label: app.t(route.labelKey), route: route.path })
  }
  const vm = await createViewModel()
  app.services.register(viewModelId(id), vm)
  return { vm }
}

/**
 * Draws a page whenever its store has changed. `listen` binds its controls, with a signal that ends that; so does the
 * function that comes back.
 */
export function mountPage<ViewModel extends { store: { subscribe(listener: () => void): () => void } }>(
  { root, vm, app }: PagePlace<ViewModel>,
  moduleId: string,
  buildHtml: (vm: ViewModel, app: ModuleBridgeContext) => Html,
  listen: (vm: ViewModel, options: { signal: AbortSignal }) => void,
): () => void {
  const shown = vm ?? (app.services.get(viewModelId(moduleId)) as ViewModel | null)
  if (!shown) {
    const text = app.t('app.errors.moduleUnavailable', 'This module cannot be shown here.')
    redraw(root, html`<p class="mw-alert mw-alert--danger" role="alert">${text}</p>`)
    return () => {}
  }
  const draw = () => redraw(root, buildHtml(shown, app))
  const bound = new AbortController()
  const unsubscribe = shown.store.subscribe(draw)
  draw()
  listen(shown, { signal: bound.signal })
  return () => {
    unsubscribe()
    bound.abort()
  }
}

/** Asks before something is gone for good. */
export const confirmClearing = ({ i18n }: Pick<ModuleBridgeContext, 'i18n'>, title: string, message: string) =>
  openConfirmDialog({ i18n, title, message, confirmLabel: i18n.t('modules.clear', 'Clear'), danger: true })

/** Figures one below the other, each after what it counts. */
export const figuresTable = (figures: readonly (readonly [label: string, figure: number])[]): Html => html`
  <table class="mw-table mw-table--across">
    <tbody>
      ${figures.map(([label, figure]) => html`<tr><th scope="row">${label}</th><td class="mw-num">${figure}</td></tr>`)}
    </tbody>
  </table>`
