// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest'
import type { AppConfig } from '../config'
import { requireSeen } from '../engine/operations/seen'
import { createI18n } from '../i18n/i18n'
import type { SettingsRepository } from '../repositories/contracts'
import { createAppStateService } from './app-state.service'
import type { SaveService } from './save.service'
import { createSettingsService } from './settings.service'

const changed = vi.fn()
window.addEventListener('marwen:settings-changed', (event) => changed((event as CustomEvent).detail))

let system: EventTarget & { matches: boolean }
let rows: Record<string, string>
/** What the page has not stored yet. */
let waiting: object[]
/** Ends the saves that are under way; by itself, each is stored at once. */
let answer: Promise<unknown>
const success = vi.fn()
const appConfig = { updateChannel: 'dev' } as AppConfig

type Sent = { values: Record<string, string>; was?: { values: Record<string, string> } }

/**
 * Builds the service over `rows`, a copy of the given texts that the fake store reads and writes.
 * It sets `rows`, `waiting` and `answer` anew, so a test has to change them after this call. The
 * first load announces the settings, and that event is cleared before the test begins.
 */
async function start(stored: Record<string, string> = {}, i18n = createI18n()) {
  rows = { ...stored }
  waiting = []
  answer = Promise.resolve()
  // Both checks come before the write, so a refusal leaves `rows` as they were. A value of
  // 'refused' plays a store that fails, while `requireSeen` turns down a change whose `was` no
  // longer matches what is stored.
  async function saveParameters({ values, was }: Sent) {
    await answer
    if (Object.values(values).includes('refused')) throw new Error('Database closed')
    requireSeen({ values: rows }, { values, was })
    Object.assign(rows, values)
  }
  async function getAllSettings(_tournamentId?: number, wanted: Partial<Record<'only' | 'without', string[]>> = {}) {
    const isWanted = (key: string) => (wanted.only?.includes(key) ?? true) && !wanted.without?.includes(key)
    return Object.fromEntries(Object.entries(rows).filter(([key]) => isWanted(key)))
  }
  const repository = {
    getAllSettings,
    saveParameters,
    setSetting: async (key: string, value: string) => saveParameters({ values: { [key]: value } }),
  }
  // Nothing is queued here: `save` goes straight to the fake store, and `of` returns `waiting`
  // whatever is asked for.
  const saveService = {
    save: async (_domain: string, _name: string, [sent]: [Sent]) => saveParameters(sent),
    stored: (read: () => Promise<unknown>) => read(),
    of: () => waiting,
  }
  const service = createSettingsService({
    repository: repository as unknown as SettingsRepository,
    saveService: saveService as unknown as SaveService,
    toastService: { success },
    i18n,
    appStateService: createAppStateService({ runtime: 'web' }),
    configService: { getAppConfig: () => appConfig },
  })
  await service.initialize()
  changed.mockClear()
  return service
}

beforeEach(() => {
  document.body.innerHTML = '<div id="app"></div>'
  // The service follows the colour scheme from its creation on. A new target for each test keeps
  // the services of earlier ones from hearing its events.
  system = Object.assign(new EventTarget(), { matches: false })
  vi.stubGlobal('matchMedia', () => system)
  vi.clearAllMocks()
})

// An installation takes the language of the browser, here 'de', if it has no onboarding state and
// its locale is the default. The second row has its onboarding state and stays with the default
// 'fr'; the third has its own 'es'.
test.each([
  ['a new one, in that of the browser', {}, 'de'],
  ['one made ready', { onboardingState: '{"completed":true}' }, 'fr'],
  ['one that has chosen', { locale: 'es' }, 'es'],
])('speaks to whoever opens an installation in its language: %s', async (_, stored, locale) => {
  const i18n = createI18n()
  await i18n.setLocale('de')
  expect((await start(stored, i18n)).getSettings().locale).toBe(locale)
  expect(i18n.getLocale()).toBe(locale)
})

