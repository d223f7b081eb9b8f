// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createApiClient } from './api-client'

/**
 * All tests share this client, and with it the answers that it keeps by address. Only answers with
 * an ETag are kept, so the plain ones made by `answer` leave nothing behind for a later test.
 */
const api = createApiClient({ apiBaseUrl: './api/v1' })
const send = vi.fn<typeof fetch>()
/** Only files may take as long as they need. */
const inTime = { signal: expect.any(AbortSignal) }
/**
 * Each call queues one answer for one request; a request beyond the queue gets undefined instead
 * of a response and fails.
 */
const answer = (status: number, body: string) => send.mockResolvedValueOnce(new Response(body, { status }))

// The client looks up the global `fetch` at each request, so it meets this stub although it was
// created earlier.
beforeEach(() => vi.stubGlobal('fetch', send))
afterEach(() => vi.resetAllMocks())

test('answers the whole envelope, and sends the session cookie to its own origin only', async () => {
  answer(200, '{"ok":true,"data":[1],"meta":{}}')
  expect(await api.get('/tournaments?year=2026')).toEqual({ ok: true, data: [1], meta: {} })
  expect(send).toHaveBeenCalledWith('./api/v1/tournaments?year=2026', {
    method: 'GET',
    credentials: 'same-origin',
    ...inTime,
  })
})

test('is sent a long answer once, until it changes', async () => {
  // A 304 must be built with a null body, as `Response` throws for any other.
  const tagged = (status: number, body: string | null, ETag: string) =>
    send.mockResolvedValueOnce(new Response(body, { status, headers: { ETag } }))
  tagged(200, '{"data":1}', '"a"')
  tagged(304, null, '"a"')
  tagged(200, '{"data":2}', '"b"')
  // The three run one after another, so each request can send the tag that the answer before it
  // left.
  const answers = [await api.get('/long'), await api.get('/long'), await api.get('/long')]
  expect(answers).toEqual([{ data: 1 }, { data: 1 }, { data: 2 }])
  // The 304 puts the entry back under "a", so the third request still names "a"; "b" is kept only
  // once that request is answered.
  expect(send.mock.calls.map(([, init]) => init?.headers)).toEqual([
    undefined,
    { 'If-None-Match': '"a"' },
    { 'If-None-Match': '"a"' },
  ])
})

const json = { 'Content-Type': 'application/json' }
const form = new FormData()

// A put without a body still names JSON as its content type, while a delete without one sends no
// headers. The form comes without a signal, so no time limit ends its upload, and without a
// content type, which the browser must set along with its boundary.
test.each([
  ['post', { name: 'Été' }, { body: '{"name":"Été"}', headers: json, ...inTime }],
  ['put', undefined, { headers: json, ...inTime }],
  ['post', form, { body: form }],
  ['delete', { id: 1 }, { body: '{"id":1}', headers: json, ...inTime }],
  ['delete', undefined, inTime],
] as const)('%s sends %j', async (method, body, sent) => {
  answer(200, '{}')
  await api[method]('/judges', body)
  expect(send).toHaveBeenCalledWith('./api/v1/judges', {
    method: method.toUpperCase(),
    credentials: 'same-origin',
    ...sent,
  })
})

test.each([
  [409, '{"ok":false,"error":{"code":"TAKEN","message":"judges.taken"}}', { message: 'judges.taken', code: 'TAKEN' }],
  [404, '{"message":"Nothing here"}', { message: 'Nothing here' }],
  [502, '<h1>Bad gateway</h1>', { message: 'HTTP 502: ./api/v1/judges' }],
])('a refusal with status %i tells its reason', async (status, body, reason) => {
  answer(status, body)
  const error = await api.get('/judges').catch((error) => error)
  // An error's `message` is not enumerable, so the spread leaves it out and it is named apart. The
  // spread brings the status and the code, and would also reveal any field too many.
  expect({ message: error.message, ...error }).toEqual({ status, ...reason })
})

test('a success that is not JSON fails without a status', async () => {
  // An empty text is no JSON: parsing fails, and a network error is thrown in place of a refusal,
  // so there is no status.
  answer(200, '')
  await expect(api.get('/judges')).rejects.not.toHaveProperty('status')
})

test('tells the padlocks of a write that a lock refused', async () => {
  const heard = vi.fn()
  window.addEventListener('mw:lock-refused', (event) => heard((event as CustomEvent).detail))
  answer(423, '{"ok":false,"error":{"code":"LOCKED","message":"locks.errors.qualification","lockBit":2}}')
  await expect(api.post('/results/7', {})).rejects.toMatchObject({ status: 423, code: 'LOCKED' })
  expect(heard).toHaveBeenCalledExactlyOnceWith({ bit: 2 })
})

test('tells the page when its session has ended', async () => {
  const heard = vi.fn()
  window.addEventListener('marwen:auth-refresh', heard)
  // The status alone does not decide: both answers are 401, but only the code AUTH_REQUIRED sends
  // the event. A failed login must not pass for a session that ended.
  answer(401, '{"ok":false,"error":{"code":"LOGIN_FAILED"}}')
  await expect(api.post('/auth/login', {})).rejects.toMatchObject({ status: 401 })
  expect(heard).not.toHaveBeenCalled()
  answer(401, '{"ok":false,"error":{"code":"AUTH_REQUIRED"}}')
  await expect(api.get('/tournaments')).rejects.toMatchObject({ status: 401 })
  expect(heard).toHaveBeenCalledOnce()
})
