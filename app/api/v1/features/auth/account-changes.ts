import type { Database } from '../../../../core/db/database'
import { codedError } from '../../../../core/errors'
import { createAccountLinks } from './account-links.store'
import { ACCOUNTS_LOCK, createAccountsStore } from './accounts.store'

// What is kept by an account's login elsewhere follows it here, in the transaction of the caller.

export async function renameAccount(db: Database, login: string, newLogin: string) {
  await createAccountsStore(db).rename(login, newLogin)
  await createAccountLinks(db).rename(login, newLogin)
}

export async function deleteAccount(db: Database, login: string) {
  await createAccountsStore(db).remove(login)
  await createAccountLinks(db).forget(login)
}

export const lastAdministrator = () =>
  codedError('LAST_ADMIN', 'This is the last administrator: make somebody else one first.', { status: 409 })

/** Changes accounts, and undoes it where no enabled administrator would be left. */
export const changeAccounts = <T>(db: Database, work: (db: Database) => Promise<T>): Promise<T> =>
  db.exclusive(async (own) => {
    const result = await work(own)
    if (!(await createAccountsStore(own).enabledAdminCount())) throw lastAdministrator()
    return result
  }, ACCOUNTS_LOCK)
