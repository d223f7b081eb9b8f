/*
 * Stands a TCP port in front of the test run's MariaDB, which is reached by a socket file, and
 * pipes each client's bytes through in both directions. Each test gets a new database of its own,
 * while the port stays the same for all of them.
 */
import { randomUUID } from 'node:crypto'
import { once } from 'node:events'
import { type AddressInfo, connect, createServer } from 'node:net'
import { afterAll, afterEach, beforeAll, beforeEach, inject } from 'vitest'
import type { OpenDatabase } from '../../app/core/db/drivers/connection'
import { openMariaDb } from '../../app/core/db/drivers/mariadb'

/** A database without tables for each test, on a server with a port as users have it. It takes any name and password. */
export function useEmptyMariaDb() {
  let socketPath: string
  let dbName: string
  let db: OpenDatabase
  const server = createServer((client) => {
    client.pipe(connect(socketPath)).pipe(client)
  })

  beforeAll(async () => {
    socketPath = await (await fetch(inject('mariadb'))).text()
    // Port 0 lets the system pick a free one, which `connection` reads back.
    await once(server.listen(0, '127.0.0.1'), 'listening')
  })
  beforeEach(async () => {
    dbName = `test_${randomUUID().replaceAll('-', '')}`
    // The new database cannot be named before it exists, so this connection goes through one that
    // the server always has.
    const root = openMariaDb({ socketPath, database: 'information_schema', user: 'root' })
    await root.execute(`CREATE DATABASE ${dbName}`)
    await root.close()
    db = openMariaDb({ socketPath, database: dbName, user: 'root' })
  })
  afterEach(() => db.close())
  afterAll(() => {
    server.close()
  })

  // Getters, because the port and the database are known only once the hooks have run; read them
  // inside a test.
  return {
    /** What an organiser types to reach it. */
    get connection() {
      return { host: '127.0.0.1', port: (server.address() as AddressInfo).port, dbName, user: 'club', pass: 'arrow' }
    },
    get db() {
      return db
    },
    async tables() {
      const rows = await db.query<{ name: string }>(
        'SELECT table_name AS name FROM information_schema.tables WHERE table_schema = DATABASE()',
      )
      return rows.map(({ name }) => name)
    },
  }
}
