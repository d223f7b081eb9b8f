// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest'
import { createServiceLocator } from '../../services/locator'
import type { FeatureModule, RouteRecord } from '../feature'
import { html } from '../html'
import type { Services } from '../services'
import { createRouter } from './router'

/**
 * By default the view model is the string vm, which the shell of setUp knows as a plain success.
 */
const screen = (createViewModel: FeatureModule['createViewModel'] = () => 'vm'): FeatureModule => ({
  createViewModel,
  render: () => html``,
})

/**
 * A route open to everybody in both runtimes; each test overrides only the fields that it is
 * about.
 */
const route = (id: string, more: Partial<RouteRecord> = {}) =>
  ({
    id,
    path: `/${id}`,
    aliases: [],
    navLabel: id,
    requiredFeature: null,
    requiresTournament: false,
    runtimeCompatibility: ['web', 'desktop'],
    load: async () => screen(),
    ...more,
  }) as unknown as RouteRecord

/**
 * What the stubs of setUp answer from. They read it at each call, so a test can change rights or
 * the selected competition between two navigations.
 */
const access = { signedOut: false, refused: [] as string[], tournament: 0 }

/** A router over these routes; `painted` tells what the shell was asked to show. */
function setUp(...routes: RouteRecord[]) {
  // Both lists keep their order, so a test can tell which screen came first and that nothing else
  // was shown.
  const painted: unknown[] = []
  const refusals: string[] = []
  const locator = createServiceLocator<Services>({
    authService: { requiresGate: () => access.signedOut },
    sessionService: {
      load: async () => ({ TourId: access.tournament }),
      // Writes where load reads, so that a competition selected by the router is there for its
      // next question.
      save: async ({ selectedTournamentId }: { selectedTournamentId: number }) => {
        access.tournament = selectedTournamentId
      },
    },
    tournamentService: { listTournaments: async () => [{ ToId: 12, ToCode: 'CUP' }] },
  } as unknown as Partial<Services>)
  const router = createRouter({
    shell: {
      // A screen drawn with the usual view model is noted by its id alone, any other with its
      // model. A state is noted as the id followed by the state's values, as in results,
      // no-tournament.
      renderRoute: ({ id }, vm) => painted.push(vm === 'vm' ? id : [id, vm]),
      renderRouteState: ({ id }, state) => painted.push([id, ...Object.values(state)]),
    },
    routes: [route('login'), route('dashboard', { requiredFeature: 'dashboard' }), ...routes],
    locator,
    i18n: { t: (key, variables) => `${key} ${Object.values(variables as object)}` },
    featureAccessService: { canAccessFeature: (feature) => !access.refused.includes(feature) },
    runtime: 'web',
    toastService: { error: (message: string) => refusals.push(message) },
  })
  return { router, painted, refusals }
}

// The address belongs to the whole test environment, so it has to be cleared along with the
// rights.
beforeEach(() => {
  Object.assign(access, { signedOut: false, refused: [], tournament: 0 })
  location.hash = ''
})

// An empty address and an unknown one both end at the dashboard, an alias at the route's own path
// with its query kept. None of them counts as a refusal.
test.each([
  ['', '#/dashboard'],
  ['#', '#/dashboard'],
  ['/tournaments?view=rules', '#/tournament?view=rules'],
  ['#/tournament', '#/tournament'],
  ['/nowhere?x=1', '#/dashboard'],
])('the address %j leads to %s, and the history stays as long as it was', async (address, hash) => {
  const { router, painted, refusals } = setUp(route('tournament', { aliases: ['/tournaments'] }))
  const entries = history.length
  await router.navigate(address)
  expect(location.hash).toBe(hash)
  expect(router.getCurrentPath()).toBe(hash.slice(1))
  expect(painted).toHaveLength(1)
  expect(refusals).toEqual([])
  // An entry added for the address before its correction would lead the back button straight into
  // the same correction again.
  expect(history.length).toBe(entries)
})

test('sends whoever must sign in there, with the way back', async () => {
  access.signedOut = true
  const { router } = setUp(route('results'))
  await router.navigate('/results?session=2')
  // The way back is encoded whole, question mark included; otherwise its session would be read as
  // a field of the login address.
  expect(location.hash).toBe('#/login?return=%2Fresults%3Fsession%3D2')
})

test('says why a screen stays closed, then shows the dashboard unless that is closed too', async () => {
  const release = route('release', { runtimeCompatibility: ['desktop'] })
  const { router, painted, refusals } = setUp(release, route('finals', { requiredFeature: 'finals' }))
  // The router of setUp runs as web, so a screen for the desktop alone is closed, whatever the
  // user's rights.
  await router.navigate('/release')
  access.refused = ['finals']
  const addresses = ['/dashboard', '/release', '/finals?phase=4', '/later']
  // accessTo only answers: it tells a closed screen from a missing one, and paints and reports
  // nothing, as the lists below show.
  expect(addresses.map((address) => router.accessTo(address))).toEqual(['open', 'closed', 'closed', 'missing'])
  await router.navigate('/finals')
  expect(painted).toEqual(['dashboard', 'dashboard'])
  // With the dashboard closed too there is nowhere left to send the user. The router then paints
  // the dashboard's no-access state once, instead of sending him on in circles.
  access.refused = ['finals', 'dashboard']
  await router.navigate('/finals')
  expect(painted.slice(2)).toEqual([['dashboard', 'no-access']])
  // One message for each refused navigation: the closed dashboard adds none of its own to the
  // third.
  expect(refusals).toEqual([
    'errors.featureRuntimeUnavailable web',
    'errors.featureAccessDenied finals',
    'errors.featureAccessDenied finals',
  ])
})

