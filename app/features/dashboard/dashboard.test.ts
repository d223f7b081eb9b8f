import { expect, test, vi } from 'vitest'
import { locatorOf } from '../../../tests/support/locator'
import { localDay } from '../../core/days'
import { rowOf } from '../../core/db/rows'
import { Tournament } from '../../core/db/schema/competition'
import type { ShellSessionState } from '../../core/repositories/contracts'
import { createDashboardViewModel } from './dashboard.vm'

/**
 * Dates are counted from the moment of the run, so "past" and "next" stay true on whatever day the
 * tests run.
 */
const tournament = (ToId: number, days: number) =>
  rowOf(Tournament, { ToId, ToCode: `T${ToId}`, ToWhenFrom: localDay(new Date(Date.now() + days * 86_400_000)) })
const [PAST, NEXT, LATER] = [tournament(1, -30), tournament(2, 10), tournament(3, 40)]

async function open(
  tournaments: (typeof PAST)[],
  selectedTournamentId: number | '' = '',
  { scannedMeanwhile, canAsk = true }: { scannedMeanwhile?: number; canAsk?: boolean } = {},
) {
  // `load` and `save` share this variable, so a later `load` sees what the view model saved.
  let session: ShellSessionState = { selectedTournamentId }
  const save = vi.fn(async (next: ShellSessionState) => {
    session = next
  })
  const getTournamentBundle = vi.fn(async (id: number) => {
    // Changes the session in the middle of the view model's loading, between its first and its
    // second look at the session.
    if (scannedMeanwhile) session = { selectedTournamentId: scannedMeanwhile }
    return { tournament: tournaments.find(({ ToId }) => ToId === id) ?? null }
  })
  async function deleteTournament(id: number) {
    // `listTournaments` reads the same variable when it is called, so the next listing lacks this
    // one.
    tournaments = tournaments.filter(({ ToId }) => ToId !== id)
  }
  const services = {
    authService: { refresh: async () => ({}) },
    featureAccessService: { canAsk: () => canAsk, followCodes: async () => {} },
    sessionService: { load: async () => session, save },
    tournamentService: {
      listTournaments: async () => tournaments,
      getTournamentBundle,
      getJudges: async () => ({}),
      deleteTournament,
    },
  }
  const vm = await createDashboardViewModel(locatorOf(services))
  return { vm, save, getTournamentBundle, deleteTournament }
}
const shown = ({ state }: Awaited<ReturnType<typeof open>>['vm']) => state.selected?.tournament.ToId
/**
 * For '' the code becomes '' as well, for 3 it becomes 'T3'.
 */
const saved = (id: number | '') => ({ selectedTournamentId: id, selectedTournamentCode: id && `T${id}` })

test.each([
  ['the next one where none is selected', [PAST, LATER, NEXT], '', 2, [[saved(2)]]],
  ['the selected one, though it is over', [PAST, NEXT], 1, 1, []],
  ['the next one in place of one that is gone', [PAST, NEXT], 9, 2, [[saved(2)]]],
  ['none, and forgets one that is gone', [PAST], 9, undefined, [[saved('')]]],
  ['none of those that are over', [PAST], '', undefined, []],
] as const)('opens on %s', async (_name, tournaments, selected, expected, saves) => {
  const { vm, save, getTournamentBundle } = await open([...tournaments], selected)
  expect(shown(vm)).toBe(expected)
  expect(save.mock.calls).toEqual(saves)
  // A selection costs one read of the bundle; with nothing selected there is none.
  expect(getTournamentBundle).toHaveBeenCalledTimes(expected ? 1 : 0)
})

test('whoever may not read how a competition is prepared works on it nevertheless', async () => {
  const { vm, save, getTournamentBundle } = await open([PAST, NEXT], '', { canAsk: false })
  expect(shown(vm)).toBe(2)
  await vm.selectTournament(1)
  expect(save).toHaveBeenLastCalledWith(saved(1))
  expect(getTournamentBundle).not.toHaveBeenCalled()
})

test('a competition that is opened by a code while this screen loads stays the selected one', async () => {
  const { save } = await open([PAST, LATER, NEXT], '', { scannedMeanwhile: 3 })
  // The session held no selection at first and 3 afterwards, so the view model leaves it alone
  // instead of writing 2.
  expect(save).not.toHaveBeenCalled()
})

test('the last of several choices counts, whichever is read first', async () => {
  const { vm, save, getTournamentBundle } = await open([PAST, NEXT, LATER])
  // The read for 1 answers after 20 ms, when the one for 3 is through; its late result must be
  // dropped.
  getTournamentBundle.mockImplementationOnce(
    () => new Promise((answer) => setTimeout(answer, 20, { tournament: PAST })),
  )
  await Promise.all([vm.selectTournament(1), vm.selectTournament(3)])
  expect(shown(vm)).toBe(3)
  expect(save).toHaveBeenLastCalledWith(saved(3))
})

test('one that somebody else has deleted is not selected, and leaves the list', async () => {
  const { vm, save, deleteTournament } = await open([PAST, NEXT, LATER])
  await deleteTournament(3)
  // The bundle comes back without a tournament, which makes the view model list anew and return to
  // 2, stored on opening.
  await vm.selectTournament(3)
  expect(shown(vm)).toBe(2)
  expect(vm.state.tournaments).toHaveLength(2)
  expect(save).toHaveBeenLastCalledWith(saved(2))
})

test('what others create, rename and delete shows, and the selection stays as long as it can', async () => {
  const { vm, deleteTournament } = await open([NEXT])
  expect(await vm.updateList([NEXT])).toBe(false)
  expect(await vm.updateList([PAST, { ...NEXT, ToName: 'Cup' }])).toBe(true)
  expect(vm.state).toMatchObject({ tournaments: { length: 2 }, selected: { tournament: { ToId: 2, ToName: 'Cup' } } })
  // The service must lose it first: an empty list makes the view model ask the service again,
  // which would otherwise still offer 2.
  await deleteTournament(2)
  await vm.updateList([])
  expect(shown(vm)).toBeUndefined()
})

test('after the selected competition is deleted, the next one takes its place', async () => {
  const { vm, save } = await open([NEXT, LATER])
  await vm.deleteTournament(NEXT)
  expect(shown(vm)).toBe(3)
  expect(save).toHaveBeenLastCalledWith(saved(3))
})
