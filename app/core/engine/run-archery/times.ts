import { sum } from '../../collections'

interface TimeStyle {
  decimals?: number
  /** Marks positive times, too, as what is added to another one. */
  sign?: boolean
}

/** Seconds as race times are written: "6:22.1" or "1:02:03.0", and nothing for 0. */
export function formatTime(seconds: number, { decimals = 1, sign = false }: TimeStyle = {}): string {
  if (!seconds || !Number.isFinite(seconds)) return ''
  const units = 10 ** decimals
  const rounded = Math.round(Math.abs(seconds) * units)
  const minutes = Math.floor(rounded / (60 * units))
  const rest = ((rounded % (60 * units)) / units).toFixed(decimals).padStart(decimals ? decimals + 3 : 2, '0')
  const hours = Math.floor(minutes / 60)
  const clock = hours ? `${hours}:${String(minutes % 60).padStart(2, '0')}` : String(minutes)
  return `${seconds < 0 ? '-' : sign ? '+' : ''}${clock}:${rest}`
}

/** Reads "6:22.1", "00:06:22,1" or "382.1" as seconds, and anything else as 0. */
export function parseTime(text: string): number {
  const time = text.trim().replace(',', '.')
  if (!/^[\d:.]+$/.test(time)) return 0
  const [whole = '', fraction = ''] = time.split('.')
  const seconds = whole.split(':').reduce((total, field) => 60 * total + Number(field), 0)
  return Math.round((seconds + Number(`0.${fraction}`)) * 1000) / 1000
}

/** The seconds that the clock of a start shows: "2026-05-16 09:05:30". */
const startClock = (startAt: string) => parseTime(startAt.slice(11))

/**
 * How long somebody has run when the clock shows a time: only the clock of the start counts, so that neither another
 * time zone nor a change of clocks moves it.
 */
export const clockOn = (startAt: string, clock: string) =>
  Math.round((parseTime(clock) - startClock(startAt)) * 1000) / 1000

/** The time on the clock after so many seconds: "09:11:52.4". */
export function clockOf(startAt: string, running: number, decimals = 1): string {
  if (!startAt || !running) return ''
  const units = 10 ** decimals
  const total = Math.round((startClock(startAt) + running) * units) % (86_400 * units)
  const pad = (value: number) => String(value).padStart(2, '0')
  const seconds = ((total % (60 * units)) / units).toFixed(decimals).padStart(decimals ? decimals + 3 : 2, '0')
  return `${pad(Math.floor(total / (3600 * units)))}:${pad(Math.floor(total / (60 * units)) % 60)}:${seconds}`
}

const FEWEST_LOOPS = 5

/** The mean of the penalty loops that were timed, 0 while they are too few to tell. */
export function averageLoop(times: readonly number[]): number {
  const run = times.filter((time) => time > 0)
  return run.length < FEWEST_LOOPS ? 0 : Math.round((10 * sum(run)) / run.length) / 10
}
