import { beforeEach, expect, test } from 'vitest'
import { createCompetition, insertCompetition } from '../../../tests/support/competition'
import { inBothEditions } from '../../../tests/support/editions'
import { insertRow } from '../db/statements'

inBothEditions((create, db) => {
  const repository = () => create('tournament')
  beforeEach(() => insertCompetition(db, createCompetition({ tournamentId: 7 })))

  test('the latest competition is listed first', async () => {
    await insertCompetition(db, createCompetition({ tournamentId: 8, archers: 2 }))
    await insertCompetition(db, createCompetition({ tournamentId: 9, archers: 2 }))
    await db.execute("UPDATE Tournament SET ToWhenFrom = '2025-01-01' WHERE ToId = 9")
    const list = await repository().listTournaments()
    expect(list.map(({ ToId }) => ToId)).toEqual([8, 7, 9])
    expect(list[1]).toMatchObject({ ToCode: 'TEST7', ToWhere: 'Orléans', ToWhenFrom: '2026-05-16' })
  })

  test('a competition is read whole', async () => {
    await db.transaction([insertRow('QuTieBreakExtra', { QuId: 70_002, QuTbClosest: 1 })])
    const bundle = await repository().getTournamentBundle(7)
    expect(bundle.tournament).toEqual(await repository().getTournamentById(7))
    expect(bundle.qualifications.map(({ QuTbClosest }) => QuTbClosest).slice(0, 3)).toEqual([0, 1, 0])
  })
})
