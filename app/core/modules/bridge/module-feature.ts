/*
 * Turns a discovered module into a feature that the app can list and open like its own screens.
 * Loading fetches the mount function and the page; createViewModel then runs the mount function
 * with a bridge context, render writes the page's markup into a shell, and bind hands that shell
 * to the page. The view made in createViewModel carries context and page functions along, so
 * render and bind work with the same ones. Errors from the module's code on this path go through
 * blame, which puts the module's name before the reason.
 */
import './module-shell.css'
import { messageOf } from '../../errors'
import { failureText } from '../../i18n/failures'
import { inTime } from '../../in-time'
import { isRecord } from '../../records'
import type { FeatureDescriptor, FeatureModule } from '../../ui/feature'
import { html, trustedHtml } from '../../ui/html'
import { hasIcon } from '../../ui/icons/icons'
import { limitStylesTo } from '../module-loader/styles'
import type { DiscoveredModule } from './discovery'
import { createModuleBridgeContext, type ModuleBridgeContext, type ModuleServices } from './module-bridge'
import { moduleFailed } from './module-failures'

/**
 * Render writes this class and bind searches for it, so both must use the same one.
 */
const SHELL = 'im-shell'

/** A module that has not shown its screen by then never will. */
const PATIENCE_MILLISECONDS = 10_000
/**
 * Never shown to anybody: blame recognises a wait that has run out by this ending and tells a
 * translated text instead.
 */
const SILENT = 'The module is silent'

/** The page of a module: markup as text, and a function that takes over the element in which that stands. */
export interface ModulePage<ViewModel = unknown> {
  buildHtml?(vm: ViewModel, app: ModuleBridgeContext): unknown
  mount(place: { root: HTMLElement; vm: ViewModel; app: ModuleBridgeContext }): unknown
}

interface ModuleView extends ModulePage {
  vm: unknown
  context: ModuleBridgeContext
}

/**
 * Finds the page by the first route that names a component: “QuizPage” leads to
 * ./ui/pages/QuizPage and there to mountQuizPage, else to the default export. Routes that are no
 * list count as empty, and empty entries are skipped.
 */
async function loadPage({ id, manifest, load }: DiscoveredModule): Promise<ModulePage> {
  const { default: routes } = await load(manifest.routes ?? './module.routes')
  const components = (Array.isArray(routes) ? routes : []).map((route) => route?.component)
  const component = components.find(Boolean)
  if (!component) throw new Error(`Module ${id} declares no page component in module.routes.`)
  const page = await load(`./ui/pages/${component}`)
  const mount = page[`mount${component}`] ?? page.default
  if (typeof mount !== 'function') throw new Error(`Module ${id}'s ${component} does not export mount${component}().`)
  return { mount: mount as ModulePage['mount'], buildHtml: page.buildHtml as ModulePage['buildHtml'] }
}

/** The screen of a module. Whatever fails in it, or never answers, is told with the module's name. */
export function buildModuleFeature(module: DiscoveredModule, services: ModuleServices): FeatureDescriptor {
  const { id, manifest } = module
  // A function, so that the name is looked up when something fails, in the language of that
  // moment.
  const name = () => services.i18n.t(`nav.module.${id}`, manifest.name || id)

  // Always throws, and keeps the first error as the cause. “no luck” becomes “The module “Quiz”
  // has failed: no luck”.
  function blame(error: unknown): never {
    const { t } = services.i18n
    throw new Error(
      messageOf(error).endsWith(SILENT)
        ? t('modules.silent', { name: name() }, 'The module “{name}” does not answer.')
        : moduleFailed(name(), failureText(error, services.i18n), services.i18n),
      { cause: error },
    )
  }
  // Loading and createViewModel each get the full time. Running out ends only the waiting, not the
  // work itself.
  const answered = <Answer>(work: Promise<Answer>) => inTime(work, PATIENCE_MILLISECONDS, SILENT).catch(blame)

  async function load(): Promise<FeatureModule<ModuleView>> {
    module.loadStyles()
    const [{ mountModule }, page] = await Promise.all([
      module.load(manifest.entry ?? './module.mount'),
      loadPage(module),
    ])
    if (typeof mountModule !== 'function') throw new Error(`Module ${id} does not export mountModule().`)

    return {
      createViewModel: () => answered(createView(mountModule as (app: ModuleBridgeContext) => unknown, page)),
      render({ buildHtml, vm, context }) {
        try {
          // As much as to let the module run, its user trusts it to write its own markup.
          return html`<div class="${SHELL}" data-module="${id}">${buildHtml && trustedHtml(String(buildHtml(vm, context)))}</div>`
        } catch (error) {
          return blame(error)
        }
      },
      bind(content, { mount, vm, context }) {
        // Has to come after the markup is in place, as sheets count only while an element with
        // their module's id is in the document. Before mount, it also holds when mount throws.
        limitStylesTo(content)
        try {
          mount({ root: content.querySelector<HTMLElement>(`:scope > .${SHELL}`) ?? content, vm, app: context })
        } catch (error) {
          blame(error)
        }
      },
    }
  }

  // Runs for each view model, so each gets a context of its own. An answer of { vm: 'Anna' } gives
  // “Anna”; one without a vm, such as “Ben”, is the view model itself.
  async function createView(mountModule: (app: ModuleBridgeContext) => unknown, page: ModulePage): Promise<ModuleView> {
    const context = createModuleBridgeContext({ moduleId: id, ...services })
    const mounted = await mountModule(context)
    return { ...page, context, vm: isRecord(mounted) && mounted.vm ? mounted.vm : mounted }
  }

  return {
    id: `module:${id}`,
    path: `/modules/${id}`,
    navLabel: `nav.module.${id}`,
    navLabelFallback: manifest.name || id,
    navSection: 'primary',
    navGroup: 'modules',
    navOrder: 500,
    iconName: hasIcon(id) ? id : 'modules',
    load: () => answered(load()),
  }
}
