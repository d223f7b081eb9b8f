import { parse } from 'yaml'
import type { KnownValues } from '../../../core/engine/linked/overlooked'
import { codedError, isCoded } from '../../../core/errors'
import { DATABASE_HEADER } from '../../../core/http/opened-database'
import { readBytes } from '../../../core/node/rows-in-json'
import { type Fields, isRecord, recordOf } from '../../../core/records'

/** A whole competition may travel. */
const PATIENCE_MILLISECONDS = 120_000

/** What fails in these ways has not reached the web: nobody answers there, or somebody else in its place. */
const UNREACHED = [
  ...['ECONNREFUSED', 'ENOTFOUND', 'EAI_AGAIN', 'ENETUNREACH', 'EHOSTUNREACH', 'ENETDOWN', 'EHOSTDOWN'],
  ...['UND_ERR_CONNECT_TIMEOUT', 'ERR_TLS_CERT_ALTNAME_INVALID', 'CERT_HAS_EXPIRED', 'DEPTH_ZERO_SELF_SIGNED_CERT'],
  ...['SELF_SIGNED_CERT_IN_CHAIN', 'UNABLE_TO_VERIFY_LEAF_SIGNATURE', 'UNABLE_TO_GET_ISSUER_CERT_LOCALLY'],
]

const UNREACHABLE = 'Marwen web injoignable : vérifiez l’adresse et la connexion internet.'
export const offline = () => codedError('OFFLINE', UNREACHABLE)
/** The web may have done what it was asked for. */
const unanswered = () => codedError('ANSWER_LOST', 'errors.answerLost')

const REVOKED = 'Ce poste n’est plus lié au Marwen web (appareil retiré ou compte désactivé) : liez-le à nouveau.'
export const revoked = () => codedError('APP_TOKEN_INVALID', REVOKED, { status: 401 })

/** Every code that an error has, or one of those behind it: several addresses may have been tried. */
function codesOf(error: unknown): unknown[] {
  const { code, cause, errors } = recordOf(error) as { code?: unknown; cause?: unknown; errors?: unknown[] }
  return [code, ...(cause ? codesOf(cause) : []), ...(errors ?? []).flatMap(codesOf)]
}
const isUnreached = (error: unknown) => codesOf(error).some((code) => UNREACHED.includes(code as string))

export interface WebRequest {
  method: string
  path: string
  body?: unknown
  token?: string
  /** Names the database that the ids in it belong to. */
  source?: string
  /** By which the web knows what the computer has already. */
  tag?: string
  patience?: number
}

export interface WebAnswer<Data> {
  /** The whole envelope; nothing where the web says that the computer has it already. */
  envelope?: { ok: true; data: Data }
  headers: Headers
}

/** What the web has answered to a question to which it cannot say that this is known. */
export const dataIn = <Data>({ envelope }: WebAnswer<Data>): Data => envelope!.data

/** A refusal with all that the web says of it. */
function refused(status: number, error: Fields) {
  const { code, message, ...fields } = error
  const words = String(message || `Marwen web a répondu ${status}.`)
  return codedError(String(code || `HTTP_${status}`), words, { ...fields, status })
}

/**
 * Asks a web edition at its address. Only the API's own envelope is an answer: the page by which a hall's network asks
 * for a sign-in comes in its place, and says that all went well.
 */
export async function askWeb<Data>(baseUrl: string, request: WebRequest): Promise<WebAnswer<Data>> {
  const { method, path, body, token, source, tag, patience = PATIENCE_MILLISECONDS } = request
  const response = await fetch(`${baseUrl}/api/v1/index.php${path}`, {
    method,
    redirect: 'manual',
    headers: {
      Accept: 'application/json',
      ...(body !== undefined && !(body instanceof FormData) && { 'Content-Type': 'application/json' }),
      ...(token && { Authorization: `Bearer ${token}` }),
      ...(source && { [DATABASE_HEADER]: source }),
      ...(tag && { 'If-None-Match': tag }),
    },
    body: body === undefined || body instanceof FormData ? body : JSON.stringify(body),
    signal: AbortSignal.timeout(patience),
  }).catch((error) => {
    throw isUnreached(error) ? offline() : unanswered()
  })
  const { status, headers } = response
  if (status === 304) return { headers }
  const text = await response.text().catch(() => {
    throw unanswered()
  })
  let envelope: unknown
  try {
    envelope = JSON.parse(text, readBytes)
  } catch {}
  if (!isRecord(envelope) || typeof envelope.ok !== 'boolean') {
    // What stands in front of the web may have passed the request on.
    throw status >= 500 ? unanswered() : offline()
  }
  if (!envelope.ok || status >= 400) throw refused(status, recordOf(envelope.error))
  return { envelope: envelope as unknown as { ok: true; data: Data }, headers }
}

/** Whether a failure says that the web did not take the computer, or its user, for who they are. */
export const isRevoked = (error: unknown) => isCoded(error, 'APP_TOKEN_INVALID')

/** Whether no web edition has answered, or nobody knows. */
export const isUnanswered = (error: unknown) => isCoded(error, 'OFFLINE') || isCoded(error, 'ANSWER_LOST')

interface Described {
  parameters?: readonly { name?: string; schema?: KnownValues }[]
  requestBody?: { content: Readonly<Record<string, { schema: KnownValues }>> }
}

/** Reads what a web edition says of itself: by methods and paths, what it takes. */
export async function readDescription(baseUrl: string) {
  const answer = await fetch(`${baseUrl}/api/v1/index.php/openapi.yaml`, {
    redirect: 'manual',
    signal: AbortSignal.timeout(PATIENCE_MILLISECONDS),
  })
  const text = await answer.text()
  // What stands in front of the web may answer in its place.
  if (!text.startsWith('openapi:')) throw offline()
  const paths = text.split(/^ {2}(?=\/)/m)
  return (method: string, path: string): KnownValues | undefined => {
    const name = `${path.replace(/[#:](\w+)/g, '{$1}')}:\n`
    // Whoever types would wait until all of them are parsed.
    const own = parse(paths.find((one) => one.startsWith(name)) ?? '')
    const [described] = Object.values(recordOf(own)) as Readonly<Record<string, Described>>[]
    const operation = described?.[method.toLowerCase()]
    if (!operation) return
    const { parameters = [], requestBody } = operation
    const [body] = Object.values(requestBody?.content ?? {})
    return body?.schema ?? { properties: Object.fromEntries(parameters.map(({ name, schema }) => [name, schema])) }
  }
}
