/** A day of the calendar as it is stored, "2026-05-16". Days sort and compare as texts and know no time zone. */
export type Day = string

/** The day with which a stored date or time begins; none where it is empty, or "0000-00-00". */
export const dayOf = (stored: string): Day | undefined => /^(?!0000)\d{4}-\d{2}-\d{2}/.exec(stored)?.[0]

/** Whether the calendar has that day: 2026-02-30 looks like one. */
export function isRealDay(text: string): boolean {
  const time = /^\d{4}-\d{2}-\d{2}$/.test(text) ? Date.parse(`${text}T00:00:00Z`) : Number.NaN
  return !Number.isNaN(time) && new Date(time).toISOString().startsWith(text)
}

/** The day on which a moment falls where the user is. */
export const localDay = (moment = new Date()): Day =>
  [moment.getFullYear(), moment.getMonth() + 1, moment.getDate()].map((part) => String(part).padStart(2, '0')).join('-')

/** Both are read as midnights of universal time, so that no change of clocks comes between them. */
export const daysBetween = (from: Day, to: Day) => (Date.parse(to) - Date.parse(from)) / 86_400_000
export const addDays = (day: Day, count: number): Day =>
  new Date(Date.parse(day) + 86_400_000 * count).toISOString().slice(0, 10)
