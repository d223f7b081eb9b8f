import { requireCaller, requireOwner } from '../../access/caller'
import type { ApiRequest } from '../../lib/request'
import { del, get, post, put } from '../../lib/routes'
import { applyMigration, reportMigration } from './migration'
import { describeGrid, readGridChanges } from './role-grid'
import { createRolesStore, tournamentNotFound } from './roles.store'
import { assignRoles, invite, listTeam, removeRoles, requireTeamManager } from './team'

type Handler<Params> = (request: ApiRequest, params: Params) => unknown

const byOwner =
  <Params>(handle: Handler<Params>): Handler<Params> =>
  async (request, params) => {
    await requireOwner(request)
    return handle(request, params)
  }

const byTeamManager =
  <Params extends { id: number }>(handle: Handler<Params>): Handler<Params> =>
  async (request, params) => {
    // 0 would stand for every competition.
    if (!params.id) throw tournamentNotFound()
    await requireTeamManager(request, params.id)
    return handle(request, params)
  }

async function saveGrid(request: ApiRequest, sent: unknown) {
  const { user } = await requireCaller(request)
  const changes = readGridChanges(sent)
  await createRolesStore(request.tenantDb).saveGrid(changes, user)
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
    byOwner((request) => saveGrid(request, request.body.roles)),
  ),
  del(
    '/roles/settings',
    byOwner((request) => saveGrid(request, {})),
  ),

  get(
    '/roles/migration',
    byOwner(async ({ tenantDb }) => ({ items: await reportMigration(tenantDb) })),
  ),
  post(
    '/roles/migration',
    byOwner(async (request) => {
      const { user } = await requireCaller(request)
      const items = Array.isArray(request.body.items) ? request.body.items : []
      return { items: await applyMigration(request.tenantDb, items, user) }
    }),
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
