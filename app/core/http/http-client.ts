import { type FileContent, nameIn } from '../files'
import { sendPageEvent } from '../page-events'
import { DATABASE_REPLACED, noteDatabase, whereOpened } from './opened-database'
import { noteRelease } from './release'

/** A success as the web API sends it. */
export interface Envelope<Data> {
  ok: true
  data: Data
  meta: unknown
}

/** What the API answered, out of its envelope. */
export const dataOf = async <Data>(answer: Promise<Envelope<Data>>): Promise<Data> => (await answer).data

/** What a refused request throws: `status` is HTTP's, all else that the API said of it. */
interface TransportError extends Error {
  status: number
  code?: string
  reason?: string
}

interface Refusal {
  message?: string
  error?: { code?: string; message?: string; reason?: string; lockBit?: number; stored?: object }
}

function refusedRequest(url: string, status: number, { message, error = {} }: Refusal): TransportError {
  const { message: ownMessage, ...fields } = error
  return Object.assign(new Error(ownMessage || message || `HTTP ${status}: ${url}`), fields, { status })
}

/** What browsers say in a type error when a request finds nobody; there is no other mark of it. */
const NO_ANSWER = /fetch|load failed|connection/i

/** What the page's loader says when it misses the style sheet of a screen. */
const NO_STYLES = /^Unable to preload CSS/

/** A request that nobody answered: there is no network, or the other end is asleep. */
export function isUnanswered(error: unknown) {
  if (error instanceof DOMException) return ['TimeoutError', 'NetworkError'].includes(error.name)
  return error instanceof Error && (error instanceof TypeError ? NO_ANSWER : NO_STYLES).test(error.message)
}

type Content = Pick<RequestInit, 'body' | 'headers'>

/** A network that wants a sign-in of its own answers in the server's place; others break off. */
function notFromServer(): never {
  throw new DOMException('The answer did not come from Marwen, or not whole', 'NetworkError')
}

/** Longer than the server takes for anything but files: whoever has lost the network must not wait for ever. */
const PATIENCE_MILLISECONDS = 120_000

async function answerTo(patience: number, method: string, url: string, content: Content = {}) {
  const signal = content.body instanceof FormData ? undefined : AbortSignal.timeout(patience)
  const opened = whereOpened(url)
  const headers = opened ? { ...opened, ...content.headers } : content.headers
  const response = await fetch(url, { method, credentials: 'same-origin', signal, ...content, headers })
  noteRelease(response)
  noteDatabase(response)
  if (response.ok || response.status === 304) return response

  const refusal: Refusal = (await response.json().catch(() => null)) ?? {}
  if (refusal.error?.code === 'LOCKED') sendPageEvent('mw:lock-refused', { bit: refusal.error.lockBit })
  if (refusal.error?.code === DATABASE_REPLACED) {
    sendPageEvent('marwen:database-replaced')
    // The page starts anew: nobody waits for an answer any more.
    return new Promise<never>(() => {})
  }
  // The session has ended meanwhile.
  if (refusal.error?.code === 'AUTH_REQUIRED') sendPageEvent('marwen:auth-refresh')
  throw refusedRequest(url, response.status, refusal)
}

async function send<Answer>(...request: Parameters<typeof answerTo>) {
  const response = await answerTo(...request)
  return (await response.json().catch(notFromServer)) as Answer
}

/** A form keeps the content type that the browser gives it; anything else travels as JSON. */
const contentOf = (body: unknown) =>
  body instanceof FormData ? { body } : { body: JSON.stringify(body), headers: { 'Content-Type': 'application/json' } }

/** How many long answers are kept, which the server sends no second time while they hold. */
const MOST_KEPT = 3

/** Sends requests to full addresses and answers the decoded JSON as it came. */
export function createHttpClient(patience = PATIENCE_MILLISECONDS) {
  const kept = new Map<string, { tag: string; text: string }>()

  async function read<Answer>(url: string): Promise<Answer> {
    const known = kept.get(url)
    const response = await answerTo(patience, 'GET', url, known && { headers: { 'If-None-Match': known.tag } })
    const text = response.status === 304 ? known!.text : await response.text().catch(notFromServer)
    const answer = await Promise.resolve(text).then(JSON.parse).catch(notFromServer)
    const tag = response.headers.get('ETag')
    kept.delete(url)
    if (tag) kept.set(url, { tag, text })
    if (kept.size > MOST_KEPT) kept.delete(kept.keys().next().value!)
    return answer
  }

  const ask = <Answer>(method: string, url: string, content?: Content) => send<Answer>(patience, method, url, content)
  return {
    get: read,
    /** The file behind an address, which may have none. */
    async getFile(url: string): Promise<FileContent | undefined> {
      const response = await answerTo(patience, 'GET', url)
      if (response.status === 204) return undefined
      const { headers } = response
      return {
        name: nameIn(headers.get('Content-Disposition')),
        type: headers.get('Content-Type') ?? '',
        bytes: new Uint8Array(await response.arrayBuffer()),
      }
    },
    post: <Answer>(url: string, body?: unknown) => ask<Answer>('POST', url, contentOf(body)),
    put: <Answer>(url: string, body?: unknown) => ask<Answer>('PUT', url, contentOf(body)),
    patch: <Answer>(url: string, body?: unknown) => ask<Answer>('PATCH', url, contentOf(body)),
    delete: <Answer>(url: string, body?: unknown) =>
      ask<Answer>('DELETE', url, body === undefined ? {} : contentOf(body)),
  }
}
