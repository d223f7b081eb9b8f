/*
 * Runs `tools/web.mjs` as a real process in a folder of its own and asks over HTTP which version
 * answers. The versions are tiny servers that report their number and can hand over to the folder
 * `next`. Each test goes on with what the one before it left running, so their order matters: 1
 * gives way to 2, then 3, then 4, and the signal comes last.
 */
import { type ChildProcess, spawn } from 'node:child_process'
import { once } from 'node:events'
import { cpSync, mkdirSync, renameSync, writeFileSync } from 'node:fs'
import { type AddressInfo, createServer } from 'node:net'
import { dirname, join } from 'node:path'
import { afterAll, beforeAll, describe, expect, test, vi } from 'vitest'
import { useFolder } from '../tests/support/folder'

/** Nothing is left to install or to build. */
const CLONE = {
  'package-lock.json': '{"packages":{}}',
  'node_modules/.package-lock.json': '{"packages":{}}',
  'tools/build.mjs': '',
  'vite.config.ts': '',
  'app/main.ts': '',
}

describe.each<[string, Record<string, string>]>([
  ['a clone', CLONE],
  ['a folder without sources', {}],
])('in %s', (_place, sources) => {
  const folder = useFolder()
  // Set in beforeAll and written into the code of each version, so program() may only be called
  // after that.
  let port = 0
  let edition: ChildProcess

  function write(file: string, text = '') {
    mkdirSync(dirname(join(folder, file)), { recursive: true })
    writeFileSync(join(folder, file), text)
  }

  /** Answers its version, and hands over to the one in the folder `next` when it is asked to. */
  const program = (version: string) => `
  import { createServer } from 'node:http'
  const port = ${port}
  const server = createServer(({ url }, response) => {
    if (url !== '/exchange') return response.end(JSON.stringify({ data: { online: false, version: '${version}' } }))
    server.close()
    process.once('message', (outcome) => {
      response.end(JSON.stringify(outcome), () => outcome.code || process.exit())
      if (outcome.code) server.listen(port)
    })
    process.send({ prepared: ${JSON.stringify(join(folder, 'next'))}, health: 'http://127.0.0.1:' + port })
  }).listen(port)`

  // The empty files are there because an exchange refuses a folder that lacks them; only the
  // server is run.
  function writeVersion(place: string, code: string) {
    for (const file of ['page/index.html', 'desktop/main.js']) write(`${place}/${file}`)
    write(`${place}/web/server.js`, code)
  }

  // Without a kept connection, each question reaches whichever server listens at that moment.
  const ask = async (path = '/') =>
    (await fetch(`http://127.0.0.1:${port}${path}`, { headers: { Connection: 'close' } })).json()
  const running = async () => (await ask()).data.version

  beforeAll(async () => {
    // Port 0 lets the system choose a free port, which is released again for the versions to
    // listen on.
    const free = createServer().listen(0, '127.0.0.1')
    await once(free, 'listening')
    port = (free.address() as AddressInfo).port
    free.close()
    for (const name of ['edition', 'exchange', 'prepare', 'stamp', 'web']) {
      cpSync(join(import.meta.dirname, `${name}.mjs`), join(folder, `tools/${name}.mjs`))
    }
    // Makes Node load the versions' `.js` files, which use `import`, as ES modules.
    write('package.json', '{"type":"module"}')
    for (const [file, text] of Object.entries(sources)) write(file, text)
    writeVersion('dist/marwen', program('1'))
    edition = spawn(process.execPath, [join(folder, 'tools/web.mjs')], { stdio: 'ignore' })
    await vi.waitFor(running, { timeout: 60_000 })
  })
  afterAll(() => void edition.kill('SIGKILL'))

  test('a version that answers takes over, and one that ends gives the place back', async () => {
    writeVersion('next', program('2'))
    expect(await ask('/exchange')).toEqual({})
    expect(await running()).toBe('2')

    // This version ends at once, so the trial fails without its full time running out. Version 2
    // is still alive, gets the outcome with its code and listens again.
    writeVersion('next', 'process.exit(1)')
    expect(await ask('/exchange')).toMatchObject({ code: 'UPD_HEALTH_CHECK_FAILED', rolledBack: true })
    expect(await vi.waitFor(running, { timeout: 60_000 })).toBe('2')
    writeVersion('next', program('3'))
    await ask('/exchange')
    expect(await running()).toBe('3')
  })

  test('the server goes on with the version that another start has built', async () => {
    writeVersion('newer', program('4'))
    // The running edition tells versions apart by the time of this file and would ignore a folder
    // without it.
    write('newer/stamp')
    renameSync(join(folder, 'dist/marwen'), join(folder, 'older'))
    renameSync(join(folder, 'newer'), join(folder, 'dist/marwen'))
    await vi.waitFor(async () => expect(await running()).toBe('4'), { timeout: 120_000, interval: 200 })
  })

  // Windows knows no signals.
  test.skipIf(process.platform === 'win32')('a signal ends the version that runs, and with it all', async () => {
    edition.kill('SIGTERM')
    // No exit code but the signal itself: once its child has ended, the edition sends itself the
    // same signal.
    expect(await once(edition, 'exit')).toEqual([null, 'SIGTERM'])
    await expect(ask()).rejects.toThrow()
  })
})
