import { del, get, post } from '../../../../core/engine/operations/declare'
import { flag, needed, secret, text } from '../../../../core/engine/operations/fields'
import { codedError, isCoded } from '../../../../core/errors'
import { textOf } from '../../lib/body'
import type { ApiRequest } from '../../lib/request'
import { route } from '../../lib/routes'
import { ianseoOf } from '../auth/ianseo-login'
import { requireAdminIfAny, requireSettingsAdmin } from '../auth/user-administration'

/** Each of these checks by itself who asks. */
const open = { right: 'anybody', accounts: true } as const

type Change = (request: ApiRequest) => Promise<unknown>

/** Makes a change and answers how Ianseo's login stands then. What the change refuses has the route's own code. */
const changing = (code: string, admit: Change, change: Change) => async (request: ApiRequest) => {
  await admit(request)
  await change(request).catch((error) => {
    throw isCoded(error, 'REFUSED') ? codedError(code, error.message, { status: 400 }) : error
  })
  return ianseoOf(request).status(request)
}

/** Who signs people in at Ianseo could sign in as any of them, on closed days too. */
const changingClient = (code: string, change: Change) => changing(code, requireAdminIfAny, change)

/** How the pages of an Ianseo installation around this server sign people in. */
export const ianseo = [
  route(
    get('/ianseo-auth/status', { ...open, summary: 'Tell whether Ianseo asks for a login, and with what' }),
    async (request) => {
      await requireSettingsAdmin(request)
      return ianseoOf(request).status(request)
    },
  ),
  route(
    post('/ianseo-auth/deploy', { ...open, summary: 'Copy the sign-in module into Ianseo' }),
    changing('IANSEO_AUTH_DEPLOY_FAILED', requireSettingsAdmin, (request) => ianseoOf(request).deploy(request)),
  ),
  route(
    post('/ianseo-auth/enabled', {
      ...open,
      summary: 'Let Ianseo ask for a login, or open its pages to everybody',
      takes: { enabled: needed(flag()) },
    }),
    changing('IANSEO_AUTH_ENABLE_FAILED', requireSettingsAdmin, (request) =>
      ianseoOf(request).setEnabled(request, request.body.enabled === true),
    ),
  ),
  route(
    post('/ianseo-auth/oauth', {
      ...open,
      summary: 'Keep the client by which Ianseo signs people in with their Marwen accounts',
      description: 'Without a secret, the stored one stays. No answer ever holds it.',
      takes: {
        clientId: needed(text()),
        clientSecret: secret(),
        redirectUri: text(),
        authBaseUrl: text(),
        cloudBaseUrl: text(),
      },
    }),
    changingClient('IANSEO_AUTH_OAUTH_SAVE_FAILED', (request) =>
      ianseoOf(request).saveOAuthConfig(request, request.body),
    ),
  ),
  route(
    del('/ianseo-auth/oauth', { ...open, summary: 'End the sign-in with Marwen accounts at Ianseo' }),
    changingClient('IANSEO_AUTH_OAUTH_CLEAR_FAILED', (request) => ianseoOf(request).clearOAuthConfig(request)),
  ),
  route(
    post('/ianseo-auth/oauth/register', {
      ...open,
      summary: 'Get such a client from the account server, for the holder of a Marwen account',
      takes: { accessToken: needed(text()) },
    }),
    changingClient('IANSEO_AUTH_OAUTH_REGISTER_FAILED', (request) =>
      ianseoOf(request).registerViaMarwenAccount(request, textOf(request.body.accessToken).trim()),
    ),
  ),
]
