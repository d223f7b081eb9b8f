import type { Database } from '../../../../core/db/database'
import { folded } from '../../../../core/db/folded'
import { codedError } from '../../../../core/errors'
import { createAppTokensStore } from '../pairing/app-tokens.store'
import { createRolesStore } from '../roles/roles.store'
import { createAccountLinksStore } from './account-links.store'
import { ACCOUNTS_LOCK, createAccountsStore } from './accounts.store'
import { createSignInSettingsStore } from './sign-in-settings.store'

/** Changes a login and, in the caller's transaction, all that is kept by it. */
export async function renameAccount(db: Database, login: string, newLogin: string) {
  if (folded(login) !== folded(newLogin)) await deleteAccount(db, newLogin)
  await createAccountsStore(db).rename(login, newLogin)
  await createAccountLinksStore(db).rename(login, newLogin)
  await createRolesStore(db).rename(login, newLogin)
  await createAppTokensStore(db).rename(login, newLogin)
  const settings = createSignInSettingsStore(db)
  if ((await settings.read()).recovery === login) await settings.write('recovery', newLogin)
}

/**
 * Deletes an account and, in the caller's transaction, all that is kept by its login. Ianseo's own pages delete the
 * account alone: whoever gets a login next must not inherit the rest.
 */
export async function deleteAccount(db: Database, login: string) {
  await createAccountsStore(db).remove(login)
  await createAccountLinksStore(db).forget(login)
  await createRolesStore(db).forget(login)
  const tokens = createAppTokensStore(db)
  await tokens.revokeUser(login)
  await tokens.readmit(login)
}

export const lastAdministrator = () =>
  codedError('LAST_ADMIN', 'This is the last administrator: make somebody else one first.', { status: 409 })

/** Changes accounts, and undoes it where no enabled administrator would be left. */
export const changeAccounts = <T>(db: Database, work: (db: Database) => Promise<T>): Promise<T> =>
  db.exclusive(async (db) => {
    const result = await work(db)
    if (!(await createAccountsStore(db).enabledAdminCount())) throw lastAdministrator()
    return result
  }, ACCOUNTS_LOCK)
