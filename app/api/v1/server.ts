import events from 'node:events'
import { join } from 'node:path'
import { appFolder } from '../../core/node/app-folder'
import { offerHandOver, onStarterGone, tryBeside } from '../../core/node/starter'
import { once } from '../../core/once'
import { createConfigReader } from './config/config'
import { createDatabases } from './config/databases'
import { moduleFolders, pageFolder } from './config/folders'
import * as features from './features'
import { resumeReplacements } from './features/dumps/replacement'
import { openBrowserSessions } from './lib/browser-sessions'
import { createWebServer } from './lib/web-server'

/** What is under way may end, so long after the server was told to stop. */
const END_LIMIT = 10_000

const readConfig = createConfigReader(process.env.MARWEN_CONFIG_FILE ?? join(appFolder, 'config/app.local.json'))
const databases = createDatabases(appFolder, process.env.MARWEN_DATA_FOLDER)
await resumeReplacements(databases)
const sessions = openBrowserSessions(join(appFolder, 'api/data/sessions.sqlite'))
const server = await createWebServer({
  pageFolder,
  moduleFolders,
  logFile: join(appFolder, 'api/v1/logs/marwen.log'),
  ...features,
  readConfig,
  databases,
  sessions,
})

const { host, port } = readConfig()
// One address alone, so that another version can take it over.
const place = { host: host === 'localhost' ? '127.0.0.1' : host, port: Number(process.env.PORT ?? port) }
console.log(`Marwen answers at ${await server.listen(place)}`)

const end = once(async () => {
  // A phone that lost the network half-way through its request would keep the server from ending.
  setTimeout(() => process.exit(), END_LIMIT).unref()
  // It may have stopped listening by itself.
  await server.close().catch(() => {})
  await databases.close()
  sessions.close()
})
// A terminal sends them to all that runs in it, and whoever started this process passes them on once more.
for (const signal of ['SIGINT', 'SIGTERM'] as const) process.on(signal, end)
onStarterGone(end)

/** Where this machine reaches what listens. */
const ownHost = { '0.0.0.0': '127.0.0.1', '::': '[::1]' }[place.host] ?? place.host

offerHandOver(async (prepared) => {
  // What has begun is still answered here.
  server.server.close()
  const outcome = await tryBeside(prepared, `http://${ownHost}:${place.port}/api/v1/health`)
  if (outcome.code) await events.once(server.server.listen(place), 'listening')
  else end()
  return outcome
})