test('shows the stored settings all over the page', async () => {
  await start({ locale: 'en', theme: 'theme-ocean', accentColor: 'Red', textSize: 'extraLarge', unknown: 'x' })
  const { documentElement: root, body } = document
  // The comparison is exact: the theme is set on the body and not on the root, and the unknown
  // setting leaves no trace. 'Red' is shown in lower case, and the missing density takes its
  // default.
  expect({ ...root.dataset }).toEqual({
    locale: 'en',
    accentColor: 'red',
    density: 'comfortable',
    textScale: 'extra-large',
  })
  expect(root.lang).toBe('en')
  expect(body.dataset).toMatchObject({ theme: 'theme-ocean', accentColor: 'red', textScale: 'extra-large' })
  expect(document.getElementById('app')!.dataset.density).toBe('comfortable')
  expect(appConfig.updateChannel).toBe('stable')
})

test('writes what was chosen, shows it and says so in the chosen language', async () => {
  const settings = await start()
  expect(await settings.setLocale('en')).toMatchObject({ locale: 'en' })
  expect(rows).toEqual({ locale: 'en' })
  // The text is looked up after the language has changed, hence English.
  expect(success).toHaveBeenCalledExactlyOnceWith('Language updated.')
  expect(changed).toHaveBeenCalledExactlyOnceWith(settings.getSettings())
})

test('shows a choice at once, and takes it back if it is refused', async () => {
  const settings = await start({ theme: 'theme-ocean' })
  let fail = (_reason: Error) => {}
  // Set after `start`, which would replace it. The save hangs on this promise until the test
  // rejects it, which leaves time to see the choice on screen but not in `rows`.
  answer = new Promise((_stored, refuse) => {
    fail = refuse
  })
  const choice = settings.setTheme('theme-paper')
  await vi.waitFor(() => expect(document.body.dataset.theme).toBe('theme-paper'))
  expect([rows.theme, success.mock.calls]).toEqual(['theme-ocean', []])
  fail(new Error('Not yours'))
  await expect(choice).rejects.toThrow('Not yours')
  expect(document.body.dataset.theme).toBe('theme-ocean')
  expect(success).not.toHaveBeenCalled()
})

test('the last of several choices stays, though the one before it is stored later than it was made', async () => {
  const settings = await start()
  let store = (_answer: unknown) => {}
  answer = new Promise((resolve) => {
    store = resolve
  })
  const first = settings.setTheme('theme-paper')
  const second = settings.setTheme('theme-ocean')
  waiting = [{ state: 'waiting', args: [{ values: { theme: 'theme-ocean' } }] }]
  const shown: unknown[] = []
  // Both themes have been on the page by now, since a choice is adopted before its save is
  // awaited. An event recorded from here on would mean that the screen was changed once more.
  changed.mockImplementation(({ theme }) => shown.push(theme))
  store(undefined)
  await Promise.all([first, second])
  expect(shown).toEqual([])
  expect(document.body.dataset.theme).toBe('theme-ocean')
})

test('shows a language once its texts can be had, and the last one until then', async () => {
  vi.useFakeTimers()
  const i18n = createI18n()
  const settings = await start({ locale: 'en' }, i18n)
  // The choice itself is stored although the texts fail to load; the service keeps 'en' on the
  // page and sets a timer to ask again.
  const load = vi.spyOn(i18n, 'setLocale').mockRejectedValue(new TypeError('Failed to fetch'))
  await settings.setLocale('de')
  expect([rows.locale, i18n.getLocale(), document.documentElement.lang]).toEqual(['de', 'en', 'en'])
  load.mockRestore()
  // The texts can be had again before the pause of 5000 ms runs out, so the retry finds them. The
  // failed attempts sent no event, which is why one is counted.
  await vi.advanceTimersByTimeAsync(5_000)
  await vi.waitFor(() => expect(document.documentElement.lang).toBe('de'))
  expect(changed).toHaveBeenCalledOnce()
  vi.useRealTimers()
})

