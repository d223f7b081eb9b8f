/** The languages of the interface, in the order in which the settings offer them. */
export const LOCALES = [
  { code: 'fr', nativeName: 'Français', englishName: 'French', completeness: 'primary' },
  { code: 'en', nativeName: 'English', englishName: 'English', completeness: 'primary' },
  { code: 'es', nativeName: 'Español', englishName: 'Spanish', completeness: 'complete' },
  { code: 'de', nativeName: 'Deutsch', englishName: 'German', completeness: 'complete' },
  { code: 'it', nativeName: 'Italiano', englishName: 'Italian', completeness: 'complete' },
  { code: 'pt', nativeName: 'Português', englishName: 'Portuguese', completeness: 'complete' },
  { code: 'nl', nativeName: 'Nederlands', englishName: 'Dutch', completeness: 'complete' },
] as const

export type Locale = (typeof LOCALES)[number]['code']

export const isLocale = (code: string): code is Locale => LOCALES.some((locale) => locale.code === code)

/** Where a module's text is looked for when the current language lacks it. */
export function fallbackChain(current: Locale): Locale[] {
  if (current === 'en') return ['en', 'fr']
  return [...new Set<Locale>([current, 'fr', 'en'])]
}
