import { readdirSync, readFileSync } from 'node:fs'
import type { IncomingMessage, ServerResponse } from 'node:http'
import { extname, join } from 'node:path'

/** The page as the host serves it. */
export interface Page {
  document(): Promise<string>
  /** Where the document finds the page's end of the bridge. */
  bridgeScript: string
  /** The file that shows what recovery kits hold, in any browser. */
  recoveryPage: string
  /** Answers for every file but the document. */
  serve(request: IncomingMessage, response: ServerResponse): void
}

const TYPES: Record<string, string> = {
  '.css': 'text/css; charset=utf-8',
  '.gz': 'application/gzip',
  '.html': 'text/html; charset=utf-8',
  '.ico': 'image/x-icon',
  '.jpg': 'image/jpeg',
  '.js': 'text/javascript; charset=utf-8',
  '.json': 'application/json',
  '.md': 'text/markdown; charset=utf-8',
  '.png': 'image/png',
  '.svg': 'image/svg+xml',
  '.ttf': 'font/ttf',
  '.wasm': 'application/wasm',
  '.webmanifest': 'application/manifest+json',
  '.webp': 'image/webp',
  '.woff2': 'font/woff2',
}

/** The built page, held in memory: a build for the next start may replace its folder while this one runs. */
export function builtPage(folder: string): Page {
  const files = new Map<string, Buffer>()
  for (const name of readdirSync(folder, { recursive: true, encoding: 'utf8' })) {
    if (extname(name) in TYPES) files.set(`/${name.replaceAll('\\', '/')}`, readFileSync(join(folder, name)))
  }
  return {
    document: async () => files.get('/index.html')!.toString(),
    bridgeScript: './bridge.js',
    recoveryPage: join(folder, 'recovery/index.html'),
    serve({ url = '' }, response) {
      const path = url.split('?')[0]!
      const file = files.get(path)
      if (!file) return void response.writeHead(404).end()
      // Built files carry a mark of their content in their names.
      const cache = path.startsWith('/assets/') ? 'max-age=31536000, immutable' : 'no-cache'
      response.writeHead(200, { 'Content-Type': TYPES[extname(path)], 'Cache-Control': cache }).end(file)
    },
  }
}
