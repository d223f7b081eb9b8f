import { readdirSync, readFileSync } from 'node:fs'
import type { IncomingMessage, ServerResponse } from 'node:http'
import { extname, join } from 'node:path'
import { FILE_TYPES } from '../../core/node/file-types'

/** The page as the host serves it. */
export interface Page {
  /** Where it was built. */
  folder: string
  document(): Promise<string>
  /** Where the document finds the page's end of the bridge. */
  bridgeScript: string
  /** Answers for every file but the document. */
  serve(request: IncomingMessage, response: ServerResponse): void
}

/** The built page, held in memory: a build for the next start may replace its folder while this one runs. */
export function builtPage(folder: string): Page {
  const files = new Map<string, Buffer>()
  for (const name of readdirSync(folder, { recursive: true, encoding: 'utf8' })) {
    if (extname(name) in FILE_TYPES) files.set(`/${name.replaceAll('\\', '/')}`, readFileSync(join(folder, name)))
  }
  return {
    folder,
    document: async () => files.get('/index.html')!.toString(),
    bridgeScript: './bridge.js',
    serve({ url = '' }, response) {
      const path = url.split('?')[0]!
      const file = files.get(path)
      if (!file) return void response.writeHead(404).end()
      // Built files carry a mark of their content in their names.
      const cache = path.startsWith('/assets/') ? 'max-age=31536000, immutable' : 'no-cache'
      response.writeHead(200, { 'Content-Type': FILE_TYPES[extname(path)], 'Cache-Control': cache }).end(file)
    },
  }
}
