/*
 * Sends real HTTP requests to servers that `useWebServer` sets up, one for each group of tests,
 * with small routes made for the case. The groups follow a request: how it finds its route, what
 * its handler's result or error becomes, which database it gets, how its body is read, whether
 * another site may write, what is logged, and how long answers and files are sent. `fetch` takes a
 * whole path and gives the bare response; `send` takes a path below the API and gives the status
 * merged with the envelope. All servers share one SQLite database.
 */
import { mkdirSync, readFileSync, rmSync, statSync, truncateSync, writeFileSync } from 'node:fs'
import { request as send } from 'node:http'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { useDatabase } from '../../../../tests/support/databases'
import { useOpenAccess } from '../../../../tests/support/open-access'
import { configWith, useWebServer } from '../../../../tests/support/web-server'
import type { Database } from '../../../core/db/database'
import { openMariaDb } from '../../../core/db/drivers/mariadb'
import { get, post } from '../../../core/engine/operations/declare'
import { codedError } from '../../../core/errors'
import { Answer, ok } from './answers'
import { route } from './routes'

const open = { summary: '', right: 'anybody' } as const
const db = useDatabase('sqlite')
useOpenAccess(db)
// Several tests silence `console.error`; without this, it would stay silent for those that follow.
afterEach(() => vi.restoreAllMocks())

describe('a request', () => {
  const saved = vi.fn()
  const server = useWebServer(db, {
    guards: [
      ({ path, method }) => {
        // A GET passes, so that the guard stops writes alone.
        if (method !== 'GET' && path.startsWith('/locked')) {
          // `status` becomes the HTTP status, while other details such as `lockBit` travel inside
          // the envelope's `error`.
          throw codedError('LOCKED', 'locks.errors.qualification', { status: 423, lockBit: 2 })
        }
      },
    ],
    routes: [
      route(get('/tournaments/check-code', open), ({ query }) => `code ${query.code}`),
      route(get('/tournaments/:code', open), (_request, code) => `tournament ${code}`),
      route(get('/tournaments/#id/judges/#judge', open), (_request, ...args) => args),
      route(get('/', open), () => 'root'),
      route(post('/locked', open), saved),
    ],
  })

  // `check-code` would match `:code` too, so its route has to stand first in the list. A path is
  // matched before it is decoded: `T%C3%A9%2F1` holds no slash for the pattern and becomes `Té/1`
  // afterwards. What `#` names arrives as a number, hence `[5, 12]`. The folder's own name may be
  // in capitals, and `index.php` or `index` behind it is dropped.
  test.each([
    ['/api/v1/tournaments/check-code?code=T%201?', 'code T 1?'],
    ['/api/v1/tournaments/T%C3%A9%2F1', 'tournament Té/1'],
    ['/api/v1/tournaments/5/judges/12', [5, 12]],
    ['/API/v1/index.php/tournaments/5?code=1', 'tournament 5'],
    ['/api/v1/index/tournaments/5', 'tournament 5'],
    ['/api/v1/index.php', 'root'],
    ['/api/v1', 'root'],
  ])('to %s reaches its route', async (address, data) => {
    const answer = await server.fetch(address)
    expect([answer.status, await answer.json()]).toEqual([200, { ok: true, data, meta: {} }])
  })

  // Below the API's folder, capitals count. `#judge` takes digits alone, so `x` fails, and no
  // pattern allows a slash at the end. A known path with another method is also a 404, not a 405.
  test.each([
    ['GET', '/Tournaments/5'],
    ['GET', '/tournaments/5/judges/x'],
    ['GET', '/tournaments/5/'],
    ['DELETE', '/tournaments/5'],
  ])('%s %s finds none', async (method, path) => {
    expect(await server.send(method, path)).toEqual({
      status: 404,
      ok: false,
      error: { code: 'NOT_FOUND', message: 'Route not found' },
    })
  })

  test('that a guard refuses reaches no handler', async () => {
    expect(await server.send('POST', '/locked')).toEqual({
      status: 423,
      ok: false,
      error: { code: 'LOCKED', message: 'locks.errors.qualification', lockBit: 2 },
    })
    expect(saved).not.toHaveBeenCalled()
  })
})

