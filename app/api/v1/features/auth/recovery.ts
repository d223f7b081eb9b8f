import type { Database } from '../../../../core/db/database'
import type { AclUsersRow } from '../../../../core/db/schema'
import { textOf } from '../../lib/body'
import type { ApiRequest } from '../../lib/request'
import { ACCOUNTS_LOCK, createAccountsStore } from './accounts.store'
import { limitAttempts } from './attempts'
import { hashPassword, safeEqual, sha256 } from './passwords'
import { invalid, refusal } from './refusals'
import { signInAs } from './session'
import { createSignInSettingsStore } from './sign-in-settings.store'

const SHORTEST_PASSWORD = 8

/** A password by which an owner will sign in without network. */
export function readRecoveryPassword(value: unknown): string {
  const password = textOf(value)
  if (Buffer.byteLength(password) >= SHORTEST_PASSWORD) return password
  throw invalid('The recovery password needs at least 8 characters.')
}

/** The administrator whose password the server's configuration can reset: the first owner, while it is one. */
export async function recoveryAccount(db: Database): Promise<AclUsersRow | undefined> {
  const accounts = createAccountsStore(db)
  const settings = createSignInSettingsStore(db)
  const { recovery } = await settings.read()
  const recorded = recovery ? await accounts.find(recovery) : undefined
  if (recorded?.AclUsAuthAdmin) return recorded
  const first = await accounts.firstAdministrator()
  if (first) await settings.write('recovery', first.AclUsUser)
  return first
}

/** The account whose password may be reset now. Each value of the configuration allows it once. */
async function resettableAccount(db: Database, recoveryReset: string) {
  if (!recoveryReset) return
  const { recoveryUsed } = await createSignInSettingsStore(db).read()
  if (recoveryUsed !== sha256(recoveryReset)) return recoveryAccount(db)
}

export async function recoveryStatus({ tenantDb, config }: ApiRequest) {
  const account = await resettableAccount(tenantDb, config.recoveryReset)
  return { resetAvailable: Boolean(account), user: account?.AclUsUser ?? null }
}

const disabled = () => refusal('Password reset is not enabled in the configuration file.')

/** Gives the recovery account a new password and signs in to it, for who knows the value in the configuration. */
export async function resetRecoveryPassword(request: ApiRequest) {
  const { tenantDb, body, address } = request
  const { recoveryReset } = request.config
  if (!(await resettableAccount(tenantDb, recoveryReset))) throw disabled()
  const password = readRecoveryPassword(body.password)
  const isKnown = await limitAttempts('recovery reset', address, async () =>
    safeEqual(textOf(body.recoveryReset).trim(), recoveryReset) ? true : undefined,
  )
  if (!isKnown) throw refusal('This is not the reset value of the configuration file.')

  const hash = await hashPassword(password)
  const account = await tenantDb.exclusive(async (db) => {
    const resettable = await resettableAccount(db, recoveryReset)
    const changed =
      resettable && (await createAccountsStore(db).update(resettable.AclUsUser, { AclUsPwd: hash, AclUsEnabled: 1 }))
    if (!changed) throw disabled()
    await createSignInSettingsStore(db).write('recoveryUsed', sha256(recoveryReset))
    return changed
  }, ACCOUNTS_LOCK)
  await signInAs(request, account)
}
