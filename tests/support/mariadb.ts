import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir, userInfo } from 'node:os'
import { join } from 'node:path'
import type { TestProject } from 'vitest/node'
import { findProgram } from '../../app/desktop/shell/programs'

declare module 'vitest' {
  export interface ProvidedContext {
    /** Answers the socket of the test run's MariaDB. */
    mariadb: string
  }
}

/** One MariaDB for the whole test run: it starts when a test file first asks for it, and ends with the run. */
export default async function serveMariaDb(project: TestProject) {
  let started: ReturnType<typeof startMariaDb> | undefined
  const server = createServer((_request, response) => {
    started ??= startMariaDb()
    started.then(
      ({ socket }) => response.end(socket),
      (error: Error) => response.writeHead(500).end(error.message),
    )
  })
  await once(server.listen(0, '127.0.0.1'), 'listening')
  project.provide('mariadb', `http://127.0.0.1:${(server.address() as AddressInfo).port}`)
  return async () => {
    server.close()
    await (await started)?.stop()
  }
}

async function startMariaDb() {
  const folder = mkdtempSync(join(tmpdir(), 'marwen-'))
  const socket = join(folder, 'socket')
  // Nobody signs in, so the folder needs no system tables; and nothing outlives the run, so nothing waits for the disk.
  const mariadb = spawn(
    findProgram('mariadbd') ?? '/usr/sbin/mariadbd',
    [
      '--no-defaults',
      `--user=${userInfo().username}`,
      `--datadir=${folder}`,
      `--socket=${socket}`,
      // Another server that starts empties the folder that they would share.
      `--tmpdir=${folder}`,
      '--skip-networking',
      '--skip-grant-tables',
      '--skip-log-bin',
      // As newer servers do by themselves.
      '--loose-innodb-snapshot-isolation=ON',
      '--skip-innodb-doublewrite',
      '--skip-innodb-file-per-table',
      '--innodb-flush-log-at-trx-commit=0',
      '--innodb-flush-method=nosync',
    ],
    { stdio: ['ignore', 'ignore', 'pipe'] },
  )
  const ended = new Promise<void>((resolve) => mariadb.once('close', () => resolve()))
  const stop = async () => {
    mariadb.kill()
    await ended
    rmSync(folder, { recursive: true, force: true })
  }
  process.once('exit', () => mariadb.kill())

  let log = ''
  await new Promise<void>((resolve, reject) => {
    const fail = () => reject(new Error(`MariaDB did not start.\n${log}`))
    mariadb.once('error', reject).once('close', fail)
    mariadb.stderr.on('data', (text) => {
      log += text
      if (log.includes('ready for connections')) resolve()
    })
  })
  return { socket, stop }
}
