import { del, get, operationsOf, post } from '../operations/declare'
import { flag } from '../operations/fields'
import type { AccessLevel } from './access-rules'
import type { PairedDevice, PairingCode } from './organiser-team.operations'
import type { RoleAssignment, SignInState } from './sign-in-state'

/** The roles that somebody has on one competition, or on all. */
export interface OwnRoles extends RoleAssignment {
  /** Empty for every competition, as what follows. */
  code: string
  name: string
  /** The competition's first day. */
  from: string
}

export interface Profile {
  user: {
    user: string
    name: string
    authAdmin: boolean
    marwenLinked: boolean
    /** The access rules follow from roles. */
    managed: boolean
  }
  roles: OwnRoles[]
  /** The highest level on each part of the application, on any competition. */
  modules: Record<string, AccessLevel>
  devices: PairedDevice[]
  /** Without this person, nobody could administer the installation. */
  lastAdmin: boolean
}

export interface DeletedAccount {
  deleted: string
  /** It was the last administrator's: from now on everybody may do everything. */
  authDisabled: boolean
  session: SignInState
}

/** What people look after themselves. */
export interface ProfileApi {
  getProfile(): Promise<Profile>
  pairOwnPhone(): Promise<PairingCode>
  unpairOwnDevice(device: string): Promise<{ ok: true }>
  deleteOwnAccount(asked: { confirmDisableAuth?: boolean }): Promise<DeletedAccount>
}

/** Whoever answers checks that somebody is signed in with a browser. */
const own = { right: 'anybody', accounts: true } as const

export const profileOperations = operationsOf<ProfileApi>()({
  getProfile: get('/auth/me/profile', {
    ...own,
    summary: 'Tell the rights and paired devices of who asks',
  }),
  pairOwnPhone: post('/auth/me/pairing-code', {
    ...own,
    summary: 'Make a code that pairs one device with the account of who asks',
    description: 'It holds for 15 minutes.',
  }),
  unpairOwnDevice: del('/auth/me/devices/:device', {
    ...own,
    summary: 'End the pairing of an own device',
  }),
  deleteOwnAccount: del('/auth/me', {
    ...own,
    summary: 'Delete the account of who asks with its rights and paired devices',
    takes: { confirmDisableAuth: flag({ description: 'The last administrator opens the installation to everybody' }) },
  }),
})
