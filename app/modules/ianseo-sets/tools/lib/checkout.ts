import { spawnSync } from 'node:child_process'
import { join } from 'node:path'
import { type Fields, parseRecord } from '../../../../core/records'

/** Where Ianseo stands, and the scratch database that it may write to. */
export const CHECKOUT_OPTIONS = {
  ianseo: { type: 'string' },
  db: { type: 'string' },
  host: { type: 'string' },
  user: { type: 'string' },
  pass: { type: 'string' },
} as const
export type Checkout = { ianseo: string } & Partial<Record<'db' | 'host' | 'user' | 'pass', string>>

export const CHECKOUT_USAGE = '--ianseo=FOLDER [--db=NAME] [--host=HOST] [--user=USER] [--pass=PASSWORD]'

/** The folder that the tools read and write when nobody names another. */
export const DATA_FOLDER = join(import.meta.dirname, '../../../../public/modules/ianseo-sets/data')

const COLLECT_ONE = join(import.meta.dirname, '../collect-one.php')

interface Output {
  status: number | null
  stdout: string
  stderr: string
  /** The object that it printed; an empty one where it printed none. */
  answer: Fields
}

/** Runs the single-run step in a process of its own. */
export function collectOne({ pass, ...checkout }: Checkout, options: Record<string, string | number | true>): Output {
  const given: Record<string, string | number | true | undefined> = { ...checkout, ...options }
  const args = Object.entries(given).flatMap(([name, value]) => {
    if (value === undefined) return []
    return [value === true ? `--${name}` : `--${name}=${value}`]
  })
  const { error, status, stdout, stderr } = spawnSync('php', [COLLECT_ONE, ...args], {
    encoding: 'utf8',
    maxBuffer: 256 * 1024 * 1024,
    env: { ...process.env, ...(pass !== undefined && { IANSEO_SETS_DB_PASSWORD: pass }) },
  })
  if (error) throw new Error(`cannot start collect-one: ${error.message}`)
  return { status, stdout, stderr, answer: parseRecord(stdout) }
}
