import type { IncomingMessage } from 'node:http'
import type { FastifyRequest } from 'fastify'
import type { Operation } from '../../../core/engine/operations/declare'
import { codedError } from '../../../core/errors'

/** What people send before they have signed in is far shorter. */
const SHORT_BYTES = 64 * 1024
const MEGABYTE = 1024 * 1024
/** The lists of the largest competition, with what stood there before. */
const USUAL_MEGABYTES = 2
/** JSON stands in the memory as a whole; a file of a form goes to the disk. */
const JSON_MEGABYTES = 32

const lengthOf = ({ headers }: FastifyRequest) => Number(headers['content-length'] ?? 0)

/** What comes in chunks does not tell its length. */
export const isLong = (raw: FastifyRequest) => lengthOf(raw) > SHORT_BYTES || 'transfer-encoding' in raw.headers

const tooLarge = () => codedError('TOO_LARGE', 'errors.TOO_LARGE', { status: 413 })

export const mostInFile = ({ megabytes = USUAL_MEGABYTES }: Operation) => megabytes * MEGABYTE
const mostInJson = (operation: Operation) => Math.min(mostInFile(operation), JSON_MEGABYTES * MEGABYTE)

/** Refuses what is longer than the operation can need before any of it is read. */
export function refuseTooLong(raw: FastifyRequest, operation: Operation) {
  const isForm = raw.headers['content-type']?.startsWith('multipart/')
  // A form has some fields beside its file.
  if (lengthOf(raw) > (isForm ? mostInFile(operation) + SHORT_BYTES : mostInJson(operation))) throw tooLarge()
}

/** All that is sent in place of a form. Of what is too long, nothing is kept. */
export async function readWhole(body: IncomingMessage, operation: Operation) {
  const parts: Buffer[] = []
  let length = 0
  for await (const part of body) {
    length += part.length
    if (length <= mostInJson(operation)) parts.push(part)
  }
  if (length > mostInJson(operation)) throw tooLarge()
  return Buffer.concat(parts)
}
