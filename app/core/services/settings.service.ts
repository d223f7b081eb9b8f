import {
  AUTO_THEME_VALUE,
  DEFAULT_SETTINGS,
  GLOBAL_VISUAL_KEYS,
  LOGO_SETTINGS,
  type LogoSettings,
  migrateLegacyBrandKeys,
  normalizeSettings,
  type PageSettings,
  type SettingKey,
  type Settings,
  settingsIn,
} from '../engine/settings/settings'
import { codedError, isCoded } from '../errors'
import type { I18n } from '../i18n/i18n'
import { sendPageEvent } from '../page-events'
import { type Fields, recordOf } from '../records'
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
  saveService: Pick<SaveService, 'save' | 'stored' | 'of'>
}

type Texts = Record<string, string>
const textsOf = (values: object): Texts =>
  Object.fromEntries(Object.entries(values).map(([key, value]) => [key, String(value)]))

/** The preferences of this installation, which show all over the page. */
export function createSettingsService({
  repository,
  toastService,
  i18n,
  appStateService,
  configService,
  saveService,
}: Collaborators) {
  let settings: PageSettings = { ...DEFAULT_SETTINGS }
  /** The texts that the store held when they were last read. */
  let stored: Texts = {}
  let logos: Promise<LogoSettings> | undefined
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

  /** Takes values up, and shows those that show. */
  async function adopt(values: Partial<PageSettings>) {
    const isSeen = GLOBAL_VISUAL_KEYS.some((key) => key in values && recordOf(values)[key] !== recordOf(settings)[key])
    settings = { ...settings, ...values }
    if (LOGO_SETTINGS.some((key) => key in values)) logos = undefined
    if (isSeen) await applySettings()
  }

  /** Goes back to what is stored, where nothing newer has been chosen meanwhile. */
  function takeBack(values: Partial<Settings>) {
    const former = recordOf(normalizeSettings(stored))
    const refused = Object.entries(values).filter(([key, value]) => recordOf(settings)[key] === value)
    return adopt(Object.fromEntries(refused.map(([key]) => [key, former[key]])))
  }

  /**
   * Shows a change at once. It is stored when its turn comes, be it after the network is back; one that is refused is
   * taken back. With `was`, it is refused where somebody else has changed the same since it was read.
   */
  async function change(given: Fields, options: { label: string; shownIn?: Element }, was?: Texts) {
    const values = settingsIn(given)
    const texts = textsOf(values)
    const confirm = () => {
      stored = { ...stored, ...texts }
      return adopt(values)
    }
    try {
      const sent = { values: texts, ...(was && { was: { values: was } }) }
      const saving = saveService.save('settings', 'saveParameters', [sent], { ...options, onStored: confirm })
      await Promise.all([adopt(values), saving])
    } catch (error) {
      // Whoever saves again has seen by then what stands there.
      if (isCoded(error)) Object.assign(stored, recordOf(error.stored).values)
      await takeBack(values)
      throw error
    }
  }

  /** Stores values that their user waits for, all or none, and applies them. */
  async function setMany(given: Fields): Promise<PageSettings> {
    const values = settingsIn(given)
    await repository.saveParameters({ values: textsOf(values) })
    Object.assign(stored, textsOf(values))
    await adopt(values)
    return getSettings()
  }

  /** What is chosen in passing: the last choice counts, and a refusal becomes a notice. */
  async function choose(key: SettingKey, value: string, confirmation: () => string) {
    const label = i18n.t('settings.appearance.eyebrow', 'Appearance')
    await change({ [key]: value }, { label, shownIn: document.body })
    toastService.success(confirmation())
    return getSettings()
  }

  /** Reads all of them again: others may have changed them since. What waits to be stored counts as stored. */
  async function read(): Promise<Settings> {
    stored = migrateLegacyBrandKeys(await saveService.stored(() => repository.getAllSettings()))
    const waiting = saveService
      .of('settings', 'saveParameters')
      .filter(({ state, args: [{ module, tournamentId }] }) => state !== 'refused' && !module && !tournamentId)
    const current: Settings = Object.assign(
      normalizeSettings(stored),
      ...waiting.map(({ args: [{ values }] }) => settingsIn(values)),
    )
    await adopt(current)
    return current
  }

  const readStored = async () =>
    migrateLegacyBrandKeys(await repository.getAllSettings(undefined, { without: LOGO_SETTINGS }))

  // It gets dark while somebody types, so the screen is not built again.
  watchColorScheme(applyTheme)

  return {
    async initialize() {
      stored = await readStored()
      settings = normalizeSettings(stored)
      await applySettings()
      return getSettings()
    },

    getSettings,
    getDefaultSettings: () => ({ ...DEFAULT_SETTINGS }),
    getStorageInfo: () => repository.getStorageInfo(),

    read,
    /** For a file that another installation takes over. */
    exportSettings: read,

    /** The logos that new competitions start with, read when they are first asked for. */
    async getLogos(): Promise<LogoSettings> {
      logos ??= repository.getAllSettings(undefined, { only: LOGO_SETTINGS }).then(normalizeSettings)
      try {
        return await logos
      } catch (error) {
        logos = undefined
        throw error
      }
    },

    /** Changes a preference in the place of what its user has read there. */
    change(key: SettingKey, value: unknown, options: { label: string; shownIn?: Element }) {
      return change({ [key]: value }, options, { [key]: stored[key] ?? '' })
    },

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
    setMany,
    /** Takes over the settings of a file, all or none. */
    async importSettings(values: unknown) {
      if (!Object.keys(settingsIn(recordOf(values))).length) throw codedError('NO_SETTINGS', 'settings.data.noSettings')
      return setMany(recordOf(values))
    },

    /** A structured value kept beside the settings; nothing when there is none. */
    async get(key: string): Promise<unknown> {
      const { [key]: text = '' } = await repository.getAllSettings(undefined, { only: [key] })
      try {
        return JSON.parse(text)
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
