import type { Database } from '../../../../core/db/database'
import type { AclUsersRow } from '../../../../core/db/schema'
import type { StoredRule } from '../../../../core/engine/access/access-rules'
import { withAccountTables } from '../../lib/account-tables'
import type { ApiRequest } from '../../lib/request'
import { createAccountLinksStore } from '../auth/account-links.store'
import { createAccountsStore } from '../auth/accounts.store'
import { currentAccount } from '../auth/session'
import { createSignInSettingsStore } from '../auth/sign-in-settings.store'
import { createAppTokensStore } from '../pairing/app-tokens.store'

/** How people get in, and the account of who asks: what must not change when the database does. */
interface WayIn {
  settings: Awaited<ReturnType<ReturnType<typeof createSignInSettingsStore>['read']>>
  /** Nobody where there is no administrator. */
  owner?: AclUsersRow
  rules: StoredRule[]
  /** The Marwen account that signs in to it. */
  identity?: string
  /** The devices that were unpaired: a lost phone stays shut out. */
  unpaired: Awaited<ReturnType<ReturnType<typeof createAppTokensStore>['unpaired']>>
}

export async function readWayIn(request: ApiRequest): Promise<WayIn> {
  const { tenantDb } = request
  const owner = await currentAccount(request)
  return {
    settings: await createSignInSettingsStore(tenantDb).read(),
    owner,
    rules: owner ? await createAccountsStore(tenantDb).loadUserRules(owner.AclUsUser) : [],
    identity: owner && (await createAccountLinksStore(tenantDb).identityOf(owner.AclUsUser)),
    unpaired: await createAppTokensStore(tenantDb).unpaired(),
  }
}

/** Opens to nobody in another database what was shut here: the sign-in, and the reset value that somebody has used. */
export async function keepShut(target: Database, { settings }: WayIn) {
  const signIn = createSignInSettingsStore(withAccountTables(target))
  if (settings.enabled) await signIn.turn('enabled', true)
  if (settings.recoveryUsed) await signIn.write('recoveryUsed', settings.recoveryUsed)
}

/** Lets the same people into another database: its owner is not signed out, and no stranger takes his place. */
export async function bringWayIn(target: Database, wayIn: WayIn) {
  const { settings, owner, rules, identity, unpaired } = wayIn
  const db = withAccountTables(target)
  const signIn = createSignInSettingsStore(db)
  await keepShut(db, wayIn)
  if (!settings.enabled) await signIn.turn('enabled', false)
  await signIn.turn('marwenLogin', settings.marwenLogin)
  await createAppTokensStore(db).keepUnpaired(unpaired)
  if (!owner) return
  const { AclUsUser: login, ...account } = owner
  const accounts = createAccountsStore(db)
  if (!(await accounts.update(login, account, rules))) await accounts.create(login, account, rules)
  if (identity) await createAccountLinksStore(db).replace(login, identity)
  await signIn.write('recovery', settings.recovery || login)
}
