import type { Database } from '../../db/database'
import type { ArchersRepository } from '../contracts'
import { createStoreTwin } from './operations'

/** Lists are large: the host reads them, and writes their archers. */
const host = () => window.desktopAPI!.db

/** The licence base in the local database. */
export const createArchersSqliteRepository = (sqliteClient: Database): ArchersRepository => ({
  ...createStoreTwin(sqliteClient, 'archers'),
  importArchersFile: (sent) => host().importLookupEntries(sent),
  getImportProgress: () => host().lookupImportProgress(),
})
