// @vitest-environment jsdom
import { beforeEach, expect, test } from 'vitest'
import { inBothEditions } from '../../../tests/support/editions'
import { createAppStateService } from '../services/app-state.service'
import { createSessionService, selectedTournamentOf } from '../services/session.service'

beforeEach(() => localStorage.clear())

inBothEditions((create) => {
  const start = () =>
    createSessionService({
      repository: create('session'),
      appStateService: createAppStateService({ runtime: 'web' }),
    })

  test('the selection outlives the page until it is cleared', async () => {
    const session = start()
    expect(session.getState()).toEqual({ runtime: 'web' })
    expect(await session.load()).toEqual({})

    await session.save({ selectedTournamentId: 12, selectedTournamentCode: 'INDOOR', selectedSessionOrder: 2 })
    expect(session.getState()).toMatchObject({ selectedTournamentId: 12, selectedTournamentCode: 'INDOOR' })
    const reopened = await start().load()
    expect(selectedTournamentOf(reopened)).toBe(12)
    expect(Number(reopened.selectedSessionOrder)).toBe(2)

    await session.save({ selectedTournamentId: '' })
    expect(selectedTournamentOf(await start().load())).toBe(0)

    await session.save({ selectedTournamentId: 12 })
    await session.save({})
    expect(await start().load()).toEqual({})
  })
})

test.each([
  [{ TourId: 7 }, 7],
  [{ selectedTournamentId: '', TourId: '7' }, 7],
  [{ selectedTournamentId: '5', TourId: 7 }, 5],
  [{}, 0],
])('in %j the competition %i is selected', (state, id) => {
  expect(selectedTournamentOf(state)).toBe(id)
})
