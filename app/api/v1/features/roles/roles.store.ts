import { groupBy } from '../../../../core/collections'
import type { Database, SqlValue, Statement } from '../../../../core/db/database'
import { currentSqlDateTime } from '../../../../core/db/date-time'
import type { ModulesParametersRow } from '../../../../core/db/schema'
import { deleteRows, updateRows, upsertRow } from '../../../../core/db/statements'
import {
  assignableRoles,
  normalizeRoles,
  type RoleId,
  rolesForTournament,
  rulesOfPerson,
  shippedMatrix,
} from '../../../../core/engine/access/roles'
import type { RoleAssignment } from '../../../../core/engine/access/sign-in-state'
import { decodeModuleParam } from '../../../../core/engine/settings/module-params'
import { tournamentCode } from '../../../../core/engine/tournaments/tournament-code'
import { codedError } from '../../../../core/errors'
import { ACCOUNTS_LOCK, createAccountsStore } from '../auth/accounts.store'
import { createAppTokensStore } from '../pairing/app-tokens.store'
import { readLegacyTeam } from './legacy-team'
import { type GridChanges, matrixWith } from './role-grid'

interface StoredAssignment extends RoleAssignment {
  /** The login. */
  user: string
  roles: RoleId[]
  /** The person's name as it came with the roles. */
  name: string
  /** Who gave them: a login, or the step that did. */
  by: string
  at: string
  /** `officials` where they came with the list of judges alone. */
  source: string
}

type NewAssignment = Pick<StoredAssignment, 'user' | 'tournamentId' | 'by'> &
  Partial<Pick<StoredAssignment, 'chief' | 'name' | 'source'>> & { roles: readonly string[] }

const MODULE = 'MarwenRoles'
const ROLE = 'role.'
const CHANGES = 'matrix'
const MIGRATED = 'migrated.mwappteam'

function assignmentOf({ MpParameter, MpTournament, MpValue }: ModulesParametersRow): StoredAssignment {
  const stored = decodeModuleParam(MpValue) as Partial<StoredAssignment>
  return {
    user: MpParameter.slice(ROLE.length),
    tournamentId: MpTournament,
    roles: normalizeRoles(shippedMatrix, stored.roles ?? []),
    chief: stored.chief ?? false,
    name: stored.name ?? '',
    by: stored.by ?? '',
    at: stored.at ?? '',
    source: stored.source ?? '',
  }
}

export const tournamentNotFound = () => codedError('TOURNAMENT_NOT_FOUND', 'Compétition introuvable.', { status: 404 })

