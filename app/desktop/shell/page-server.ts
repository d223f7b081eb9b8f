import { once } from 'node:events'
import { createReadStream } from 'node:fs'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import { extname } from 'node:path'
import { type WebSocket, WebSocketServer } from 'ws'
import { FILE_TYPES } from '../../core/node/file-types'
import { MODULE_FILE_HEADERS, type ModuleFolders } from '../../core/node/module-folders'
import { PAGE_POLICY } from '../../core/page-policy'
import type { Page } from './page'

/** Shown only after a while: the system's own window passes here for a moment before it gets its key. */
const REFUSAL = `<!doctype html><title>Marwen</title><style>
body { font: 16px system-ui; margin: 4em; animation: appear 0s 1.5s backwards }
@keyframes appear { from { visibility: hidden } }
</style>
<p>Marwen was started anew since this page was opened. Use the window or the address of the last start.
<p lang="fr">Marwen a été relancé depuis l’ouverture de cette page. Utilisez la fenêtre ou l’adresse du dernier démarrage.`

interface PageServerOptions {
  page: Page
  moduleFolders: Pick<ModuleFolders, 'fileAt'>
  port: number
  /** Whoever holds it gets in; everybody else on this machine and every other page is refused. */
  key: string
  bridge: {
    /** The groups and methods that the page must know before its own code runs. */
    describe(): Record<string, string[]>
    /** Comes back with the page's socket. */
    generation(): number
    connect(socket: WebSocket, request: IncomingMessage): void
    /** How long a message may be. */
    mostBytes: number
  }
  /** Brings the window to the front. */
  show(): void
}

function serveModuleFile(file: string, response: ServerResponse) {
  const type = FILE_TYPES[extname(file)] ?? 'application/octet-stream'
  response.writeHead(200, { ...MODULE_FILE_HEADERS, 'Content-Type': type })
  createReadStream(file)
    .on('error', () => response.destroy())
    .pipe(response)
}

/** Serves the page and the bridge from the loopback address; fails when the port is taken. */
export async function startPageServer({ page, moduleFolders, port, key, bridge, show }: PageServerOptions) {
  const host = `127.0.0.1:${port}`
  const origin = `http://${host}`
  const cookie = `marwen-${port}=${key}`

  const isOurs = ({ headers }: IncomingMessage) =>
    headers.host === host && (headers.origin === undefined || headers.origin === origin)
  const hasKey = ({ headers }: IncomingMessage) => (headers.cookie ?? '').split('; ').includes(cookie)

  async function document() {
    const methods = JSON.stringify(bridge.describe())
    const script = `<script type="module" src="${page.bridgeScript}" data-desktop-api='${methods}' data-generation="${bridge.generation()}"></script>`
    return (await page.document()).replace('<head>', `<head>${script}`)
  }

  async function moduleFileAt(path: string) {
    const [, below] = /^\/modules\/(.+)/.exec(path) ?? []
    try {
      return below && (await moduleFolders.fileAt(decodeURIComponent(below)))
    } catch {
      // The address is damaged.
    }
  }

  const server = createServer(async (request, response) => {
    const [path, query] = request.url!.split('?')
    if (isOurs(request) && query === `key=${key}`) {
      if (path === '/show') show()
      response.writeHead(303, { Location: '/', 'Set-Cookie': `${cookie}; HttpOnly; SameSite=Strict; Path=/` }).end()
    } else if (!isOurs(request) || !hasKey(request)) {
      response.writeHead(403, { 'Content-Type': 'text/html; charset=utf-8' }).end(REFUSAL)
    } else if (path === '/') {
      response
        .writeHead(200, { 'Content-Type': 'text/html; charset=utf-8', 'Content-Security-Policy': PAGE_POLICY })
        .end(await document())
    } else {
      const file = await moduleFileAt(path!)
      if (file) serveModuleFile(file, response)
      else page.serve(request, response)
    }
  })

  const sockets = new WebSocketServer({ noServer: true, maxPayload: bridge.mostBytes })
  server.on('upgrade', (request, socket, head) => {
    const isBridge = /^\/bridge(?:\?|$)/.test(request.url!)
    const allowed = isBridge && request.headers.origin === origin && isOurs(request) && hasKey(request)
    if (allowed) sockets.handleUpgrade(request, socket, head, bridge.connect)
    else socket.destroy()
  })

  server.listen(port, '127.0.0.1')
  await once(server, 'listening')
  return {
    stop() {
      server.close()
      for (const socket of sockets.clients) socket.close()
    },
  }
}
