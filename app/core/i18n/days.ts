import type { Day } from '../days'

/** A day or a span of days as people write it: "16–17 mai 2026". */
export function formatDays(locale: string, from: Day, to: Day, style: Intl.DateTimeFormatOptions): string {
  // The browser may know the user's country, and with it the order of day and month.
  const language = navigator.languages.find((preferred) => preferred.startsWith(locale)) ?? locale
  const format = new Intl.DateTimeFormat(language, { ...style, timeZone: 'UTC' })
  const text = format.formatRange(Date.parse(from), Date.parse(to))
  // The only ordinal of French dates, which browsers leave out.
  return locale === 'fr' ? text.replaceAll(/\b1\b/g, '1er') : text
}
