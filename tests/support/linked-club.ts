/*
 * Sets up a web edition on MariaDB and a desktop on SQLite that is linked to it over a network
 * whose state the tests can change. Before each test the web gets a competition and two accounts,
 * and the computer links, pulls the competition and works as `ada`. Tests can then change either
 * side and bring them together with `comeHome` and `insist`.
 */
import { beforeAll, beforeEach, expect } from 'vitest'
import { createAccountsStore } from '../../app/api/v1/features/auth/accounts.store'
import { hashPassword } from '../../app/api/v1/features/auth/passwords'
import { withAccountTables } from '../../app/api/v1/lib/account-tables'
import type { Database } from '../../app/core/db/database'
import { dataOf } from '../../app/core/repositories/linked/remote-answer'
import { createCompetition } from './competition'
import { useDatabase } from './databases'
import { useLinkedComputer } from './linked-computer'
import { useNetwork } from './network'
import { useWebServer } from './web-server'
import { insertTables } from './whole-competition'

export const PASSWORD = 'correct horse'

export const archersIn = (db: Database) =>
  db.query<{ QuId: number; EnCode: string; QuD1Score: number; QuScore: number }>(
    `SELECT QuId, EnCode, QuD1Score, QuScore FROM Qualifications JOIN Entries ON EnId = QuId
     WHERE EnTournament = 1 ORDER BY EnCode, QuSession, QuId`,
  )
export const scoreOf = async (db: Database, id: number) =>
  (await archersIn(db)).find(({ QuId }) => QuId === id)?.QuD1Score

/** An archer who is in no licence base, to register for a club of his own. */
export const newcomer = (archerCode: string, clubCode: string) => ({
  tournamentId: 1,
  session: 1,
  archerCode,
  firstName: 'Jo',
  lastName: `Of ${archerCode}`,
  sex: 0,
  divisionCode: 'CL',
  ageClassCode: 'S1H',
  classCode: 'S1H',
  clubCode,
  clubName: `Club ${clubCode}`,
})

/** A web edition, and a computer that has taken its competition along: a new pair for each test of the file. */
export function useLinkedClub() {
  const web = useDatabase('mysql')
  const here = useDatabase('sqlite')
  const server = useWebServer(web)
  // The address is passed as a function, so that it is asked for when needed and not before the
  // server runs.
  const network = useNetwork(() => server.apiBaseUrl)
  const computer = useLinkedComputer(here)
  const signIn = (user = 'ada') => ({ baseUrl: network.address, user, password: PASSWORD })
  let AclUsPwd: string

  beforeAll(async () => {
    // Hashed once for all tests, as the accounts made here share one password.
    AclUsPwd = await hashPassword(PASSWORD)
  })
  const addAccount = (user: string, AclUsAuthAdmin = 0) =>
    createAccountsStore(withAccountTables(web)).create(user, { AclUsPwd, AclUsAuthAdmin }, [])
  beforeEach(async () => {
    // An earlier test may have left the network in another state, and linking and pulling need it.
    await network.turn('fine')
    await insertTables(web, createCompetition({ archers: 12, individualEvents: 2, teamEvents: 1, arrows: 36 }))
    for (const user of ['ada', 'bob']) await addAccount(user, 1)
    await dataOf(computer.remote.link(signIn()))
    await dataOf(computer.remote.pull('TEST1', { complete: true }))
    await computer.sync.checkOnline()
    // The computer's own hook, registered earlier, has set the user back to nobody before this
    // runs.
    computer.workAs('ada')
  })

  /** What the web says instead, of each refused change. */
  const refusals = async () =>
    (await computer.sync.conflicts()).items.map(({ name, refusal: { code, stored } }) => [name, stored ?? code])

  return {
    web,
    here,
    network,
    computer,
    signIn,
    addAccount,
    refusals,

    // Sends what has been waiting; the check comes first so that the coordinator can notice that
    // the web is back.
    async comeHome() {
      await network.turn('fine')
      await computer.sync.checkOnline()
      await computer.sync.sendPending()
    },

    /** Keeps whatever the web has refused, and sees that it is taken. */
    async insist() {
      // Choosing the local side is one step and sending the choices another; the empty list of
      // refusals afterwards shows that nothing is still in dispute.
      await computer.sync.chooseConflict({ choice: 'local' })
      await computer.sync.sendPending({ choices: true })
      expect(await refusals()).toEqual([])
    },
  }
}
