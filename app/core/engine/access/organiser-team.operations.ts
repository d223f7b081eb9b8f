import { del, get, operationsOf, post, put } from '../operations/declare'
import { flag, needed, record, text, texts } from '../operations/fields'
import type { RoleId } from './roles'
import type { RoleAssignment } from './sign-in-state'

/** How long a code holds that everybody may see, counted from its answer: clocks of clubs' laptops are wrong. */
export const CODE_SECONDS = 900

/** A phone or a desktop that works as an account. */
export interface PairedDevice {
  id: string
  label: string
  createdAt: string
  lastUsedAt: string
}

/** Somebody with a role on the competition, be it by one for every competition. */
export interface TeamMember extends Held {
  /** The login. */
  user: string
  name: string
  assignments: RoleAssignment[]
  devices: PairedDevice[]
  /** Whether the account is there and may sign in. */
  enabled: boolean
  /** Among the competition's judges, from whose list the role of a referee comes. */
  isJudge: boolean
  /** Whether who asks may end the pairing of the devices. */
  mayUnpair: boolean
}

/** The roles that somebody has. */
export interface Held {
  roles: readonly string[]
  chief: boolean
}

export interface GivenRoles extends Partial<Held> {
  name?: string
  /** Lets roles take the place of rights that were written by hand. */
  adopt?: boolean
  /** The roles that stood there before. */
  was?: Held
}

export interface Invitation extends Held {
  code: string
  tournamentId: number
  /** Empty where everybody may use it. */
  licence: string
  expiresAt: string
}

/** The roles that somebody has after a change. */
export type Assigned = Pick<RoleAssignment, 'tournamentId' | 'roles'> & { user: string }

/** Who works on a competition, and how people join. */
export interface TeamApi {
  listTeam(tournamentId: number): Promise<{
    items: TeamMember[]
    roles: RoleId[]
    /** How many more accounts work there by rights written by hand. */
    others: number
  }>
  giveRoles(tournamentId: number, user: string, given: GivenRoles): Promise<Assigned>
  removeRoles(tournamentId: number, user: string): Promise<Assigned>
  invite(tournamentId: number, asked: Partial<Held> & { licence?: string }): Promise<Invitation>
  unpair(tournamentId: number, device: string): Promise<{ ok: true }>
}

/** Whoever answers checks that who asks manages the team. */
const managing = { right: 'marwen.tournaments', action: 'team.manage', accounts: true } as const

export const teamOperations = operationsOf<TeamApi>()({
  listTeam: get('/tournaments/#tournamentId/team', {
    ...managing,
    summary: 'List the people of a competition with their roles and paired devices',
  }),
  giveRoles: put('/tournaments/#tournamentId/roles/:user', {
    ...managing,
    summary: 'Give a person roles on the competition',
    description:
      'The person is known by login or licence number. Somebody new gets an account. Without any role the person leaves the competition.',
    takes: record<GivenRoles>({ $ref: '#/components/schemas/RoleAssignment' }),
  }),
  removeRoles: del('/tournaments/#tournamentId/roles/:user', {
    ...managing,
    summary: 'End all roles of a person on the competition',
  }),
  invite: post('/tournaments/#tournamentId/invitations', {
    ...managing,
    summary: 'Make a code that gives roles to whoever joins with it',
    description: 'It holds for 15 minutes, or for one licence number until the competition is over.',
    takes: {
      roles: needed(texts()),
      chief: flag({ description: 'Leads the referees' }),
      licence: text({ maxLength: 16 }),
    },
  }),
  unpair: del('/tournaments/#tournamentId/team/devices/:device', {
    ...managing,
    summary: 'End the pairing of a device',
    description: 'Its holder has no role but on competitions whose teams who asks manages.',
  }),
})

export interface PairingCode {
  code: string
  /** The login that a phone works as once it has used the code. */
  user: string
  expiresAt: string
}

/** Pairs phones without the internet. */
export interface PairingApi {
  createPairingCode(asked: { user?: string }): Promise<PairingCode>
}

export const pairingOperations = operationsOf<PairingApi>()({
  createPairingCode: post('/app/pairing-codes', {
    summary: 'Make a code that pairs one device with an account',
    description: 'It holds for 15 minutes.',
    right: 'anybody',
    accounts: true,
    takes: { user: needed(text()) },
  }),
})
