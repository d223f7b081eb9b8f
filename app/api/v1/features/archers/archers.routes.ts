import type { LookUpEntriesRow } from '../../../../core/db/schema'
import { archerFileOperations } from '../../../../core/engine/archers/archer-files.operations'
import { createArchersStore } from '../../../../core/engine/archers/archers.store'
import { webList } from '../../../../core/engine/archers/licence-list'
import { createLicenceImport } from '../../../../core/node/licence-import'
import { type Answering, routesFor } from '../../lib/domains'
import { normalizeRow } from '../../lib/name-casing'

/** An archer with the names that other programs know, written as texts write them. */
const shown = (row: LookUpEntriesRow) =>
  normalizeRow({ ...row, licence: row.LueCode, lastName: row.LueFamilyName, firstName: row.LueName })

/** On the web the licence base is read with its names as texts write them. */
export const answerArchers: Answering<'archers'> = ({ db }) => {
  const store = createArchersStore(db)
  return {
    ...store,
    async listArchers(query) {
      const { items, ...page } = await store.listArchers(query)
      return { items: items.map(shown), ...page }
    },
    async byLicence(asked) {
      const row = await store.byLicence(asked)
      return row && shown(row)
    },
    byName: async (asked) => (await store.byName(asked)).map(shown),
    byClub: async (asked) => (await store.byClub(asked)).map(shown),
    createArcher: async (archer) => shown(await store.createArcher(archer)),
    updateArcher: async (change) => shown(await store.updateArcher(change)),
  }
}

/** Federations' lists, which only a server reads. */
export const archerFiles = routesFor(archerFileOperations, ({ db }) => createLicenceImport(db, webList))
