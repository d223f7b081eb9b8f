import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { fastify } from 'fastify'
import { createConfigReader } from '../../../app/api/v1/config/config'
import { createDatabases } from '../../../app/api/v1/config/databases'
import * as features from '../../../app/api/v1/features'
import { openBrowserSessions } from '../../../app/api/v1/lib/browser-sessions'
import { createWebServer } from '../../../app/api/v1/lib/web-server'
import { DEFAULT_SETTINGS } from '../../../app/core/engine/settings/settings'
import { createSettingsStore } from '../../../app/core/engine/settings/settings.store'

/** The web server and, beside it in the same process, a route that only runs the same query. */
const folder = mkdtempSync(join(tmpdir(), 'marwen-'))
writeFileSync(join(folder, 'config.json'), '{"dbTenants":{"default":{"dsn":"sqlite:marwen.sqlite"}}}')
const readConfig = createConfigReader(join(folder, 'config.json'))
const databases = createDatabases(folder)
const db = databases.tenant(readConfig(), 'default')
const settings = Object.keys(DEFAULT_SETTINGS).map((name) => [name, 'a value of usual length'] as const)
await createSettingsStore(db).setMany(settings)

const api = await createWebServer({
  pageFolder: folder,
  logFile: join(folder, 'marwen.log'),
  readConfig,
  databases,
  sessions: openBrowserSessions(join(folder, 'sessions.sqlite')),
  ...features,
})

const bare = fastify()
bare.get('/module-preferences', async () => ({
  ok: true,
  data: await db.query(
    `SELECT MpModule AS module, MpParameter AS parameter, MpTournament AS tournamentId, MpValue AS value
     FROM ModulesParameters WHERE MpModule = ? AND MpTournament = ? ORDER BY MpParameter`,
    ['Marwen', 0],
  ),
  meta: {},
}))

for (const server of [api, bare]) await server.listen({ host: '127.0.0.1', port: 0 })
process.send!([api, bare].map((server) => (server.server.address() as AddressInfo).port))
process.once('SIGTERM', () => {
  rmSync(folder, { recursive: true })
  process.exit()
})
