/** Where the page runs: in the desktop shell or in a browser that talks to the web API. */
export type Runtime = 'web' | 'desktop'

/** Which version this is, and where its description came from. */
export interface ReleaseInfo {
  appName: string
  version: string
  buildChannel: string
  /** Year, month and day. */
  buildDate: string | null
  title: string
  notes: string[]
  environmentName: string
  source: string
  /** Where the host looks for newer ones; the web's page is told otherwise. */
  updateBaseUrl?: string
}

export interface EnvironmentConfig {
  apiBaseUrl: string
  authBaseUrl: string
  updateBaseUrl: string
  assistantBaseUrl: string
  inscriptionsBaseUrl: string
  /** The catalogue in which results stand online. */
  resultsBaseUrl: string
  /** The service of the pages on which spectators follow a competition. */
  liveBaseUrl: string
  clubLogosUrl: string
  /** Makes the programmes in people's calendars those of this publisher. */
  calendarDomain: string
  /** Whom users of this installation write to, and where they read more. */
  contactEmail: string
  websiteUrl: string
  updateChannel: string
  buildChannel: string
  appVersion: string
  appName: string
  environmentName: string
  buildDate: string | null
  releaseTitle: string
  releaseNotes: string[]
  releaseSource: string
}

/** One record for the whole page: the settings write the user's choice into its `updateChannel`. */
export interface AppConfig extends Omit<EnvironmentConfig, 'authBaseUrl'> {
  runtime: Runtime
}

/** What a deployment may tell the page, and everybody who opens it. */
export const PAGE_SETTINGS = [
  'apiBaseUrl',
  'authBaseUrl',
  'updateBaseUrl',
  'assistantBaseUrl',
  'liveBaseUrl',
  'inscriptionsBaseUrl',
  'clubLogosUrl',
  'resultsBaseUrl',
  'calendarDomain',
  'rulebookUrl',
  'contactEmail',
  'websiteUrl',
  'appName',
  'appVersion',
  'buildChannel',
  'updateChannel',
  'environmentName',
  'buildDate',
  'releaseTitle',
] as const
export type PageConfig = Partial<Record<(typeof PAGE_SETTINGS)[number], string>>
