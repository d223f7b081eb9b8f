import { randomBytes } from 'node:crypto'
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { isCoded } from '../../core/errors'

/** What a start leaves in the data folder for the next one. */
interface HostRecord {
  /** Kept from start to start, since the page's local storage belongs to its address. */
  port: number
  key: string
}

const FIRST_PORT = 8570

/** A running host may be busy for a while with a long import. */
const ANSWER_MILLISECONDS = 30_000

/**
 * Starts a server on the port of the last start. Where one already runs on the same data folder, shows its window
 * instead, and answers no server.
 */
export async function startSingleHost<Server>(dataFolder: string, start: (record: HostRecord) => Promise<Server>) {
  const file = join(dataFolder, 'host.json')
  const last = readRecord(file)
  // After an update, pages in a browser of the user's own go on.
  const key = (process.env.MARWEN_TAKES_OVER && last.key) || randomBytes(24).toString('base64url')

  let port = last.port ?? FIRST_PORT
  let server: Server
  for (; ; port++) {
    try {
      server = await start({ port, key })
      break
    } catch (error) {
      // Windows keeps whole ranges of ports for itself.
      if (isCoded(error, 'EACCES')) continue
      if (!isCoded(error, 'EADDRINUSE')) throw error
    }
    // Another start may have taken the port a moment ago, and not have written its record yet.
    for (let tries = 0; tries < 3; tries++) {
      const running = { key: '', ...readRecord(file), port }
      if (await showWindow(running)) return { server: null, address: addressOf(running) }
      await pause(100)
    }
  }
  writeFileSync(file, JSON.stringify({ port, key }), { mode: 0o600 })
  return { server, address: addressOf({ port, key }) }
}

/** Nothing stands there before the first start, and perhaps after a power cut. */
function readRecord(file: string): Partial<HostRecord> {
  try {
    return JSON.parse(readFileSync(file, 'utf8'))
  } catch {
    return {}
  }
}

const addressOf = ({ port, key }: HostRecord, path = '/') => `http://127.0.0.1:${port}${path}?key=${key}`

async function showWindow(running: HostRecord) {
  const signal = AbortSignal.timeout(ANSWER_MILLISECONDS)
  const answer = await fetch(addressOf(running, '/show'), { redirect: 'manual', signal }).catch(() => null)
  return answer?.status === 303
}
