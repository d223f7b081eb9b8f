import type { Runtime } from '../../config'
import { failureText } from '../../i18n/failures'
import type { Translator } from '../../i18n/i18n'
import { positive } from '../../numbers'
import { onPageEvent } from '../../page-events'
import { selectedTournamentOf } from '../../services/session.service'
import type { FeatureModule, RouteRecord } from '../feature'
import type { RouteState } from '../layout/route-state'
import { missingFeature } from '../offered-routes'
import { playerAt } from '../player-address'
import type { ServiceLocator, Services } from '../services'

const LOADING_MILLISECONDS = 250
const SIGN_IN_PATH = '/login'

interface RouterOptions {
  shell: {
    renderRoute(route: RouteRecord, vm: unknown, featureModule: FeatureModule): void
    renderRouteState(route: RouteRecord, state: RouteState): void
  }
  routes: readonly RouteRecord[]
  locator: ServiceLocator
  i18n: Translator
  featureAccessService: Pick<Services['featureAccessService'], 'canAccessFeature'>
  runtime: Runtime
  toastService: Pick<Services['toastService'], 'error'>
  /** Completes once the screen of that address is among the routes, if it joins them at all. */
  awaitRoute?(path: string): Promise<unknown>
  /** Called when a screen stays closed, whatever the reason. */
  onClosed?(): void
}

/** The competition that an address names, as the codes do which people scan; 0 where it names none. */
function tournamentIn(query: string): number {
  const fields = new URLSearchParams(query)
  return positive(fields.get('tournamentId') || fields.get('tourId')) ?? 0
}

/**
 * Whether a competition is selected. One that the address names becomes the selected one first: nobody may work on
 * another in its place. A selection that cannot be read counts as none.
 */
async function hasSelectedTournament(locator: ServiceLocator, query: string): Promise<boolean> {
  const named = tournamentIn(query)
  try {
    const sessionService = locator.get('sessionService')
    const selected = selectedTournamentOf(await sessionService.load())
    if (!named || named === selected) return selected > 0
    const tournaments = await locator.get('tournamentService').listTournaments()
    const tournament = tournaments.find(({ ToId }) => ToId === named)
    if (!tournament) return false
    await sessionService.save({ selectedTournamentId: named, selectedTournamentCode: tournament.ToCode })
    return true
  } catch {
    return false
  }
}

