import { describe, expect, test } from 'vitest'
import { DIALECTS, useDatabase } from '../../../../../tests/support/databases'
import { useTeamServer } from '../../../../../tests/support/team'
import { withAccountTables } from '../../lib/account-tables'
import { createSignInSettingsStore } from '../auth/sign-in-settings.store'
import { createRolesStore } from '../roles/roles.store'

describe.each(DIALECTS)('on %s', (dialect) => {
  const db = withAccountTables(useDatabase(dialect))
  const { ask } = useTeamServer(db)

  test('each person sees the competitions where there is something to do, with the rights there', async () => {
    await createRolesStore(db).set({ user: 'referee', tournamentId: 0, roles: ['reader'], by: 'owner' })
    await createRolesStore(db).set({ user: 'referee', tournamentId: 1, roles: ['referee'], chief: true, by: 'owner' })
    const { items } = await ask('referee', 'GET /app/tournaments')
    expect(items).toMatchObject([
      { id: 2, code: 'TEST2', roles: ['reader'], chief: false, modules: { zedazire: 1, devices: 0 } },
      { id: 1, roles: ['reader', 'referee'], chief: true, modules: { zedazire: 2, users: 0 } },
    ])
    expect(await ask('scorer', 'GET /app/tournaments')).toMatchObject({ items: [{ id: 1, roles: ['scoring'] }] })
    expect((await ask('owner', 'GET /app/tournaments')).items).toMatchObject([{ roles: ['owner'] }, { id: 1 }])

    await createRolesStore(db).set({ user: 'scorer', tournamentId: 1, roles: [], by: 'owner' })
    expect(await ask('scorer', 'GET /app/tournaments')).toEqual({ items: [] })

    await createSignInSettingsStore(db).turn('enabled', false)
    expect((await ask('stranger', 'GET /app/tournaments')).items).toMatchObject([{ id: 2, modules: null }, { id: 1 }])
  })
})
