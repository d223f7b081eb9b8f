// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest'
import type { AppConfig } from '../config'
import { createI18n } from '../i18n/i18n'
import type { SettingsRepository } from '../repositories/contracts'
import { createAppStateService } from './app-state.service'
import type { SaveService } from './save.service'
import { createSettingsService } from './settings.service'

const changed = vi.fn()
window.addEventListener('marwen:settings-changed', (event) => changed((event as CustomEvent).detail))

let system: EventTarget & { matches: boolean }
let rows: Record<string, string>
const success = vi.fn()
const appConfig = { updateChannel: 'dev' } as AppConfig

async function start(stored: Record<string, string> = {}) {
  rows = { ...stored }
  async function setSetting(key: string, value: unknown) {
    if (value === 'refused') throw new Error('Database closed')
    rows[key] = String(value)
    return { settingKey: key, settingValue: value }
  }
  const repository = { getAllSettings: async () => ({ ...rows }), setSetting }
  const save = async (_domain: string, _name: string, [{ values }]: [{ values: Record<string, string> }]) => {
    for (const [key, value] of Object.entries(values)) await setSetting(key, value)
  }
  const service = createSettingsService({
    repository: repository as unknown as SettingsRepository,
    saveService: { save } as unknown as SaveService,
    toastService: { success },
    i18n: createI18n(),
    appStateService: createAppStateService({ runtime: 'web' }),
    configService: { getAppConfig: () => appConfig },
  })
  await service.initialize()
  changed.mockClear()
  return service
}

beforeEach(() => {
  document.body.innerHTML = '<div id="app"></div>'
  system = Object.assign(new EventTarget(), { matches: false })
  vi.stubGlobal('matchMedia', () => system)
  vi.clearAllMocks()
})

test('shows the stored settings all over the page', async () => {
  await start({ locale: 'en', theme: 'theme-ocean', accentColor: 'Red', textSize: 'extraLarge', unknown: 'x' })
  const { documentElement: root, body } = document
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
  expect(success).toHaveBeenCalledExactlyOnceWith('Language updated.')
  expect(changed).toHaveBeenCalledExactlyOnceWith(settings.getSettings())
})

test('applies many settings once, and only when one of them shows', async () => {
  const settings = await start()
  await settings.importSettings({ organizerName: 'Les Archers', patrolGap: 'yes', nothing: 1 })
  expect(rows).toEqual({ organizerName: 'Les Archers', patrolGap: 'true' })
  expect(changed).not.toHaveBeenCalled()

  await settings.setMany({ density: 'compact', theme: 'theme-paper', currency: 'CHF' })
  expect(changed).toHaveBeenCalledOnce()
  expect(settings.exportSettings()).toMatchObject({ organizerName: 'Les Archers', density: 'compact', currency: 'CHF' })
})

test('a refused write fails, and what follows it is neither written nor shown', async () => {
  const settings = await start()
  await expect(settings.setMany({ organizerName: 'refused', theme: 'theme-paper' })).rejects.toThrow('Database closed')
  expect(rows).toEqual({})
  expect(settings.getSettings()).toEqual(settings.getDefaultSettings())
  expect(changed).not.toHaveBeenCalled()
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
  expect(await settings.get('broken')).toBeUndefined()
  expect(await settings.get('never')).toBeUndefined()
  expect(settings.exportSettings()).not.toHaveProperty('backup')
})
