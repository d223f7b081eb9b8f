import { createHash } from 'node:crypto'
import { Readable } from 'node:stream'
import { inSlices } from '../../../core/collections'
import { isCoded, messageOf } from '../../../core/errors'
import { dispositionOf, type FileContent, isFileContent } from '../../../core/files'
import { type Fields, isGroup } from '../../../core/records'
import { AT_ONCE, othersTurn } from '../../../core/turns'

/** What a handler returns to answer by itself: with another status, a file, a redirection. */
export class Answer {
  constructor(
    readonly body: string | Uint8Array | Readable | null,
    readonly status = 200,
    readonly headers: Record<string, string> = {},
  ) {}
}

const JSON_TYPE = { 'Content-Type': 'application/json; charset=utf-8' }

const json = (content: object, status: number) => new Answer(JSON.stringify(content), status, JSON_TYPE)

export const ok = (data: unknown, meta: unknown = null, status = 200) => json({ ok: true, data, meta }, status)

export const refused = (status: number, code: string, message: string, fields: object = {}) =>
  json({ ok: false, error: { code, message, ...fields } }, status)

const fileAnswer = ({ name, type, bytes }: FileContent) =>
  new Answer(bytes, 200, { 'Content-Type': type, 'Content-Disposition': dispositionOf(name) })

const dataIn = (result: unknown) => (result as { data?: unknown } | null | undefined)?.data ?? result

/** The answer to what a handler returned: data in the envelope, unless it answers by itself. */
export function answerOf(result: unknown): Answer {
  if (result instanceof Answer) return result
  return isFileContent(result) ? fileAnswer(result) : ok(dataIn(result) ?? [], {})
}

const isLong = (value: unknown): value is unknown[] => Array.isArray(value) && value.length > AT_ONCE

/** Writes what `JSON.stringify` would give. Others get their turn while long lists are written. */
async function* written(record: Fields) {
  let before = '{'
  for (const [name, value] of Object.entries(record)) {
    if (value === undefined) continue
    yield `${before}${JSON.stringify(name)}:`
    before = ','
    if (!isLong(value)) {
      yield JSON.stringify(value)
      continue
    }
    for (const [index, some] of inSlices(value, AT_ONCE).entries()) {
      yield (index ? ',' : '[') + JSON.stringify(some).slice(1, -1)
      await othersTurn()
    }
    yield ']'
  }
  yield '}'
}

async function* envelopeOf(data: Fields) {
  yield '{"ok":true,"data":'
  yield* written(data)
  yield ',"meta":{}}'
}

/** The answer to a change or a check. Its long lists go out in parts; nobody asks for it again, so it has no tag. */
export function answerInParts(result: unknown): Answer {
  const data = dataIn(result)
  return isGroup(data) && Object.values(data).some(isLong)
    ? new Answer(Readable.from(envelopeOf(data), { objectMode: false }), 200, JSON_TYPE)
    : answerOf(result)
}

/** What is shorter is sent again sooner than compared. */
const LONG = 10_000

/** Gives a long answer a tag, unless it has one, by which whoever has it already can tell. */
export function tagged(answer: Answer): Answer {
  const { body, status, headers } = answer
  if (status !== 200 || typeof body !== 'string' || body.length < LONG || 'ETag' in headers) return answer
  return new Answer(body, status, { ...headers, ETag: `W/"${createHash('sha1').update(body).digest('base64url')}"` })
}

/** The answer, or only word that it is the one that the asker has. */
export function unlessKnown(answer: Answer, known = ''): Answer {
  const { ETag } = answer.headers
  return ETag && known.includes(ETag) ? new Answer(null, 304, { ETag }) : answer
}

/** A failure that carries a status says so in its own words; anything else is the server's fault. */
export function failureOf(error: unknown): Answer {
  if (isCoded(error) && error.status) {
    const { code, status, ...fields } = error
    return refused(status, code, error.message, fields)
  }
  const { statusCode } = error as { statusCode?: number }
  if (statusCode) return refused(statusCode, statusCode === 413 ? 'TOO_LARGE' : 'BAD_REQUEST', messageOf(error))
  const reason = isDatabaseLost(error) ? 'databaseLost' : isDiskFull(error) ? 'diskFull' : undefined
  return refused(500, 'INTERNAL_ERROR', publicMessage(error), { reason })
}

const isDiskFull = (error: unknown) => isCoded(error, 'ER_RECORD_FILE_FULL') || isCoded(error, 'ER_DISK_FULL')

/** The driver marks as fatal what ended its connection; a server that has none left refuses in its own words. */
export const isDatabaseLost = (error: unknown) =>
  (error instanceof Error && 'fatal' in error && error.fatal === true) ||
  isCoded(error, 'ER_CON_COUNT_ERROR') ||
  isCoded(error, 'ER_TOO_MANY_USER_CONNECTIONS')

/** Where the server keeps its files, and as whom it reaches its database, is nobody's business. */
function publicMessage(error: unknown) {
  if (isDatabaseLost(error)) return 'The database cannot be reached'
  if (isCoded(error) && error.code.endsWith('DENIED_ERROR')) return 'The server has no right to this in its database'
  return error instanceof Error && 'path' in error ? 'A file on the server could not be used' : messageOf(error)
}
