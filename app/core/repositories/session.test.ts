// @vitest-environment jsdom
import { beforeEach, expect, test } from 'vitest'
import { createCompetition, insertCompetition } from '../../../tests/support/competition'
import { inBothEditions } from '../../../tests/support/editions'
import { createAppStateService } from '../services/app-state.service'
import { createSessionService, selectedTournamentOf } from '../services/session.service'

// What one test leaves in localStorage would meet the next, whose first `load()` expects an empty
// selection.
beforeEach(() => localStorage.clear())

inBothEditions((create, db) => {
  // Each call makes a new service with an app state of its own, as a page does when opened again.
  // What a second `start()` loads can therefore come only from storage, not from the memory of the
  // first.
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
    // The local database keeps the order as the text '2', hence the conversion before comparing.
    expect(Number(reopened.selectedSessionOrder)).toBe(2)

    // An empty id is still a given field, so it replaces the 12 and reads back as no competition,
    // 0.
    await session.save({ selectedTournamentId: '' })
    expect(selectedTournamentOf(await start().load())).toBe(0)

    await session.save({ selectedTournamentId: 12 })
    // With no field at all the stored selection is forgotten: the local database deletes its rows,
    // so `load()` gives `{}` and not blank fields.
    await session.save({})
    expect(await start().load()).toEqual({})
  })

  test('the shooting sessions are saved, until the competition is locked', async () => {
    await insertCompetition(db, createCompetition({ tournamentId: 7, archers: 2 }))
    const session = start()
    const order = { ok: true, tournamentId: 7, sessionOrder: 2 }
    const sessions = [
      { originalOrder: 1, name: 'Morning', date: '2026-05-16' },
      { originalOrder: null, name: 'Afternoon', date: '2026-05-16', startTime: '14:00' },
    ]
    expect(await session.replaceTournamentSessions(7, { sessions })).toMatchObject([
      { SesOrder: 1, SesName: 'Morning', SesDtStart: '2026-05-16 09:00:00' },
      { SesOrder: 2, SesName: 'Afternoon', DiStart: '14:00:00' },
    ])
    // Twelve targets with two archers each give the 24 available places. Counted from 5 they end
    // at 5 + 12 - 1 = 16, the '5-16' of the plan below.
    const layout = { targetsCount: 12, archersPerTarget: 2, firstTarget: 5 }
    expect(await session.saveSessionLayout(7, 2, layout)).toEqual({ ...order, ...layout, availableTargetCount: 24 })
    const plan = { diTargets: '5-16', mode: 'expert' }
    expect(await session.saveSessionFop(7, 2, plan)).toEqual({ ...order, ...plan, updatedRows: 1 })

    // Read before the colleague's layout is saved, so further down it serves as an outdated `was`,
    // with 12 targets where 10 are stored.
    const bundle = await create('tournament').getTournamentBundle(7)
    const colleagues = { targetsCount: 10, archersPerTarget: 2 }
    await session.saveSessionLayout(7, 2, { ...colleagues, was: layout })
    // The same `was` that has just been accepted is now stale. The refusal brings along what is
    // stored, so that the sender can see the difference.
    await expect(session.saveSessionLayout(7, 2, { ...layout, was: layout })).rejects.toMatchObject({
      stored: { targetsCount: 10 },
    })
    await expect(session.saveSessionFop(7, 2, { diTargets: '7', was: { diTargets: '' } })).rejects.toMatchObject({
      stored: { diTargets: '5-16' },
    })
    // 'Afternoon' has been stored as session 2 by now, so it is sent with that order instead of
    // null, which would announce a new session.
    const renamed = [
      { ...sessions[0]!, name: 'Early' },
      { ...sessions[1]!, originalOrder: 2 },
    ]
    await expect(session.replaceTournamentSessions(7, { sessions: renamed, was: bundle })).rejects.toMatchObject({
      code: 'SESSIONS_CHANGED',
    })
    const read = { sessions: await create('session').listSessions(7) }
    await session.replaceTournamentSessions(7, { sessions: renamed, was: read })
    // The second sending carries a `was` that the first has outdated. It passes because the stored
    // sessions already are what it asks for, so a repeated request does no harm.
    await session.replaceTournamentSessions(7, { sessions: renamed, was: read })
    expect((await create('session').listSessions(7)).map(({ SesName }) => SesName)).toEqual(['Early', 'Afternoon'])

    await create('tournament').setLock(7, { phase: 6, locked: true })
    await expect(session.replaceTournamentSessions(7, { sessions })).rejects.toMatchObject({ code: 'LOCKED' })
    await expect(session.saveSessionLayout(7, 2, layout)).rejects.toMatchObject({ code: 'LOCKED' })
  })
})

// A selection that is not empty wins over `TourId`, an empty one gives way to it, text becomes a
// number, and nothing at all gives 0.
test.each([
  [{ TourId: 7 }, 7],
  [{ selectedTournamentId: '', TourId: '7' }, 7],
  [{ selectedTournamentId: '5', TourId: 7 }, 5],
  [{}, 0],
])('in %j the competition %i is selected', (state, id) => {
  expect(selectedTournamentOf(state)).toBe(id)
})
