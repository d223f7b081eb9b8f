import { describe } from 'vitest'
import type { Database } from '../../app/core/db/database'
import { createApiClient } from '../../app/core/http/api-client'
import { createRepositoryFactory, type RepositoryFactory } from '../../app/core/repositories/factory'
import { useDatabase } from './databases'
import { useOpenAccess } from './open-access'
import { useWebServer } from './web-server'

/**
 * Runs the tests over the repositories of both editions: those of the desktop on SQLite, and those of the web through
 * the real API on MariaDB.
 */
export function inBothEditions(tests: (create: RepositoryFactory['create'], db: Database) => void) {
  describe('on the desktop', () => {
    const sqliteClient = useDatabase('sqlite')
    const apiClient = createApiClient({ apiBaseUrl: '' })
    tests(createRepositoryFactory({ apiClient, sqliteClient }).create, sqliteClient)
  })
  describe('on the web', () => {
    const db = useDatabase('mysql')
    const server = useWebServer(db)
    useOpenAccess(db)
    const repositories = () => createRepositoryFactory({ apiClient: createApiClient(server), sqliteClient: null })
    tests((name) => repositories().create(name), db)
  })
}