/** Turns every change of the location's hash into one navigation; a newer one always wins. */
export function createRouter({
  shell,
  routes,
  locator,
  i18n,
  featureAccessService,
  runtime,
  toastService,
  awaitRoute = async () => {},
  onClosed = () => {},
}: RouterOptions) {
  const fallback =
    routes.find((route) => route.id === 'dashboard') ??
    routes.find((route) => route.path !== SIGN_IN_PATH) ??
    routes[0]!
  let latestNavigation = 0
  let refreshing = false
  let currentPath: string | null = null

  /** Splits an address into path and query; an empty one stands for the fallback screen. */
  function parse(address: string) {
    const requested = address.trim().replace(/^#/, '')
    const queryAt = requested.indexOf('?')
    const path = queryAt < 0 ? requested : requested.slice(0, queryAt)
    return { path: path || fallback.path, query: queryAt < 0 ? '' : requested.slice(queryAt) }
  }

  /** Why the route stays closed here and to this user, or nothing. */
  function refusalOf(route: RouteRecord): string | undefined {
    if (!route.runtimeCompatibility.includes(runtime)) {
      return i18n.t('errors.featureRuntimeUnavailable', { runtime }, 'Feature not available in runtime: {runtime}')
    }
    const feature = missingFeature(route, featureAccessService)
    if (feature) return i18n.t('errors.featureAccessDenied', { feature }, 'Access denied for feature: {feature}')
  }

  /** Says that something is loading, unless it is there before anybody could read that. */
  const tellLoading = (route: RouteRecord, isLatest: () => boolean) =>
    setTimeout(() => {
      if (isLatest()) shell.renderRouteState(route, { kind: 'loading' })
    }, LOADING_MILLISECONDS)

  /** Whether an address leads to a screen that was late to join the others. */
  async function hasArrived(path: string, isLatest: () => boolean): Promise<boolean> {
    const loading = tellLoading(fallback, isLatest)
    await awaitRoute(path).catch(() => {})
    clearTimeout(loading)
    return routes.some((route) => route.path === path)
  }

  async function show(route: RouteRecord, isLatest: () => boolean) {
    const loading = tellLoading(route, isLatest)
    try {
      const featureModule = await route.load()
      const vm = await featureModule.createViewModel(locator)
      if (!isLatest()) return
      if (vm === null) shell.renderRouteState(route, { kind: 'no-tournament' })
      else shell.renderRoute(route, vm, featureModule)
    } catch (error) {
      console.error('[router] feature load failed', route.id, error)
      if (!isLatest()) return
      shell.renderRouteState(route, { kind: 'error', detail: failureText(error, i18n) })
      onClosed()
    } finally {
      clearTimeout(loading)
    }
  }

  /** Shows the screen of an address. It replaces the current entry of the page's history and never adds one. */
  async function navigate(address: string): Promise<void> {
    const navigation = ++latestNavigation
    const isLatest = () => navigation === latestNavigation
    const { path, query } = parse(address)

    if (path !== SIGN_IN_PATH && locator.get('authService').requiresGate(path)) {
      return navigate(`${SIGN_IN_PATH}?return=${encodeURIComponent(path + query)}`)
    }

    const route = routes.find((candidate) => candidate.path === path)
    if (!route) {
      const renamed = routes.find((candidate) => candidate.aliases.includes(path))
      const isLate = !renamed && (await hasArrived(path, isLatest))
      if (!isLatest()) return
      if (isLate) return navigate(address)
      return navigate(renamed ? renamed.path + query : fallback.path)
    }

    const refusal = refusalOf(route)
    const isPlayer = playerAt(path + query) !== undefined
    if (refusal && route !== fallback && !isPlayer) {
      toastService.error(refusal)
      return navigate(fallback.path)
    }

    currentPath = path + query
    history.replaceState(history.state, '', `#${currentPath}`)

    // Nowhere else to go: the account has no role yet, or none any more.
    if (refusal) {
      shell.renderRouteState(route, { kind: 'no-access' })
      return onClosed()
    }
    const isAboutTournament = route.requiresTournament || tournamentIn(query) > 0
    if (isAboutTournament && !isPlayer && !(await hasSelectedTournament(locator, query))) {
      if (isLatest()) shell.renderRouteState(route, { kind: 'no-tournament' })
      return
    }
    await show(route, isLatest)
  }

  /** Runs the current screen again from its gates on; one refresh at a time. */
  async function refreshCurrentRoute() {
    if (refreshing) return
    refreshing = true
    try {
      // Screens rewrite their own query in the address without navigating, so the address goes first.
      await navigate(location.hash.slice(1) || currentPath || '')
    } finally {
      refreshing = false
    }
  }

  /** What an address leads to: a screen, one that stays closed here or to this user, or nothing yet. */
  function accessTo(address: string): 'open' | 'closed' | 'missing' {
    const { path } = parse(address)
    const route = routes.find((candidate) => candidate.path === path)
    if (!route) return 'missing'
    return refusalOf(route) ? 'closed' : 'open'
  }

  return {
    routes,
    navigate,
    refreshCurrentRoute,
    accessTo,
    getCurrentPath: () => currentPath,

    /** Follows the address from now on, beginning with the present one. */
    start() {
      window.addEventListener('hashchange', () => navigate(location.hash))
      onPageEvent('marwen:auth-changed', refreshCurrentRoute)
      onPageEvent('marwen:route-retry', refreshCurrentRoute)
      onPageEvent('marwen:tournament-changed', refreshCurrentRoute)
      return navigate(location.hash)
    },
  }
}

export type Router = ReturnType<typeof createRouter>
