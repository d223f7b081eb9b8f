/*
 * Tests the page's and the host's end of the bridge together, over real sockets on this machine
 * except where time is faked. Before each test a new host and server are set up and one page is
 * opened as `client`; `sockets` gathers the page ends in the order of their opening, so
 * `sockets[0]` belongs to `client`. Groups have to be registered before `connect`, which reads the
 * host's description at once. `notes` reads the database directly, past the bridge, to see what
 * was really kept.
 */
import { once } from 'node:events'
import type { AddressInfo } from 'node:net'
import { setTimeout as pause } from 'node:timers/promises'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { WebSocket, WebSocketServer } from 'ws'
import { useDatabase } from '../../../tests/support/databases'
import { createSqliteClient, type SqliteClient } from '../../core/db/sqlite.client'
import type { DesktopApi, RemoteLink } from '../../core/platform/desktop-api'
import type { DesktopDbService } from '../services/desktop-db.service'
import { type BridgeHost, createBridgeHost } from './bridge-host'
import { createHolds } from './holds'
import { connectToHost } from './host-connection'
import { registerDbIpc } from './ipc/db.ipc'
import { START_ANEW } from './messages'

const database = useDatabase('sqlite')
let host: BridgeHost
let server: WebSocketServer
let sockets: WebSocket[]
let client: SqliteClient

beforeEach(async () => {
  host = createBridgeHost()
  registerDbIpc(host, {
    databaseFor: () => database,
    initialize: () => ({ initialized: true, dbPath: '' }),
  } as unknown as DesktopDbService)
  // Port 0 lets the system choose a free one. The low `maxPayload` makes 2000 bytes too long.
  server = new WebSocketServer({ port: 0, host: '127.0.0.1', maxPayload: 1000 }).on('connection', host.connect)
  await once(server, 'listening')
  sockets = []
  client = openPage()
  await database.execute('CREATE TABLE Notes (id INTEGER PRIMARY KEY, value)')
})
afterEach(() => {
  // Without its handler a page takes no notice of the closing that follows, and opens no new
  // connection.
  for (const socket of sockets) socket.onclose = null
  for (const socket of server.clients) socket.terminate()
  server.close()
})

function connect(generation = host.generation()): DesktopApi {
  const { port } = server.address() as AddressInfo
  return connectToHost(host.describe(), () => {
    // An `error` event that nobody listens to would be thrown.
    const socket = new WebSocket(`ws://127.0.0.1:${port}/bridge?generation=${generation}`).on('error', () => {})
    sockets.push(socket)
    return socket as unknown as globalThis.WebSocket
  })
}

function openPage() {
  vi.stubGlobal('window', { desktopAPI: connect() })
  return createSqliteClient({ runtime: 'desktop' })!
}

const addNote = (value: unknown) => ({ sql: 'INSERT INTO Notes (value) VALUES (?)', params: [value as string] })
const notes = async () =>
  (await database.query<{ value: unknown }>('SELECT value FROM Notes ORDER BY id')).map((row) => row.value)

test.each([['é — ✓'], [12], [-1.5], [2 ** 40], [null], [new Uint8Array([0, 255])]])(
  'carries %o there and back',
  async (value) => {
    const { sql, params } = addNote(value)
    expect(await client.execute(sql, params)).toEqual({ changes: 1, lastInsertRowid: 1 })
    const [row] = await client.query<{ value: unknown }>('SELECT value FROM Notes')
    // Bytes may come as a subclass of `Uint8Array`; copied, they are compared by content.
    expect(row?.value instanceof Uint8Array ? new Uint8Array(row.value) : row?.value).toEqual(value)
  },
)

test('a refused statement fails its own call, with the message of the database', async () => {
  // The first statement is sound, so an empty table afterwards shows that it was undone with the
  // second.
  const refused = client.transaction([addNote('a'), { sql: 'INSERT INTO Nowhere VALUES (1)' }])
  await expect(refused).rejects.toThrow('no such table: Nowhere')
  expect(await notes()).toEqual([])
})

test('a call that waits holds up no other', async () => {
  let choose = (_files: { canceled: boolean; filePaths: string[] }) => {}
  host.register('files', () => ({
    openDialog: () => new Promise((resolve) => (choose = resolve)),
    saveDialog: async () => ({ canceled: true }),
  }))
  const api = connect()
  // Not awaited: it ends only through `choose`, which becomes the real resolver when the host
  // takes up this call, ahead of the query sent after it.
  const dialog = api.files.openDialog()
  await api.db.query('SELECT 1')
  choose({ canceled: false, filePaths: ['a'] })
  expect(await dialog).toEqual({ canceled: false, filePaths: ['a'] })
})

test('what a request leaves out stays left out', async () => {
  host.register('remote', () => ({ request: async (data) => ({ ok: true, data }) }) as RemoteLink)
  const body = { QuD1Score: 280, QuD2Score: undefined, QuNotes: null }
  const answer = await connect().remote!.request({ method: 'POST', path: '/results/1', body, patience: undefined })
  // `toStrictEqual` tells a key that holds undefined from a missing one, which `toEqual` does not.
  expect(answer).toStrictEqual({
    ok: true,
    data: { method: 'POST', path: '/results/1', body: { QuD1Score: 280, QuNotes: null } },
  })
})

