/*
 * Checks over real loopback connections whom the page server lets in, how the page gets its
 * bridge, and which paths yield a file. One server, started before the tests on a small page and
 * one module, answers all of them. `ours` gives the headers that pass its checks, and the refusal
 * cases each change or add one of these.
 */
import { once } from 'node:events'
import { mkdirSync, writeFileSync } from 'node:fs'
import { type IncomingMessage, type OutgoingHttpHeaders, request } from 'node:http'
import { createServer } from 'node:net'
import { join } from 'node:path'
import { text } from 'node:stream/consumers'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { WebSocket } from 'ws'
import { useFolder } from '../../../tests/support/folder'
import { createModuleFolders } from '../../core/node/module-folders'
import { builtPage } from './page'
import { startPageServer } from './page-server'

const folder = useFolder()
let port: number
let server: Awaited<ReturnType<typeof startPageServer>>

beforeAll(async () => {
  mkdirSync(join(folder, 'page/assets'), { recursive: true })
  writeFileSync(join(folder, 'page/index.html'), '<html><head><title>Marwen</title></head></html>')
  writeFileSync(join(folder, 'page/assets/main.js'), 'run()')
  // Lies beside both served folders, so a path that climbs out of either would hit a real file.
  writeFileSync(join(folder, 'secret.json'), '{}')
  mkdirSync(join(folder, 'modules/quiz'), { recursive: true })
  for (const name of ['module.manifest.js', 'page.html']) writeFileSync(join(folder, 'modules/quiz', name), 'hi')
  // Needed before the start, because the server builds its expected host, origin and cookie name
  // from the port.
  port = await freePort()
  server = await startPageServer({
    page: builtPage(join(folder, 'page')),
    moduleFolders: createModuleFolders({
      pageFolder: join(folder, 'page'),
      othersFolder: join(folder, 'modules'),
    }),
    port,
    key: 'right',
    bridge: {
      describe: () => ({ db: ['query'] }),
      generation: () => 3,
      connect: (socket) => socket.send('hello'),
      mostBytes: 100,
    },
    show() {},
  })
})
afterAll(() => server.stop())

async function freePort() {
  const probe = createServer().listen(0, '127.0.0.1')
  await once(probe, 'listening')
  const { port } = probe.address() as { port: number }
  probe.close()
  return port
}

/**
 * A function, since the port is unknown until `beforeAll` has run; the table of refusals holds
 * functions for the same reason.
 */
const ours = () => ({ host: `127.0.0.1:${port}`, cookie: `marwen-${port}=right` })

async function get(path: string, headers: OutgoingHttpHeaders) {
  // Sends the path as written and lets a test set Host; `fetch` would resolve `/../` before
  // sending.
  const sent = request({ host: '127.0.0.1', port, path, headers }).end()
  const [answer] = (await once(sent, 'response')) as [IncomingMessage]
  return { status: answer.statusCode, headers: answer.headers, body: await text(answer) }
}

test('lets in whoever brings the key, and gives the page its bridge', async () => {
  const entry = await get('/?key=right', { host: `127.0.0.1:${port}` })
  expect(entry).toMatchObject({ status: 303, headers: { location: '/' } })
  // Keeps only `name=value`: attributes such as HttpOnly are not sent back in a Cookie header.
  const cookie = entry.headers['set-cookie']![0]!.split(';')[0]
  const page = await get('/', { ...ours(), cookie })
  expect(page.body).toContain(
    `<head><script type="module" src="./bridge.js" data-desktop-api='{"db":["query"]}' data-generation="3">`,
  )
  expect(await get('/assets/main.js', ours())).toMatchObject({ status: 200, body: 'run()' })
  expect(await get('/modules/quiz/page.html?1', ours())).toMatchObject({
    body: 'hi',
    headers: { 'content-security-policy': 'sandbox' },
  })
})

test.each<[string, () => OutgoingHttpHeaders]>([
  ['without the key', () => ({ ...ours(), cookie: '' })],
  ['with the key of another start', () => ({ ...ours(), cookie: `marwen-${port}=wrong` })],
  ['under another name of this machine', () => ({ ...ours(), host: `rebound.example:${port}` })],
  ['from the page of another site', () => ({ ...ours(), origin: 'http://other.example' })],
])('refuses requests and sockets %s', async (_case, headers) => {
  // An empty key does not equal `key=right`, so `/?key=` falls through to the cookie check. Even
  // the malformed `//[` gets 403, as access is decided before the path is looked at.
  for (const path of ['/', '/assets/main.js', '/?key=', '//[']) expect((await get(path, headers())).status).toBe(403)
  const socket = new WebSocket(`ws://127.0.0.1:${port}/bridge`, {
    headers: { origin: `http://127.0.0.1:${port}`, ...headers() } as Record<string, string>,
  })
  // The server destroys the socket, the client emits an error, and `once` rejects on that.
  await expect(once(socket, 'message')).rejects.toThrow()
})

test('opens the bridge to its own page', async () => {
  const socket = new WebSocket(`ws://127.0.0.1:${port}/bridge`, {
    headers: { ...ours(), origin: `http://127.0.0.1:${port}` },
  })
  expect(String((await once(socket, 'message'))[0])).toBe('hello')
  socket.close()
})

// These requests carry the right key, hence 404 and not 403. In `/modules/%` the decoding throws,
// which counts as no module file.
test.each([
  '/../secret.json',
  '/%2e%2e/secret.json',
  '/modules/quiz/..%2f..%2fsecret.json',
  '/modules/%',
  '/assets',
  '/assets/../../secret.json',
  '//[',
])('serves nothing at %s', async (path) => {
  expect((await get(path, ours())).status).toBe(404)
})
