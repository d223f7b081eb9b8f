import type { IncomingMessage } from 'node:http'
import cookie from '@fastify/cookie'
import multipart from '@fastify/multipart'
import type { FastifyInstance, FastifyReply, FastifyRequest } from 'fastify'
import { readArguments } from '../../../core/engine/operations/arguments'
import { notFound } from '../../../core/errors'
import { RELEASE_HEADER } from '../../../core/http/release'
import type { ApiConfig } from '../config/config'
import type { Databases } from '../config/databases'
import { Answer, answerInParts, answerOf, failureOf, tagged, unlessKnown } from './answers'
import { isLong, readWhole, refuseTooLong } from './body-length'
import { type BrowserSessions, createBrowserSession } from './browser-sessions'
import { crossOriginHeaders, refuseForeignWrite } from './cross-origin'
import { createLog } from './log'
import { nameDatabase } from './page-database'
import { type ApiRequest, openRequest, receiveBody, sentWith } from './request'
import { createRouteFinder, type Route } from './routes'
import { createSharedReadings } from './shared-readings'

/** The API's folder, with the front script's name behind it where a host rewrites no addresses. */
const FOLDER = /^\/api\/v1(?:\/index(?:\.php)?)?(?=\/|$)/i

export type Guard = (request: ApiRequest) => void | Promise<void>

export interface ApiOptions {
  routes: readonly Route[]
  /** Says from whom more is taken than a few fields, before any of it is read, unless the route itself does. */
  admitLong: Guard
  guards: readonly Guard[]
  readConfig: () => ApiConfig
  databases: Databases
  sessions: BrowserSessions
  logFile: string
  /** Of the page that is served with it. */
  release: string
}

interface Opened {
  request: ApiRequest
  route: Route
}

const pathOf = (raw: FastifyRequest) => raw.url.split('?', 1)[0]!.replace(FOLDER, '') || '/'

/** Whoever leaves before all is sent makes no error of the server's. */
const hasLeft = ({ raw }: FastifyRequest) => raw.destroyed && !raw.complete

/** An answer is complete: nothing of it is left to be put into JSON. */
const asItIs = (body: unknown) => body as string

function send(reply: FastifyReply, { body, status, headers }: Answer) {
  // The plugin that compresses would take a file that is compressed by itself for its own work, and say so.
  if ('Content-Disposition' in headers) reply.request.headers['x-no-compression'] = 'file'
  return reply.code(status).headers(headers).serializer(asItIs).send(body)
}

/** Reads anew in each turn of the event loop: requests that arrive together share what was read. */
function oncePerTurn<T>(read: () => T) {
  let shared: { value: T } | undefined
  return () => {
    if (!shared) {
      shared = { value: read() }
      setImmediate(() => {
        shared = undefined
      })
    }
    return shared.value
  }
}

/** Answers the requests below the API's folder. */
export async function api(
  server: FastifyInstance,
  { routes, admitLong, guards, readConfig, databases, sessions, logFile, release }: ApiOptions,
) {
  server.removeAllContentTypeParsers()
  server.addContentTypeParser('*', (raw: FastifyRequest, body: IncomingMessage) =>
    readWhole(body, raw.getDecorator<Opened>('opened').route.operation),
  )
  await server.register(cookie)
  await server.register(multipart)

  const currentConfig = oncePerTurn(readConfig)
  const share = createSharedReadings()
  const findRoute = createRouteFinder(routes)
  server.decorateRequest('opened')
  server.addHook('onRequest', async (raw, reply) => {
    reply.headers({ 'Cache-Control': 'no-store', 'X-Content-Type-Options': 'nosniff', [RELEASE_HEADER]: release })
    const config = currentConfig()
    const allowed = config.CORS_ALLOW_ORIGIN
    reply.headers(crossOriginHeaders(allowed, raw.headers.origin))
    if (raw.method === 'OPTIONS') return reply.code(204).send()
    const path = pathOf(raw)
    const found = findRoute(raw.method, path)
    if (!found) throw notFound('Route not found')
    if (raw.method !== 'GET' && found.route.operation.right !== 'everybody') refuseForeignWrite(allowed, raw)
    const session = createBrowserSession(sessions, raw, reply)
    const asked = { operation: found.route.operation, params: found.params }
    const request = openRequest(raw, path, asked, config, session, databases, logFile)
    raw.setDecorator('opened', { request, route: found.route })
    if (isLong(raw)) {
      await (found.route.admit ?? admitLong)(request)
      refuseTooLong(raw, found.route.operation)
    }
  })

  server.setErrorHandler((error, raw, reply) => {
    const answer = failureOf(error)
    if (answer.status === 500 && !hasLeft(raw)) {
      createLog(logFile).error('api', 'request.failed', { method: raw.method, path: pathOf(raw), error: String(error) })
    }
    return send(reply, answer)
  })

  const answer = async (raw: FastifyRequest, reply: FastifyReply) => {
    const { request, route } = raw.getDecorator<Opened>('opened')
    await receiveBody(request, raw)
    reply.headers(await nameDatabase(request))
    for (const guard of guards) await guard(request)
    const args = readArguments(route.operation, request.params, sentWith(request))
    const read = async () => {
      const answer = await route.handle(request, ...args)
      if (route.operation.file && answer === undefined) return new Answer(null, 204)
      return raw.method === 'GET' ? tagged(answerOf(answer)) : answerInParts(answer)
    }
    const answer = await (route.operation.shared ? share(request, args, read) : read())
    return send(reply, unlessKnown(answer, raw.headers['if-none-match']))
  }
  server.all('/', answer)
  server.all('/*', answer)
}
