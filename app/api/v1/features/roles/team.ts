import { ASSIGNABLE_ROLES, assignableRoles, rolesNamed, shippedMatrix } from '../../../../core/engine/access/roles'
import { requireSeen } from '../../../../core/engine/operations/seen'
import { codedError } from '../../../../core/errors'
import { recordOf } from '../../../../core/records'
import { requireCaller } from '../../access/caller'
import { textOf, textsOf } from '../../lib/body'
import type { ApiRequest } from '../../lib/request'
import { createAppTokensStore } from '../app/app-tokens.store'
import { timeIn } from '../app/device-records.store'
import { ACCOUNTS_LOCK, createAccountsStore } from '../auth/accounts.store'
import { requireAdminWhileOpen } from '../auth/user-administration'
import { createTeamAccount, fittingName, hasOtherRights, loginOf } from './people'
import { mayDo } from './permissions'
import { createRolesStore, tournamentNotFound } from './roles.store'

/** How long a personal invitation outlasts the start of the competition's last day. */
const INVITATION_SECONDS = 48 * 3600

const unknownRole = (message: string) => codedError('UNKNOWN_ROLE', message, { status: 400, allowed: ASSIGNABLE_ROLES })

/** Lets those pass who manage the competition's team. */
export async function requireTeamManager(request: ApiRequest, tournamentId: number) {
  await requireCaller(request)
  await requireAdminWhileOpen(request)
  if (await mayDo(request, 'team.manage', tournamentId)) return
  throw codedError('TEAM_MANAGE_FORBIDDEN', 'Seul un organisateur de cette compétition peut gérer son équipe.', {
    status: 403,
  })
}

const invalidLicence = () => codedError('INVALID_LICENCE', 'Numéro de licence invalide.', { status: 400 })

const unmanaged = () =>
  codedError(
    'UNMANAGED_ACCOUNT',
    "Ce compte a des droits écrits à la main : le propriétaire doit d'abord le convertir en rôles.",
    { status: 409 },
  )

/** Gives a person the roles that were sent, on one competition or on all (0). Only the owner converts other rights. */
export async function assignRoles(request: ApiRequest, tournamentId: number, typed: string) {
  const { roles: sent, chief, name: sentName, adopt, was } = request.body
  const caller = await requireCaller(request)
  const roles = textsOf(sent)
  if (roles.includes('owner')) {
    throw codedError(
      'OWNER_NOT_ASSIGNABLE',
      "Le rôle propriétaire se donne depuis les utilisateurs de l'installation.",
      { status: 400 },
    )
  }
  if (roles.some((role) => !rolesNamed(shippedMatrix, role.trim()))) throw unknownRole('Rôle inconnu.')
  const name = fittingName(sentName)

  return request.tenantDb.exclusive(async (db) => {
    const found = await createAccountsStore(db).findTyped(typed)
    if (found && !(caller.isOwner && adopt === true) && (await hasOtherRights(db, found))) throw unmanaged()
    const user = found?.AclUsUser ?? loginOf(typed)
    if (!user) throw invalidLicence()
    if (!found) await createTeamAccount(db, user, name)
    const store = createRolesStore(db)
    const given = assignableRoles(shippedMatrix, roles)
    const next = { roles: given, chief: chief === true && given.includes('referee') }
    const held = (await store.assignmentsFor(user)).find((assignment) => assignment.tournamentId === tournamentId)
    requireSeen({ roles: held?.roles ?? [], chief: held?.chief ?? false }, { ...next, was: recordOf(was) })
    const assignment = { user, tournamentId, ...next, name, by: caller.user }
    return (await store.set(assignment)) ?? { user, tournamentId, roles: [] }
  }, ACCOUNTS_LOCK)
}

export async function removeRoles(request: ApiRequest, tournamentId: number, typed: string) {
  const { user: by } = await requireCaller(request)
  return request.tenantDb.exclusive(async (db) => {
    const account = await createAccountsStore(db).findTyped(typed)
    if (!account && !loginOf(typed)) throw invalidLicence()
    if (!account) throw codedError('USER_NOT_FOUND', 'Aucun compte pour cette licence.', { status: 404 })
    if (await hasOtherRights(db, account)) throw unmanaged()
    const user = account.AclUsUser
    await createRolesStore(db).set({ user, tournamentId, roles: [], by })
    return { user, tournamentId, roles: [] }
  }, ACCOUNTS_LOCK)
}

/** The people of a competition with their paired devices. */
export async function listTeam({ tenantDb }: ApiRequest, tournamentId: number) {
  const people = await createRolesStore(tenantDb).listForTournament(tournamentId)
  const devices = await createAppTokensStore(tenantDb).listTokens()
  const accounts = await createAccountsStore(tenantDb).listUsers()
  return {
    items: people.map((person) => ({
      ...person,
      devices: devices.filter(({ user }) => user === person.user),
      enabled: accounts.some(({ user, enabled }) => user === person.user && enabled),
    })),
    roles: ASSIGNABLE_ROLES,
  }
}

/** A code that gives roles to all who scan it within minutes, or to one person until the competition is over. */
export async function invite(request: ApiRequest, tournamentId: number) {
  const { roles: sent, chief, licence: typed } = request.body
  const { user: by } = await requireCaller(request)
  const [tournament] = await request.tenantDb.query<{ ToWhenTo: string }>(
    "SELECT ToWhenTo FROM Tournament WHERE ToId = ? AND ToCode <> ''",
    [tournamentId],
  )
  if (!tournament) throw tournamentNotFound()
  const roles = assignableRoles(shippedMatrix, textsOf(sent))
  if (!roles.length) throw unknownRole('Choisissez au moins un rôle.')

  const account = typed ? await createAccountsStore(request.tenantDb).findTyped(textOf(typed)) : undefined
  const licence = typed ? (account?.AclUsUser ?? loginOf(textOf(typed))) : ''
  if (licence === undefined) throw invalidLicence()
  const untilLastDay = (Date.parse(`${tournament.ToWhenTo}T00:00:00`) - Date.now()) / 1000
  return createAppTokensStore(request.tenantDb).createInvitation({
    tournamentId,
    roles,
    chief: chief === true && roles.includes('referee'),
    by,
    ...(licence && { licence, expiresAt: timeIn(Math.max(untilLastDay || 0, 0) + INVITATION_SECONDS) }),
  })
}
