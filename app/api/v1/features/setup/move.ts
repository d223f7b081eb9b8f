import type { Database } from '../../../../core/db/database'
import type { AclUsersRow } from '../../../../core/db/schema'
import type { DatabaseState } from '../../../../core/server-setup'
import type { TenantConnection } from '../../config/config'
import { withAccountTables } from '../../lib/account-tables'
import { textOf } from '../../lib/body'
import type { ApiRequest } from '../../lib/request'
import { createAccountsStore } from '../auth/accounts.store'
import { signInAs } from '../auth/session'
import { checkPassword } from '../auth/sign-in'
import { chooseDatabase, inputOf, type Refusal } from './database-choice'
import { bringWayIn, keepShut, readWayIn } from './way-in'

/** Whether the session of an administrator holds in another database, too: in a copy, or behind another connection. */
async function isSignedInThere(db: Database, owner?: AclUsersRow) {
  const same = owner && (await createAccountsStore(db).find(owner.AclUsUser))
  return Boolean(same?.AclUsEnabled && same.AclUsAuthAdmin && same.AclUsPwd === owner?.AclUsPwd)
}

interface Move {
  /** In place of the one that the request describes. */
  connection?: TenantConnection
  /** An administrator of the other database. */
  login?: string
  password?: string
}

/**
 * Moves the server to another database. Who moves it stays its owner: by his own account where the other one has no
 * administrator, else as the administrator there whose password he knows.
 */
export async function moveTo(request: ApiRequest, { connection, login, password }: Move) {
  const wayIn = await readWayIn(request)
  let successor: AclUsersRow | undefined

  async function prepare(target: Database, state: DatabaseState): Promise<Refusal | undefined> {
    const db = withAccountTables(target)
    if (!(await createAccountsStore(db).enabledAdminCount())) return void (await bringWayIn(db, wayIn))
    if (await isSignedInThere(db, wayIn.owner)) return void (await keepShut(db, wayIn))
    if (!login || !password) return { ok: false, error: 'needsAdministrator', state }
    successor = await checkPassword({ tenantDb: db, address: request.address }, login, password)
    if (!successor?.AclUsAuthAdmin) return { ok: false, error: 'unknownAdministrator', state }
    await keepShut(db, wayIn)
  }
  const answer = await chooseDatabase(request, { connection, prepare })
  if (answer.ok && successor) await signInAs(request, successor)
  return answer
}

export function moveServer(request: ApiRequest) {
  const { login, password } = inputOf(request)
  return moveTo(request, { login: textOf(login).trim(), password: textOf(password) })
}
