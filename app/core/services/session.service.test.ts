// @vitest-environment jsdom
import { expect, test, vi } from 'vitest'
import { sendPageEvent } from '../page-events'
import type { SessionRepository, ShellSessionState } from '../repositories/contracts'
import { createSessionService, selectedTournamentOf } from './session.service'

test('a tab stays in its competition while others open another one, and a new one begins in that of the tab in front', async () => {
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
  // The tab keeps 1 in its session storage, so a load no longer asks the repository. The stored 2
  // also stands, because a document without focus does not write its own selection back.
  stored = { selectedTournamentId: 2 }
  expect(await selected()).toBe(1)
  expect(stored.selectedTournamentId).toBe(2)
  // Another competition may have its id by now.
  sendPageEvent('marwen:database-replaced')
  expect(await selected()).toBe(2)

  // A link of the tab in front may open the new one.
  stored = { selectedTournamentId: 1 }
  vi.spyOn(document, 'hasFocus').mockReturnValue(true)
  dispatchEvent(new Event('focus'))
  // The focus listener hands back no promise to await. The tab still holds 2 while the store says
  // 1, and with focus it writes its 2 there.
  await vi.waitFor(() => expect(stored.selectedTournamentId).toBe(2))
  // An empty id counts as no selection, so the next load takes the 3 of the repository.
  await save({ selectedTournamentId: '' })
  stored = { selectedTournamentId: 3 }
  expect(await selected()).toBe(3)
})
