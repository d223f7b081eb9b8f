import { expect, test, vi } from 'vitest'
import { useDatabase } from '../../../tests/support/databases'
import { rowOf } from '../db/rows'
import { Entries } from '../db/schema/participants'
import { insertRow } from '../db/statements'
import { keepFormerChoices } from './former-choices'

const db = useDatabase('sqlite')

test('a choice of an earlier version belongs to its competition after the start', async () => {
  const former = { MpModule: 'MarwenPrivacy', MpParameter: 'optout.11', MpTournament: 0, MpValue: '1' }
  await db.transaction([
    insertRow('Entries', rowOf(Entries, { EnId: 11, EnTournament: 7 })),
    insertRow('ModulesParameters', former),
  ])
  const post = vi.fn()
  await keepFormerChoices({ sqliteClient: db, apiClient: { post } })
  const kept = { ...former, MpParameter: 'gdpr.optout.11', MpTournament: 7 }
  expect(await db.query("SELECT * FROM ModulesParameters WHERE MpValue = '1'")).toEqual([kept])
  expect(post).not.toHaveBeenCalled()
})

test('a failure holds no start up', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  await keepFormerChoices({ sqliteClient: null, apiClient: { post: async () => Promise.reject(new Error('offline')) } })
  expect(warn).toHaveBeenCalled()
  warn.mockRestore()
})
