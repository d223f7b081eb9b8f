/*
 * Puts the remote sync service on the bridge so that failures arrive as answers with ok set to
 * false. answerOf wraps each method of the service, and pull and push are wrapped once more to cut
 * off other pages when a competition has got a new id.
 */
import { hostname } from 'node:os'
import type { Database } from '../../../core/db/database'
import type { Vault } from '../../../core/engine/settings/link-codes'
import { isCoded, messageOf } from '../../../core/errors'
import type { RemoteLink } from '../../../core/platform/desktop-api'
import { createRemoteSyncService, type RemoteSyncService } from '../../services/remote/remote-sync.service'
import type { BridgeHost } from '../bridge-host'

/** A failure that crosses the bridge as such would lose all but its code. */
async function answerOf(work: Promise<unknown>) {
  try {
    return { ok: true, data: await work }
  } catch (error) {
    // Spreading an Error copies its own fields but not its message, which is not enumerable, so
    // that is added below. There ok and message come last and win over fields of the same name.
    const fields = isCoded(error) ? { ...error } : { code: 'ERROR' }
    return { ...fields, ok: false, message: messageOf(error) }
  }
}

/** The link as pages reach it. */
export const answeringRemote = (service: RemoteSyncService) =>
  Object.fromEntries(
    Object.entries(service).map(([name, work]) => [
      name,
      (...args: unknown[]) => answerOf((work as (...args: unknown[]) => Promise<unknown>)(...args)),
    ]),
  ) as unknown as RemoteLink

export function registerRemoteIpc(host: BridgeHost, { db, vault }: { db: Database; vault: Vault }) {
  const deviceName = hostname() || 'Marwen desktop'
  const remote = answeringRemote(createRemoteSyncService({ db, vault, deviceName }))

  host.register('remote', (gone) => {
    /** Other pages know a competition by its former id. */
    const renewing =
      <Args extends unknown[]>(work: (...args: Args) => ReturnType<RemoteLink['pull']>) =>
      async (...args: Args) => {
        const answer = await work(...args)
        // The page that asked learns of the move from the answer itself.
        if (answer.ok && answer.data?.isMoved) host.cutOffOthers(gone)
        return answer
      }
    return { ...remote, pull: renewing(remote.pull), push: renewing(remote.push) }
  })
}
