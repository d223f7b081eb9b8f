// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { LOCK_BITS } from '../../engine/locks/lock-bits'
import { describeLocks, phaseChangeEffect, phaseNamed } from '../../engine/locks/locks'
import { sendPageEvent } from '../../page-events'
import { redraw } from '../dom'
import { html } from '../html'
import type { Services } from '../services'
import { lockScope } from './lock-scope'
import { initLockToggles, lockToggleMarkup } from './lock-toggle'

/**
 * Without values the second argument is itself the text; otherwise its values fill the braces of
 * the third: { phase: 'Qualification' } turns “{phase} locked.” into “Qualification locked.”
 */
const i18n = {
  t: (_key: string, first: unknown, text = String(first)) =>
    text.replace(/\{(\w+)\}/g, (_, name) => (first as Record<string, string>)[name]!),
} as unknown as Services['i18n']

/** What the database holds. */
let toBlock = 0
/**
 * Looks at the variable on each call, so a test that assigns `toBlock` plays a change made on
 * another computer.
 */
const getLocks = vi.fn(async () => describeLocks(toBlock))
/**
 * Uses the same `phaseChangeEffect` as the question in the dialog, so what gets stored agrees with
 * the phases named there.
 */
const setLock = vi.fn(async (_id: number, { phase, locked }: { phase: number; locked?: boolean }) => {
  toBlock = phaseChangeEffect(toBlock, phase, !!locked).next
  return describeLocks(toBlock)
})
const toastService = { success: vi.fn(), error: vi.fn() }
// Called once for all tests: it listens on the body and the window, which outlive each test's
// content, and a second call would answer one click twice.
initLockToggles({
  tournamentService: { getLocks, setLock },
  saveService: { whenIdle: async () => {} },
  i18n,
  toastService,
} as unknown as Services)

let tournamentId = 0
const main = () => document.querySelector('main')!
const padlock = (name: Parameters<typeof phaseNamed>[0]) =>
  document.querySelector<HTMLButtonElement>(`[data-lock-phase="${phaseNamed(name)}"] > button`)!
const fields = () => [...document.querySelectorAll<HTMLInputElement>('input')].map(({ disabled }) => disabled)
const question = () => document.querySelector('[role=dialog]')?.textContent ?? ''

/**
 * Its fields cover four cases: score is closed by the lock, total is disabled by itself, search is
 * not marked as writing, and pool answers to the nearest area around it, round robin, not to
 * qualification.
 */
const draw = (title = '') =>
  redraw(
    main(),
    html`
      <h1>${title}</h1>
      ${(['tournamentData', 'qualification', 'roundRobin'] as const).map((name) => lockToggleMarkup({ i18n, tournamentId, phase: phaseNamed(name) }))}
      <section ${lockScope(tournamentId, phaseNamed('qualification'))}>
        <input name="score" data-lock-write><input name="total" data-lock-write disabled><input name="search">
        <div ${lockScope(tournamentId, phaseNamed('roundRobin'))}><input name="pool" data-lock-write></div>
      </section>`,
  )

beforeEach(() => {
  // Each test works on a competition that the page has not met before.
  tournamentId++
  toBlock = 0
  document.body.innerHTML = '<main></main>'
})
afterEach(() => vi.clearAllMocks())

test('one read shows all padlocks of a competition, and closes what writes in a locked area alone', async () => {
  toBlock = LOCK_BITS.qualification
  draw()
  // Until the read answers, the mask is unknown and counts as 0, which shows as open.
  expect(padlock('qualification').ariaPressed).toBe('false')
  await vi.waitFor(() => expect(padlock('qualification').ariaPressed).toBe('true'))
  expect(padlock('roundRobin').ariaPressed).toBe('false')
  expect(fields()).toEqual([true, true, false, false])
  draw('Drawn anew')
  // Checked without waiting, since fields drawn anew must not be open even for a moment.
  expect(fields()).toEqual([true, true, false, false])
  // Padlocks and areas share the read that is under way, and afterwards its answer serves for 15
  // seconds.
  expect(getLocks).toHaveBeenCalledOnce()
})

test('a phase is locked with those before it, once the user has agreed', async () => {
  draw()
  padlock('qualification').click()
  await vi.waitFor(() => expect(question()).toContain('also locks: Tournament data, Tournament and participants, Acc'))
  expect(setLock).not.toHaveBeenCalled()
  document.querySelector<HTMLElement>('[data-role=confirm]')!.click()
  await vi.waitFor(() => expect(toastService.success).toHaveBeenCalledWith('Qualification locked.'))
  // No wait is needed here: the padlocks are drawn anew before the success message is sent.
  expect(['tournamentData', 'qualification', 'roundRobin'].map((name) => padlock(name as 'media').ariaPressed)).toEqual(
    ['true', 'true', 'false'],
  )
  expect(fields()).toEqual([true, true, false, false])

  // Somebody else opens it again, which a refusal that has come too late brings to light.
  toBlock = 0
  // This event reads the locks whatever their age; drawing alone would keep the remembered mask
  // for up to 15 seconds.
  sendPageEvent('mw:lock-refused', {})
  // Only what the lock had closed opens again. The total was disabled before, so it never got the
  // lock's mark and stays as it was.
  await vi.waitFor(() => expect(fields()).toEqual([false, true, false, false]))
})
