/*
 * Runs as a child process that offers two HTTP servers for comparison: the full web server, and a
 * bare fastify with two routes that do the least possible for the same answers. It prepares a
 * folder, a configuration and a filled database, starts both servers, fetches the bundle once and
 * then sends the two ports to its parent. The order counts, since the parent may ask for anything
 * as soon as it has the ports. On SIGTERM it removes the folder and ends.
 */
import { once } from 'node:events'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { get } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { buffer } from 'node:stream/consumers'
import { fastify } from 'fastify'
import { createConfigReader } from '../../../app/api/v1/config/config'
import { createDatabases } from '../../../app/api/v1/config/databases'
import * as features from '../../../app/api/v1/features'
import { createSignInSettingsStore } from '../../../app/api/v1/features/auth/sign-in-settings.store'
import { installIanseoSchema } from '../../../app/api/v1/features/setup/ianseo-schema'
import { openBrowserSessions } from '../../../app/api/v1/lib/browser-sessions'
import { createWebServer } from '../../../app/api/v1/lib/web-server'
import { openMariaDb } from '../../../app/core/db/drivers/mariadb'
import { DEFAULT_SETTINGS } from '../../../app/core/engine/settings/settings'
import { createSettingsStore } from '../../../app/core/engine/settings/settings.store'
import { createCompetition, insertCompetition } from '../../support/competition'

/** The web server over a MariaDB, whose socket is given, or over a file; beside it in the same process, bare routes. */
const [, , socketPath] = process.argv
const folder = mkdtempSync(join(tmpdir(), 'marwen-'))
/**
 * The process id keeps runs at the same time from sharing a database.
 */
const database = `bench_${process.pid}`
const dsn = socketPath ? `mysql:unix_socket=${socketPath};dbname=${database}` : 'sqlite:marwen.sqlite'
writeFileSync(join(folder, 'config.json'), JSON.stringify({ dbTenants: { default: { dsn, user: 'root', pass: '' } } }))
const readConfig = createConfigReader(join(folder, 'config.json'))
const databases = createDatabases(folder)

if (socketPath) {
  // The new database cannot be connected to before it exists, so this goes through one that is
  // there on any MariaDB.
  const root = openMariaDb({ socketPath, database: 'information_schema', user: 'root' })
  await root.execute(`CREATE DATABASE ${database}`)
  await root.close()
}
const db = databases.tenant(readConfig(), 'default')
if (socketPath) await installIanseoSchema(db)
await insertCompetition(db, createCompetition({ archers: 1000, individualEvents: 40, teamEvents: 20 }))
/**
 * Every known setting gets a stored value.
 */
const settings = Object.keys(DEFAULT_SETTINGS).map((name) => [name, 'a value of usual length'] as const)
await createSettingsStore(db).setMany(settings)
// With sign-in off, requests need no session; the one for the bundle below carries none.
await createSignInSettingsStore(db).turn('enabled', false)

const api = await createWebServer({
  pageFolder: folder,
  logFile: join(folder, 'marwen.log'),
  readConfig,
  databases,
  sessions: openBrowserSessions(join(folder, 'sessions.sqlite')),
  ...features,
})

const bare = fastify()
// Queries anew on each request, so what it leaves out is the web server's own handling and not the
// database.
bare.get('/module-preferences', async () => ({
  ok: true,
  data: await db.query(
    `SELECT MpModule AS module, MpParameter AS parameter, MpTournament AS tournamentId, MpValue AS value
     FROM ModulesParameters WHERE MpModule = ? AND MpTournament = ? ORDER BY MpParameter`,
    ['Marwen', 0],
  ),
  meta: {},
}))
/**
 * Filled further down; the route reads the variable only when it is asked.
 */
let bundle: Buffer
bare.get('/bundle', (_request, reply) => reply.header('Content-Encoding', 'gzip').send(bundle))

// Port 0 lets the system choose free ports, so they must be read after listening.
for (const server of [api, bare]) await server.listen({ host: '127.0.0.1', port: 0 })
const ports = [api, bare].map((server) => (server.server.address() as AddressInfo).port)
const headers = { 'Accept-Encoding': 'gzip' }
/**
 * node:http does not decompress, so the bytes are kept gzipped just as the web server sent them,
 * and the bare route can name that encoding.
 */
const [answer] = await once(get({ port: ports[0], path: '/api/v1/tournaments/1/bundle', headers }), 'response')
bundle = await buffer(answer)
// The web server's port comes first. send exists only in a process started with a channel to its
// parent.
process.send!(ports)
process.once('SIGTERM', () => {
  rmSync(folder, { recursive: true })
  // A handler for SIGTERM replaces the default ending, and the open servers would keep the process
  // alive.
  process.exit()
})
