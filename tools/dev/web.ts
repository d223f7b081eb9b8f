import { createServer } from 'vite'

const API_PORT = '8079'

process.env.PORT = API_PORT
await import('../../app/api/v1/server')

const api = `http://127.0.0.1:${API_PORT}`
const vite = await createServer({ server: { proxy: { '/api': api, '/page-config.js': api } } })
await vite.listen()
vite.printUrls()
