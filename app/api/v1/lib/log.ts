import { appendFileSync, mkdirSync, renameSync, statSync } from 'node:fs'
import { dirname } from 'node:path'

const LEVELS = { error: 0, warn: 1, info: 3, debug: 4 }
type Level = keyof typeof LEVELS

// Anybody can send what fails and is logged: neither a line nor the file may grow with it.
const LONGEST_TEXT = 500
const LONGEST_LINE = 10_000
const MOST_BYTES = 10 * 1024 * 1024

const shortened = (_name: string, value: unknown) => (typeof value === 'string' ? value.slice(0, LONGEST_TEXT) : value)

/** Begins a new file once the old one is full, which stays beside it until the next time. */
function makeRoom(file: string) {
  const size = statSync(file, { throwIfNoEntry: false })?.size ?? 0
  if (size > MOST_BYTES) renameSync(file, file.replace(/(?=\.log$)/, '.old'))
}

/** The local time with its offset, as 2026-05-10T14:03:00+02:00. */
function timestamp() {
  const now = new Date()
  const offset = -now.getTimezoneOffset()
  const twoDigits = (value: number) => String(Math.trunc(Math.abs(value))).padStart(2, '0')
  const local = new Date(now.getTime() + offset * 60_000).toISOString().slice(0, 19)
  return `${local}${offset < 0 ? '-' : '+'}${twoDigits(offset / 60)}:${twoDigits(offset % 60)}`
}

/** One request's way to the log file. A request that asks for no level of its own writes errors only. */
export function createLog(file: string, askedLevel?: string) {
  const limit = Object.values(LEVELS).find((level) => String(level) === askedLevel?.trim()) ?? LEVELS.error

  function write(channel: string, level: Level, label: string, payload: object = {}) {
    if (LEVELS[level] > limit) return
    const details = Object.keys(payload).length ? ` ${JSON.stringify(payload, shortened)}` : ''
    const text = `${timestamp()} [${channel}] [${level.toUpperCase()}] ${label}${details}`
    const line = text.slice(0, LONGEST_LINE)
    if (LEVELS[level] <= LEVELS.warn) console.error(line)
    try {
      mkdirSync(dirname(file), { recursive: true })
      makeRoom(file)
      appendFileSync(file, `${line}\n`)
    } catch {
      // A full disk must not fail the request that tells of it.
    }
  }

  const at = (level: Level) => (channel: string, label: string, payload?: object) =>
    write(channel, level, label, payload)
  return { write, error: at('error'), warn: at('warn'), info: at('info'), debug: at('debug') }
}
export type Log = ReturnType<typeof createLog>
