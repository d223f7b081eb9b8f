import { isMissingTableOrColumn } from '../../../../core/db/missing'
import { codedError, messageOf } from '../../../../core/errors'
import { inTime } from '../../../../core/in-time'
import type { ApiRequest } from '../../lib/request'

/** Less than the page waits: a database that never answers must not look like a server that does not. */
const PATIENCE_MILLISECONDS = 3000

/** Whether the request's database answers, and has the tables to work with. */
export async function askDatabase(request: ApiRequest) {
  // The offline store has tables of its own, which it always makes.
  const question = request.isOffline ? 'SELECT 1' : 'SELECT 1 FROM Tournament LIMIT 1'
  try {
    await inTime(request.db.query(question), PATIENCE_MILLISECONDS, 'The database takes too long to answer')
    return { reachable: true, seeded: true, error: null }
  } catch (error) {
    return { reachable: isMissingTableOrColumn(error), seeded: false, error: messageOf(error) }
  }
}

/**
 * A database that has lost its tables, such as while somebody restores it, is as good as none: nobody becomes its owner
 * meanwhile, and whoever is signed in or paired stays so.
 */
export async function requireTables(request: ApiRequest) {
  if ((await askDatabase(request)).seeded) return
  throw codedError('DATABASE_LOST', 'The database cannot be reached', { status: 503, reason: 'databaseLost' })
}
