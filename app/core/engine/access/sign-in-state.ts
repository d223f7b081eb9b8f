import type { StoredRule } from './access-rules'

export interface RoleAssignment {
  /** 0 for every competition. */
  tournamentId: number
  roles: string[]
  chief: boolean
  /** What they permit there, in the state of who is signed in: the access map knows no competition. */
  actions?: string[]
}

export interface AccessMap {
  /** Grants whatever the two maps leave out. */
  all?: true
  features: Record<string, boolean>
  actions: Record<string, boolean>
}

/** An account as everybody may see it. */
export interface Account {
  /** The login. */
  user: string
  name: string
  enabled: boolean
  /** Owns the installation. */
  authAdmin: boolean
}

/** Stands for everybody while sign-in is switched off. */
export const LOCAL_LOGIN = 'local'

export interface SignedInUser extends Account {
  /** A Marwen account signs in to it too. */
  marwenLinked?: boolean
  /** Its password can be reset from the server's configuration. */
  recovery?: boolean
  /** Stands for open access while sign-in is switched off. */
  virtual?: true
}

/** Who works with the installation, and what that person may open and do, as the web answers it. */
export interface SignInState {
  authenticated: boolean
  authRequired: boolean
  /** No administrator exists yet. */
  setupRequired: boolean
  user: SignedInUser | null
  rules: StoredRule[]
  roles: RoleAssignment[]
  access: AccessMap
  /** Marwen accounts may sign in. */
  marwenLogin: boolean
}

/** What either edition knows about who works with it. */
export interface SignIn extends Omit<SignInState, 'marwenLogin'> {
  /** On the web alone. */
  marwenLogin?: boolean
  /** This computer is linked to a web edition, whose accounts sign in here. */
  desktopLinked?: boolean
  /** The computer itself recognised the password, without the web. */
  offline?: boolean
}

/** Fields that an answer leaves out keep their value. */
export type SignInAnswer = Partial<SignIn>

export interface Credentials {
  user: string
  password: string
  /** On a linked desktop: whether `user` is a login of the web, or the address of a Marwen account. */
  method?: 'password' | 'marwen'
  /** Where the desktop's host finds Marwen's account server. */
  authBaseUrl?: string
}