test('applies many settings once, and only when one of them shows', async () => {
  const settings = await start()
  await settings.importSettings({ organizerName: 'Les Archers', patrolGap: 'yes', nothing: 1 })
  // 'yes' is normalised to 'true' and the unknown key dropped before the write. Neither remaining
  // key shows on the page, hence no event.
  expect(rows).toEqual({ organizerName: 'Les Archers', patrolGap: 'true' })
  expect(changed).not.toHaveBeenCalled()

  await settings.setMany({ density: 'compact', theme: 'theme-paper', currency: 'CHF' })
  expect(changed).toHaveBeenCalledOnce()
  expect(settings.getSettings()).toMatchObject({ organizerName: 'Les Archers', density: 'compact', currency: 'CHF' })
})

test('a file that cannot be stored whole changes nothing, and one without settings is none', async () => {
  const settings = await start()
  const file = { theme: 'theme-paper', organizerName: 'refused' }
  // The store is asked before anything is adopted, so its refusal leaves the theme of the file
  // unapplied too.
  await expect(settings.importSettings(file)).rejects.toThrow('Database closed')
  for (const other of [[], 7, null, { name: 'x' }]) {
    await expect(settings.importSettings(other)).rejects.toMatchObject({ code: 'NO_SETTINGS' })
  }
  expect(rows).toEqual({})
  expect(settings.getSettings()).toEqual(settings.getDefaultSettings())
  expect(changed).not.toHaveBeenCalled()
})

test('reads what others have changed, with what waits here laid over it', async () => {
  const settings = await start({ organizerName: 'Arc Club' })
  Object.assign(rows, {
    organizerName: 'Arc Club 45',
    currency: 'CHF',
    theme: 'theme-paper',
    brandingLogoLeft: 'data:',
  })
  // It counts as unsaved because it is not refused and has neither `module` nor `tournamentId`.
  // Its GBP therefore covers the CHF in the store.
  waiting = [{ state: 'waiting', args: [{ values: { currency: 'GBP' } }] }]
  const read = { organizerName: 'Arc Club 45', currency: 'GBP', brandingLogoLeft: 'data:' }
  expect(await settings.readAll()).toMatchObject(read)
  expect(document.body.dataset.theme).toBe('theme-paper')
})

test('does not undo what somebody else has changed since it was read', async () => {
  const settings = await start({ organizerName: 'Arc Club' })
  await settings.read()
  rows.organizerName = 'Arc Club 45'
  // What was seen is looked up at each call. The first sends 'Arc Club' against a stored 'Arc Club
  // 45' and is refused; the refusal carries the stored text, which becomes the seen one, so the
  // second call matches.
  const change = () => settings.change({ organizerName: 'Archers' }, { label: 'Organiser name' })
  await expect(change()).rejects.toMatchObject({ stored: { values: { organizerName: 'Arc Club 45' } } })
  expect(settings.getSettings().organizerName).toBe('Arc Club 45')
  // By now its user has seen that.
  await change()
  expect(rows.organizerName).toBe('Archers')
})

test('the automatic theme follows the system without disturbing the screen, any other does not', async () => {
  const settings = await start()
  expect(document.body.dataset.theme).toBe('theme-light')
  system.matches = true
  system.dispatchEvent(new Event('change'))
  expect(document.body.dataset.theme).toBe('theme-dark')
  expect(settings.getSettings().theme).toBe('theme-auto')
  await new Promise((resolve) => setTimeout(resolve))
  expect(changed).not.toHaveBeenCalled()

  await settings.setTheme('theme-paper')
  system.dispatchEvent(new Event('change'))
  expect(document.body.dataset.theme).toBe('theme-paper')
})

test('keeps structured values beside the settings', async () => {
  const settings = await start({ broken: '{' })
  await settings.set('backup', { keep: 3 })
  expect(await settings.get('backup')).toEqual({ keep: 3 })
  // Text that is not JSON and a key that is missing end alike in undefined, through the same
  // catch.
  expect(await settings.get('broken')).toBeUndefined()
  expect(await settings.get('never')).toBeUndefined()
  expect(await settings.exportSettings()).not.toHaveProperty('backup')
})
