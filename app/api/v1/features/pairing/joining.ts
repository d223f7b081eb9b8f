/*
 * Exchanges an invitation code and an access token for roles on a competition and a device token.
 * `join` checks the code, the identity and the licence first, then takes the accounts lock, under
 * which `accountFor` finds or creates the account and `giveRoles` adds the roles. Refusals are
 * thrown as coded errors, and those of `accountFor` come before it creates or links an account.
 */
import type { Database } from '../../../../core/db/database'
import { tournamentCode } from '../../../../core/engine/tournaments/tournament-code'
import { codedError } from '../../../../core/errors'
import { textOf } from '../../lib/body'
import type { ApiRequest } from '../../lib/request'
import { createAccountLinksStore } from '../auth/account-links.store'
import { ACCOUNTS_LOCK, createAccountsStore } from '../auth/accounts.store'
import { linkMarwenIdentity, marwenIdentity } from '../auth/marwen-identity'
import { createTeamAccount, fittingName, hasOtherRights, loginOf } from '../roles/people'
import { createRolesStore } from '../roles/roles.store'
import { createAppTokensStore, isSameLogin } from './app-tokens.store'
import type { InvitationRecord } from './device-records'
import { accountDisabled, askMarwen, issueToken, noLinkedAccount } from './pairing'

type Identity = Awaited<ReturnType<typeof marwenIdentity>>

const invitationInvalid = () =>
  codedError(
    'INVITATION_INVALID',
    "Invitation inconnue ou expirée. Demandez à l'organisateur d'afficher un nouveau QR code.",
    { status: 400 },
  )

/** Takes whoever holds a Marwen account into the team of a competition, and pairs the phone that asks. */
export async function join(request: ApiRequest) {
  const code = textOf(request.body.code)
  const invitation = await createAppTokensStore(request.tenantDb).useInvitation(code)
  if (!invitation) throw invitationInvalid()
  const identity = await askMarwen(
    'Compte Marwen injoignable depuis ce serveur.',
    marwenIdentity(request, textOf(request.body.accessToken).trim()),
  )
  const licence = loginOf(identity.licence)
  // A login already known for the identity wins over the licence in the profile; with neither,
  // there is nothing to name an account by.
  const login = identity.user ?? licence
  if (!login) {
    throw codedError(
      'LICENCE_REQUIRED',
      'Ajoutez votre numéro de licence à votre profil Marwen pour rejoindre une compétition.',
      { status: 409 },
    )
  }
  // Either name may match, since the login can differ from the licence. An invitation with an
  // empty licence is open to all, which the next condition lets through.
  const isMeant = [licence ?? '', login].some((one) => isSameLogin(one, invitation.licence))
  if (invitation.licence && !isMeant) {
    throw codedError(
      'INVITATION_NOT_FOR_YOU',
      'Cette invitation est nominative : elle est réservée à une autre licence.',
      { status: 403 },
    )
  }
  // Two joins at once take turns here, so the second finds the account that the first created.
  const user = await request.tenantDb.exclusive(async (db) => {
    // The account server took its time, in which somebody may have been removed.
    if (!(await createAppTokensStore(db).holds(code, login))) throw invitationInvalid()
    const user = await accountFor(db, login, identity)
    await giveRoles(db, user, identity, invitation)
    return user
  }, ACCOUNTS_LOCK)
  const { tournamentId: id } = invitation
  return { ...(await issueToken(request, user)), tournament: { id, code: await tournamentCode(request.tenantDb, id) } }
}

/** The account of the person, who proves an identity but only claims a licence. */
async function accountFor(db: Database, login: string, { sub, user, name }: Identity): Promise<string> {
  const found = await createAccountsStore(db).find(login)
  // Without a known login, the match rests on the licence alone: that opens neither an
  // administrator's account nor one already linked.
  if (found && !user && (found.AclUsAuthAdmin || (await createAccountLinksStore(db).isLinked(found.AclUsUser)))) {
    throw noLinkedAccount()
  }
  if (found && !found.AclUsAuthAdmin && (await hasOtherRights(db, found))) {
    throw codedError(
      'UNMANAGED_ACCOUNT',
      'Votre compte sur ce Marwen a des droits écrits à la main : demandez au propriétaire de le convertir en rôles.',
      { status: 409 },
    )
  }
  const isShut = found && !found.AclUsAuthAdmin && !found.AclUsEnabled
  // `readmit` uses up the mark that it finds, so it stands after the other refusals. An account
  // disabled without that mark stays shut.
  if (isShut && !(await createAppTokensStore(db).readmit(found.AclUsUser))) throw accountDisabled()
  const { AclUsUser } = found ?? (await createTeamAccount(db, login, fittingName(name)))
  await linkMarwenIdentity(db, AclUsUser, sub)
  return AclUsUser
}

/** Adds the invitation's roles to those that the person has on the competition. */
async function giveRoles(db: Database, user: string, { name }: Identity, invitation: InvitationRecord) {
  const accounts = createAccountsStore(db)
  if (await accounts.isAuthAdmin(user)) return
  await accounts.setUserEnabled(user, true)
  const { tournamentId, by } = invitation
  const store = createRolesStore(db)
  const held = (await store.assignmentsFor(user)).find((assignment) => assignment.tournamentId === tournamentId)
  // An invitation can make somebody chief but never takes it away.
  const chief = invitation.chief || held?.chief === true
  // Somebody who is chief with roles A and B, invited to A without chief, keeps chief, and nothing
  // is written. With role C invited, A, B and C are passed on together.
  const isKnown = held && held.chief === chief && invitation.roles.every((role) => held.roles.includes(role))
  if (isKnown) return
  const roles = [...(held?.roles ?? []), ...invitation.roles]
  await store.set({ user, tournamentId, roles, chief, name: fittingName(name) || user, by })
}
