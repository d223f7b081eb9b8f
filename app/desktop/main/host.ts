import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { appFolder } from '../../core/node/app-folder'
import { createModuleFolders } from '../../core/node/module-folders'
import { versionOf } from '../../core/node/release'
import { createVault } from '../../core/node/vault'
import { createDesktopDbService } from '../services/desktop-db.service'
import { type BrowserWindow, openBrowserWindow } from '../shell/browser-window'
import type { Page } from '../shell/page'
import { startPageServer } from '../shell/page-server'
import { platform } from '../shell/platform/platform'
import { startSingleHost } from '../shell/single-host'
import { createBridgeHost } from './bridge-host'
import { registerAppIpc } from './ipc/app.ipc'
import { registerBackupIpc } from './ipc/backup.ipc'
import { registerDbIpc } from './ipc/db.ipc'
import { registerFilesIpc } from './ipc/files.ipc'
import { registerModulesIpc } from './ipc/modules.ipc'
import { registerRemoteIpc } from './ipc/remote.ipc'

const END_MILLISECONDS = 30_000

/** Serves the page and the bridge, opens the window, and ends when it is closed. */
export async function startDesktop(page: Page) {
  const dataFolder = process.env.MARWEN_DATA_FOLDER || join(platform.dataFolder(), 'Marwen')
  mkdirSync(dataFolder, { recursive: true, mode: 0o700 })
  let window: BrowserWindow | null = null

  const bridge = createBridgeHost()
  const dbService = createDesktopDbService({ dataFolder })
  registerDbIpc(bridge, dbService)
  registerBackupIpc(bridge, {
    dataFolder,
    dbService,
    appVersion: versionOf(),
    recoveryPage: join(page.folder, 'recovery/index.html'),
  })
  registerFilesIpc(bridge)
  const moduleFolders = createModuleFolders({
    pageFolder: page.folder,
    othersFolder: process.env.MARWEN_MODULES_FOLDER ?? join(appFolder, '../modules'),
  })
  registerModulesIpc(bridge, moduleFolders)
  const vault = createVault(dataFolder)
  bridge.register('vault', () => vault)
  registerRemoteIpc(bridge, { db: dbService.database, vault })
  registerAppIpc(bridge, { dataFolder, browserVersion: () => window?.browser ?? null })

  const { server, address } = await startSingleHost(dataFolder, ({ port, key }) =>
    startPageServer({ page, moduleFolders, port, key, bridge, show: () => window?.show() }),
  )
  if (!server) return console.log(`Marwen is already running, in its own window or at ${address}`)

  window = await openBrowserWindow(address, dataFolder)
  if (!window) return console.log(`Marwen runs at ${address}\nOpen this address in a browser here; Ctrl+C ends Marwen.`)
  console.log('Marwen is open in its own window.')
  await window.closed
  server.stop()
  // What is under way, such as a copy of the database, may end; then nothing is left to do and the process ends.
  setTimeout(() => process.exit(), END_MILLISECONDS).unref()
}
