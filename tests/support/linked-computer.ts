/*
 * Runs the desktop's sync parts in the test process, with a bare `window` and home-made locks in
 * place of a browser's. Each test gets a new service, coordinator and repository factory over the
 * same database object and folder, and the coordinator and the factory share one remote.
 */
import { afterEach, beforeAll, beforeEach, vi } from 'vitest'
import type { Database } from '../../app/core/db/database'
import { createApiClient } from '../../app/core/http/api-client'
import { createVault } from '../../app/core/node/vault'
import type { RemoteLink } from '../../app/core/platform/desktop-api'
import { createRepositoryFactory, type RepositoryFactory } from '../../app/core/repositories/factory'
import { createSyncCoordinator, type SyncCoordinator } from '../../app/core/repositories/linked/sync-coordinator'
import { answeringRemote } from '../../app/desktop/main/ipc/remote.ipc'
import { createRemoteSyncService } from '../../app/desktop/services/remote/remote-sync.service'
import { useFolder } from './folder'

/** What pages of one browser share: whoever holds a lock keeps the others waiting. */
function createLocks() {
  let last: Promise<unknown> = Promise.resolve()
  let isHeld = false
  return {
    async request(
      _name: string,
      { ifAvailable = false }: LockOptions,
      work: (lock: object | null) => Promise<unknown>,
    ) {
      // Asks without waiting: while the lock is held, the work runs at once and is handed `null`.
      if (ifAvailable && isHeld) return work(null)
      // Requests line up behind `last`, so the second starts when the first has settled, and the
      // third after the second.
      const turn = last.then(async () => {
        isHeld = true
        return work({}).finally(() => {
          isHeld = false
        })
      })
      // The caller gets the failure through `turn`; the queue keeps a copy that cannot reject, or
      // one failed piece of work would stop all later ones from running.
      last = turn.catch(() => {})
      return turn
    },
  } as unknown as Pick<LockManager, 'request'>
}

/** A desktop over the given database, as far as it brings changes to a web edition. */
export function useLinkedComputer(db: Database) {
  const folder = useFolder()
  let sync: SyncCoordinator
  let factory: RepositoryFactory
  let remote: RemoteLink
  let user = ''
  const reload = vi.fn()

  beforeAll(() => {
    // An `EventTarget`, so that code can listen for window events outside a browser; `reload` only
    // records that it was called.
    const page = Object.assign(new EventTarget(), { location: { reload } })
    vi.stubGlobal('window', page)
    vi.stubGlobal('location', page.location)
  })
  beforeEach(async () => {
    user = ''
    const service = createRemoteSyncService({ db, vault: createVault(folder), deviceName: 'Laptop' })
    remote = answeringRemote(service)
    sync = createSyncCoordinator({ remote, db, locks: createLocks() })
    // Given as functions, so a later `workAs` takes effect without a new coordinator.
    sync.setSources({ selectedTournament: () => 1, user: () => user })
    factory = await createRepositoryFactory({
      apiClient: createApiClient({ apiBaseUrl: '' }),
      sqliteClient: db,
      remote,
      sync,
    })
  })
  afterEach(() => sync.stop())

  return {
    reload,
    get remote() {
      return remote
    },
    get sync() {
      return sync
    },
    create: <Name extends Parameters<RepositoryFactory['create']>[0]>(name: Name) => factory.create(name),
    /** Signs somebody in at the computer, without asking who it is. */
    workAs(login: string) {
      user = login
    },
  }
}
