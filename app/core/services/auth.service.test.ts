// @vitest-environment jsdom
import { afterEach, expect, test, vi } from 'vitest'
import { ACL_MODULES, ACL_READ_WRITE } from '../engine/access/access-rules'
import type { SignInAnswer } from '../engine/access/sign-in-state'
import { resultsOperations } from '../engine/results/results.operations'
import type { AuthRepository } from '../repositories/auth.contract'
import { createAuthService } from './auth.service'
import { createFeatureAccessService } from './feature-access.service'

const anna = { user: 'anna', name: 'Anna Nord', enabled: true, authAdmin: false }
const signedOut: SignInAnswer = { authenticated: false, authRequired: true, setupRequired: false, user: null }
/**
 * Nothing here names 'an-add-on', yet a test below expects it to open, while finals, named as
 * false, stays shut.
 */
const signedIn: SignInAnswer = {
  authenticated: true,
  authRequired: true,
  setupRequired: false,
  user: anna,
  access: { features: { results: true, finals: false, modules: true }, actions: { 'results.publish': true } },
}

/**
 * The service takes login and logout from this object when it is created, so tests must set
 * answers on these same mocks; a function put in their place after start() would not be called.
 * Methods left out do no harm until a test calls them.
 */
const repository = {
  getCurrentUser: vi.fn<AuthRepository['getCurrentUser']>(),
  login: vi.fn<AuthRepository['login']>(),
  logout: vi.fn<AuthRepository['logout']>(),
}
const start = () =>
  createAuthService({ repository: repository as Partial<AuthRepository> as AuthRepository, deviceAuthService: null })

const heard = vi.fn()
// This listener stays for the whole file and hears the events of every test, so heard has to be
// reset between them.
window.addEventListener('marwen:auth-changed', (event) => heard((event as CustomEvent).detail))
afterEach(() => vi.resetAllMocks())

test.each<[string, SignInAnswer | Error, boolean]>([
  ['signed out', signedOut, true],
  ['first launch', { ...signedOut, setupRequired: true }, true],
  ['signed in', signedIn, false],
  ['sign-in off', { ...signedIn, authRequired: false }, false],
  ['no answer', new TypeError('Failed to fetch'), false],
])('%s: the way to a screen leads through the sign-in screen or not', async (_, answer, isGated) => {
  const service = start()
  // Before the first read nothing is known of the sign-in, and no path is gated.
  expect(service.requiresGate('/results')).toBe(false)
  if (answer instanceof Error) repository.getCurrentUser.mockRejectedValue(answer)
  else repository.getCurrentUser.mockResolvedValue(answer)
  // A rejected read does not reject here: the service keeps its initial state, in which
  // authRequired is false, and marks it loaded. That is why 'no answer' leads to no gate.
  await service.initialize()
  expect(service.requiresGate('/results?session=2')).toBe(isGated)
  // The query is cut off before the comparison, so the sign-in screen is not sent to itself.
  expect(service.requiresGate('/login?return=%2Fresults')).toBe(false)
})

test('opens what the rights name, and nothing once an answer names none', async () => {
  const service = start()
  // The method is passed without its object, which works because it reads the state from its
  // closure and not from this.
  const opened = () => ['results', 'finals', 'an-add-on'].filter(service.canAccessFeature)
  expect(opened()).toEqual([])
  repository.login.mockResolvedValue(signedIn)
  await service.login({ user: 'anna', password: 'gold' })
  expect(opened()).toEqual(['results', 'an-add-on'])
  expect(service.canPerformAction('results.publish')).toBe(true)
  expect(service.canPerformAction('users.manage')).toBe(false)

  // This answer holds neither access nor authRequired. Missing access empties the rights, whereas
  // authRequired keeps the true that the login brought.
  repository.logout.mockResolvedValue({ authenticated: false })
  await service.logout()
  expect(opened()).toEqual([])
  expect(service.getState()).toMatchObject({ authenticated: false, authRequired: true })
})

test('tells the page who is signed in now, and nothing of a refused sign-in', async () => {
  const service = start()
  repository.login.mockRejectedValueOnce(new Error('Invalid login or password.')).mockResolvedValue(signedIn)
  const before = service.getState()
  await expect(service.login({ user: 'anna', password: 'blue' })).rejects.toThrow('Invalid')
  // Compares identity: adopting an answer makes a new state object, so the same object shows that
  // nothing was adopted.
  expect(service.getState()).toBe(before)
  expect(heard).not.toHaveBeenCalled()

  await service.login({ user: 'anna', password: 'gold' })
  expect(heard).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ user: anna, loaded: true }))
})

test('reads the rights anew once a competition has another code than they name', async () => {
  const service = start()
  const { canAsk, followCodes } = createFeatureAccessService(service)
  // Sets only what the next read will answer; the service keeps its present rights until it reads
  // again.
  const rightsTo = (pattern: string) => {
    const featureRules = [{ feature: ACL_MODULES, subFeature: 'marwen.results', level: ACL_READ_WRITE }] as const
    repository.getCurrentUser.mockResolvedValue({ ...signedIn, rules: [{ pattern, features: '', featureRules }] })
  }
  rightsTo('CUP')
  await service.initialize()
  await followCodes(['CUP'])
  // The one call is that of initialize: following a code that the rights already name causes no
  // second read.
  expect(repository.getCurrentUser).toHaveBeenCalledOnce()

  rightsTo('CUP27')
  await followCodes(['CUP27'])
  expect(canAsk(resultsOperations.set, 'CUP27')).toBe(true)
})

test('without an account server, there is no way in with a Marwen account', async () => {
  // The rejection comes while the token is being obtained, before the repository's
  // loginWithMarwen, which the mock lacks, would be called.
  await expect(start().loginWithMarwen()).rejects.toMatchObject({ code: 'device-flow-unavailable' })
})
