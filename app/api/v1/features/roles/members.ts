/*
 * Joins the people who have roles on a competition to their accounts, paired devices and judge
 * entries, and ends a device's pairing. `listTeam` works out for each member whether the caller
 * may unpair, and `unpair` builds that same list again, so the answer shown and the answer
 * enforced come from one rule.
 */
import { grantsAny } from '../../../../core/engine/access/access-rules'
import type { TeamMember } from '../../../../core/engine/access/organiser-team.operations'
import { ASSIGNABLE_ROLES } from '../../../../core/engine/access/roles'
import type { Account } from '../../../../core/engine/access/sign-in-state'
import { tournamentCode } from '../../../../core/engine/tournaments/tournament-code'
import { ownerRequired, requireCaller } from '../../access/caller'
import type { ApiRequest } from '../../lib/request'
import { createAccountsStore } from '../auth/accounts.store'
import { createAppTokensStore, deviceNotFound } from '../pairing/app-tokens.store'
import { judgesOf } from './officials'
import { mayDo } from './permissions'
import { createRolesStore } from './roles.store'

/** Tells whose devices may be unpaired: whoever has roles elsewhere is the business of those who gave them, too. */
async function createUnpairing(request: ApiRequest) {
  const { isOwner } = await requireCaller(request)
  const held = await createRolesStore(request.tenantDb).allAssignments()
  // Keeps promises rather than results: members are handled concurrently, and those with roles on
  // the same competition share one `mayDo` call.
  const managed = new Map<number, Promise<boolean>>()
  const isManaged = (tournamentId: number) => {
    const known = managed.get(tournamentId) ?? mayDo(request, 'team.manage', tournamentId)
    managed.set(tournamentId, known)
    return known
  }
  return async ({ user, authAdmin }: Account) => {
    // The owner may unpair for everybody, and the devices of an `authAdmin` account are left to
    // the owner alone.
    if (isOwner || authAdmin) return isOwner
    const scopes = held.filter((assignment) => assignment.user === user).map(({ tournamentId }) => tournamentId)
    // The caller must manage every competition where the person has roles. With roles on 3 and 7
    // and a caller who manages only 3, the answers are true and false, so the result is false.
    return (await Promise.all(scopes.map(isManaged))).every(Boolean)
  }
}

/** The people of a competition with their paired devices. */
export async function listTeam(request: ApiRequest, tournamentId: number) {
  const { tenantDb } = request
  const people = await createRolesStore(tenantDb).listForTournament(tournamentId)
  const devices = await createAppTokensStore(tenantDb).listTokens()
  const accounts = await createAccountsStore(tenantDb).listUsers()
  const judges = await judgesOf(tenantDb, tournamentId)
  const code = (await tournamentCode(tenantDb, tournamentId)) ?? ''
  const isInTeam = ({ user }: Account) => people.some((person) => person.user === user)
  // Enabled accounts outside the team whose own rules still grant something on this competition.
  // Only their number is answered, not who they are.
  const others = accounts.filter(
    (account) => account.enabled && !account.authAdmin && !isInTeam(account) && grantsAny(account.rules, code),
  )
  const mayUnpair = await createUnpairing(request)
  // A person without an account is still listed, as not enabled and not unpairable. The keys of
  // `judges` are upper case, hence the conversion before the lookup.
  const members = people.map(async (person): Promise<TeamMember> => {
    const account = accounts.find(({ user }) => user === person.user)
    return {
      ...person,
      devices: devices.filter(({ user }) => user === person.user),
      enabled: account?.enabled ?? false,
      isJudge: judges.has(person.user.toUpperCase()),
      mayUnpair: account !== undefined && (await mayUnpair(account)),
    }
  })
  return { items: await Promise.all(members), roles: ASSIGNABLE_ROLES, others: others.length }
}

/** Ends the pairing of a device that somebody on the competition's team works with. */
export async function unpair(request: ApiRequest, tournamentId: number, device: string) {
  const { items } = await listTeam(request, tournamentId)
  // Searches this team's devices only, so a device of somebody outside the team is answered as not
  // found.
  const holder = items.find(({ devices }) => devices.some(({ id }) => id === device))
  if (!holder) throw deviceNotFound()
  if (!holder.mayUnpair) throw ownerRequired()
  await createAppTokensStore(request.tenantDb).unpair(device)
  return { ok: true as const }
}
