import { type Day, daysBetween, localDay } from '../days'
import { normalizeSearchText } from '../search'
import { languageOf } from './days'
import type { Locale } from './locales'

// Numbers, days and times as people type them in their language. What cannot be read gives nothing.

/** Signs between digits: the last one parts the decimals, others of another kind part thousands. */
export function readNumber(text: string): number | undefined {
  const digits = text.replaceAll(/[\s'’]/g, '').replaceAll(/[.,](?=.*[.,])/g, '')
  return /^[-−+]?(\d+([.,]\d*)?|[.,]\d+)$/.test(digits) ? Number(digits.replace(',', '.').replace('−', '-')) : undefined
}

export const writeNumber = (number: number, locale: Locale) =>
  new Intl.NumberFormat(languageOf(locale), { useGrouping: false, maximumFractionDigits: 6 }).format(number)

const dayFormat = (locale: Locale, month: '2-digit' | 'long' = '2-digit') =>
  new Intl.DateTimeFormat(languageOf(locale), { day: '2-digit', month, year: 'numeric', timeZone: 'UTC' })

export const writeDay = (day: Day, locale: Locale) => dayFormat(locale).format(Date.parse(day))

type DayPart = 'day' | 'month' | 'year'

/** In which order the language writes day, month and year. */
const orderOf = (locale: Locale) =>
  dayFormat(locale)
    .formatToParts(0)
    .map(({ type }) => type)
    .filter((type): type is DayPart => ['day', 'month', 'year'].includes(type))

/** The month that a word begins to name, when it is the only one. */
function monthOf(word: string, locale: Locale): string {
  const names = Array.from({ length: 12 }, (_, month) =>
    normalizeSearchText(
      dayFormat(locale, 'long')
        .formatToParts(Date.UTC(2026, month))
        .find(({ type }) => type === 'month')!.value,
    ),
  )
  const found = names.filter((name) => name.startsWith(normalizeSearchText(word)))
  return found.length === 1 ? String(names.indexOf(found[0]!) + 1) : ''
}

/** Digits in a row fall into days and months of two, and the year. */
const splitDigits = (digits: string, order: DayPart[]) =>
  digits.match(order[0] === 'year' ? /^(\d{4}|\d{2})(\d{2})(\d{2})$/ : /^(\d{2})(\d{2})(\d{4}|\d{2})$/)?.slice(1)

/** A year of two digits lies at most ten years ahead. */
function fullYear(typed: string, today: Day): number {
  const [year, century] = [Number(typed), Number(today.slice(0, 2)) * 100]
  if (typed.length > 2) return year
  return century + year > Number(today.slice(0, 4)) + 10 ? century + year - 100 : century + year
}

function existing(year: number, month: number, day: number): Day | undefined {
  const date = new Date(Date.UTC(year, month - 1, day))
  const isReal = date.getUTCMonth() === month - 1 && date.getUTCDate() === day && year >= 1900 && year < 2200
  return isReal ? date.toISOString().slice(0, 10) : undefined
}

/** "16/5/26", "16.05.2026", "160526", "16 mai" or "2026-05-16"; without a year it is the nearest such day. */
export function readDay(text: string, locale: Locale, today = localDay()): Day | undefined {
  // Without the short words of "1er mai" and "16 de mayo".
  const typed = text.match(/\p{L}{3,}|\d+/gu) ?? []
  const order = typed[0]?.length === 4 && typed.length === 3 ? (['year', 'month', 'day'] as const) : orderOf(locale)
  const parts = typed.length === 1 ? splitDigits(typed[0]!, [...order]) : typed
  if (!parts || parts.length > 3) return

  const word = parts.find((part) => /\p{L}/u.test(part))
  const numbers = parts.filter((part) => part !== word)
  const month = word && monthOf(word, locale)
  const places = order.filter((part) => (part !== 'month' || !word) && (part !== 'year' || parts.length === 3))
  if (month === '' || numbers.length !== places.length) return
  const given = Object.fromEntries(places.map((part, place) => [part, numbers[place]!])) as Record<DayPart, string>
  const dayIn = (year: number) => existing(year, Number(month ?? given.month), Number(given.day))

  if (given.year) return dayIn(fullYear(given.year, today))
  const thisYear = Number(today.slice(0, 4))
  const distance = (day: Day) => Math.abs(daysBetween(today, day))
  return [thisYear, thisYear + 1, thisYear - 1]
    .map(dayIn)
    .filter((day) => day !== undefined)
    .sort((one, other) => distance(one) - distance(other))[0]
}

/** "9", "9h30", "9:30", "930" or "9:30 pm" as "09:30". */
export function readTime(text: string): string | undefined {
  const [, hours = '', minutes = '0'] = /^\s*(\d{1,2}?)(?:\D*(\d{2}))?\D*$/.exec(text) ?? []
  const half = /([ap])\.?\s?m/i.exec(text)?.[1]?.toLowerCase()
  const hour = half ? (Number(hours) % 12) + (half === 'p' ? 12 : 0) : Number(hours)
  if (!hours || hour > 23 || Number(minutes) > 59) return
  return `${String(hour).padStart(2, '0')}:${minutes.padStart(2, '0')}`
}

export const writeTime = (time: string, locale: Locale) =>
  new Intl.DateTimeFormat(languageOf(locale), { hour: '2-digit', minute: '2-digit', timeZone: 'UTC' }).format(
    Date.parse(`2026-01-01T${time}Z`),
  )