test('a lost connection is made anew, and no call is carried out twice', async () => {
  const asked: string[] = []
  host.register('files', () => ({
    openDialog: async () => ({ canceled: true, filePaths: [] }),
    async saveDialog(options) {
      asked.push(options!.title!)
      // Cut off while the host is still at work: the call is carried out, but its answer finds no
      // way back.
      for (const socket of server.clients) if (options!.title === 'first') socket.terminate()
      return { canceled: false }
    },
  }))
  const { files } = connect()
  await expect(files.saveDialog({ title: 'first' })).rejects.toMatchObject({ code: 'ANSWER_LOST' })
  expect(await files.saveDialog({ title: 'second' })).toEqual({ canceled: false })
  expect(asked).toEqual(['first', 'second'])
})

test('all pages but one can be cut off, and one that slept meanwhile is turned away', async () => {
  // `gone` is the calling page's own signal, so `cutOffOthers` spares the caller.
  host.register('remote', (gone) => ({ unlink: async () => host.cutOffOthers(gone) }) as unknown as RemoteLink)
  const [other, own] = [connect(), connect()]
  await other.db.query('SELECT 1')
  // Listened for before `unlink`, which sets off the closing. `sockets[1]` is that of `other`,
  // after the one of `client`.
  const closed = once(sockets[1]!, 'close')
  await own.remote!.unlink()
  expect((await closed)[0]).toBe(START_ANEW)
  expect(await own.db.query('SELECT 1 AS one')).toEqual([{ one: 1 }])
  // The cut raised the generation from 0 to 1, so this page connects with 0.
  connect(host.generation() - 1)
  expect((await once(sockets.at(-1)!, 'close'))[0]).toBe(START_ANEW)
})

// The first two reach `answer` and fail outside its `try`, so the host terminates the socket; the
// third already exceeds the server's limit.
test.each([
  ['cannot be read', new Uint8Array([0xc1])],
  ['is no call', new Uint8Array([0x07])],
  ['is too long', new Uint8Array(2000)],
])('a message that %s ends its own connection alone', async (_, message) => {
  const other = openPage()
  // Both connections have to be open before one is broken.
  await Promise.all([client.query('SELECT 1'), other.query('SELECT 1')])
  sockets[0]!.send(message)
  await once(sockets[0]!, 'close')
  expect(await client.query('SELECT 1 AS one')).toEqual([{ one: 1 }])
  expect(sockets[1]!.readyState).toBe(WebSocket.OPEN)
})

test('a call gives up on a host that stays away', async () => {
  vi.useFakeTimers()
  const { db } = connectToHost({ db: ['query'] }, () => {
    const socket = { OPEN: 1, readyState: 0, onclose() {} }
    // Reads `onclose` when the time is up, so it calls the handler that was set meanwhile.
    setTimeout(() => socket.onclose(), 3000)
    return socket as unknown as globalThis.WebSocket
  })
  // Watched before the clock moves, or the rejection would have no handler yet.
  const refused = expect(db.query('SELECT 1')).rejects.toMatchObject({ code: 'HOST_GONE' })
  await vi.advanceTimersByTimeAsync(25_000)
  await refused
  vi.useRealTimers()
})

describe('exclusive', () => {
  test('keeps everybody else away until it ends', async () => {
    const other = openPage()
    const steps: string[] = []
    await client.exclusive(async (db) => {
      await db.execute(addNote('a').sql, ['a'])
      // Not awaited, since it can end only after this block does.
      other.query('SELECT 1').then(() => steps.push('other'))
      await pause(20)
      await db.execute(addNote('b').sql, ['b'])
      steps.push('own')
    })
    await other.query('SELECT 1')
    expect(steps).toEqual(['own', 'other'])
    expect(await notes()).toEqual(['a', 'b'])
  })

  test('undoes all that it wrote when it fails, and an inner one only its own', async () => {
    await client.exclusive(async (db) => {
      await db.transaction([addNote('outer')])
      const inner = db.exclusive(async (nested) => {
        await nested.transaction([addNote('inner')])
        throw new Error('inner failed')
      })
      // Caught here, so the outer block goes on and its own note is kept.
      await expect(inner).rejects.toThrow('inner failed')
    })
    const failed = client.exclusive(async (db) => {
      await db.transaction([addNote('lost')])
      throw new Error('failed')
    })
    await expect(failed).rejects.toThrow('failed')
    expect(await notes()).toEqual(['outer'])
  })

  test('is undone when its page goes away', async () => {
    const other = openPage()
    await client
      .exclusive(async (db) => {
        await db.transaction([addNote('a')])
        // The write is already answered, so there is something to undo.
        sockets[0]!.terminate()
        await expect(db.query('SELECT 1')).rejects.toThrow()
      })
      .catch(() => {})
    expect(await other.query('SELECT value FROM Notes')).toEqual([])
  })

  test('is undone when its page falls silent', async () => {
    // Only these two are faked, so that whatever else the database waits for goes on.
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
    // This signal never aborts: silence alone can undo the hold.
    const { begin, within, commit } = createHolds(database, new AbortController().signal)
    const hold = await begin()
    await within(hold, (db) => db.transaction([addNote('a')]))
    vi.advanceTimersByTime(60_000)
    vi.useRealTimers()
    expect(await notes()).toEqual([])
    // A late commit is refused instead of seeming to succeed.
    await expect(commit(hold)).rejects.toThrow('undone')
  })
})
