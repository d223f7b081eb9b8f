import { del, get, operationsOf, post, put } from '../operations/declare'
import { items, record, was } from '../operations/fields'
import type { Change } from '../operations/seen'
import type { AccessLevel } from './access-rules'
import type { Area } from './areas'
import type { Assigned, GivenRoles } from './organiser-team.operations'
import type { RoleId } from './roles'

/** What one role grants, as far as the owner may change it. */
export interface RoleSettings {
  modules: Record<Area, AccessLevel>
  actions: string[]
  chiefActions: string[]
}

/** What the owner has set, role by role. */
export interface GivenGrid {
  roles?: Partial<Record<string, RoleSettings>>
}

export interface RoleGrid {
  modules: readonly Area[]
  actions: readonly string[]
  /** The roles that a chief may have. */
  chiefCapable: readonly string[]
  /** In their order; `custom` where the owner has changed a role. */
  roles: Record<string, RoleSettings & { custom: boolean; defaults: RoleSettings }>
}

/** An account whose rights were written by hand, with the roles that come closest. */
export interface RoleProposal {
  user: string
  name: string
  enabled: boolean
  scopes: {
    pattern: string
    /** 0 for every competition, and nothing where the pattern stands for several. */
    tournamentId: number | null
    proposedRoles: RoleId[]
    status: 'manual' | 'proposed' | 'no_access'
  }[]
}

export interface ConvertedRights {
  user?: string
  tournamentId?: number | null
  roles?: readonly string[]
  chief?: boolean
  name?: string
}

/** The rights of an installation, which are its owner's business. */
export interface RightsApi {
  getGrid(): Promise<RoleGrid>
  saveGrid(grid: Change<GivenGrid>): Promise<RoleGrid>
  resetGrid(): Promise<RoleGrid>
  proposeRoles(): Promise<{ items: RoleProposal[] }>
  convertRights(asked: { items: ConvertedRights[] }): Promise<{ items: { user: string; status: string }[] }>
  giveRolesEverywhere(user: string, given: GivenRoles): Promise<Assigned>
}

const ASSIGNMENT = { $ref: '#/components/schemas/RoleAssignment' }

export const rightsOperations = operationsOf<RightsApi>()({
  getGrid: get('/roles/settings', { summary: 'Tell what the owner may change about each role', accounts: true }),
  saveGrid: put('/roles/settings', {
    summary: 'Change what roles grant, for everybody who has them',
    accounts: true,
    takes: { roles: record<NonNullable<GivenGrid['roles']>>(), was: was<GivenGrid>() },
  }),
  resetGrid: del('/roles/settings', { summary: 'Give every role its shipped rights again', accounts: true }),

  proposeRoles: get('/roles/migration', {
    summary: 'Propose roles for accounts whose rights were written by hand',
    accounts: true,
  }),
  convertRights: post('/roles/migration', {
    summary: 'Give such accounts roles in place of their rights',
    accounts: true,
    takes: { items: items<ConvertedRights>(ASSIGNMENT) },
  }),

  giveRolesEverywhere: put('/roles/install/:user', {
    summary: 'Give a person roles on every competition',
    description: 'The person is known by login or licence number.',
    accounts: true,
    takes: record<GivenRoles>(ASSIGNMENT),
  }),
})
