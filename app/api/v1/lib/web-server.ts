import { createReadStream, existsSync, readFileSync } from 'node:fs'
import { extname, join } from 'node:path'
import { Readable } from 'node:stream'
import { buffer } from 'node:stream/consumers'
import compress from '@fastify/compress'
import files from '@fastify/static'
import { type FastifyReply, type FastifyRequest, fastify } from 'fastify'
import { FILE_TYPES } from '../../../core/node/file-types'
import { MODULE_FILE_HEADERS, type ModuleFolders } from '../../../core/node/module-folders'
import { readRelease } from '../../../core/node/release'
import { PAGE_POLICY, RECOVERY_POLICY } from '../../../core/page-policy'
import { type ApiOptions, api } from './api'
import { unusedConnections } from './unused-connections'

const RECOVERY_PAGE = join('/', 'recovery', 'index.html')

const PAGE_FILE = /\.(?:html|js|css|json|webmanifest|svg|png|ico|jpg|webp|woff2|wasm|map|gz)$/

/** Tells the page how this deployment is configured, before its own code runs. */
const PAGE_CONFIG = 'page-config.js'

/** Time enough for a large upload; a client that never finishes its request holds no connection for ever. */
const REQUEST_MILLISECONDS = 10 * 60 * 1000

/** The first script of the page, whose name changes with each release. */
function releaseIn(pageFolder: string): string {
  const page = join(pageFolder, 'index.html')
  return (existsSync(page) && /\bassets\/[\w.-]+\.js/.exec(readFileSync(page, 'utf8'))?.[0]) || ''
}

const withLength = async ({ method }: FastifyRequest, _reply: FastifyReply, content: unknown) =>
  method === 'GET' && content instanceof Readable ? buffer(content) : content

interface WebServerOptions extends Omit<ApiOptions, 'release'> {
  pageFolder: string
  moduleFolders?: Pick<ModuleFolders, 'fileAt'>
}

/**
 * One address for the page and its API. The page's files are listed once, at the start, and those of modules that others
 * have written are looked up; nothing else is served.
 */
export async function createWebServer({ pageFolder, moduleFolders, ...options }: WebServerOptions) {
  const server = fastify({
    trustProxy: 'loopback',
    routerOptions: { caseSensitive: false },
    requestTimeout: REQUEST_MILLISECONDS,
    // Whoever still asks over an open connection while the server ends loses nothing.
    return503OnClosing: false,
  })
  server.addHook('preClose', unusedConnections(server.server))
  // A whole competition is read by phones at the edge of the hall's network.
  await server.register(compress, { globalDecompression: false })
  // Of a file without a length, Safari takes what a weak network has let through for all of it, and keeps that.
  server.addHook('onRoute', (route) => {
    if (!route.url.startsWith('/api/')) route.onSend = [route.onSend ?? [], withLength].flat()
  })
  await server.register(files, {
    root: pageFolder,
    wildcard: false,
    globIgnore: [PAGE_CONFIG],
    serveDotFiles: false,
    allowedPath: (path) => path.endsWith('/') || PAGE_FILE.test(path),
    cacheControl: false,
    // The names of built assets change with their content.
    setHeaders: (response, path) => {
      const built = path.includes(join('/', 'assets', '/'))
      response.setHeader('Cache-Control', built ? 'public, max-age=31536000, immutable' : 'no-cache')
      response.setHeader('X-Content-Type-Options', 'nosniff')
      const policy = path.endsWith(RECOVERY_PAGE) ? RECOVERY_POLICY : PAGE_POLICY
      if (path.endsWith('.html')) response.setHeader('Content-Security-Policy', policy)
    },
  })
  server.get(`/${PAGE_CONFIG}`, (_request, reply) =>
    reply
      .headers({ 'Cache-Control': 'no-cache', 'X-Content-Type-Options': 'nosniff' })
      .type('text/javascript')
      .send(`MARWEN_CONFIG = ${JSON.stringify(options.readConfig().page)}`),
  )
  server.get('/release-info.json', (_request, reply) => reply.header('Cache-Control', 'no-cache').send(readRelease()))
  server.get<{ Params: { '*': string } }>('/modules/*', async ({ params }, reply) => {
    const file = await moduleFolders?.fileAt(params['*'])
    if (!file) return reply.callNotFound()
    return reply
      .headers(MODULE_FILE_HEADERS)
      .type(FILE_TYPES[extname(file)] ?? 'application/octet-stream')
      .send(createReadStream(file))
  })
  await server.register(api, { prefix: '/api/v1', release: releaseIn(pageFolder), ...options })
  server.setNotFoundHandler((_request, reply) => reply.code(404).type('text/plain').send('Not found'))
  return server
}
