import type { AccessLevel, FeatureRule, ScopedRule, StoredRule } from '../engine/access/access-rules'
import type { OwnRoles } from '../engine/access/profile.operations'
import type { Account, Credentials, SignInAnswer } from '../engine/access/sign-in-state'

interface RecoveryStatus {
  /** The server's configuration lets the recovery account choose a new password. */
  resetAvailable: boolean
  user: string | null
}

export interface ManagedAccount extends Account {
  rules: StoredRule[]
  /** The rules follow from roles. */
  managed: boolean
  /** Those for every competition first. */
  roles: OwnRoles[]
}

export interface AccountState extends Partial<Account> {
  rules?: readonly ScopedRule[]
}

interface AccountRecord extends AccountState {
  isNew?: boolean
  password?: string
  /** What stood there before. */
  was?: AccountState
}

/** What access rules can be written for. */
export interface AclCatalogue {
  levels: { value: AccessLevel; label: string }[]
  features: { id: FeatureRule['feature']; key: string; label: string; subfeatures: { id: string; label: string }[] }[]
  suggestedProfiles: { id: string; label: string; pattern: string; features: string }[]
}

export interface AuthRepository {
  getCurrentUser(): Promise<SignInAnswer>
  login(credentials: Credentials): Promise<SignInAnswer>
  logout(): Promise<SignInAnswer>
  loginWithMarwen(accessToken: string): Promise<SignInAnswer>
  linkMarwenAccount(accessToken: string): Promise<SignInAnswer>
  unlinkMarwenAccount(): Promise<SignInAnswer>
  updateAccount(account: { user?: string; name?: string; password?: string }): Promise<SignInAnswer>

  setupFirstUser(owner: { user: string; name: string; password: string }): Promise<SignInAnswer>
  setupWithMarwen(owner: { accessToken: string; password: string; name?: string }): Promise<SignInAnswer>
  disableAuthentication(): Promise<SignInAnswer>
  getRecoveryStatus(): Promise<RecoveryStatus>
  /** `recoveryReset` is the value in the server's configuration that allows it. */
  resetRecoveryPassword(reset: { recoveryReset: string; password: string }): Promise<SignInAnswer>

  getAclOptions(): Promise<AclCatalogue>
  listUsers(): Promise<ManagedAccount[]>
  saveUser(user: AccountRecord): Promise<AccountRecord>
  deleteUser(login: string): Promise<{ ok: boolean }>
}
