/*
 * Holds each reading open until `finish` is called, to check who shares which one.
 */
import { expect, test, vi } from 'vitest'
import { Answer } from './answers'
import type { ApiRequest } from './request'
import { createSharedReadings } from './shared-readings'

test('one reading serves all who wait for it, and nobody who asked after it had begun', async () => {
  const share = createSharedReadings()
  const request = { tenant: 'default', isOffline: false, operation: { path: '/' }, headers: {} } as ApiRequest
  let stored = 'before'
  let finish = () => {}
  const read = vi.fn(() => {
    const answer = new Answer(stored)
    return new Promise<Answer>((resolve) => {
      finish = () => resolve(answer)
    })
  })
  const ask = async () => String((await share(request, [], read)).body)

  const early = ask()
  stored = 'after'
  const late = [ask(), ask()]
  finish()
  expect(await early).toBe('before')
  // The second reading starts only once the first has settled. Calling `finish` sooner would
  // resolve the first promise again and leave both late calls waiting.
  await vi.waitUntil(() => read.mock.calls.length === 2)
  finish()
  expect(await Promise.all(late)).toEqual(['after', 'after'])
  expect(read).toHaveBeenCalledTimes(2)
})