test('loads a screen that needs a competition once there is one', async () => {
  const load = vi.fn(async () => screen())
  const { router, painted } = setUp(route('results', { requiresTournament: true, load }))
  await router.navigate('/results')
  // The code of the screen is not even fetched while no competition is selected.
  expect(load).not.toHaveBeenCalled()
  access.tournament = 7
  // The address has not changed, so only a refresh makes the router look at the session again.
  await router.refreshCurrentRoute()
  expect(painted).toEqual([['results', 'no-tournament'], 'results'])
})

test.each([
  ['needs', true],
  ['can do without', false],
])(
  'an address that names a competition selects it for a screen that %s one, and shows no other in its place',
  async (_, requiresTournament) => {
    const { router, painted } = setUp(route('results', { requiresTournament }))
    await router.navigate('/results?tournamentId=12')
    expect(access.tournament).toBe(12)
    // The list knows only competition 12. For 13 the screen must not show the data of 12 under a
    // wrong address, not even where it needs no competition; 12 stays selected all the same.
    await router.navigate('/results?tournamentId=13')
    // This is no number, so it names no competition: the screen is drawn as if the field were
    // absent, with 12 still selected.
    await router.navigate('/results?tournamentId=x')
    expect([access.tournament, painted]).toEqual([12, ['results', ['results', 'no-tournament'], 'results']])
  },
)

test('what hangs in the hall selects no competition, and stays where it is while it is closed', async () => {
  const { router, painted, refusals } = setUp(
    route('display', { requiresTournament: true, requiredFeature: 'results' }),
  )
  // The route asks for a competition and none is selected, yet it is painted, and the session
  // still holds 0 afterwards.
  await router.navigate('/display?play=3&competition=12')
  access.refused = ['results']
  await router.navigate('/display?play=3&competition=12')
  // Closed, it shows its own no-access state, without a message and without a move to the
  // dashboard, which nobody in the hall could undo.
  expect([access.tournament, painted, refusals]).toEqual([0, ['display', ['display', 'no-access']], []])
  expect(location.hash).toBe('#/display?play=3&competition=12')
})

test('a slow screen announces itself after a quarter of a second, and a newer one wins over it', async () => {
  vi.useFakeTimers()
  // The third argument of setTimeout is handed to resolve, so the view model arrives after 400 ms
  // as vm.
  const slow = screen(() => new Promise((resolve) => setTimeout(resolve, 400, 'vm')))
  const { router, painted } = setUp(route('slow', { load: async () => slow }), route('quick'))
  const first = router.navigate('/slow')
  // One millisecond before the limit nothing is painted. The 151 that follow reach 400: loading
  // appears on the way at 250, and the screen at the end.
  await vi.advanceTimersByTimeAsync(249)
  expect(painted).toEqual([])
  await vi.advanceTimersByTimeAsync(151)
  await first
  expect(painted).toEqual([['slow', 'loading'], 'slow'])

  // Left unawaited, so that the next navigation overtakes it while its view model is still on its
  // way.
  const outdated = router.navigate('/slow')
  await router.navigate('/quick')
  await vi.advanceTimersByTimeAsync(400)
  await outdated
  // The slow screen has its model by now, but neither that nor its loading state may cover the
  // newer one.
  expect(painted.slice(2)).toEqual(['quick'])
  vi.useRealTimers()
})

test('a screen that fails says so', async () => {
  // Keeps the expected failure out of the test output, and records it for the check below.
  const log = vi.spyOn(console, 'error').mockImplementation(() => {})
  const broken = screen(() => Promise.reject(new Error('No such table')))
  const { router, painted } = setUp(route('broken', { load: async () => broken }))
  await router.navigate('/broken')
  // The message is painted for the user, while the log gets the whole error with the route's id.
  expect(painted).toEqual([['broken', 'error', 'No such table']])
  expect(log).toHaveBeenCalledWith('[router] feature load failed', 'broken', expect.any(Error))
})

test('a refresh reads the live address, and a second one meanwhile is dropped', async () => {
  const { router, painted } = setUp(route('settings'))
  await router.navigate('/settings')
  // replaceState fires no hashchange, so the router can learn of the new query only by reading the
  // address itself.
  history.replaceState(null, '', '#/settings?section=updates')
  await Promise.all([router.refreshCurrentRoute(), router.refreshCurrentRoute()])
  // One painting from navigate and one from the two refreshes together, since the second began
  // while the first was still running.
  expect(painted).toEqual(['settings', 'settings'])
  expect(router.getCurrentPath()).toBe('/settings?section=updates')
})
