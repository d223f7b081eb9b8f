// @vitest-environment jsdom
import { expect, test, vi } from 'vitest'
import { english } from '../../../../tests/support/document-context'
import { codedError } from '../../errors'
import type { I18n } from '../../i18n/i18n'
import type { InscriptionsParticipantsSyncService } from '../../services/inscriptions-participants-sync.service'
import { openConfirmDialog } from '../modal/dialogs'
import type { ToastService } from '../toast/toast.service'
import { runInscriptionsParticipantsSync } from './sync-flow'

// Replaces the dialogs by mocks, so nothing opens and the test decides the answer to the
// confirmation.
vi.mock('../modal/dialogs')

test('a run that nobody has started takes no drawn bracket back, and asks about the same archers once', async () => {
  // Each preview hands out this same array, so the push further down changes what the next run
  // finds.
  const rows = [{ licenseNumber: 'LATE' }]
  // Refuses as long as 'Women' is not among the brackets given up, as a competition with a drawn
  // bracket would.
  const commit = vi.fn(async (_id: number, _accepted: unknown, { takenBack }: { takenBack: string[] }) => {
    if (takenBack.includes('Women')) return
    throw codedError('BRACKETS_TAKEN_BACK', '', { status: 409, stored: { takenBack: ['Women'] } })
  })
  // One created entry makes the run worth a commit; with nothing to write, `commit` would not be
  // called.
  const outcome = { created: 1, updated: 0, conflicts: [], leftOut: [], unplaced: [], doubtful: [] }
  const warning = vi.fn()
  const run = () =>
    runInscriptionsParticipantsSync({
      i18n: english as I18n,
      toastService: { warning } as unknown as ToastService,
      syncService: {
        preview: async () => ({ accepted: { rows }, outcome }),
        commit,
      } as unknown as InscriptionsParticipantsSyncService,
      tournamentId: 1,
      isAutomatic: true,
    })
  // The organiser refuses to give the bracket up.
  vi.mocked(openConfirmDialog).mockResolvedValue(false)
  // The second run meets the same refusal with the same rows, so it ends without a dialog and
  // without a second warning.
  expect([await run(), await run()]).toEqual([false, false])
  expect(openConfirmDialog).toHaveBeenCalledTimes(1)
  expect(warning.mock.calls).toEqual([['Nobody was registered: the bracket stays as it is (Women).']])

  // Another archer changes the remembered text of brackets and rows, which makes the question new
  // again.
  rows.push({ licenseNumber: 'LATER' })
  await run()
  expect(openConfirmDialog).toHaveBeenCalledTimes(2)
  // No attempt went out with a bracket to take back, neither after the refusal nor in the silent
  // run.
  expect(commit.mock.calls.map(([, , { takenBack }]) => takenBack)).toEqual([[], [], []])
})
