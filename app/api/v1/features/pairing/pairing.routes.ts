/*
 * Declares the HTTP operations of the app and ties each one to the function that answers it. The
 * three ways to pair are open to everybody and lead to handlers in the neighbouring files. The
 * device routes written out here check the caller first and only then go to the token store. The
 * operation that makes a pairing code is declared elsewhere and gets just its implementation here.
 */
import { pairingOperations } from '../../../../core/engine/access/organiser-team.operations'
import { ASSIGNABLE_ROLES, aclRulesForRoles } from '../../../../core/engine/access/roles'
import { del, get, post, put } from '../../../../core/engine/operations/declare'
import { flag, items, needed, text } from '../../../../core/engine/operations/fields'
import type { Fields } from '../../../../core/records'
import { deviceTokenOf } from '../../lib/device-token'
import { routesFor } from '../../lib/domains'
import { route } from '../../lib/routes'
import { createRolesStore } from '../roles/roles.store'
import { createAppTokensStore } from './app-tokens.store'
import { join } from './joining'
import { saveOrganiserTeam } from './organiser-team'
import { createPairingCode, describeAccount, pair, pairWithMarwen, requireAdmin, requireApp } from './pairing'

/** What a phone asks to be paired, even after its pairing has ended: neither its token nor its origin matters there. */
const toPair = { right: 'everybody', accounts: true, answer: 'Paired' } as const
/** Each of these checks by itself who asks. */
const open = { right: 'anybody', accounts: true } as const

/**
 * May be left out: `issueToken` then puts a default label in its place. The tests send 150
 * characters and find 100 of them stored.
 */
const deviceLabel = text({ maxLength: 100 })
/**
 * A request without it still reaches the handler: the tests send a user and a password instead,
 * and get the answer that `pairWithMarwen` has for an empty access token.
 */
const accessToken = needed(text())

const MEMBER = {
  type: 'object',
  properties: {
    licence: { type: 'string' },
    name: { type: 'string' },
    roles: { type: 'array', items: { type: 'string' } },
  },
} as const

/** What the companion app asks of an installation. */
export const pairing = [
  route(
    post('/app/pair', {
      ...toPair,
      summary: 'Pair a device by a code that an administrator shows',
      takes: { code: needed(text()), deviceLabel },
    }),
    pair,
  ),
  route(
    post('/app/join', {
      ...toPair,
      summary: 'Join a competition by an invitation, as the holder of a Marwen account',
      takes: { code: needed(text()), accessToken, deviceLabel },
    }),
    join,
  ),
  route(
    post('/app/token', {
      ...toPair,
      summary: 'Pair a device as the holder of a Marwen account',
      takes: { accessToken, deviceLabel },
    }),
    pairWithMarwen,
  ),

  route(get('/app/me', { ...open, summary: 'Describe the account of the device' }), async (request) =>
    describeAccount(request, await requireApp(request)),
  ),
  route(post('/app/logout', { ...open, summary: 'End the pairing of the device' }), async (request) => {
    // Whoever gets past this has an account found by the bearer token, so the next line may take
    // the token as present.
    await requireApp(request)
    await createAppTokensStore(request.tenantDb).revokeToken(deviceTokenOf(request.headers)!)
    return { ok: true }
  }),

  ...routesFor(pairingOperations, (request) => ({ createPairingCode: (asked) => createPairingCode(request, asked) })),
  route(get('/app/tokens', { ...open, summary: 'List all paired devices' }), async (request) => {
    // The route itself is declared for anybody, so this check is what keeps the devices of all
    // accounts from other callers; it has to come before the list is read.
    await requireAdmin(request)
    return { items: await createAppTokensStore(request.tenantDb).listTokens() }
  }),
  route(del('/app/tokens/:token', { ...open, summary: 'End the pairing of a device' }), async (request, id) => {
    await requireAdmin(request)
    // Goes by the id that pairing answers as `tokenId`, not by the token, which only the device
    // needs to know.
    await createAppTokensStore(request.tenantDb).unpair(id)
    return { ok: true }
  }),

  route(
    get('/app/role-presets', { ...open, summary: 'List the roles with the access rules that each of them gives' }),
    async ({ tenantDb }) => {
      // Read from the tenant's store, whereas the team list and `describeAccount` go by
      // `shippedMatrix`.
      const matrix = await createRolesStore(tenantDb).matrix()
      return {
        items: ASSIGNABLE_ROLES.map((role) => ({ role, featureRules: aclRulesForRoles(matrix, [role]) })),
        aliases: matrix.aliases,
      }
    },
  ),
  route(
    put('/app/team', {
      ...open,
      summary: "Take over the organiser's list of the team",
      takes: {
        members: items<Fields>(MEMBER),
        prune: flag({ description: 'Shut out whoever is missing from the list' }),
      },
    }),
    saveOrganiserTeam,
  ),
]
