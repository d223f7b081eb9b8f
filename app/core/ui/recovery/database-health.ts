/*
 * Asks the database of the running edition for a sign of life, through the desktop host or over
 * HTTP, and turns every failure into one that names the database and keeps the first error as its
 * cause.
 */
import type { Runtime } from '../../config'
import { messageOf } from '../../errors'
import type { ApiClient } from '../../http/api-client'
import { inTime } from '../../in-time'

const PATIENCE_MILLISECONDS = 5000

async function askHost() {
  const { initialized } = await window.desktopAPI!.db.health()
  if (!initialized) throw new Error('SQLite database did not initialize correctly.')
}

async function askServer(apiClient: Pick<ApiClient, 'get'>) {
  const late = `Health check timed out after ${PATIENCE_MILLISECONDS}ms`
  const { data } = await inTime(apiClient.get<{ online?: boolean }>('/health'), PATIENCE_MILLISECONDS, late)
  // An answer without the field counts as offline too: only a literal true passes.
  if (data?.online !== true) throw new Error('MariaDB connection reported as offline.')
}

/** Fails, and says why, when the edition's database cannot be worked on. On the desktop, the host opens it here. */
export async function checkDatabaseHealth({
  runtime,
  apiClient,
}: {
  runtime: Runtime
  apiClient: Pick<ApiClient, 'get'>
}) {
  // The condition calls just one of the two, so the web edition never touches window.desktopAPI.
  const [name, check] = runtime === 'desktop' ? ['SQLite', askHost()] : ['API / MariaDB', askServer(apiClient)]
  await check.catch((error) => {
    throw new Error(`${name} health check failed: ${messageOf(error)}`, { cause: error })
  })
}
