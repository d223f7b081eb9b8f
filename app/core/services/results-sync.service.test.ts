/*
 * Tries the service for online results against a replaced global `fetch`, so that addresses,
 * bodies and failures can be checked without a network. One service serves all tests. What a test
 * changes in `readPublished` holds for one call, and `fetch` is put back after each test.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { createResultsSyncService } from './results-sync.service'

/**
 * Two events with two and one participants, hence the counts 2 and 3 below.
 */
const events = [{ participants: [{}, {}] }, { participants: [{}] }]
const readPublished = vi.fn(async () => ({ events }) as never)
const service = createResultsSyncService({
  appConfig: { resultsBaseUrl: 'https://results.example/' },
  publication: { readPublished, notePublished: async () => {} },
  settings: { getAllSettings: async () => ({ 'resultsSync.token.5': 'abc' }), setSetting: vi.fn() },
  saveService: { stored: (read) => read() },
})
/**
 * Takes a function, so that each request gets a fresh Response: a body can be read only once.
 */
const answering = (answer: () => Promise<Response> | Response) => {
  const fetcher = vi.fn(async (_url: string, _options: RequestInit) => answer())
  vi.stubGlobal('fetch', fetcher)
  return fetcher
}
afterEach(() => vi.unstubAllGlobals())

test('results go to the competition of the token, once for two presses', async () => {
  const fetcher = answering(() => Response.json({ ok: true }))
  // The spaces are trimmed and the slash is encoded, which gives `a%2Fb` in the address.
  const asked = { tournamentId: 5, token: ' a/b ' }
  // The second call starts before the first has ended, so both share one request and its answer.
  const answers = await Promise.all([service.syncTournament(asked), service.syncTournament(asked)])
  expect(answers).toEqual(Array(2).fill({ ok: true, eventsCount: 2, participantsCount: 3 }))
  expect(fetcher).toHaveBeenCalledExactlyOnceWith(
    'https://results.example/api/v1/results/publish/a%2Fb',
    expect.objectContaining({ method: 'POST', body: JSON.stringify({ events }) }),
  )
  // Without events nothing is sent: the count of requests stays at one.
  readPublished.mockResolvedValueOnce({ events: [] } as never)
  expect(await service.syncTournament(asked)).toMatchObject({ eventsCount: 0 })
  expect(fetcher).toHaveBeenCalledOnce()
})

test('nothing goes out while the results cannot be read, and the next press can', async () => {
  const fetcher = answering(() => Response.json({ ok: true }))
  // Fails before anything is sent. The shared work must not hold on to this failure, or the next
  // press would get it again.
  readPublished.mockRejectedValueOnce(new Error('no choices'))
  await expect(service.syncTournament({ tournamentId: 5, token: 'abc' })).rejects.toThrow('no choices')
  expect(fetcher).not.toHaveBeenCalled()
  await service.syncTournament({ tournamentId: 5, token: 'abc' })
  expect(fetcher).toHaveBeenCalledOnce()
})

// A body with `ok: false` is a refusal even under status 200. The code comes from `error`, or else
// from the status, and 'abc' gives way to '…' in the message.
test.each<[answer: () => Response, message: string, code: string]>([
  [() => Response.json({ ok: false, message: 'No abc here' }), 'No … here', 'http_200'],
  [() => Response.json({ error: 'unknown' }, { status: 401 }), 'unknown', 'unknown'],
  [() => new Response('<html>', { status: 502 }), 'HTTP 502', 'http_502'],
  [() => Response.error(), 'HTTP 0', 'http_0'],
])('a refusal says why, and never names the token (%#)', async (answer, message, code) => {
  answering(answer)
  await expect(service.listDocuments('abc')).rejects.toMatchObject({ message, code })
})

test('whoever has lost the network reads no address', async () => {
  // The message of the failed request holds the address, and with it the token, so a fixed text
  // has to take its place.
  answering(() => Promise.reject(new TypeError('fetch failed: https://results.example/abc')))
  await expect(service.listDocuments('abc')).rejects.toThrow('tournaments.results.unreachable')
  await expect(service.listDocuments(' ')).rejects.toThrow('tournaments.results.missingToken')
})
