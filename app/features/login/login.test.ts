// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest'
import { locatorOf } from '../../../tests/support/locator'
import type { SignInAnswer } from '../../core/engine/access/sign-in-state'
import { codedError } from '../../core/errors'
import type { DeviceFlow } from '../../core/services/device-authorization'
import * as screen from './login.view'

/**
 * Stands in for the server. refresh and getMarwenAccessToken have no answer of their own; open and
 * the single tests provide it, and so decide which card appears and how the approval ends.
 */
const authService = {
  refresh: vi.fn<() => Promise<SignInAnswer>>(),
  getRecoveryStatus: vi.fn(async () => ({ resetAvailable: true, user: 'anna' })),
  getMarwenAccessToken: vi.fn<(flow: DeviceFlow) => Promise<string>>(),
  loginWithMarwenToken: vi.fn(async () => {}),
  setupWithMarwen: vi.fn(async () => ({ user: { user: '123456A' } })),
}
const toastService = { info: vi.fn() }
const router = { navigate: vi.fn() }
const code = { deviceCode: 'd', userCode: 'WDJB-MJHT', verificationUri: 'https://account.example/device', interval: 5 }

// clearAllMocks forgets the calls of the test before, on which the "not called" and "exactly once"
// checks depend.
beforeEach(() => {
  vi.clearAllMocks()
  // jsdom has no matchMedia. Answering false also makes bind leave the focus alone, as on a device
  // without hover.
  vi.stubGlobal('matchMedia', () => ({ matches: false }))
  Element.prototype.scrollIntoView = vi.fn()
  // The encoded return address decodes to /results?session=2, which the tests expect as the
  // destination after signing in.
  location.hash = '#/login?return=%2Fresults%3Fsession%3D2'
})

/**
 * Goes through the same steps as the application: create the view model, render, then bind. The t
 * stub answers with the key, followed by the user if there is one, so the tests compare keys and
 * not wording.
 */
async function open(state: SignInAnswer, authBaseUrl = 'https://account.example') {
  authService.refresh.mockResolvedValue(state)
  const services = {
    authService,
    router,
    toastService,
    i18n: { t: (key: string, variables?: { user?: string }) => [key, variables?.user].join(' ').trim() },
    configService: { getEnvironmentConfig: () => ({ authBaseUrl }) },
  }
  const vm = await screen.createViewModel(locatorOf(services))
  document.body.innerHTML = '<main></main>'
  const container = document.querySelector('main')!
  container.innerHTML = String(screen.render(vm))
  screen.bind(container, vm)
  return container
}

const signedOut = { authenticated: false, authRequired: true, setupRequired: false, marwenLogin: true }
const firstLaunch = { ...signedOut, setupRequired: true }

// Each row gives the account server, the server's answer and the heading expected first. An empty
// server address leads to the local forms even where marwenLogin is true. The last row expects no
// heading, because somebody already signed in is sent on.
test.each<[string, SignInAnswer, string | undefined]>([
  ['https://account.example', signedOut, 'login.marwen.signIn'],
  ['https://account.example', { ...signedOut, marwenLogin: false }, 'login.local.title'],
  ['', signedOut, 'login.local.title'],
  ['https://account.example', firstLaunch, 'login.setup.marwen.title'],
  ['', firstLaunch, 'login.setup.owner.title'],
  ['', { ...signedOut, desktopLinked: true }, 'login.desktop.title'],
  ['', { ...signedOut, authenticated: true }, undefined],
])('with the account server %j, %j starts with %s', async (authBaseUrl, state, title) => {
  const container = await open(state, authBaseUrl)
  expect(container.querySelector('h1')?.textContent).toBe(title)
  if (!title) expect(router.navigate).toHaveBeenCalledWith('/results?session=2')
})

const start = (container: HTMLElement) => container.querySelector<HTMLElement>('[data-role=start]')!.click()

test('signs in with an approved code, and goes on to the screen that was asked for', async () => {
  const container = await open(signedOut)
  // Calls onDeviceCode before giving the token, so the code and its QR drawing can be checked
  // while the approval is still pending.
  authService.getMarwenAccessToken.mockImplementation(async ({ onDeviceCode }) => {
    onDeviceCode!(code)
    expect(container.textContent).toContain(code.userCode)
    expect(container.querySelector('svg[aria-label="QR code"]')).not.toBeNull()
    return 'token'
  })
  start(container)
  await vi.waitFor(() => expect(router.navigate).toHaveBeenCalledWith('/results?session=2'))
  expect(authService.loginWithMarwenToken).toHaveBeenCalledWith('token')
})

test('tells why a code was not approved, and forgets one that was cancelled', async () => {
  const container = await open(signedOut)
  authService.getMarwenAccessToken.mockRejectedValueOnce(codedError('access_denied', 'access_denied'))
  start(container)
  await vi.waitFor(() => expect(container.textContent).toContain('login.marwen.device.errors.accessDenied'))

  // Keeps the resolve function of the pending approval, so the test can approve after the cancel,
  // which is the order that matters here.
  let approve = (_token: string) => {}
  authService.getMarwenAccessToken.mockReturnValueOnce(new Promise((resolve) => (approve = resolve)))
  start(container)
  container.querySelector<HTMLElement>('[data-role=cancel]')!.click()
  expect(container.textContent).toContain('login.marwen.start')
  approve('token')
  // A timeout runs after the promise callbacks already waiting, so a token wrongly accepted would
  // have reached loginWithMarwenToken by now.
  await new Promise((resolve) => setTimeout(resolve))
  expect(authService.loginWithMarwenToken).not.toHaveBeenCalled()
})

// The first password fails by its length of 7 characters although both fields agree; the second is
// long enough but is repeated differently.
test.each([
  ['seven77', 'seven77', 'login.recovery.tooShort'],
  ['gold in the centre', 'gold in the blue', 'login.recovery.mismatch'],
])('first launch refuses the recovery password %j repeated as %j', async (password, confirmation, problem) => {
  const container = await open(firstLaunch)
  authService.getMarwenAccessToken.mockResolvedValueOnce('token')
  start(container)
  // The password form appears once the token has arrived, so the test has to wait for it.
  const form = await vi.waitUntil(() => container.querySelector<HTMLFormElement>('[data-form=setUpWithMarwen]'))
  const type = (name: string, text: string) => {
    form.querySelector<HTMLInputElement>(`[name=${name}]`)!.value = text
  }
  type('password', password)
  type('confirmation', confirmation)
  form.requestSubmit()
  await vi.waitFor(() => expect(form.querySelector('[role=alert]')!.textContent).toBe(problem))

  // Fills in the same form again: a refusal must leave it usable and keep the token that was
  // already approved.
  type('password', 'gold in the centre')
  type('confirmation', 'gold in the centre')
  form.requestSubmit()
  await vi.waitFor(() => expect(router.navigate).toHaveBeenCalled())
  // Exactly one call shows that the refused attempt was stopped before the server. The name was
  // left blank and arrives as an empty string.
  expect(authService.setupWithMarwen).toHaveBeenCalledExactlyOnceWith({
    accessToken: 'token',
    password: 'gold in the centre',
    name: '',
  })
  const [notice] = toastService.info.mock.calls[0]!
  expect(notice).toBe('login.setup.recovery.login 123456A')
})
