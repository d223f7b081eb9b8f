/*
 * Starts the desktop edition with Vite as its middleware; `app/index.html` is read and transformed
 * anew whenever the document is asked for.
 */
import { readFile } from 'node:fs/promises'
import { resolve } from 'node:path'
import { createServer } from 'vite'
import { startDesktop } from '../../app/desktop/main/host'

const vite = await createServer({ server: { middlewareMode: true }, appType: 'custom' })

await startDesktop({
  document: async () => vite.transformIndexHtml('/', await readFile('app/index.html', 'utf8')),
  bridgeScript: '/desktop/main/bridge.ts',
  folder: resolve('dist/marwen/page'),
  serve: vite.middlewares,
})
