/*
 * Hands out configuration through functions. The app and environment configs are returned as they
 * were passed in, while the update config is built, and the platform asked, anew on each call.
 */
import type { AppConfig, EnvironmentConfig } from '../config'
import type { PlatformAdapter } from '../platform/platform-adapter'
import { createUpdateConfig } from '../updates/update-config'

/** Where services read how the page is configured and what it runs on. */
export const createConfigService = ({
  appConfig,
  environmentConfig,
  platform,
}: {
  appConfig: AppConfig
  environmentConfig: EnvironmentConfig
  platform: Pick<PlatformAdapter, 'getAppInfo'>
}) => ({
  getAppConfig: () => appConfig,
  getEnvironmentConfig: () => environmentConfig,
  getUpdateConfig: () => createUpdateConfig(environmentConfig),
  getPlatformInfo: () => platform.getAppInfo(),
})

export type ConfigService = ReturnType<typeof createConfigService>
