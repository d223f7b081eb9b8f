/*
 * Makes sure that creating a competition does not wait for another transaction's unfinished score
 * updates, run against the 'mysql' test database.
 */
import { expect, test } from 'vitest'
import { createCompetition, insertCompetition } from '../../../../tests/support/competition'
import { useDatabase } from '../../../../tests/support/databases'
import { createTournament } from './creation'

const db = useDatabase('mysql')

const FIELDS = {
  code: 'NEXT',
  name: 'Next',
  start_date: '2026-06-20',
  end_date: '2026-06-21',
  organizer_code: 'LOCAL',
  organizer_descr: 'Arc Club',
}

test('a competition is created while scores of another are being written', async () => {
  await insertCompetition(db, createCompetition({ tournamentId: 7, archers: 4 }))
  await db.exclusive(async (own) => {
    await own.execute('UPDATE Qualifications SET QuScore = 1')
    await own.execute('UPDATE Events SET EvShootOff = 1')
    // Called with db, not own, so it works outside the open transaction. That one ends only after
    // this answer, so waiting for its locks would never succeed. Id 7 is in use, hence 8.
    expect(await createTournament(db, FIELDS)).toBe(8)
  })
})
