import { createWriteStream } from 'node:fs'
import { mkdir, rm } from 'node:fs/promises'
import { dirname } from 'node:path'
import { Readable } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import type { ReadableStream } from 'node:stream/web'
import { messageOf } from '../../errors'
import { type Fields, parseRecord } from '../../records'
import { isTrusted } from '../../updates/manifest'

const MANIFEST = { kind: 'fetch', accept: 'application/json', milliseconds: 60_000 }
const PACKAGE = { kind: 'download', accept: 'application/zip, application/octet-stream', milliseconds: 300_000 }
const MOST_REDIRECTS = 5

/** Every address on the way has to be one in whose place nobody else can answer. */
async function open(address: string, { kind, accept, milliseconds }: typeof MANIFEST): Promise<Response> {
  const failed = (status: number, reason: string) => new Error(`HTTP ${kind} failed (${status}): ${reason}`)
  const signal = AbortSignal.timeout(milliseconds)
  const headers = { Accept: accept, 'User-Agent': 'Marwen-Updater/1.0' }
  let [from, to] = [address, address]
  for (let redirects = 0; redirects <= MOST_REDIRECTS; redirects++) {
    if (!isTrusted(to, from)) throw failed(0, `${to} is not read over https`)
    const answer = await fetch(to, { headers, signal, redirect: 'manual' }).catch((error) => {
      throw failed(0, messageOf(error.cause ?? error))
    })
    if (answer.ok) return answer
    const next = answer.headers.get('location')
    if (answer.status < 300 || answer.status > 399 || !next) throw failed(answer.status, answer.statusText)
    from = to
    to = new URL(next, to).href
  }
  throw failed(0, 'too many redirects')
}

/** The JSON object behind an address; an empty one where there is something else. */
export const readTrusted = async (address: string): Promise<Fields> =>
  parseRecord(await (await open(address, MANIFEST)).text())

/** Writes what is behind an address straight to a file, and leaves none where it does not come whole. */
export async function downloadTrusted(address: string, file: string, onProgress = (_percent: number) => {}) {
  await mkdir(dirname(file), { recursive: true })
  await rm(file, { force: true })
  try {
    const { body, headers } = await open(address, PACKAGE)
    const size = Number(headers.get('content-length'))
    let received = 0
    const source = body ? Readable.fromWeb(body as ReadableStream) : Readable.from([])
    source.on('data', ({ length }) => {
      received += length
      onProgress((100 * received) / size)
    })
    await pipeline(source, createWriteStream(file))
  } catch (error) {
    await rm(file, { force: true })
    throw error
  }
}
