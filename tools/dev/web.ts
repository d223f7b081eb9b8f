import { existsSync } from 'node:fs'
import { createServer } from 'vite'

const API_PORT = '8079'

process.env.PORT = API_PORT
await import('../../app/api/v1/server')

const api = `http://127.0.0.1:${API_PORT}`
/** The page takes the modules that come along from their sources. */
const modules = {
  target: api,
  bypass: ({ url = '' }) => (existsSync(`app/modules/${url.split('/')[2]}`) ? url : undefined),
}
const vite = await createServer({
  server: { proxy: { '/api': api, '/page-config.js': api, '/release-info.json': api, '/modules/': modules } },
})
await vite.listen()
vite.printUrls()
