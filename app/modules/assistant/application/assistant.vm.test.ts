/*
 * Exercises the view model together with its store and the competition lookup, over a storage in
 * memory. Each call of open builds a new view model, as another visit would, so whatever a later
 * one shows of the earlier ticks has come through the shared storage. That storage is emptied
 * before each test.
 */
import { beforeEach, expect, test } from 'vitest'
import type { ModuleBridgeContext } from '../../../core/modules/bridge/module-bridge'
import { createAssistantStore } from './assistant.store'
import { createAssistantViewModel } from './assistant.vm'
import { findCompetition } from './competition'

const stored = new Map<string, string>()
const storage = {
  getItem: (key: string) => stored.get(key) ?? null,
  setItem: (key: string, value: string) => void stored.set(key, value),
}
const offline = async (): Promise<never> => {
  throw new Error('No network')
}
const select = (id: number) => async () => ({ ToId: id, ToName: `Competition ${id}` })

async function open(getCurrent: () => Promise<unknown>) {
  const reads = { list: async () => [], readQualificationScores: async () => [] }
  const data = { tournament: { getCurrent }, entries: reads, scores: reads, officials: reads }
  const i18n = { t: (_key: string, text: string) => text }
  const app = { data, runtime: { storage }, i18n } as unknown as ModuleBridgeContext
  return createAssistantViewModel({
    app,
    store: createAssistantStore({ storage, competition: await findCompetition(app) }),
  })
}

beforeEach(() => stored.clear())

test('keeps the ticks of each competition apart, also while the network is gone', async () => {
  const first = await open(select(1))
  first.setStatus('awards.ordered', 'done')
  first.setStatus('greffe.ready', 'na')
  first.addEvent('backup.created')
  expect((await open(select(2))).state).toMatchObject({ statuses: {}, events: [], summary: { done: 0 } })

  // The visit to competition 2 made that the remembered one, so competition 1 is opened again
  // before the network goes; otherwise the offline visit would find competition 2.
  await open(select(1))
  const again = await open(offline)
  // Three are done: one ticked, one not needed, and 'backup.created' through its event.
  expect(again.state).toMatchObject({ competition: { name: 'Competition 1' }, summary: { done: 3 } })
  again.setStatus('awards.ordered', 'todo')
  expect((await open(select(1))).state.statuses).toEqual({ 'greffe.ready': 'na' })
})

test('keeps the last figures when a scan fails, and says why', async () => {
  let getCurrent: () => Promise<unknown> = select(1)
  // The wrapper looks up the variable at each call, so replacing getCurrent below also reaches the
  // view model that is already open.
  const assistant = await open(() => getCurrent())
  await assistant.scanDatabase()
  const { metrics } = assistant.state
  expect(metrics.tournamentName).toBe('Competition 1')
  getCurrent = offline
  await assistant.scanDatabase()
  expect(assistant.state).toMatchObject({ metrics, isLoading: false, error: 'No network' })
})
