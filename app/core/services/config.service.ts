import type { AppConfig, EnvironmentConfig } from '../config'
import type { PlatformAdapter } from '../platform/platform-adapter'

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
  getPlatformInfo: () => platform.getAppInfo(),
})

export type ConfigService = ReturnType<typeof createConfigService>