describe('a handler', () => {
  const LOST = { code: 'INTERNAL_ERROR', message: 'The database cannot be reached', reason: 'databaseLost' }
  // Gives a handler that throws when a request comes, not while the routes are being listed.
  const fail = (error: Error) => () => {
    throw error
  }
  const server = useWebServer(db, {
    routes: [
      route(get('/rows', open), () => ({ data: [1, 2], total: 2 })),
      route(get('/empty-data', open), () => ({ data: null, total: 0 })),
      route(get('/nothing', open), () => undefined),
      route(get('/created', open), () => ok({ id: 7 }, null, 201)),
      route(get('/file', open), () => new Answer('a;b', 200, { 'Content-Type': 'text/csv' })),
      route(get('/refusal', open), fail(codedError('TAKEN', 'judges.taken', { status: 409, module: 'judges' }))),
      route(get('/database', open), () => db.query('SELECT * FROM Missing')),
      route(get('/lost', open), () =>
        openMariaDb({ host: '127.0.0.1', port: 1, database: '', user: '' }).query('SELECT 1'),
      ),
      route(get('/crowded', open), fail(codedError('ER_CON_COUNT_ERROR', 'Too many connections'))),
      route(get('/full', open), fail(codedError('ER_RECORD_FILE_FULL', "The table 'Entries' is full"))),
      route(
        get('/denied', open),
        fail(codedError('ER_TABLEACCESS_DENIED_ERROR', "SELECT command denied to user 'club'")),
      ),
      route(get('/disk', open), () => readFileSync(join(server.folder, 'missing'))),
    ],
  })

  // An object with `data` and `total` is unwrapped, so `/rows` answers `[1, 2]`; with `data: null`
  // it stays whole. A handler that returns nothing yields an empty list. Errors of the database
  // keep their message, except where it would name the account, as in `/denied`, or where a
  // `reason` tells the page more. A failed file access gets a general message without the path.
  test.each([
    ['/rows', 200, { ok: true, data: [1, 2], meta: {} }],
    ['/empty-data', 200, { ok: true, data: { data: null, total: 0 }, meta: {} }],
    ['/nothing', 200, { ok: true, data: [], meta: {} }],
    ['/created', 201, { ok: true, data: { id: 7 }, meta: null }],
    ['/refusal', 409, { ok: false, error: { code: 'TAKEN', message: 'judges.taken', module: 'judges' } }],
    ['/database', 500, { ok: false, error: { code: 'INTERNAL_ERROR', message: 'no such table: Missing' } }],
    ['/lost', 500, { ok: false, error: LOST }],
    ['/crowded', 500, { ok: false, error: LOST }],
    ['/full', 500, { ok: false, error: expect.objectContaining({ reason: 'diskFull' }) }],
    ['/denied', 500, { ok: false, error: expect.not.objectContaining({ message: expect.stringContaining('club') }) }],
    ['/disk', 500, { ok: false, error: { code: 'INTERNAL_ERROR', message: 'A file on the server could not be used' } }],
  ])('%s is answered %i', async (path, status, envelope) => {
    vi.spyOn(console, 'error').mockImplementation(() => {})
    expect(await server.send('GET', path)).toEqual({ status, ...envelope })
  })

  test('answers a file by itself', async () => {
    const answer = await server.fetch('/api/v1/file')
    expect([answer.headers.get('Content-Type'), await answer.text()]).toEqual(['text/csv', 'a;b'])
  })
})

describe('the database of a request', () => {
  // Whatever is asked of this database, the only row is its own name, so the answer tells which
  // one the request was given.
  const named = (name: string): Database => ({ ...db, query: async <Row>() => [name] as Row[] })
  const club = { dsn: '', user: '', pass: '' }
  const server = useWebServer(db, {
    readConfig: () => configWith({ dbTenants: { club } }),
    databases: { tenant: (_config, id) => named(`tenant "${id}"`), offline: () => named('offline') },
    guards: [],
    routes: [route(get('/', open), ({ db }) => db.query(''))],
  })

  // The name of a tenant counts with its capitals and without spaces around it: `Club` is unknown
  // and falls back to `default`, while ` club ` is found. Only `1` asks for the offline store;
  // `true` leaves the request with its tenant.
  test.each([
    [{}, 'tenant "default"'],
    [{ 'X-Tenant-Id': 'Club' }, 'tenant "default"'],
    [{ 'X-Tenant-Id': ' club ' }, 'tenant "club"'],
    [{ 'X-Tenant-Id': 'club', 'X-Offline-Mode': 'true' }, 'tenant "club"'],
    [{ 'X-Offline-Mode': '1' }, 'offline'],
  ])('with %j is %s', async (headers, name) => {
    const answer = await server.fetch('/api/v1', { headers })
    expect((await answer.json()).data).toEqual([name])
  })
})

