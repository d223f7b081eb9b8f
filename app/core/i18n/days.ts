import type { Day } from '../days'

/**
 * The language of the page as the user's country writes it, as far as the browser knows that: it decides the order of day
 * and month. English without a country is that of Europe, where a 5/6 is a day in June.
 */
export const languageOf = (locale: string) =>
  navigator.languages.find((preferred) => preferred.startsWith(locale)) ?? (locale === 'en' ? 'en-GB' : locale)

/** A day or a span of days as people write it: "16–17 mai 2026". */
export function formatDays(locale: string, from: Day, to: Day, style: Intl.DateTimeFormatOptions): string {
  const format = new Intl.DateTimeFormat(languageOf(locale), { ...style, timeZone: 'UTC' })
  const text = format.formatRange(Date.parse(from), Date.parse(to))
  // The only ordinal of French dates, which browsers leave out.
  return locale === 'fr' ? text.replaceAll(/\b1\b/g, '1er') : text
}
