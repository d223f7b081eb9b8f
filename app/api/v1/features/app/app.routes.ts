/*
 * Ties the addresses of the companion app to their handlers, most of which are imported. Those
 * written out here build their stores from the database of the request's own tenant, so that a
 * device or role is looked up only there.
 */
import { ASSIGNABLE_ROLES, aclRulesForRoles } from '../../../../core/engine/access/roles'
import { deviceTokenOf } from '../../lib/device-token'
import { del, get, post, put } from '../../lib/routes'
import { createRolesStore } from '../roles/roles.store'
import { createAppTokensStore } from './app-tokens.store'
import { join } from './joining'
import { saveOrganiserTeam } from './organiser-team'
import { createPairingCode, describeAccount, pair, pairWithMarwen, requireAdmin, requireApp } from './pairing'

/** What the companion app asks of an installation; each route checks by itself who asks. */
export const app = [
  post('/app/pair', pair),
  post('/app/join', join),
  post('/app/token', pairWithMarwen),

  get('/app/me', async (request) => describeAccount(request, await requireApp(request))),
  post('/app/logout', async (request) => {
    // The result is not looked at, so a refusal has to come as a throw, before anything is
    // revoked.
    await requireApp(request)
    // The `!` relies on the check above having turned away requests without a device token.
    await createAppTokensStore(request.tenantDb).revokeToken(deviceTokenOf(request.headers)!)
    return { ok: true }
  }),

  post('/app/pairing-codes', createPairingCode),
  get('/app/tokens', async (request) => {
    await requireAdmin(request)
    return { items: await createAppTokensStore(request.tenantDb).listTokens() }
  }),
  del('/app/tokens/:id', async (request, { id }) => {
    // Without `await`, the revocation would begin before it is settled who asks.
    await requireAdmin(request)
    await createAppTokensStore(request.tenantDb).revoke(id)
    return { ok: true }
  }),

  get('/app/role-presets', async ({ tenantDb }) => {
    // Read once for all presets; each role is then worked out alone, not combined with others.
    const matrix = await createRolesStore(tenantDb).matrix()
    return {
      items: ASSIGNABLE_ROLES.map((role) => ({ role, featureRules: aclRulesForRoles(matrix, [role]) })),
      aliases: matrix.aliases,
    }
  }),
  put('/app/team', saveOrganiserTeam),
]
