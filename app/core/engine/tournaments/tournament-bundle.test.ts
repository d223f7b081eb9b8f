/*
 * Checks that a bundle still matches archers with their sessions when the sessions are swapped in
 * the middle of reading it, by slipping the swap in right before the archers' places are queried.
 */
import { expect, test } from 'vitest'
import { createCompetition, insertCompetition } from '../../../../tests/support/competition'
import { useDatabase } from '../../../../tests/support/databases'
import type { Database } from '../../db/database'
import { createSessionsStore } from '../sessions/sessions.store'
import { createTournamentStore } from './tournament.store'

const db = useDatabase('mysql')

/** The database, in which somebody makes a change just before the archers' places are read. */
const interrupted = (db: Database, change: () => Promise<unknown>): Database => ({
  ...db,
  async query(sql, params) {
    if (/JOIN Qualifications/.test(sql)) await change()
    return db.query(sql, params)
  },
  // The database handed to exclusive work is wrapped too, otherwise queries made in there would
  // run without the interruption.
  exclusive: (work, ...locks) => db.exclusive((inside) => work(interrupted(inside, change)), ...locks),
})

test('a bundle shows every archer in the right session, also while sessions change places', async () => {
  await insertCompetition(db, createCompetition({ archers: 130 }))
  const sessionOf = async (db: Database) => {
    const { sessions, qualifications } = await createTournamentStore(db).getTournamentBundle(1)
    const names = new Map(sessions.map(({ SesOrder, SesName }) => [SesOrder, SesName]))
    // Compares names instead of numbers: with sessions from before the swap and places from after
    // it, an archer would show up under the other session's name.
    return new Map(qualifications.map(({ QuId, QuSession }) => [QuId, names.get(QuSession)]))
  }
  const swap = () =>
    createSessionsStore(db).replaceTournamentSessions(1, {
      sessions: [2, 1].map((originalOrder) => ({ originalOrder, name: `Départ ${originalOrder}` })),
    })
  const before = await sessionOf(db)
  expect(await sessionOf(interrupted(db, swap))).toEqual(before)
})
