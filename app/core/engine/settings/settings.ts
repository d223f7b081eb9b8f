/** The theme that follows the system's preference for light or dark. */
export const AUTO_THEME_VALUE = 'theme-auto'

/** Every setting in the order of the exported preferences file. A setting's type is that of its default. */
export const DEFAULT_SETTINGS = {
  locale: 'fr',
  theme: AUTO_THEME_VALUE,
  accentColor: 'auto',
  density: 'comfortable',
  textSize: 'default',
  updateChannel: 'stable',
  organizerName: '',
  organizerCode: '',
  defaultCompetitionLocation: '',
  timezone: '',
  currency: 'EUR',
  paperType: 'A4',
  scoreCardOrientation4: 'portrait',
  scoreCardStyle: 'style1',
  scoreCardLayout: '2x2-6-IStyle',
  arrowsPerEnd: 6,
  scoreInputMode: 'keyboard',
  targetDensity: 'minimize',
  distanceDirection: 'ascending',
  clubConstraint: 'strict',
  letterOrder: 'abcd',
  patrolGap: false,
  pdfFormat: 'A4',
  showLicenseNumber: true,
  showClubCode: true,
  autoSave: true,
  confirmActions: true,
  assistantShareQuestions: false,
  onboardingState: '',
  'Competition.DefaultRulesProfile': 'FR',
  inscriptionsAutoSync: false,
  inscriptionsAutoSyncIntervalMinutes: 15,
  brandingLogoLeft: '',
  brandingLogoRight: '',
  brandingLogoBottom: '',
}

export type Settings = typeof DEFAULT_SETTINGS
export type SettingKey = keyof Settings

/** Images, which are far longer than all others together: only what shows them reads them. */
export const LOGO_SETTINGS = ['brandingLogoLeft', 'brandingLogoRight', 'brandingLogoBottom'] as const
export type LogoSettings = Pick<Settings, (typeof LOGO_SETTINGS)[number]>
/** What every page knows from its start. */
export type PageSettings = Omit<Settings, keyof LogoSettings>

/** The settings that take one of a few values, as the settings screen offers them. */
export const SETTING_CHOICES = {
  accentColor: ['auto', 'blue', 'green', 'orange', 'purple', 'amber', 'red'],
  density: ['comfortable', 'compact', 'spacious'],
  textSize: ['compact', 'default', 'large', 'extraLarge'],
  updateChannel: ['dev', 'stable'],
} satisfies Partial<Record<SettingKey, string[]>>

/** The settings that show at once, all over the page. */
export const GLOBAL_VISUAL_KEYS: readonly SettingKey[] = [
  'locale',
  'theme',
  'accentColor',
  'density',
  'textSize',
  'updateChannel',
]

const TRUE_TEXTS = ['1', 'true', 'yes', 'on']

/** Where earlier versions kept the accent colour. */
const LEGACY_ACCENT_KEYS = ['brandPrimaryColor', 'brandAccentColor', 'primaryColor']

const SETTING_KEYS = new Set(Object.keys(DEFAULT_SETTINGS))

export const isSettingKey = (key: string): key is SettingKey => SETTING_KEYS.has(key)
const hasChoices = (key: SettingKey): key is keyof typeof SETTING_CHOICES => key in SETTING_CHOICES

function normalizeText(key: SettingKey, text: string): string {
  if (hasChoices(key)) {
    const choice = key === 'textSize' ? text.trim() : text.trim().toLowerCase()
    return SETTING_CHOICES[key].includes(choice) ? choice : DEFAULT_SETTINGS[key]
  }
  if (key === 'Competition.DefaultRulesProfile') return text.trim().toUpperCase() || DEFAULT_SETTINGS[key]
  return text
}

function normalizeNumber(key: SettingKey, text: string, standard: number): number {
  const value = Number.parseInt(text, 10)
  if (Number.isNaN(value)) return standard
  return key === 'inscriptionsAutoSyncIntervalMinutes' ? Math.max(1, value) : value
}

/** What a setting makes of a value that was stored, imported or chosen. */
export function normalizeValue(key: SettingKey, value: unknown): string | number | boolean {
  const standard = DEFAULT_SETTINGS[key]
  if (typeof standard === 'boolean') return TRUE_TEXTS.includes(String(value).trim().toLowerCase())
  if (typeof standard === 'number') return normalizeNumber(key, String(value), standard)
  return normalizeText(key, String(value ?? standard))
}

/** Those of the values that are settings, as they are kept. */
export const settingsIn = (values: Readonly<Record<string, unknown>>): Partial<Settings> =>
  Object.fromEntries(
    Object.keys(values)
      .filter(isSettingKey)
      .map((key) => [key, normalizeValue(key, values[key])]),
  )

/** All settings, those without a stored row at their default. */
export const normalizeSettings = (stored: Record<string, string>): Settings => ({
  ...DEFAULT_SETTINGS,
  ...settingsIn(stored),
})

/** Takes the accent colour from where earlier versions kept it, as long as none was chosen since. */
export function migrateLegacyBrandKeys(stored: Record<string, string>): Record<string, string> {
  const legacy = LEGACY_ACCENT_KEYS.find((key) => key in stored)
  const color = legacy ? stored[legacy]!.trim().toLowerCase() : ''
  return stored.accentColor || !SETTING_CHOICES.accentColor.includes(color) ? stored : { ...stored, accentColor: color }
}
