/*
 * Gathers one status object from the platform, the database and the update service. The first two
 * are awaited in turn, so a failure of either rejects the whole status; the update state is read
 * last, without awaiting.
 */
import type { Runtime } from '../config'
import type { SqliteClient } from '../db/sqlite.client'
import type { PlatformAdapter } from '../platform/platform-adapter'
import type { UpdateService } from './update.service'

interface Collaborators {
  runtime: Runtime
  platform: Pick<PlatformAdapter, 'getAppInfo'>
  sqliteClient: Pick<SqliteClient, 'health'> | null
  updateService: Pick<UpdateService, 'getState'>
}

/** What runs here and how its database is, for the diagnostics that a user reads out to whoever helps. */
export const createShellHealthService = ({ runtime, platform, sqliteClient, updateService }: Collaborators) => ({
  async getStatus() {
    const platformInfo = await platform.getAppInfo()
    // Without a client the status is built here, in place of a report from the database.
    const dbStatus = sqliteClient
      ? await sqliteClient.health()
      : {
          runtime,
          initialized: false,
          bridgeAvailable: Boolean(window.desktopAPI?.db),
          runtimeMarker: window.__MARWEN_RUNTIME__ ?? 'web',
        }
    return { runtime, platformInfo, dbStatus, updateState: updateService.getState() }
  },
})
export type ShellHealthService = ReturnType<typeof createShellHealthService>
