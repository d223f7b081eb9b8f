// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createServiceLocator } from '../services/locator'
import { createSaveService } from '../services/save.service'
import { followCompetition } from './competition-screen'
import type { Services } from './services'

/** What the store holds. */
let stored: { ToCode: string; ToName: string; ToWhere: string } | null
let trouble: Error | undefined
/** How long the store takes to answer what it has just read. */
let answerMilliseconds: number

/**
 * Takes 100 ms, and a refusal comes after that wait but before anything is written. `was` is taken
 * out so that it does not end up in the stored row.
 */
const updateTournament = vi.fn(async (_id: number, { was: _was, ...change }: { was?: object }) => {
  await new Promise((answer) => setTimeout(answer, 100))
  if (trouble) throw trouble
  stored = { ...stored!, ...change }
})

/**
 * The save service is the real one over a fake repository, so the tests meet its own queueing and
 * joining of saves. The session selects competition 7.
 */
function openScreen(options: { tournamentId?: number } = {}) {
  const authService = { getState: () => ({ user: null }) } as never
  const saveService = createSaveService({
    repositories: { create: () => ({ updateTournament }) } as never,
    authService,
  })
  const locator = createServiceLocator<Services>({
    saveService,
    authService,
    sessionService: { load: async () => ({ TourId: 7 }) },
    i18n: {},
    toastService: { openCompetition() {} },
    featureAccessService: { canAsk: () => true, followCodes() {} },
  } as unknown as Partial<Services>)
  async function read(tournamentId: number) {
    // Copied before the wait: a slow answer carries what the store held when the reading began,
    // not when it ends.
    const answer = { tournamentId, tournament: stored && { ...stored } }
    if (answerMilliseconds) await new Promise((go) => setTimeout(go, answerMilliseconds))
    return answer
  }
  return followCompetition(locator, read, {
    ...options,
    unsaved: {
      tournament: {
        updateTournament: ({ tournament }, _id, { was: _was, ...change }) => ({
          tournament: Object.assign({}, tournament, change),
        }),
      },
    },
  })
}

beforeEach(() => {
  vi.useFakeTimers()
  stored = { ToCode: 'CUP', ToName: 'Cup', ToWhere: 'Nice' }
  trouble = undefined
  answerMilliseconds = 0
})
afterEach(() => vi.useRealTimers())

test('shows a change from when it is made, and keeps it until the next reading once it is stored', async () => {
  const vm = (await openScreen())!
  const { state } = vm
  const screen = document.body.appendChild(document.createElement('main'))
  const shown: string[] = []
  vm.onChange(screen, () => shown.push([state.tournament.ToName, state.tournament.ToWhere].join()))
  vm.follow(screen)

  vm.saveService.save('tournament', 'updateTournament', [7, { ToName: 'Open' }], { label: '' })
  // About competition 8, while the screen shows 7. The first argument tells them apart, and
  // `Another` must not turn up in `shown`.
  vm.saveService.save('tournament', 'updateTournament', [8, { ToName: 'Another' }], { label: '' })
  await vi.advanceTimersByTimeAsync(1_000)
  expect(new Set(shown)).toEqual(new Set(['Open,Nice']))
  expect(vm.saveService.list()).toEqual([])

  // The page is not told of this. Showing an unrelated part draws again without reading, so `Open`
  // must hold and `Lyon` must wait for the next reading.
  stored = { ToCode: 'CUP', ToName: 'Open 2', ToWhere: 'Lyon' }
  vm.show({ tournamentId: 7 })
  expect(shown.at(-1)).toBe('Open,Nice')
  await vi.advanceTimersByTimeAsync(10_000)
  expect(shown.at(-1)).toBe('Open 2,Lyon')
  screen.remove()
})

test('shows a change that joins one that still waits', async () => {
  const vm = (await openScreen())!
  vm.follow(document.body.appendChild(document.createElement('main')))
  // The first one is under way, and holds the others up.
  for (const ToName of ['Open', 'Open 2', 'Open 3']) {
    // The first save takes 100 ms and a round takes 1 ms, so the third meets a second that still
    // waits. When they join, the number of waiting saves stays the same, and the screen has to
    // notice the new arguments.
    vm.saveService.save('tournament', 'updateTournament', [7, { ToName }], { label: '' })
    await vi.advanceTimersByTimeAsync(1)
    expect(vm.state.tournament.ToName).toBe(ToName)
  }
})

test('a reading that answers late brings back nothing that a later one has replaced, and is not made again', async () => {
  const vm = (await openScreen())!
  answerMilliseconds = 1_000
  const reading = vm.refresh()
  // Lets the slow reading take its copy, still with `Cup`, before the store changes.
  await vi.advanceTimersByTimeAsync(1)
  stored = { ToCode: 'CUP', ToName: 'Open', ToWhere: 'Nice' }
  answerMilliseconds = 0
  await vm.refresh()
  stored = { ...stored, ToName: 'Not asked for' }
  await vi.advanceTimersByTimeAsync(1_000)
  await reading
  // `Cup` would mean that the older answer had won, `Not asked for` that another reading had been
  // made.
  expect(vm.state.tournament.ToName).toBe('Open')
})

test('a reading that answers after a write brings back nothing from before it, and is made again', async () => {
  const vm = (await openScreen())!
  answerMilliseconds = 1_000
  vm.refresh()
  await vi.advanceTimersByTimeAsync(500)
  stored = { ToCode: 'CUP', ToName: 'Open', ToWhere: 'Lyon' }
  // The write answers `Nice` while the store holds `Lyon`, so the place shows where a value came
  // from. The reading begun at 0 answers at 1000 ms and is passed over; the one made after it
  // answers at about 2000 ms, with `Lyon`.
  vm.show({ tournament: { ...stored, ToWhere: 'Nice' } })
  await vi.advanceTimersByTimeAsync(600)
  expect(vm.state.tournament).toMatchObject({ ToName: 'Open', ToWhere: 'Nice' })
  await vi.advanceTimersByTimeAsync(1_000)
  expect(vm.state.tournament.ToWhere).toBe('Lyon')
})

test('shows what it has read only once no button is pressed that this could move', async () => {
  const vm = (await openScreen())!
  stored = { ...stored!, ToName: 'Gold Cup' }
  // Whatever selector is asked for now finds an element, which stands for a pressed button and
  // holds the reading back.
  const pressed = vi.spyOn(document, 'querySelector').mockReturnValue(document.body)

  vm.refresh()
  await vi.advanceTimersByTimeAsync(200)
  expect(vm.state.tournament.ToName).toBe('Cup')

  pressed.mockRestore()
  await vi.advanceTimersByTimeAsync(50)
  expect(vm.state.tournament.ToName).toBe('Gold Cup')
})

test('a refused change gives way to what is stored', async () => {
  const vm = (await openScreen())!
  trouble = new Error('Refused')
  vm.saveService.save('tournament', 'updateTournament', [7, { ToName: 'Open' }], { label: '' })
  // This screen does not `follow` the saves, so the test has to ask for the drawing that takes
  // them in.
  vm.draw()
  expect(vm.state.tournament.ToName).toBe('Open')
  await vi.advanceTimersByTimeAsync(1_000)
  vm.draw()
  expect(vm.state.tournament.ToName).toBe('Cup')
})

test('follows the competition that is named before the selected one, and none that is deleted', async () => {
  // The session would have given 7.
  expect((await openScreen({ tournamentId: 12 }))!.state.tournamentId).toBe(12)
  stored = null
  expect(await openScreen()).toBeNull()
})
