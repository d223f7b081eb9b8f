import events from 'node:events'
import { join } from 'node:path'
import { messageOf } from '../../core/errors'
import { appFolder } from '../../core/node/app-folder'
import { offerHandOver, onStarterGone, tryBeside } from '../../core/node/starter'
import { once } from '../../core/once'
import { createConfigReader } from './config/config'
import { createDatabases } from './config/databases'
import { moduleFolders, pageFolder } from './config/folders'
import * as features from './features'
import { resumeReplacements } from './features/dumps/replacement'
import { openBrowserSessions } from './lib/browser-sessions'
import { createLog } from './lib/log'
import { addressOf, findPlace } from './lib/place'
import { createWebServer } from './lib/web-server'

/** What is under way may end, so long after the server was told to stop. */
const END_LIMIT = 10_000

const logFile = join(appFolder, 'api/v1/logs/marwen.log')
const readConfig = createConfigReader(
  process.env.MARWEN_CONFIG_FILE ?? join(appFolder, 'config/app.local.json'),
  (problem) => createLog(logFile).error('config', 'The last configuration stays in force', { problem }),
)

/** Whoever starts the server can mend what is wrong here: he reads that, and nothing of the code. */
async function findOwnPlace() {
  try {
    return await findPlace(readConfig())
  } catch (error) {
    console.error(messageOf(error))
    process.exit(1)
  }
}

const place = await findOwnPlace()
const databases = createDatabases(appFolder, process.env.MARWEN_DATA_FOLDER)
await resumeReplacements(databases)
const sessions = openBrowserSessions(join(appFolder, 'api/data/sessions.sqlite'), readConfig().file)
const server = await createWebServer({
  pageFolder,
  moduleFolders,
  logFile,
  ...features,
  readConfig,
  databases,
  sessions,
})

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

offerHandOver(async (prepared) => {
  // What has begun is still answered here.
  server.server.close()
  const outcome = await tryBeside(prepared, `${addressOf(place)}/api/v1/health`)
  if (outcome.code) await events.once(server.server.listen(place), 'listening')
  else end()
  return outcome
})
