/*
 * Runs the live service against a test server for the online pages and a real SQLite store, so
 * that both sides of a failure can be compared: what the competition has stored and what the page
 * itself holds. The server and the database are shared by all the tests, while each test builds
 * its own services, which stand for separate organisers.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { useDatabase } from '../../../tests/support/databases'
import { type Failure, startOnlineServices } from '../../../tests/support/online-services'
import { LIVE_MODULE } from '../engine/publication/live-link'
import { createParametersStore, createSettingsStore } from '../engine/settings/settings.store'
import { createLiveService } from './live.service'

const db = useDatabase('sqlite')
const tournament = {
  localTournamentId: 1,
  code: 'CUP',
  name: '',
  location: '',
  timezone: '',
  startDate: '',
  endDate: '',
}
const label = 'Live'

let online: Awaited<ReturnType<typeof startOnlineServices>>
beforeAll(async () => {
  online = await startOnlineServices()
})
afterAll(() => online.stop())

/** That of one organiser's page. */
const createService = () =>
  createLiveService({
    appConfig: { liveBaseUrl: `${online.address}/`, appVersion: '1', runtime: 'web' },
    publication: { readSnapshot: vi.fn(async () => ({ entries: [] }) as never), notePublished: async () => {} },
    settings: createSettingsStore(db, LIVE_MODULE),
    saveService: {
      // Changes go straight to the parameters store, so its refusal, such as `CHANGED_MEANWHILE`,
      // reaches the test as the rejection of `store`.
      save: (_domain, _name, [change]) => createParametersStore(db).saveParameters(change as never) as never,
      stored: (read) => read(),
      isStored: (saving) => saving.then(() => true),
    },
  })

test('of two organisers who make a page at once, the first keeps his, and both can publish there', async () => {
  const [one, other] = [createService(), createService()]
  // Read before either page exists: both organisers then store on the claim that no page is
  // linked, which holds only for the first.
  const none = await one.read(1)
  const [link, late] = await Promise.all([one.createLive(tournament), other.createLive(tournament)])
  expect(link).toMatchObject({ Visibility: 'preview', LinkedTournamentCode: 'CUP' })
  await one.store(1, none, link, { label })
  await expect(other.store(1, none, late, { label })).rejects.toMatchObject({ code: 'CHANGED_MEANWHILE' })

  const stored = await other.read(1)
  expect(stored).toEqual(link)
  // The two calls overlap on one service and are shared as one piece of work, so the page gets one
  // snapshot and not two.
  await Promise.all([other.publishSnapshot(1, stored), other.publishSnapshot(1, stored)])
  expect(online.pages.get(link.LiveInstanceId)!.snapshots).toHaveLength(1)
  // What was answered for a page that is no longer linked is not stored over the one that is.
  const change = await other.regeneratePreviewToken(late)
  // `late` carries the id of the second page while the first is stored, so the comparison of
  // `LiveInstanceId` fails and nothing is overwritten.
  await expect(other.store(1, late, change, { label })).rejects.toMatchObject({ code: 'CHANGED_MEANWHILE' })
})

test('a refusal comes in the words of the service, without what opens the page', async () => {
  const service = createService()
  const link = { ...(await service.createLive(tournament)), PublishSecret: 'forged' }
  await expect(service.updateVisibility(1, link, 'public', { label })).rejects.toThrow('This page is not yours.')
  expect(online.pages.get(link.LiveInstanceId)!.visibility).toBe('preview')
})

// With `lost` the request took effect and only its answer went missing: the page is public
// although the organiser's side says unknown. That is why the old value comes back only after a
// refusal by the service itself.
test.each<[Failure | 'refused', stored: string, there: string]>([
  ['lost', 'unknown', 'public'],
  ['away', 'unknown', 'preview'],
  ['sign-in', 'unknown', 'preview'],
  ['refused', 'preview', 'preview'],
])('who sees the page is unknown until the service has answered: %s', async (failure, stored, there) => {
  const service = createService()
  const link = await service.createLive(tournament)
  // The link has to be stored first, since `updateVisibility` saves only where the stored page is
  // still the one in its link.
  await service.store(1, await service.read(1), link, { label })
  if (failure !== 'refused') online.failBy(() => failure)
  // A forged secret makes the service itself refuse, which none of the simulated failures does.
  const asked = failure === 'refused' ? { ...link, PublishSecret: 'forged' } : link
  await expect(service.updateVisibility(1, asked, 'public', { label })).rejects.toThrow()
  // The server outlives this case; a failure left in place would break `createLive` in the next
  // one.
  online.failBy(() => undefined)
  // Polled because `updateVisibility` throws without waiting for the save that puts the old
  // visibility back.
  await expect.poll(async () => (await service.read(1)).Visibility).toBe(stored)
  expect(online.pages.get(link.LiveInstanceId)!.visibility).toBe(there)
})
