/*
 * Shapes the exchange with the release script: a payload whose fields are all required goes in,
 * and a result comes back whose declared fields are all optional, so a reader has to allow for
 * each being absent.
 */
import type { Fields } from '../records'

/** What the release script is told. */
export interface ReleasePayload {
  version: string
  channel: string
  title: string
  notes: string[]
  targets: ('web' | 'desktop')[]
  publishUrl: string
  publishSecret: string
  resetPatchNotesAfterStableRelease: boolean
  buildDate: string
  updateBaseUrl: string
  projectRoot: string
  desktopProjectPath: string
}

/**
 * Only the id and the status are certain; a step may lack its label, detail and duration.
 */
export interface ReleaseStep {
  id: string
  status: string
  label?: string
  detail?: string
  durationMs?: number
}

/** What the release script answers. Only `ok` false means a failure. */
export interface ReleaseResult extends Fields {
  ok?: boolean
  error?: string
  releaseName?: string
  version?: string
  steps?: ReleaseStep[]
  artifacts?: { web?: { size?: number }; desktop?: { installerPath?: string } }
  published?: { web?: boolean; desktop?: boolean }
  warnings?: string[]
  patchNotes?: { releaseNotesAction?: string; patchNotesReset?: boolean }
}
