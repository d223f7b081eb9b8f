import { sendPageEvent } from '../page-events'

/** A success as the web API sends it. */
export interface Envelope<Data> {
  ok: true
  data: Data
  meta: unknown
}

/** What the API answered, out of its envelope. */
export const dataOf = async <Data>(answer: Promise<Envelope<Data>>): Promise<Data> => (await answer).data

/** What a refused request throws: `status` is HTTP's, `code` and `reason` name the failure where the API did. */
interface TransportError extends Error {
  status: number
  code?: string
  reason?: string
}

interface Refusal {
  message?: string
  error?: { code?: string; message?: string; reason?: string; lockBit?: number }
}

function refusedRequest(url: string, status: number, { message, error }: Refusal): TransportError {
  const refusal = new Error(error?.message || message || `HTTP ${status}: ${url}`)
  return Object.assign(refusal, { status }, error?.code && { code: error.code, reason: error.reason })
}

/** What browsers say in a type error when a request finds nobody; there is no other mark of it. */
const NO_ANSWER = /fetch|load failed|connection/i

/** What the page's loader says when it misses the style sheet of a screen. */
const NO_STYLES = /^Unable to preload CSS/

/** A request that nobody answered: there is no network, or the other end is asleep. */
export function isUnanswered(error: unknown) {
  if (error instanceof DOMException) return error.name === 'TimeoutError'
  return error instanceof Error && (error instanceof TypeError ? NO_ANSWER : NO_STYLES).test(error.message)
}

/** Longer than the server takes for anything but files: whoever has lost the network must not wait for ever. */
const PATIENCE_MILLISECONDS = 120_000

async function send<Answer>(method: string, url: string, content: Pick<RequestInit, 'body' | 'headers'> = {}) {
  const signal = content.body instanceof FormData ? undefined : AbortSignal.timeout(PATIENCE_MILLISECONDS)
  const response = await fetch(url, { method, credentials: 'same-origin', signal, ...content })
  if (response.ok) return (await response.json()) as Answer

  const refusal: Refusal = (await response.json().catch(() => null)) ?? {}
  if (refusal.error?.code === 'LOCKED') sendPageEvent('mw:lock-refused', { bit: refusal.error.lockBit })
  // The session has ended meanwhile.
  if (refusal.error?.code === 'AUTH_REQUIRED') sendPageEvent('marwen:auth-refresh')
  throw refusedRequest(url, response.status, refusal)
}

/** A form keeps the content type that the browser gives it; anything else travels as JSON. */
const contentOf = (body: unknown) =>
  body instanceof FormData ? { body } : { body: JSON.stringify(body), headers: { 'Content-Type': 'application/json' } }

/** Sends requests to full addresses and answers the decoded JSON as it came. */
export const createHttpClient = () => ({
  get: <Answer>(url: string) => send<Answer>('GET', url),
  post: <Answer>(url: string, body?: unknown) => send<Answer>('POST', url, contentOf(body)),
  put: <Answer>(url: string, body?: unknown) => send<Answer>('PUT', url, contentOf(body)),
  patch: <Answer>(url: string, body?: unknown) => send<Answer>('PATCH', url, contentOf(body)),
  delete: <Answer>(url: string, body?: unknown) =>
    send<Answer>('DELETE', url, body === undefined ? {} : contentOf(body)),
})
