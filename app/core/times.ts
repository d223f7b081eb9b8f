/** Times of the day as they are stored and typed: "09:30". */

const DAY = 24 * 60

export const timeToMinutes = (time: string) => 60 * Number(time.slice(0, 2)) + Number(time.slice(3, 5))

/** The time so many minutes later, on whichever day it falls. */
export function addProgramMinutes(time: string, minutes: number): string {
  const total = (timeToMinutes(time) + minutes) % DAY
  return [Math.floor(total / 60), total % 60].map((part) => String(part).padStart(2, '0')).join(':')
}

/** From one time to another. What ends no later than it starts ends on the next day. */
export function computeDurationMinutes(start: string, end: string): number {
  const minutes = timeToMinutes(end) - timeToMinutes(start)
  return minutes > 0 ? minutes : minutes + DAY
}
