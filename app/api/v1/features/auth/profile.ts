/*
 * Serves what people look up and change about their own account: the profile page, a pairing code
 * for a phone, the unpairing of a device and the deletion of the account. Each operation first
 * asks requireHolder for the account, then works on that account's login, so no request can name
 * somebody else's.
 */
import { type Profile, profileOperations } from '../../../../core/engine/access/profile.operations'
import { authRequired, isLocal, requireCaller, userAcl } from '../../access/caller'
import { routesFor } from '../../lib/domains'
import type { ApiRequest } from '../../lib/request'
import { createAppTokensStore, deviceNotFound } from '../pairing/app-tokens.store'
import { moduleLevels } from '../pairing/pairing'
import { createNaming } from '../roles/named-roles'
import { createRolesStore } from '../roles/roles.store'
import { createAccountLinksStore } from './account-links.store'
import { createAccountsStore } from './accounts.store'
import { deleteCurrentAccount, ownAccount } from './own-account'
import { bearerUser } from './session'

/** The account of whoever uses the browser. While sign-in is off, that is nobody's. */
async function requireHolder(request: ApiRequest) {
  // A paired device skips this check and gets the 403 SESSION_REQUIRED of ownAccount. A browser
  // that passes only as the local caller has no account, and is asked to sign in.
  if (!(await bearerUser(request)) && isLocal(await requireCaller(request))) throw authRequired()
  return ownAccount(request)
}

async function profileOf(request: ApiRequest): Promise<Profile> {
  const account = await requireHolder(request)
  const { tenantDb } = request
  const { AclUsUser: user, AclUsName, AclUsAuthAdmin } = account
  // Also spares the count behind lastAdmin for everybody else. ownAccount returns enabled accounts
  // alone, so for an administrator a count of 1 means this very account.
  const authAdmin = Boolean(AclUsAuthAdmin)
  const store = createRolesStore(tenantDb)
  return {
    user: {
      user,
      name: AclUsName || user,
      authAdmin,
      marwenLinked: await createAccountLinksStore(tenantDb).isLinked(user),
      managed: await store.isManaged(user),
    },
    roles: (await createNaming(tenantDb))(await store.assignmentsFor(user)),
    modules: moduleLevels(await userAcl(request, account)),
    devices: await createAppTokensStore(tenantDb).listTokens(user),
    lastAdmin: authAdmin && (await createAccountsStore(tenantDb).enabledAdminCount()) <= 1,
  }
}

/** What people look after themselves, in a browser alone. */
export const profile = routesFor(profileOperations, (request) => ({
  getProfile: () => profileOf(request),

  async pairOwnPhone() {
    const { AclUsUser: user } = await requireHolder(request)
    return createAppTokensStore(request.tenantDb).createPairingCode(user, user)
  },

  async unpairOwnDevice(device) {
    const { AclUsUser: user } = await requireHolder(request)
    const tokens = createAppTokensStore(request.tenantDb)
    // unpair is given nothing but an id, so this list is what proves ownership. A colleague's
    // device gets the same answer as one that does not exist.
    if (!(await tokens.listTokens(user)).some(({ id }) => id === device)) throw deviceNotFound()
    await tokens.unpair(device)
    return { ok: true }
  },

  async deleteOwnAccount({ confirmDisableAuth = false }) {
    // deleteCurrentAccount finds the account itself, but would not answer AUTH_REQUIRED while
    // sign-in is off.
    await requireHolder(request)
    return deleteCurrentAccount(request, confirmDisableAuth)
  },
}))
