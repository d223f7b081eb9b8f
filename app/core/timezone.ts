const twoDigits = (number: number | string) => String(number).padStart(2, '0')

/** How far the user's clock is from universal time: "+02:00". */
export function guessOffset(moment = new Date()): string {
  const minutes = -moment.getTimezoneOffset()
  const ahead = Math.abs(minutes)
  return `${minutes < 0 ? '-' : '+'}${twoDigits(Math.floor(ahead / 60))}:${twoDigits(ahead % 60)}`
}

/** A time zone as it is stored: "+2" and "+0200" become "+02:00", and the name of a zone stays as it is. */
export function normalizeTimezoneValue(value: unknown, guess = () => '+00:00'): string {
  const text = String(value ?? '').trim()
  if (!text) return guess()
  const offset = /^([+-])(?:(\d\d?)|(\d\d):?(\d\d))$/.exec(text.replaceAll(/\s/g, ''))
  if (!offset) return text
  const [, sign, hours, hoursOfBoth, minutes = '00'] = offset
  return `${sign}${twoDigits((hours ?? hoursOfBoth)!)}:${minutes}`
}
