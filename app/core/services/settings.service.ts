import type { Wanted } from '../engine/settings/parameters'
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

/** How long a language whose texts could not be had waits before they are asked for again. */
const PAUSE_MILLISECONDS = 5_000

interface Collaborators {
  repository: SettingsRepository
  toastService: { success(message: string): void }
  i18n: I18n
  appStateService: AppStateService
  configService: Pick<ConfigService, 'getAppConfig'>
  saveService: Pick<SaveService, 'save' | 'stored' | 'of'>
}

interface SaveOptions {
  label: string
  shownIn?: Element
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
  const stored: Texts = {}
  /** Those that its user has seen there, his own changes among them. */
  const seen: Texts = {}
  let logos: Promise<LogoSettings> | undefined
  const getSettings = () => ({ ...settings })

  const applyTheme = () => appStateService.setTheme(resolveTheme(settings.theme || AUTO_THEME_VALUE))

  function applyLook() {
    applyTheme()
    for (const element of [document.documentElement, document.body, document.getElementById('app')]) {
      if (!element) continue
      element.dataset.accentColor = settings.accentColor
      element.dataset.density = settings.density
      element.dataset.textScale = settings.textSize === 'extraLarge' ? 'extra-large' : settings.textSize
    }
    configService.getAppConfig().updateChannel = settings.updateChannel
  }

  const tell = () => sendPageEvent('marwen:settings-changed', getSettings())
  const chosenLocale = () => settings.locale || DEFAULT_SETTINGS.locale
  let languagePause: ReturnType<typeof setTimeout> | undefined

  /** Shows the chosen language. Without a network its texts may have to wait for one: until then, the last one stays. */
  async function showLanguage() {
    clearTimeout(languagePause)
    languagePause = undefined
    const locale = chosenLocale()
    const shown = await i18n.setLocale(locale).catch(() => undefined)
    if (locale !== chosenLocale()) return
    if (!shown) {
      languagePause = setTimeout(showLanguage, PAUSE_MILLISECONDS)
      return
    }
    const root = document.documentElement
    root.lang = shown
    root.dataset.locale = locale
    appStateService.setLocale(locale)
    tell()
  }

  /** Takes values up, and shows those that show. */
  async function adopt(values: Partial<PageSettings>) {
    const changed = GLOBAL_VISUAL_KEYS.filter(
      (key) => key in values && recordOf(values)[key] !== recordOf(settings)[key],
    )
    settings = { ...settings, ...values }
    if (changed.some((key) => key !== 'locale')) {
      applyLook()
      tell()
    }
    if (changed.includes('locale')) await showLanguage()
  }

  function forgetLogos(changed: Partial<Settings>) {
    if (LOGO_SETTINGS.some((key) => key in changed)) logos = undefined
  }

  /** Goes back to what is stored, where nothing newer has been chosen meanwhile. */
  function takeBack(values: Partial<Settings>) {
    const former = recordOf(normalizeSettings(stored))
    const refused = Object.keys(values).filter((key) => recordOf(settings)[key] === recordOf(values)[key])
    for (const key of refused) seen[key] = stored[key] ?? ''
    return adopt(Object.fromEntries(refused.map((key) => [key, former[key]])))
  }

  /** What this page has changed for the installation and not stored yet. */
  function unsavedTexts(): Texts {
    const waiting = saveService
      .of('settings', 'saveParameters')
      .filter(({ state, args: [{ module, tournamentId }] }) => state !== 'refused' && !module && !tournamentId)
    return Object.assign({}, ...waiting.map(({ args: [{ values }] }) => textsOf(values)))
  }

  /**
   * Shows a change at once. It is stored when its turn comes, be it after the network is back; one that is refused is
   * taken back.
   */
  async function changeAs(values: Partial<Settings>, was: Texts | undefined, options: SaveOptions) {
    const texts = textsOf(values)
    Object.assign(seen, texts)
    const onStored = () => {
      Object.assign(stored, texts)
      forgetLogos(values)
      // A newer choice may be on its way.
      return adopt({ ...values, ...settingsIn(unsavedTexts()) })
    }
    try {
      const sent = { values: texts, ...(was && { was: { values: was } }) }
      const saving = saveService.save('settings', 'saveParameters', [sent], { ...options, onStored })
      await Promise.all([adopt(values), saving])
      // What the save has waited for is there for the texts, too.
      if (languagePause) await showLanguage()
    } catch (error) {
      if (isCoded(error)) Object.assign(stored, recordOf(error.stored).values)
      await takeBack(values)
      throw error
    }
  }

  /** Stores values that their user waits for, all or none, and applies them. */
  async function setMany(given: Fields): Promise<PageSettings> {
    const values = settingsIn(given)
    await repository.saveParameters({ values: textsOf(values) })
    for (const texts of [stored, seen]) Object.assign(texts, textsOf(values))
    forgetLogos(values)
    await adopt(values)
    return getSettings()
  }

  /** What is chosen in passing: the last choice counts, and a refusal becomes a notice. */
  async function choose(key: SettingKey, value: string, confirmation: () => string) {
    const label = i18n.t('settings.appearance.eyebrow', 'Appearance')
    await changeAs(settingsIn({ [key]: value }), undefined, { label, shownIn: document.body })
    toastService.success(confirmation())
    return getSettings()
  }

  /** What stands in the store now, with what waits to get there laid over it. */
  async function readTexts(wanted: Wanted): Promise<Texts> {
    const read = migrateLegacyBrandKeys(await saveService.stored(() => repository.getAllSettings(undefined, wanted)))
    const texts = { ...read, ...unsavedTexts() }
    Object.assign(stored, read)
    Object.assign(seen, texts)
    return texts
  }

  /** Reads again what others may have changed since the page was opened. */
  async function read(): Promise<PageSettings> {
    await adopt(normalizeSettings(await readTexts({ without: LOGO_SETTINGS })))
    return getSettings()
  }

  /** Reads the settings with the logos. */
  async function readAll(): Promise<Settings> {
    const { brandingLogoLeft, brandingLogoRight, brandingLogoBottom } = normalizeSettings(
      await readTexts({ only: LOGO_SETTINGS }),
    )
    return { ...(await read()), brandingLogoLeft, brandingLogoRight, brandingLogoBottom }
  }

  // It gets dark while somebody types, so the screen is not built again.
  watchColorScheme(applyTheme)

  return {
    async initialize() {
      const texts = await readTexts({ without: LOGO_SETTINGS })
      settings = normalizeSettings(texts)
      // Whoever installs Marwen reads it in the language of his browser, in which it has started.
      const isNew = !settings.onboardingState && settings.locale === DEFAULT_SETTINGS.locale
      if (isNew) settings.locale = i18n.getLocale()
      applyLook()
      await showLanguage()
      return getSettings()
    },

    getSettings,
    getDefaultSettings: () => ({ ...DEFAULT_SETTINGS }),
    getStorageInfo: () => repository.getStorageInfo(),

    read,
    readAll,
    /** For a file that another installation takes over. */
    exportSettings: readAll,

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

    /** Changes preferences, unless somebody else has changed the same since they were read. */
    change(given: Partial<Settings>, options: SaveOptions) {
      const values = settingsIn(given)
      const was = Object.fromEntries(Object.keys(values).map((key) => [key, seen[key] ?? '']))
      return changeAs(values, was, options)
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
