import { requireCaller, requireOwner } from '../../access/caller'
import { recordsOf } from '../../lib/body'
import type { ApiRequest } from '../../lib/request'
import { del, get, post, put } from '../../lib/routes'
import { applyMigration, reportMigration } from './migration'
import { describeGrid, readGridChanges } from './role-grid'
import { createRolesStore } from './roles.store'
import { assignRoles, invite, listTeam, removeRoles, requireTeamManager } from './team'

/** Lets the owner pass, whose login the handler gets. */
const byOwner =
  <Params>(handle: (request: ApiRequest, params: Params, owner: string) => unknown) =>
  async (request: ApiRequest, params: Params) => {
    const { user } = await requireOwner(request)
    return handle(request, params, user)
  }

const byTeamManager =
  <Params extends { id: number }>(handle: (request: ApiRequest, params: Params) => unknown) =>
  async (request: ApiRequest, params: Params) => {
    await requireTeamManager(request, params.id)
    return handle(request, params)
  }

async function saveGrid({ tenantDb }: ApiRequest, sent: unknown, owner: string) {
  const changes = readGridChanges(sent)
  await createRolesStore(tenantDb).saveGrid(changes, owner)
  return describeGrid(changes)
}

export const roles = [
  get('/roles/matrix', async (request) => {
    await requireCaller(request)
    return createRolesStore(request.tenantDb).matrix()
  }),

  get(
    '/roles/settings',
    byOwner(async ({ tenantDb }) => describeGrid(await createRolesStore(tenantDb).gridChanges())),
  ),
  put(
    '/roles/settings',
    byOwner((request, _params, owner) => saveGrid(request, request.body.roles, owner)),
  ),
  del(
    '/roles/settings',
    byOwner((request, _params, owner) => saveGrid(request, {}, owner)),
  ),

  get(
    '/roles/migration',
    byOwner(async ({ tenantDb }) => ({ items: await reportMigration(tenantDb) })),
  ),
  post(
    '/roles/migration',
    byOwner(async ({ tenantDb, body: { items } }, _params, owner) => ({
      items: await applyMigration(tenantDb, recordsOf(items), owner),
    })),
  ),

  put(
    '/roles/install/:user',
    byOwner((request, { user }) => assignRoles(request, 0, user)),
  ),

  get(
    '/tournaments/#id/roles',
    byTeamManager(async ({ tenantDb }, { id }) => ({ items: await createRolesStore(tenantDb).listForTournament(id) })),
  ),
  put(
    '/tournaments/#id/roles/:user',
    byTeamManager((request, { id, user }) => assignRoles(request, id, user)),
  ),
  del(
    '/tournaments/#id/roles/:user',
    byTeamManager((request, { id, user }) => removeRoles(request, id, user)),
  ),
  get(
    '/tournaments/#id/team',
    byTeamManager((request, { id }) => listTeam(request, id)),
  ),
  post(
    '/tournaments/#id/invitations',
    byTeamManager((request, { id }) => invite(request, id)),
  ),
]
