/** The languages of the interface, in the order in which the settings offer them. */
export const LOCALES = [
  { code: 'fr', nativeName: 'Français', englishName: 'French', completeness: 'primary' },
  { code: 'en', nativeName: 'English', englishName: 'English', completeness: 'primary' },
  { code: 'es', nativeName: 'Español', englishName: 'Spanish', completeness: 'starter' },
  { code: 'de', nativeName: 'Deutsch', englishName: 'German', completeness: 'starter' },
  { code: 'it', nativeName: 'Italiano', englishName: 'Italian', completeness: 'starter' },
  { code: 'pt', nativeName: 'Português', englishName: 'Portuguese', completeness: 'starter' },
  { code: 'nl', nativeName: 'Nederlands', englishName: 'Dutch', completeness: 'starter' },
] as const

export type Locale = (typeof LOCALES)[number]['code']

export const isLocale = (code: string): code is Locale => LOCALES.some((locale) => locale.code === code)

/** Where a text is looked for when the current language lacks it. */
export function fallbackChain(current: Locale): Locale[] {
  if (current === 'en') return ['en', 'fr']
  return [...new Set<Locale>([current, 'fr', 'en'])]
}

/** The languages whose texts the current one takes: a finished one has all of its own. */
export const neededFor = (current: Locale): Locale[] =>
  current === 'fr' || current === 'en' ? [current] : [current, 'fr']
