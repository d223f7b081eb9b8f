import type { PageConfig, Runtime } from '../config'
import type { FeatureName } from '../engine/access/roles'
import type { I18n } from '../i18n/i18n'
import type { Html } from './html'
import type { IconName } from './icons/icons'
import type { ServiceLocator } from './services'

type NavSection = 'primary' | 'system'
export type NavGroup = 'prepare' | 'day' | 'more' | 'modules'

/** What a menu entry may depend on besides the user's rights. */
export interface NavConditions {
  canManageUsers: boolean
  /** On the selected competition. */
  managesTeam: boolean
}

/** How a screen declares itself: where it lives, how the menu lists it, who may open it. */
export interface FeatureDescriptor {
  id: string
  /** Address in the location's hash. */
  path: string
  /** Older addresses that lead here. */
  aliases?: string[]
  /** Translation key of the screen's name. */
  navLabel: string
  navLabelFallback?: string
  navSection?: NavSection
  navGroup?: NavGroup
  navOrder?: number
  iconName?: IconName
  /** Access key that the user's rights must grant. */
  requiredFeature?: FeatureName
  /** The keys of further parts of the application, without whose data there is nothing to show. */
  alsoReads?: readonly FeatureName[]
  requiresTournament?: boolean
  runtimeCompatibility?: Runtime[]
  visibleInNav?: boolean
  visibleWhen?: (conditions: NavConditions) => boolean
  /** The setting with the address of an outside service that it is about: without one, there is no such screen. */
  service?: keyof PageConfig
  /** A developers' screen, which has no place in a release. */
  devOnly?: boolean
  // biome-ignore lint/suspicious/noExplicitAny: each screen knows the type of its own view model
  load: () => Promise<FeatureModule<any>>
}

/** A descriptor with its defaults filled in: what router, menu and palette read. */
export interface RouteRecord
  extends Required<
    Omit<
      FeatureDescriptor,
      'navGroup' | 'iconName' | 'requiredFeature' | 'alsoReads' | 'visibleWhen' | 'service' | 'devOnly'
    >
  > {
  navGroup: NavGroup | ''
  iconName: string
  requiredFeature: string | null
  alsoReads?: readonly string[]
  visibleWhen?: (conditions: NavConditions) => boolean
}

export interface ScreenContext {
  i18n: I18n
  route: RouteRecord
  runtime: Runtime
}

/**
 * A screen's code. There is no unmount: every drawing gets a fresh element, so listeners on it leave with it, and a
 * screen releases its own timers.
 */
export interface FeatureModule<ViewModel = unknown> {
  /** Answers nothing where there is no competition to show; the router says so in the screen's place. */
  createViewModel(locator: ServiceLocator): ViewModel | null | Promise<ViewModel | null>
  render(vm: ViewModel, context: ScreenContext): Html
  bind?(container: HTMLElement, vm: ViewModel): void
  /** `render` always gives all that stands on the screen: other settings then show without opening it again. */
  isDrawnWhole?: boolean
}
