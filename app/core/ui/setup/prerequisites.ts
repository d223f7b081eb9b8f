import type { ApiClient } from '../../http/api-client'
import { inTime } from '../../in-time'
import type { ServerCheck } from '../../server-setup'

const PATIENCE_MILLISECONDS = 4000

export type PrerequisitesResult =
  | { ok: true }
  /** `unreachable`: nothing that could be the API answers. `checks`: it does, and says what is missing. */
  | { ok: false; reason: 'unreachable' | 'checks'; failed: ServerCheck[] }

/** Whether the server can run the API at all. Its database is another matter. */
export async function checkServerPrerequisites({
  apiClient,
}: {
  apiClient: Pick<ApiClient, 'get'>
}): Promise<PrerequisitesResult> {
  const health = apiClient.get<{ online?: unknown } | undefined>('/health')
  const answer = await inTime(health, PATIENCE_MILLISECONDS, '').catch(() => null)
  if (typeof answer?.data?.online !== 'boolean') return { ok: false, reason: 'unreachable', failed: [] }

  const environment = apiClient.get<{ ok?: boolean; failed?: ServerCheck[] } | undefined>('/setup/environment')
  // The API works, so a failure here says nothing about what it needs.
  const { ok, failed = [] } = (await environment.catch(() => null))?.data ?? {}
  return ok === false && failed.length ? { ok: false, reason: 'checks', failed } : { ok: true }
}
