/*
 * Merges the page's own settings, the release record and fixed defaults into one configuration.
 * `createEnvironmentConfig` does the merging, and `createAppConfig` then adds the runtime and
 * leaves out the sign-in address. Neither keeps any state, but the page's settings are read at the
 * moment of the call, so they must be set before.
 */
import type { AppConfig, EnvironmentConfig, PageConfig, ReleaseInfo, Runtime } from '../../core/config'

declare global {
  interface Window {
    /** Set before the system starts. An outside service without an address is not asked. */
    MARWEN_CONFIG?: PageConfig
  }
}

export function createEnvironmentConfig({
  releaseInfo = null,
}: {
  releaseInfo?: Partial<ReleaseInfo> | null
} = {}): EnvironmentConfig {
  const page = window.MARWEN_CONFIG ?? {}
  const release = releaseInfo ?? {}
  // The page goes before the release, and `||` lets an empty string count as missing.
  // `updateBaseUrl` below is the exception: there the release goes first.
  const buildChannel = String(page.buildChannel || release.buildChannel || 'dev')
  const appName = String(page.appName || release.appName || 'Marwen')
  // Also feeds the fallback title: 'Marwen' and '1.2.3' give 'Marwen 1.2.3'.
  const appVersion = String(page.appVersion || release.version || '0.0.0')
  return {
    apiBaseUrl: page.apiBaseUrl || './api/v1',
    authBaseUrl: page.authBaseUrl || '',
    updateBaseUrl: release.updateBaseUrl || page.updateBaseUrl || '',
    assistantBaseUrl: page.assistantBaseUrl || '',
    inscriptionsBaseUrl: page.inscriptionsBaseUrl || '',
    resultsBaseUrl: page.resultsBaseUrl || '',
    liveBaseUrl: page.liveBaseUrl || '',
    clubLogosUrl: page.clubLogosUrl || '',
    calendarDomain: page.calendarDomain || 'marwen.invalid',
    contactEmail: page.contactEmail || '',
    websiteUrl: /^https?:/.test(page.websiteUrl ?? '') ? page.websiteUrl! : '',
    updateChannel: String(page.updateChannel || buildChannel),
    buildChannel,
    appVersion,
    appName,
    environmentName: String(page.environmentName || release.environmentName || 'newarch-v9'),
    buildDate: page.buildDate || release.buildDate || null,
    releaseTitle: page.releaseTitle || release.title || `${appName} ${appVersion}`,
    releaseNotes: Array.isArray(release.notes) ? release.notes : [],
    releaseSource: release.source || 'environment',
  }
}

export function createAppConfig({
  runtime,
  environmentConfig,
}: {
  runtime: Runtime
  environmentConfig: EnvironmentConfig
}): AppConfig {
  // Split off only to be left out; whoever needs it must hold the environment configuration.
  const { authBaseUrl, ...shared } = environmentConfig
  return { ...shared, runtime }
}
