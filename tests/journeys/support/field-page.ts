import { createSqliteClient } from '../../../app/core/db/sqlite.client'
import { createSyncCoordinator } from '../../../app/core/repositories/linked/sync-coordinator'
import { makeSqliteBuilders } from '../../../app/core/repositories/sqlite'

/** What a window of the desktop does with a competition of the web, for walks that type faster than any hand. */
const db = createSqliteClient({ runtime: 'desktop' })!
const { remote } = window.desktopAPI!
const sync = createSyncCoordinator({ remote: remote!, db })
const builders = makeSqliteBuilders(db, { remote, sync }) as unknown as Record<string, () => Record<string, unknown>>
let user = ''
sync.setSources({ selectedTournament: () => 1, user: () => user })

const field = {
  sync,
  async workAs(login: string) {
    user = login
    await sync.checkOnline()
  },
  call: (domain: string, name: string, args: unknown[]) =>
    (builders[domain]!()[name] as (...args: unknown[]) => Promise<unknown>)(...args),
}
export type Field = typeof field
Object.assign(window, { field })