describe('a body', () => {
  // The files are read inside the handler, since they lie on the disk only until the request is
  // answered.
  const server = useWebServer(db, {
    routes: [
      route(post('/', open), ({ body, files }) => ({
        body,
        files: files.map(({ field, name, path }) => [field, name, readFileSync(path, 'utf8')]),
      })),
    ],
  })
  // `fetch` chooses the content type by the body: plain text for a string, a form with its
  // boundary for `FormData`. JSON is therefore read without being declared as such.
  const read = async (body: BodyInit) => {
    const answer = await server.fetch('/api/v1', { method: 'POST', body })
    return (await answer.json()).data
  }

  // Only an object or a list counts as a body. Other JSON, broken JSON and an empty text are not
  // refused but read as an empty object.
  test.each([
    ['{"__proto__":1,"name":"Été"}', '{"__proto__":1,"name":"Été"}'],
    ['[1,2]', '[1,2]'],
    ['"text"', '{}'],
    ['{"name":', '{}'],
    ['', '{}'],
  ])('%s is read as %s', async (sent, body) => {
    // The expected body is parsed as well, because `__proto__` in an object literal sets the
    // prototype and makes no key.
    expect(await read(sent)).toEqual({ body: JSON.parse(body), files: [] })
  })

  // The operation declares no `takes`, so the file appears in `files` alone and its content is not
  // added to `body`.
  test('may be a form with files', async () => {
    const form = new FormData()
    form.set('confirm', '1')
    form.set('file', new File(['DROP'], 'dump.sql'))
    expect(await read(form)).toEqual({ body: { confirm: '1' }, files: [['file', 'dump.sql', 'DROP']] })
  })

  test('is refused when it is a broken form', async () => {
    // The body opens a boundary and stops there. The parser's error has no code, which `readForm`
    // turns into a bad request instead of a failure of the server.
    const headers = { 'Content-Type': 'multipart/form-data; boundary=x' }
    expect((await server.fetch('/api/v1', { method: 'POST', headers, body: '--x' })).status).toBe(400)
  })

  test('is refused when it is too large', async () => {
    const answer = await server.fetch('/api/v1', { method: 'POST', body: 'x'.repeat(33 * 1024 * 1024) })
    expect([answer.status, await answer.json()]).toMatchObject([413, { ok: false, error: { code: 'TOO_LARGE' } }])
  })
})

describe('another site', () => {
  const server = useWebServer(db, {
    routes: [
      route(post('/', open), () => 'saved'),
      route(post('/app/pair', { summary: '', right: 'everybody' }), () => 'paired'),
    ],
    readConfig: () => configWith({ CORS_ALLOW_ORIGIN: ['https://club.example'] }),
  })

  // The second origin begins with the allowed one, so a comparison of beginnings alone would let
  // it in.
  test.each([
    ['https://club.example', 'https://club.example', 200],
    ['https://club.example.org', null, 403],
  ])('%s may read and write: %s', async (Origin, allowed, status) => {
    // The question beforehand gets a 204 either way; the missing header is what makes a browser
    // refuse. Some writes are sent without that question, so the server has to refuse them by
    // itself, as the 403 below shows.
    const asked = await server.fetch('/api/v1', { method: 'OPTIONS', headers: { Origin } })
    expect([asked.status, asked.headers.get('Access-Control-Allow-Origin')]).toEqual([204, allowed])
    const written = await server.fetch('/api/v1', {
      method: 'POST',
      headers: { Origin, 'Sec-Fetch-Site': 'cross-site' },
    })
    expect(written.status).toBe(status)
  })

  // Browsers send Sec-Fetch-Site over https alone; one name may serve other sites at other ports.
  test.each([
    ['', { 'Sec-Fetch-Site': 'same-site' }, 403],
    ['', { 'Sec-Fetch-Site': 'same-origin' }, 200],
    ['', { Origin: 'http://127.0.0.1:1' }, 403],
    ['', { Origin: 'null' }, 403],
    ['', { Origin: 'http://club.fr', 'X-Forwarded-Host': 'club.fr:80' }, 200],
    ['', { Origin: 'http://127.0.0.1:1', Authorization: 'Bearer mwapp_1' }, 401],
    ['/app/pair', { Origin: 'http://127.0.0.1:1' }, 200],
  ])('a write to %j with %j is answered %i', async (path, headers, status) => {
    const answer = await server.fetch(`/api/v1${path}`, { method: 'POST', headers: headers as HeadersInit })
    expect(answer.status).toBe(status)
  })
})

