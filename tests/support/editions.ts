import { beforeAll, describe } from 'vitest'
import type { Database } from '../../app/core/db/database'
import { createApiClient } from '../../app/core/http/api-client'
import { createRepositoryFactory, type RepositoryFactory } from '../../app/core/repositories/factory'
import { useDatabase } from './databases'
import { useOpenAccess } from './open-access'
import { useWebServer } from './web-server'

type Create = RepositoryFactory['create']

/** On the desktop the local database is given, on the web the API's address once its server runs. */
function useRepositories(sqliteClient: Database | null, server = { apiBaseUrl: '' }): Create {
  let factory: RepositoryFactory
  beforeAll(async () => {
    factory = await createRepositoryFactory({ apiClient: createApiClient(server), sqliteClient })
  })
  return (name) => factory.create(name)
}

/**
 * Runs the tests over the repositories of both editions: those of the desktop on SQLite, and those of the web through
 * the real API on MariaDB.
 */
export function inBothEditions(tests: (create: Create, db: Database) => void) {
  describe('on the desktop', () => {
    const db = useDatabase('sqlite')
    tests(useRepositories(db), db)
  })
  describe('on the web', () => {
    const db = useDatabase('mysql')
    const server = useWebServer(db)
    useOpenAccess(db)
    tests(useRepositories(null, server), db)
  })
}