/** Who has which roles on which competition. Every change rewrites the access rules of the people concerned. */
export function createRolesStore(db: Database) {
  const accounts = createAccountsStore(db)

  const write = (parameter: string, tournamentId: number, value: string): Statement =>
    upsertRow(
      db.dialect,
      'ModulesParameters',
      { MpModule: MODULE, MpParameter: parameter, MpTournament: tournamentId, MpValue: value },
      ['MpModule', 'MpParameter', 'MpTournament'],
    )

  const writeAssignment = ({ user, tournamentId, roles, chief = false, name = '', by, source }: NewAssignment) =>
    write(ROLE + user, tournamentId, JSON.stringify({ roles, chief, name, by, at: currentSqlDateTime(), source }))

  const remove = (key: Partial<ModulesParametersRow>) => deleteRows('ModulesParameters', { MpModule: MODULE, ...key })

  const read = (condition: string, params: readonly SqlValue[] = []) =>
    db.query<ModulesParametersRow>(
      `SELECT * FROM ModulesParameters WHERE MpModule = '${MODULE}' AND (${condition}) ORDER BY MpParameter, MpTournament`,
      params,
    )

  /** What is stored for the people, even where no role is left. */
  async function readAssignments(condition: string, params?: readonly SqlValue[]): Promise<StoredAssignment[]> {
    const rows = await read(`MpParameter = '${MIGRATED}' OR (MpParameter LIKE '${ROLE}%' AND ${condition})`, params)
    const assignments = rows.filter(({ MpParameter }) => MpParameter !== MIGRATED)
    if (assignments.length < rows.length) return assignments.map(assignmentOf)
    await copyLegacyTeam()
    return readAssignments(condition, params)
  }

  async function copyLegacyTeam() {
    const known = (await read('MpTournament = 0')).map(({ MpParameter }) => MpParameter)
    const added = (await readLegacyTeam(db)).filter(({ user }) => !known.includes(ROLE + user))
    await db.transaction([
      ...added.map(({ user, roles }) =>
        writeAssignment({ user, tournamentId: 0, roles: normalizeRoles(shippedMatrix, roles), by: 'migration' }),
      ),
      write(MIGRATED, 0, '1'),
    ])
  }

  const rowsOf = (user: string) => readAssignments('MpParameter = ?', [ROLE + user])

  /** The roles of a person: those for every competition first. */
  const assignmentsFor = async (user: string) => (await rowsOf(user)).filter(({ roles }) => roles.length)

  const managedUsernames = async () => [...new Set((await readAssignments('TRUE')).map(({ user }) => user))]

  const usersOn = async (tournamentId: number) =>
    (await readAssignments('MpTournament = ?', [tournamentId])).map(({ user }) => user)

  async function gridChanges(): Promise<GridChanges> {
    const [row] = await read(`MpParameter = '${CHANGES}'`)
    return row ? JSON.parse(row.MpValue).roles : {}
  }

  /** The rights of each role as the owner changed them. */
  const matrix = async () => matrixWith(await gridChanges())

  /** Rewrites the access rules of people from their roles. */
  async function syncAcl(...users: string[]) {
    const inForce = await matrix()
    const codes = new Map<number, string>()
    for (const user of users) {
      const assignments = await assignmentsFor(user)
      for (const { tournamentId } of assignments) {
        if (!codes.has(tournamentId)) codes.set(tournamentId, (await tournamentCode(db, tournamentId)) ?? '')
      }
      await accounts.replaceRulesForRoles(user, rulesOfPerson(inForce, assignments, codes))
    }
  }

  /** Makes a change together with the access rules that follow from it: those of one person, or of all. */
  const change = (statement: Statement, user?: string) =>
    db.exclusive(async (db) => {
      await db.transaction([statement])
      const roles = createRolesStore(db)
      await roles.syncAcl(...(user === undefined ? await roles.managedUsernames() : [user]))
    }, ACCOUNTS_LOCK)

  /** Invitations that were made before give nobody back what is withdrawn now. */
  async function endOutdatedInvitations({ user, tournamentId, roles, chief }: NewAssignment) {
    const held = (await assignmentsFor(user)).find((assignment) => assignment.tournamentId === tournamentId)
    const withdrawn = held?.roles.filter((role) => !roles.includes(role)) ?? []
    const isOver = !roles.length
    const losesLead = held?.chief === true && !chief
    await createAppTokensStore(db).barFrom(
      user,
      (made) =>
        made.tournamentId === tournamentId &&
        (isOver || (losesLead && made.chief) || made.roles.some((role) => withdrawn.includes(role))),
    )
  }

  return {
    matrix,
    gridChanges,
    assignmentsFor,
    allAssignments: () => readAssignments('TRUE'),
    managedUsernames,
    syncAcl,

    /** Whether the person's access rules follow from roles. */
    isManaged: async (user: string) => (await rowsOf(user)).length > 0,

    /** Everyone with a role on the competition, those for every competition included. */
    async listForTournament(tournamentId: number) {
      const rows = await readAssignments('MpTournament IN (0, ?)', [tournamentId])
      const people = groupBy(
        rows.filter(({ roles }) => roles.length),
        ({ user }) => user,
      )
      return [...people].map(([user, assignments]) => ({
        user,
        name: assignments.findLast(({ name }) => name)?.name ?? user,
        assignments,
        ...rolesForTournament(assignments, tournamentId),
      }))
    },

    /** Gives a person the roles on one competition, or on all (0), in place of those held there. */
    async set({ roles, chief, ...assignment }: NewAssignment): Promise<StoredAssignment | undefined> {
      const { user, tournamentId } = assignment
      if (tournamentId && (await tournamentCode(db, tournamentId)) === undefined) throw tournamentNotFound()
      const given = assignableRoles(shippedMatrix, roles)
      const next = { ...assignment, roles: given, chief: chief && given.includes('referee') }
      await endOutdatedInvitations(next)
      await change(
        given.length ? writeAssignment(next) : remove({ MpParameter: ROLE + user, MpTournament: tournamentId }),
        user,
      )
      return (await assignmentsFor(user)).find((stored) => stored.tournamentId === tournamentId)
    },

    /** Keeps a person among those whose access follows from roles, without any. */
    markManagedWithoutRole: (user: string, name: string, by: string) =>
      change(writeAssignment({ user, tournamentId: 0, roles: [], name, by }), user),

    /** Forgets the roles of an account that is deleted. */
    async forget(user: string) {
      await db.transaction([remove({ MpParameter: ROLE + user })])
    },

    /** Gives the roles of an account to its new login. */
    async rename(user: string, login: string) {
      const key = { MpModule: MODULE, MpParameter: ROLE + user }
      await db.transaction([updateRows('ModulesParameters', { MpParameter: ROLE + login }, key)])
    },

    /** Rewrites the access rules of those with a role on the competition. */
    syncTournament: async (tournamentId: number) => syncAcl(...(await usersOn(tournamentId))),

    async forgetTournament(tournamentId: number) {
      const users = await usersOn(tournamentId)
      await db.transaction(users.map((user) => remove({ MpParameter: ROLE + user, MpTournament: tournamentId })))
      await syncAcl(...users)
    },

    /** Stores the rights that the owner changed; with none, every role has the shipped ones again. */
    async saveGrid(changes: GridChanges, by: string) {
      const value = JSON.stringify({ roles: changes, by, at: currentSqlDateTime() })
      await change(Object.keys(changes).length ? write(CHANGES, 0, value) : remove({ MpParameter: CHANGES }))
    },
  }
}
