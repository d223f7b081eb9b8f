/*
 * Answers whether the server has a database and whether it can be reached. On a first run no
 * database is asked and the details go to whoever sets up; later only the server's owner gets the
 * error and the Ianseo installation found on the machine.
 */
import { callerOf } from '../../access/caller'
import type { ApiRequest } from '../../lib/request'
import { askDatabase } from '../health/database-answer'
import { findIanseo } from './ianseo-installation'

const isServerOwner = async (request: ApiRequest) =>
  request.tenant === 'default' && Boolean((await callerOf(request))?.isOwner)

/** Whether a database is chosen, and what the person who chooses it should know. Strangers learn no details later. */
export async function readStatus(request: ApiRequest) {
  const isFirstRun = Boolean(request.config.isFirstRun)
  const { reachable, seeded, error } = isFirstRun
    ? { reachable: false, seeded: false, error: null }
    : await askDatabase(request)
  if (error) request.log.error('setup', 'database.lost', { error })

  // `reachable` comes first, so no account is looked up in a database that is down; the error is
  // then only in the log.
  const isTrusted = isFirstRun || (reachable && (await isServerOwner(request)))
  const ianseo = isTrusted ? findIanseo() : undefined
  return {
    needsSetup: isFirstRun,
    hasConfigOverride: !isFirstRun,
    dbReachable: reachable,
    seeded,
    dbError: isTrusted ? error : null,
    detectedFromIanseo: Boolean(ianseo),
    detected: ianseo
      ? { host: ianseo.host, user: ianseo.user, dbName: ianseo.dbName, ianseoRoot: ianseo.ianseoRoot }
      : null,
  }
}
