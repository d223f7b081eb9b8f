/*
 * Builds the services of the desktop host, registers their groups on one bridge, and only then
 * asks for the server through which pages come in. startSingleHost may give back no server, and
 * then nothing is opened. Otherwise the run lasts until the window closes or, without a window,
 * until leave calls end. The variable window is shared: closures made before it is set read it
 * only when they are called, so they must allow for null.
 */
import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { appFolder } from '../../core/node/app-folder'
import { createModuleFolders } from '../../core/node/module-folders'
import { versionOf } from '../../core/node/release'
import { offerHandOver, tellUp, tryAfter } from '../../core/node/starter'
import { createVault } from '../../core/node/vault'
import { UPDATE_BASE_URL } from '../../core/updates/update-config'
import { createDesktopDbService } from '../services/desktop-db.service'
import { createDesktopUpdateService } from '../services/desktop-update.service'
import { type BrowserWindow, hasDisplay, openBrowserWindow } from '../shell/browser-window'
import type { Page } from '../shell/page'
import { startPageServer } from '../shell/page-server'
import { platform } from '../shell/platform/current'
import { startSingleHost } from '../shell/single-host'
import { createUpdater } from '../shell/updater'
import { showInUsualBrowser } from '../shell/usual-browser'
import { createBridgeHost } from './bridge-host'
import { registerAppIpc } from './ipc/app.ipc'
import { registerBackupIpc } from './ipc/backup.ipc'
import { registerDbIpc } from './ipc/db.ipc'
import { registerFilesIpc } from './ipc/files.ipc'
import { registerModulesIpc } from './ipc/modules.ipc'
import { registerReleaseIpc } from './ipc/release.ipc'
import { registerRemoteIpc } from './ipc/remote.ipc'
import { registerUpdatesIpc } from './ipc/updates.ipc'

/**
 * The longest that work under way may take once the server has stopped. The timer is unreferenced
 * and does not itself keep the process alive, so with nothing left to do the process ends sooner.
 */
const END_MILLISECONDS = 30_000
const ANSWER_MILLISECONDS = 500

/** Serves the page and the bridge, opens the window, and ends when it is closed. */
export async function startDesktop(page: Page) {
  // An empty variable counts as unset here, because of the ||.
  const dataFolder = process.env.MARWEN_DATA_FOLDER || join(platform.dataFolder(), 'Marwen')
  // The mode leaves the folder to its owner, but takes effect only when the folder is made; an
  // existing one keeps its rights.
  mkdirSync(dataFolder, { recursive: true, mode: 0o700 })
  let window: BrowserWindow | null = null
  let end = () => {}
  const ended = new Promise<void>((resolve) => {
    end = resolve
  })

  /** Makes room for another version, once the page has got its answer. */
  async function leave(prepared: string): Promise<never> {
    // If this fails, the error goes to the caller and the host stays up with its window.
    await tryAfter(prepared)
    await pause(ANSWER_MILLISECONDS)
    if (window) window.close()
    else end()
    // A promise that never settles keeps the caller from going on while the host ends.
    return new Promise(() => {})
  }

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
  const isInstalled = offerHandOver(leave)
  const { MARWEN_NOT_UPDATED: failure, MARWEN_UPDATE_BASE_URL: updateBaseUrl = UPDATE_BASE_URL } = process.env
  const updates = { isInstalled, currentVersion: versionOf(), updateBaseUrl, createUpdater, failure }
  registerUpdatesIpc(bridge, createDesktopUpdateService(updates))
  // An installed copy offers its pages no release group.
  if (!isInstalled) registerReleaseIpc(bridge, join(appFolder, '..'))
  registerAppIpc(bridge, { updateBaseUrl, dataFolder, browserVersion: () => window?.browser ?? null })

  const { server, address } = await startSingleHost(dataFolder, ({ port, key }) =>
    startPageServer({ page, moduleFolders, port, key, bridge, show: () => window?.show() }),
  )
  if (!server) return console.log(`Marwen is already running, in its own window or at ${address}`)

  window = await openBrowserWindow(address, dataFolder)
  if (window) {
    console.log('Marwen is open in its own window.')
    // With a window of its own, the host waits for bridge.used before tellUp; without one,
    // printing the address is enough.
    bridge.used.then(tellUp)
  } else {
    console.log(`Marwen runs at ${address}\nOpen this address in a browser here; Ctrl+C ends Marwen.`)
    tellUp()
    // Most start it there by a double click, and see nothing of that.
    if (process.platform === 'win32' && hasDisplay()) {
      // Kept in window, so that leave, show and the wait below treat the usual browser like a
      // window of the host's own.
      window = showInUsualBrowser(address, bridge.hasPages)
      // The page of the former version goes on.
      if (!process.env.MARWEN_TAKES_OVER) await window.show()
    }
  }
  await (window?.closed ?? ended)
  server.stop()
  // What is under way, such as a copy of the database, may end; then nothing is left to do and the process ends.
  setTimeout(() => process.exit(), END_MILLISECONDS).unref()
}