describe('the log', () => {
  const server = useWebServer(db, {
    routes: [
      route(get('/', open), ({ log }) => log.debug('sessions', 'list.result', { n: '/é' })),
      route(post('/:anything', open), () => db.query('SELECT * FROM Missing')),
    ],
  })
  const file = join(server.folder, 'marwen.log')
  const written = () => readFileSync(file, 'utf8')
  // Each test reads the whole file, so lines of an earlier one would break the patterns below.
  beforeEach(() => {
    rmSync(file, { force: true })
    vi.spyOn(console, 'error').mockImplementation(() => {})
  })

  test('holds what the request asks for', async () => {
    for (const level of ['', '2', '3', '4']) {
      await server.fetch('/api/v1', { headers: { 'X-Marwen-Log-Level': level } })
    }
    // The pattern spans the whole file and has room for one line: of the four requests, just one
    // may write.
    expect(written()).toMatch(
      /^\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d[+-]\d\d:\d\d \[sessions] \[DEBUG] list\.result \{"n":"\/é"}\n$/,
    )
  })

  test('tells little of a request that fails, and nothing of a client that leaves half-way', async () => {
    // A hundred bytes are promised and three are sent, so the server is still reading when the
    // client leaves.
    const headers = { 'Content-Type': 'multipart/form-data; boundary=x', 'Content-Length': 100 }
    // Destroying the request raises an error on this side too, which would fail the test if nobody
    // listened.
    const left = send(`${server.apiBaseUrl}/left`, { method: 'POST', headers }).on('error', () => {})
    left.write('--x')
    // Gives the server time to take up the request, and after the next line to notice its end,
    // before another one writes to the log.
    await pause(50)
    left.destroy()
    await pause(50)
    await server.send('POST', `/${'x'.repeat(10_000)}`)
    // One line in all: the client that left has none, and the path of 10,000 letters has been cut,
    // since at most 1,000 characters precede the message.
    expect(written()).toMatch(/^.{100,1000}no such table: Missing"}\n$/)
  })

  test('begins anew once it is full', async () => {
    // `truncateSync` needs a file that exists; it then stretches it to 11,000,000 bytes without
    // writing them one by one.
    writeFileSync(file, '')
    truncateSync(file, 11_000_000)
    await server.send('POST', '/x')
    expect(written()).toContain('Missing')
    // The size is unchanged, so the new line went to the new file and not to the end of the old
    // one.
    expect(statSync(join(server.folder, 'marwen.old.log')).size).toBe(11_000_000)
  })
})

describe('a long answer', () => {
  // JSON leaves out `nothing`, and `toEqual` treats a missing key like an undefined one; `place:
  // null` has to arrive.
  const checked = { summary: { total: 1000 }, nothing: undefined, rows: Array(1000).fill({ name: 'Zoé', place: null }) }
  let turn = 0
  const server = useWebServer(db, {
    routes: [
      route(get('/', open), () => Array(5000).fill('archer')),
      route(post('/', open), () => checked),
      route(post('/turns', open), () => ({ rows: Array(1000).fill({ toJSON: () => turn }) })),
    ],
  })

  test('travels compressed', async () => {
    // `fetch` asks for gzip by itself and unpacks the answer, yet leaves the header to be seen.
    const answer = await server.fetch('/api/v1')
    expect(answer.headers.get('Content-Encoding')).toBe('gzip')
    expect((await answer.json()).data).toHaveLength(5000)
  })

  test('to a change arrives whole, though others get their turn while it is written', async () => {
    expect(await server.send('POST', '/')).toEqual({ status: 200, ok: true, data: checked, meta: {} })
    let isOver = false
    // Counts the rounds of the event loop while the answer is written. Each row takes the count of
    // its own moment through `toJSON`: written in one go, all 1,000 rows would hold the same
    // number and the set below would have one entry.
    const count = () => {
      turn++
      if (!isOver) setImmediate(count)
    }
    count()
    const { data } = await server.send('POST', '/turns')
    // Ends the chain of `setImmediate`, which would otherwise go on after the test.
    isOver = true
    expect(new Set(data.rows).size).toBeGreaterThan(3)
  })

  test('is not sent to whoever has it already', async () => {
    const ask = async (headers: HeadersInit = {}) => {
      const answer = await server.fetch('/api/v1', { headers })
      return [answer.status, (await answer.text()).length > 0, answer.headers.get('ETag')]
    }
    // The tag has to be the same for the same content, or the second request would never match and
    // get its 304 without a body.
    const [, , tag] = await ask()
    expect(await ask({ 'If-None-Match': String(tag) })).toEqual([304, false, tag])
    expect(await ask({ 'If-None-Match': 'W/"other"' })).toEqual([200, true, tag])
  })
})

describe('files', () => {
  const server = useWebServer(db, {
    readConfig: () => configWith({ page: { authBaseUrl: 'https://account.example' } }),
  })
  // These files do exist in the folder, so a 404 for one of them is a refusal and not a mere
  // absence.
  for (const name of ['server.log', 'data.sqlite', '.env', '.hidden.js', 'app.js', 'page-config.js']) {
    writeFileSync(join(server.folder, name), 'content')
  }
  // 7,000 bytes, long enough to be compressed.
  writeFileSync(join(server.folder, 'long.js'), 'content'.repeat(1000))

  test.each([
    ['/', 200],
    ['/app.js', 200],
    ['/api/v1/openapi.yaml', 200],
    ['/marwen.log', 404],
    ['/server.log', 404],
    ['/data.sqlite', 404],
    ['/.env', 404],
    ['/.hidden.js', 404],
    ['/..%2fpackage.json', 404],
    ['/%2e%2e%2fpackage.json', 404],
    ['/api/v1/server.ts', 404],
    ['/api/v1/logs/marwen.log', 404],
    ['/%', 400],
  ])('%s is answered %i', async (path, status) => {
    expect((await server.fetch(path)).status).toBe(status)
  })

  test('a long one says how long it is, so that browsers know half of it from all', async () => {
    const { headers } = await server.fetch('/long.js')
    expect(headers.get('Content-Encoding')).toBe('gzip')
    expect(Number(headers.get('Content-Length'))).toBeGreaterThan(0)
  })

  test('the page runs its own scripts alone', async () => {
    expect((await server.fetch('/')).headers.get('Content-Security-Policy')).toContain("script-src 'self'")
  })

  test('a file of somebody’s module, copied in meanwhile, runs nothing by itself', async () => {
    mkdirSync(join(server.folder, 'others/quiz'), { recursive: true })
    for (const name of ['module.manifest.js', 'page.html'])
      writeFileSync(join(server.folder, 'others/quiz', name), 'hi')
    const answer = await server.fetch('/modules/quiz/page.html')
    // `sandbox` without any allowance keeps a page from running scripts and from counting as part
    // of this site.
    expect([await answer.text(), answer.headers.get('Content-Security-Policy')]).toEqual(['hi', 'sandbox'])
    // A missing file, a way out of the module's folder to an `app.js` that exists, and the bare
    // folder are all answered alike.
    for (const path of ['other.html', '..%2f..%2fapp.js', '']) {
      expect((await server.fetch(`/modules/quiz/${path}`)).status).toBe(404)
    }
  })

  test('the configuration of the page is that of the server', async () => {
    const answer = await server.fetch('/page-config.js')
    // The file of this name in the folder holds `content`, so the answer is made from the
    // configuration, and the exact text shows that only its `page` part is given out.
    expect(await answer.text()).toBe('MARWEN_CONFIG = {"authBaseUrl":"https://account.example"}')
    expect(answer.headers.get('Content-Type')).toContain('text/javascript')
  })
})
