import { type IanseoLoginApi, ianseoLoginOperations } from '../../../../core/engine/access/ianseo-login.operations'
import { badRequest, codedError, isCoded } from '../../../../core/errors'
import { routesFor } from '../../lib/domains'
import type { ApiRequest } from '../../lib/request'
import { ianseoOf } from '../auth/ianseo-login'
import { requireAdminIfAny, requireSettingsAdmin } from '../auth/user-administration'

function answerIanseoLogin(request: ApiRequest): IanseoLoginApi {
  const login = ianseoOf(request)

  /** Makes a change; what it refuses has a code of its own. */
  async function change(code: string, work: () => Promise<unknown>) {
    try {
      await work()
    } catch (error) {
      throw isCoded(error, 'REFUSED') ? codedError(code, error.message, { status: 400 }) : error
    }
    return login.status(request)
  }

  return {
    async getStatus() {
      await requireSettingsAdmin(request)
      return login.status(request)
    },
    async deploy() {
      await requireSettingsAdmin(request)
      return change('IANSEO_AUTH_DEPLOY_FAILED', () => login.deploy(request))
    },
    async setEnabled({ enabled }) {
      await requireSettingsAdmin(request)
      if (enabled === undefined) throw badRequest('Missing enabled')
      return change('IANSEO_AUTH_ENABLE_FAILED', () => login.setEnabled(request, enabled))
    },

    // Who signs people in at Ianseo could sign in as any of them, long after a day that was open to everybody.
    async saveOAuthConfig(client) {
      await requireAdminIfAny(request)
      return change('IANSEO_AUTH_OAUTH_SAVE_FAILED', () => login.saveOAuthConfig(request, client))
    },
    async clearOAuthConfig() {
      await requireAdminIfAny(request)
      return change('IANSEO_AUTH_OAUTH_CLEAR_FAILED', () => login.clearOAuthConfig(request))
    },
    async registerOAuth({ accessToken }) {
      await requireAdminIfAny(request)
      return change('IANSEO_AUTH_OAUTH_REGISTER_FAILED', () => login.registerViaMarwenAccount(request, accessToken))
    },
  }
}

/** How the pages of an Ianseo installation around this server sign people in. */
export const ianseo = routesFor(ianseoLoginOperations, answerIanseoLogin)
