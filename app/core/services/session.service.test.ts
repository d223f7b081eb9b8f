// @vitest-environment jsdom
import { expect, test } from 'vitest'
import { sendPageEvent } from '../page-events'
import type { SessionRepository, ShellSessionState } from '../repositories/contracts'
import { createSessionService, selectedTournamentOf } from './session.service'

test('a tab stays in its competition while others open another one, and a new tab begins with that', async () => {
  let stored: ShellSessionState = {}
  const repository = {
    getSessionState: async () => stored,
    setSessionState: async (next: ShellSessionState) => {
      stored = next
      return next
    },
  } as SessionRepository
  const { save, load } = createSessionService({ repository, appStateService: {} as never })
  const selected = async () => selectedTournamentOf(await load())
  expect(await selected()).toBe(0)
  stored = { selectedTournamentId: 1 }
  expect(await selected()).toBe(1)
  stored = { selectedTournamentId: 2 }
  expect(await selected()).toBe(1)
  // Another competition may have its id by now.
  sendPageEvent('marwen:database-replaced')
  expect(await selected()).toBe(2)
  await save({ selectedTournamentId: '' })
  stored = { selectedTournamentId: 3 }
  expect(await selected()).toBe(3)
})
