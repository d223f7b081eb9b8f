// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest'
import { type OnboardingOptions, openOnboardingModal } from './onboarding'

/**
 * Saving changes nothing here: getSettings() gives the same values throughout, and tests look at
 * the calls of setMany().
 */
const settingsService = {
  getSettings: () => ({ organizerCode: '1175001', organizerName: '', theme: 'theme-auto' }),
  setMany: vi.fn(async () => {}),
}
const onboardingService = {
  shouldShowOnStartup: vi.fn(() => true),
  markShown: vi.fn(),
  replay: vi.fn(),
  complete: vi.fn(async () => {}),
}
/**
 * getState() hands out this very object, so a test that changes it changes what the dialog sees
 * next.
 */
const state = { setupRequired: true }
const authService = {
  getState: () => state,
  setupFirstUser: vi.fn(async () => {}),
  disableAuthentication: vi.fn(async () => {}),
}

const dialog = () => document.querySelector<HTMLElement>('.onboarding')
const field = (name: string) => document.querySelector<HTMLInputElement>(`[name=${name}]`)!
const question = () => dialog()!.querySelector('h3')!.textContent
const click = (selector: string) => dialog()!.querySelector<HTMLElement>(selector)!.click()
/**
 * Steps are told apart by their heading. A closed dialog gives null, which differs too, so this
 * also serves to finish the last step.
 */
async function next() {
  const before = question()
  click('.mw-btn--primary')
  await vi.waitFor(() => expect(dialog() && question()).not.toBe(before))
}
/** What the form with this name tells of its failure. */
const problemIn = (form: string) => dialog()!.querySelector(`[data-form=${form}] [role=alert]`)!.textContent

async function open(runtime: 'web' | 'desktop', force = false) {
  document.body.innerHTML = ''
  // Texts come out as their keys, which is what headings are compared with.
  const i18n = { t: (key: string) => key }
  await openOnboardingModal({
    i18n,
    runtime,
    force,
    settingsService,
    onboardingService,
    authService,
  } as unknown as OnboardingOptions)
}
async function openLastStep() {
  await open('web')
  // Three presses lead from the first step to the fourth.
  for (let step = 1; step < 4; step++) await next()
}

beforeEach(() => {
  vi.clearAllMocks()
  // Clearing the mocks forgets their calls but not a return value set by a test, so this one is
  // set again.
  onboardingService.shouldShowOnStartup.mockReturnValue(true)
  state.setupRequired = true
  // jsdom does not implement scrollIntoView().
  Element.prototype.scrollIntoView = vi.fn()
})

test('leads through its steps, and saves each answer as it is given', async () => {
  await open('desktop')
  await next()
  expect(field('organizerCode').value).toBe('1175001')
  // No input event follows, so the step has to read the field when it is saved.
  field('organizerName').value = 'Arc Club du Vallon'
  await next()
  expect(settingsService.setMany).toHaveBeenLastCalledWith({
    organizerCode: '1175001',
    organizerName: 'Arc Club du Vallon',
  })
  // The theme is saved by the click itself, before next() is pressed.
  click('[value=theme-paper]')
  expect(settingsService.setMany).toHaveBeenLastCalledWith({ theme: 'theme-paper' })
  await next()
  await next()
  expect([dialog(), onboardingService.complete.mock.calls.length]).toEqual([null, 1])
})

test('comes back once it is finished only when it is asked for', async () => {
  onboardingService.shouldShowOnStartup.mockReturnValue(false)
  await open('desktop')
  expect(dialog()).toBeNull()
  await open('desktop', true)
  // One replay in all: the opening that was not forced asked for none.
  expect([dialog(), onboardingService.replay.mock.calls.length]).toEqual([expect.any(HTMLElement), 1])
})

test('stays on a step whose answer could not be saved', async () => {
  await open('desktop')
  await next()
  settingsService.setMany.mockRejectedValueOnce(new Error('The disk is full'))
  // Pressed directly, since next() would wait for a heading that must not change here.
  click('.mw-btn--primary')
  await vi.waitFor(() => expect(problemIn('next')).toBe('The disk is full'))
  expect(question()).toBe('onboarding.organizer.title')
})

test.each(['[data-mw-modal-close=skip]', '[data-mw-modal-close=dismiss]'])('%s puts it off', async (button) => {
  await open('desktop')
  click(button)
  // Putting it off must not count as completing it.
  expect([dialog(), onboardingService.complete.mock.calls.length]).toEqual([null, 0])
})

test('makes the first administrator, once and not later', async () => {
  await openLastStep()
  expect(dialog()!.querySelector('[data-mw-modal-close=skip]')).toBeNull()
  field('user').value = 'anna'
  field('password').value = 'correct horse'
  authService.setupFirstUser.mockRejectedValueOnce(new Error('This login is already used.'))
  click('[data-form=createOwner] .mw-btn--primary')
  await vi.waitFor(() => expect(problemIn('createOwner')).toBe('This login is already used.'))

  // The second try makes the administrator, but completing fails after it. The dialog stays open
  // with setup no longer required.
  authService.setupFirstUser.mockImplementationOnce(async () => {
    state.setupRequired = false
  })
  onboardingService.complete.mockRejectedValueOnce(new Error('No answer'))
  click('[data-form=createOwner] .mw-btn--primary')
  await vi.waitFor(() => expect(problemIn('createOwner')).toBe('No answer'))

  // The third try has only the completing left to do.
  click('[data-form=createOwner] .mw-btn--primary')
  await vi.waitFor(() => expect(dialog()).toBeNull())
  // Two calls for three presses: the refused one and the one that worked. Both carry the same
  // values, so what was typed outlasts a failure.
  expect(authService.setupFirstUser.mock.calls).toEqual(
    Array(2).fill([{ user: 'anna', name: '', password: 'correct horse' }]),
  )
})

test('stays open while sign-in could not be switched off', async () => {
  await openLastStep()
  authService.disableAuthentication.mockRejectedValueOnce(new Error('Not now'))
  click('[data-form=openAccess] button')
  await vi.waitFor(() => expect(problemIn('openAccess')).toBe('Not now'))
  expect(onboardingService.complete).not.toHaveBeenCalled()
  // The rejection was for one call, so the same button now succeeds and the dialog closes.
  click('[data-form=openAccess] button')
  await vi.waitFor(() => expect(dialog()).toBeNull())
  expect(onboardingService.complete).toHaveBeenCalledOnce()
})
