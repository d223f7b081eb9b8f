import {
  AUTO_THEME_VALUE,
  DEFAULT_SETTINGS,
  GLOBAL_VISUAL_KEYS,
  isSettingKey,
  migrateLegacyBrandKeys,
  normalizeSettings,
  normalizeValue,
  type SettingKey,
  type Settings,
} from '../engine/settings/settings'
import type { I18n } from '../i18n/i18n'
import { sendPageEvent } from '../page-events'
import type { SettingsRepository } from '../repositories/contracts'
import type { AppStateService } from './app-state.service'
import { resolveTheme, watchColorScheme } from './appearance'
import type { ConfigService } from './config.service'
import type { SaveService } from './save.service'

interface Collaborators {
  repository: SettingsRepository
  toastService: { success(message: string): void }
  i18n: I18n
  appStateService: AppStateService
  configService: Pick<ConfigService, 'getAppConfig'>
  saveService: Pick<SaveService, 'save'>
}

/** The preferences of this installation: read once, written one by one, and shown all over the page. */
export function createSettingsService({
  repository,
  toastService,
  i18n,
  appStateService,
  configService,
  saveService,
}: Collaborators) {
  let settings: Settings = { ...DEFAULT_SETTINGS }
  const getSettings = () => ({ ...settings })

  const applyTheme = () => appStateService.setTheme(resolveTheme(settings.theme || AUTO_THEME_VALUE))

  async function applySettings() {
    const locale = settings.locale || DEFAULT_SETTINGS.locale
    const root = document.documentElement
    root.lang = await i18n.setLocale(locale)
    root.dataset.locale = locale
    appStateService.setLocale(locale)
    applyTheme()
    for (const element of [root, document.body, document.getElementById('app')]) {
      if (!element) continue
      element.dataset.accentColor = settings.accentColor
      element.dataset.density = settings.density
      element.dataset.textScale = settings.textSize === 'extraLarge' ? 'extra-large' : settings.textSize
    }
    configService.getAppConfig().updateChannel = settings.updateChannel
    sendPageEvent('marwen:settings-changed', getSettings())
  }

  const writeNow = (key: SettingKey, value: string): Promise<unknown> => repository.setSetting(key, value)

  /** What somebody chooses in passing goes out when the network is back; a refusal becomes a notice. */
  const writeInTurn = (key: SettingKey, value: string) => {
    const label = i18n.t('settings.appearance.eyebrow', 'Appearance')
    const change = { values: { [key]: value } }
    return saveService.save('settings', 'saveParameters', [change], { label, shownIn: document.body })
  }

  /** Writes the settings among the values, one after the other, and applies them once if any of them shows. */
  async function setMany(values: Record<string, unknown>, write = writeNow): Promise<Settings> {
    const keys = Object.keys(values).filter(isSettingKey)
    for (const key of keys) {
      const value = normalizeValue(key, values[key])
      await write(key, String(value))
      settings = { ...settings, [key]: value }
    }
    if (keys.some((key) => GLOBAL_VISUAL_KEYS.includes(key))) await applySettings()
    return getSettings()
  }

  async function choose(key: SettingKey, value: string, confirmation: () => string) {
    const changed = await setMany({ [key]: value }, writeInTurn)
    toastService.success(confirmation())
    return changed
  }

  // It gets dark while somebody types, so the screen is not built again.
  watchColorScheme(applyTheme)

  return {
    async initialize() {
      settings = normalizeSettings(migrateLegacyBrandKeys(await repository.getAllSettings()))
      await applySettings()
      return getSettings()
    },

    getSettings,
    getDefaultSettings: () => ({ ...DEFAULT_SETTINGS }),
    exportSettings: getSettings,
    getStorageInfo: () => repository.getStorageInfo(),

    setLocale: (locale: string) =>
      choose('locale', locale, () => i18n.t('settings.feedback.localeUpdated', 'Language updated.')),
    setTheme: (theme: string) =>
      choose('theme', theme, () => i18n.t('settings.feedback.themeUpdated', 'Theme updated.')),
    setAccentColor: (accentColor: string) =>
      choose('accentColor', accentColor, () => i18n.t('settings.feedback.accentUpdated', 'Accent colour updated.')),
    setDensity: (density: string) =>
      choose('density', density, () => i18n.t('settings.feedback.densityUpdated', 'Density updated.')),
    setTextSize: (textSize: string) =>
      choose('textSize', textSize, () => i18n.t('settings.feedback.textSizeUpdated', 'Text size updated.')),
    setUpdateChannel: (updateChannel: string) => setMany({ updateChannel }),

    setSetting: (key: string, value: unknown) => setMany({ [key]: value }),
    setMany: (values: Record<string, unknown>) => setMany(values),
    importSettings: (values: Record<string, unknown>) => setMany(values),

    /** A structured value kept beside the settings; nothing when there is none. */
    async get(key: string): Promise<unknown> {
      const stored = (await repository.getAllSettings())[key]
      try {
        return JSON.parse(stored ?? '')
      } catch {
        return undefined
      }
    },
    async set(key: string, value: unknown) {
      await repository.setSetting(key, JSON.stringify(value))
    },
  }
}
export type SettingsService = ReturnType<typeof createSettingsService>
