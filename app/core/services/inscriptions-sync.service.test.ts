/*
 * Checks how the sync service turns HTTP answers into values or coded errors, with `fetch` stubbed
 * so that no request leaves the process. One service over a mocked settings repository serves all
 * the tests; each test sets the reply through `answering` before it calls the service.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { createInscriptionsSyncService } from './inscriptions-sync.service'

const setSetting = vi.fn(async () => undefined as never)
/**
 * Only competition 5 has a code, so asking for 6 shows the fallback to an empty string.
 */
const getAllSettings = vi.fn(async () => ({ 'inscriptionsSync.code.5': 'abc' }))
const service = createInscriptionsSyncService({
  appConfig: { inscriptionsBaseUrl: 'https://online.example/' },
  repository: { getAllSettings, setSetting },
})
/**
 * The response is built inside the mock because a body can be read only once.
 */
const answering = (body: string, status = 200) => {
  const fetcher = vi.fn(async () => new Response(body, { status }))
  vi.stubGlobal('fetch', fetcher)
  return fetcher
}
afterEach(() => vi.unstubAllGlobals())

test('the code alone opens a competition, and links it', async () => {
  const fetcher = answering('{"competition":{"name":"Cup"}}')
  expect(await service.fetchCompetition(' abc ')).toEqual({ competition: { name: 'Cup' } })
  expect(fetcher).toHaveBeenCalledWith('https://online.example/api/v1/registrations/sync/competition', {
    headers: { Accept: 'application/json', 'X-Sync-Token': 'abc' },
  })
  await service.storeSyncCode(5, ' abc ')
  expect(setSetting).toHaveBeenCalledWith('inscriptionsSync.code.5', 'abc')
  expect([await service.getStoredSyncCode(5), await service.getStoredSyncCode(6)]).toEqual(['abc', ''])
})

// An `ok` of false counts as a refusal even under status 200. Without a `message` the `error`
// serves as both code and text, and the HTML page has neither, so both come from the status:
// `http_502`.
test.each([
  ['{"ok":false,"error":"expired","message":"Too old"}', 200, 'Too old', 'expired'],
  ['{"error":"unknown"}', 401, 'unknown', 'unknown'],
  ['<html>', 502, /^HTTP 502: https/, 'http_502'],
])('a refusal with %s under status %i says why', async (body, status, message, code) => {
  answering(body, status)
  await expect(service.fetchCompetition('secret')).rejects.toMatchObject({
    code,
    message: expect.stringMatching(message),
  })
})

test('the places of archers go out as one list', async () => {
  const fetcher = answering('{"ok":true,"updated":10,"notFound":["1","2"]}')
  const targets = [{ fftaLicence: '0398765B', targetNumber: '07B' }]
  // The service lists the licences it did not find, but the caller gets their number: two become
  // 2.
  expect(await service.pushTargets('abc', targets)).toEqual({ updated: 10, notFound: 2 })
  expect(fetcher).toHaveBeenCalledWith(
    'https://online.example/api/v1/registrations/sync/targets',
    expect.objectContaining({ method: 'POST', body: JSON.stringify({ targets }) }),
  )
})
