import { beforeEach } from 'vitest'
import { createAccountsStore } from '../../app/api/v1/features/auth/accounts.store'
import { createAppTokensStore } from '../../app/api/v1/features/pairing/app-tokens.store'
import { createRolesStore } from '../../app/api/v1/features/roles/roles.store'
import type { BrowserSessions } from '../../app/api/v1/lib/browser-sessions'
import type { Database } from '../../app/core/db/database'
import { rowOf } from '../../app/core/db/rows'
import { Tournament } from '../../app/core/db/schema/competition'
import { Entries } from '../../app/core/db/schema/participants'
import { insertRows } from '../../app/core/db/statements'
import { type ServerOptions, useWebServer } from './web-server'

/** People who ask something of competition 1, with the roles that each of them has on a competition. */
const PEOPLE = {
  stranger: undefined,
  /** Lost a phone, whose pairing was ended. */
  unpaired: { tournamentId: 1, roles: ['organizer'] },
  /** Works on another competition. */
  elsewhere: { tournamentId: 2, roles: ['organizer'] },
  reader: { tournamentId: 1, roles: ['reader'] },
  referee: { tournamentId: 1, roles: ['referee'] },
  scorer: { tournamentId: 1, roles: ['scoring'] },
  /** Asks by phone. */
  desk: { tournamentId: 1, roles: ['greffe'] },
  organizer: { tournamentId: 1, roles: ['organizer'] },
  /** Organises every competition. */
  everywhere: { tournamentId: 0, roles: ['organizer'] },
  owner: undefined,
}
export type Person = keyof typeof PEOPLE
export const everybody = Object.keys(PEOPLE) as Person[]

/** Each person is signed in already. */
const teamSessions: BrowserSessions = {
  cookie: 'marwen_session',
  formerCookies: [],
  read: async (login) => ({ AUTH_User: login, AUTH_Pwd: login, AUTH_ENABLE: 1, AUTH_ROOT: 0, tenant: 'default' }),
  write: async () => {},
  remove: async () => {},
}

/** Two competitions with an entry each, 11 and 21, and the people. Answers the headers with which each of them asks. */
export function useTeam(db: Database) {
  const phones = new Map<Person, string>()

  beforeEach(async () => {
    const ids = [1, 2]
    await db.transaction([
      ...insertRows(
        'Tournament',
        ids.map((ToId) => rowOf(Tournament, { ToId, ToCode: `TEST${ToId}` })),
      ),
      ...insertRows(
        'Entries',
        ids.map((EnTournament) => rowOf(Entries, { EnId: 10 * EnTournament + 1, EnTournament })),
      ),
    ])
    for (const person of everybody.filter((one) => one !== 'stranger')) {
      const AclUsAuthAdmin = Number(person === 'owner')
      await createAccountsStore(db).create(person, { AclUsPwd: person, AclUsAuthAdmin }, [])
      const roles = PEOPLE[person]
      if (roles) await createRolesStore(db).set({ user: person, ...roles, by: 'owner' })
    }
    const tokens = createAppTokensStore(db)
    for (const person of ['desk', 'unpaired'] as const) phones.set(person, (await tokens.issue(person, '')).token)
    await tokens.revokeUser('unpaired')
  })

  return (person: Person): Record<string, string> => {
    if (person === 'stranger') return {}
    const token = phones.get(person)
    return token ? { Authorization: `Bearer ${token}` } : { Cookie: `marwen_session=${person}` }
  }
}

/** The web server over the database, as the people ask it. */
export function useTeamServer(db: Database, options: ServerOptions = {}) {
  const server = useWebServer(db, { sessions: teamSessions, ...options })
  const headersOf = useTeam(db)
  return {
    server,
    headersOf,
    /** Answers the data, or the error of a refusal; `request` is "GET /path". */
    async ask(person: Person, request: string, body?: unknown, headers: Record<string, string> = {}) {
      const [method = '', path = ''] = request.split(' ')
      const { ok, data, error } = await server.send(method, path, body, { ...headersOf(person), ...headers })
      return ok ? data : error
    },
  }
}
