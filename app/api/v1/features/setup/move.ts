import type { Database } from '../../../../core/db/database'
import type { AclUsersRow } from '../../../../core/db/schema'
import { withAccountTables } from '../../lib/account-tables'
import { textOf } from '../../lib/body'
import type { ApiRequest } from '../../lib/request'
import { createAccountsStore } from '../auth/accounts.store'
import { signInAs } from '../auth/session'
import { checkPassword } from '../auth/sign-in'
import { createSignInSettingsStore } from '../auth/sign-in-settings.store'
import { chooseDatabase, inputOf } from './database-choice'
import { bringWayIn, readWayIn } from './way-in'

/** Whether the session of an administrator holds in another database, too: in a copy, or behind another connection. */
async function isSignedInThere(db: Database, owner?: AclUsersRow) {
  const same = owner && (await createAccountsStore(db).find(owner.AclUsUser))
  return Boolean(same?.AclUsEnabled && same.AclUsAuthAdmin && same.AclUsPwd === owner?.AclUsPwd)
}

/**
 * Moves the server to another database. Who moves it stays its owner: by his own account where the other one has no
 * administrator, else as the administrator there whose password he knows.
 */
export async function moveServer(request: ApiRequest) {
  const wayIn = await readWayIn(request)
  const input = inputOf(request)
  const [login, password] = [textOf(input.login).trim(), textOf(input.password)]
  let successor: AclUsersRow | undefined

  const answer = await chooseDatabase(request, async (target, state) => {
    const db = withAccountTables(target)
    if (!(await createAccountsStore(db).enabledAdminCount())) {
      await bringWayIn(db, wayIn)
      return
    }
    // Whoever had to sign in until now must not let everybody in by this.
    const close = async () => {
      if (wayIn.settings.enabled) await createSignInSettingsStore(db).turn('enabled', true)
    }
    if (await isSignedInThere(db, wayIn.owner)) return void (await close())
    if (!login || !password) return { ok: false, error: 'needsAdministrator', state }
    successor = await checkPassword({ tenantDb: db, address: request.address }, login, password)
    if (!successor?.AclUsAuthAdmin) return { ok: false, error: 'unknownAdministrator', state }
    await close()
  })
  if (answer.ok && successor) await signInAs(request, successor)
  return answer
}
