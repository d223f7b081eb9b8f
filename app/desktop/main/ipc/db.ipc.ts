import type { DesktopDbService } from '../../services/desktop-db.service'
import type { BridgeHost } from '../bridge-host'
import { createHolds } from '../holds'

export function registerDbIpc(host: BridgeHost, service: DesktopDbService) {
  host.register('db', (gone) => {
    const { within, begin, commit, rollback } = createHolds(service.databaseFor(gone), gone)
    return {
      initialize: async () => service.initialize(),
      query: (sql, params, hold) => within(hold, (db) => db.query(sql, params ?? [])),
      execute: (sql, params, hold) => within(hold, (db) => db.execute(sql, params ?? [])),
      transaction: (statements, hold) => within(hold, (db) => db.transaction(statements ?? [])),
      begin,
      commit,
      rollback,
      health: async () => service.health(),
    }
  })
}
