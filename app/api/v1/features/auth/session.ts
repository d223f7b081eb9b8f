import type { AclUsersRow } from '../../../../core/db/schema'
import type { ApiRequest } from '../../lib/request'
import type { SessionEntries } from '../../lib/sessions'
import { createAccountsStore } from './accounts.store'

const entriesOf = (account: AclUsersRow): SessionEntries => ({
  AUTH_User: account.AclUsUser,
  AUTH_Pwd: account.AclUsPwd,
  AUTH_ENABLE: 1,
  AUTH_ROOT: account.AclUsAuthAdmin ? 1 : 0,
})

export const signInAs = ({ session }: ApiRequest, account: AclUsersRow) => session.start(entriesOf(account))

/** Keeps the session signed in to its account, whose login or password has just changed. */
export const refreshSession = ({ session }: ApiRequest, account: AclUsersRow) => session.update(entriesOf(account))

/** The account under which the request runs. A changed password and a disabled account end their sessions. */
export async function currentAccount({ session, tenantDb }: ApiRequest): Promise<AclUsersRow | undefined> {
  const entries = await session.read()
  const account = entries && (await createAccountsStore(tenantDb).find(entries.AUTH_User))
  return account?.AclUsEnabled && account.AclUsPwd === entries?.AUTH_Pwd ? account : undefined
}

/** The login under which the request runs, empty for a stranger. */
export const sessionUsername = async (request: ApiRequest) => (await currentAccount(request))?.AclUsUser ?? ''
