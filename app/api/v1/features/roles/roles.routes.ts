import { type GivenRoles, teamOperations } from '../../../../core/engine/access/team.operations'
import { del, get, post, put } from '../../../../core/engine/operations/declare'
import { items, record } from '../../../../core/engine/operations/fields'
import type { Fields } from '../../../../core/records'
import { requireOwner } from '../../access/caller'
import { routesFor } from '../../lib/domains'
import type { ApiRequest } from '../../lib/request'
import { route } from '../../lib/routes'
import { requireAdminWhileOpen } from '../auth/user-administration'
import { assignRoles } from './assigning'
import { applyMigration, reportMigration } from './migration'
import { describeGrid, readGridChanges } from './role-grid'
import { createRolesStore } from './roles.store'
import { answerTeam, requireTeamManager } from './team'

/** For what the guard lets only the owner ask. */
const byOwner =
  <Args extends unknown[]>(handle: (request: ApiRequest, ...args: Args) => unknown) =>
  async (request: ApiRequest, ...args: Args) => {
    await requireAdminWhileOpen(request)
    return handle(request, ...args)
  }

async function saveGrid(request: ApiRequest, sent: unknown) {
  const { user: owner } = await requireOwner(request)
  const changes = readGridChanges(sent)
  await createRolesStore(request.tenantDb).saveGrid(changes, owner)
  return describeGrid(changes)
}

const assignment = record<GivenRoles>({ $ref: '#/components/schemas/RoleAssignment' })

export const roles = [
  route(
    get('/roles/matrix', { summary: 'Tell what each role grants', right: 'signedIn', accounts: true }),
    ({ tenantDb }) => createRolesStore(tenantDb).matrix(),
  ),

  route(
    get('/roles/settings', { summary: 'Tell what the owner may change about each role', accounts: true }),
    byOwner(async ({ tenantDb }) => describeGrid(await createRolesStore(tenantDb).gridChanges())),
  ),
  route(
    put('/roles/settings', {
      summary: 'Change what roles grant, for everybody who has them',
      accounts: true,
      takes: { roles: record() },
    }),
    byOwner((request, { roles }: Fields) => saveGrid(request, roles)),
  ),
  route(
    del('/roles/settings', { summary: 'Give every role its shipped rights again', accounts: true }),
    byOwner((request) => saveGrid(request, {})),
  ),

  route(
    get('/roles/migration', {
      summary: 'Propose roles for accounts whose rights were written by hand',
      accounts: true,
    }),
    byOwner(async ({ tenantDb }) => ({ items: await reportMigration(tenantDb) })),
  ),
  route(
    post('/roles/migration', {
      summary: 'Give such accounts roles in place of their rights',
      accounts: true,
      takes: { items: items<Fields>({ $ref: '#/components/schemas/RoleAssignment' }) },
    }),
    byOwner(async (request, { items }: { items: Fields[] }) => ({
      items: await applyMigration(request.tenantDb, items, (await requireOwner(request)).user),
    })),
  ),

  route(
    put('/roles/install/:user', {
      summary: 'Give a person roles on every competition',
      description: 'The person is known by login or licence number.',
      accounts: true,
      takes: assignment,
    }),
    byOwner((request, user: string, given: GivenRoles) => assignRoles(request, 0, user, given)),
  ),

  route(
    get('/tournaments/#tournamentId/roles', {
      summary: 'List the people of a competition with their roles',
      right: 'marwen.tournaments',
      accounts: true,
    }),
    async (request, id) => {
      await requireTeamManager(request, id)
      return { items: await createRolesStore(request.tenantDb).listForTournament(id) }
    },
  ),
  ...routesFor(teamOperations, answerTeam),
]
