import type { Database } from '../../../../core/db/database'
import type { AclUsersRow } from '../../../../core/db/schema'
import { textOf } from '../../lib/body'
import type { ApiRequest } from '../../lib/request'
import { createAccountLinksStore } from './account-links.store'
import { ACCOUNTS_LOCK, createAccountsStore } from './accounts.store'
import { fetchArcherProfile, fetchIdentity, type Identity } from './marwen-account'
import { invalid, refusal } from './refusals'

const EMAIL = /^[^\s@]+@[^\s@]+\.[^\s@]+$/

/** The access token that a page got from Marwen's account server. */
export function readAccessToken(value: unknown): string {
  const token = textOf(value).trim()
  if (!/^[!-~]+$/.test(token)) throw invalid('Missing Marwen access token.')
  return token
}

/** Links the account to the identity that its holder has proved. */
export async function linkOwnIdentity(db: Database, login: string, sub: string) {
  const links = createAccountLinksStore(db)
  const linked = await links.loginOf(sub)
  if (linked && linked !== login) {
    throw refusal('This Marwen account is already linked to a different local account.', 'MARWEN_ACCOUNT_TAKEN')
  }
  await links.replace(login, sub)
}

/** Links them, unless the identity has another account or the account another identity. */
export const linkMarwenIdentity = (db: Database, login: string, sub: string) =>
  db.exclusive(async (db) => {
    const links = createAccountLinksStore(db)
    if ((await links.loginOf(sub)) || (await links.isLinked(login))) return
    await links.replace(login, sub)
  }, ACCOUNTS_LOCK)

/** Who holds the access token, with the local account that is linked to that person already. */
export async function marwenIdentity({ tenantDb, log }: ApiRequest, accessToken: string) {
  const { sub, email } = await fetchIdentity(accessToken)
  const profile = await fetchArcherProfile(accessToken, log)
  return {
    sub,
    email,
    licence: profile?.licence ?? '',
    name: profile?.name ?? '',
    user: (await createAccountLinksStore(tenantDb).loginOf(sub)) ?? null,
  }
}

/** The enabled account that the holder of the access token signs in to. */
export async function resolveMarwenUser(request: ApiRequest, accessToken: string): Promise<AclUsersRow | undefined> {
  const identity = await fetchIdentity(accessToken)
  const links = createAccountLinksStore(request.tenantDb)
  if (!(await links.loginOf(identity.sub))) {
    const namesake = await findNamesake(request, identity, accessToken)
    if (namesake) await linkMarwenIdentity(request.tenantDb, namesake.AclUsUser, identity.sub)
  }
  const login = await links.loginOf(identity.sub)
  const account = login === undefined ? undefined : await createAccountsStore(request.tenantDb).find(login)
  return account?.AclUsEnabled ? account : undefined
}

/** The free account that bears the person's verified address or licence number as its login. */
async function findNamesake({ tenantDb, log }: ApiRequest, identity: Identity, accessToken: string) {
  const accounts = createAccountsStore(tenantDb)
  const links = createAccountLinksStore(tenantDb)
  const isFree = async (account?: AclUsersRow) => account?.AclUsEnabled && !(await links.isLinked(account.AclUsUser))

  const address = identity.email.trim()
  const byAddress = identity.emailVerified && EMAIL.test(address) ? await accounts.find(address) : undefined
  if (await isFree(byAddress)) return byAddress

  const profile = await fetchArcherProfile(accessToken, log)
  const byLicence = profile && (await accounts.find(profile.licence))
  // Anybody can write another's licence number into a profile: no administrator is found by it.
  if (!byLicence?.AclUsAuthAdmin && (await isFree(byLicence))) return byLicence
}
