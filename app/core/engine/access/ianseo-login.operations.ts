import { del, get, operationsOf, post } from '../operations/declare'
import { flag, needed, secret, text } from '../operations/fields'

/** The client by which Ianseo's pages sign people in with their Marwen accounts. */
export interface OAuthClient {
  clientId: string
  clientSecret: string
  authBaseUrl: string
  cloudBaseUrl: string
  redirectUri: string
}

/** How the pages of the Ianseo installation around a server sign people in. */
export interface IanseoLoginStatus {
  ianseoDetected: boolean
  ianseoRoot: string | null
  /** Whether there is a sign-in module that could be copied into Ianseo. */
  deployable: boolean
  deployed: boolean
  /** The deployed module is not the one that this installation brings. */
  drift: boolean
  files: Record<string, { deployed: boolean; same: boolean }>
  /** Whether Ianseo asks for a login; nothing where its configuration does not say. */
  userAuthEnabled: boolean | null
  /** Whether it is to ask for one. */
  managedEnabled: boolean
  redirectUriHint: string
  oauth: { configured: boolean } & Partial<Omit<OAuthClient, 'clientSecret'>>
}

/** Each change answers how things stand then. */
export interface IanseoLoginApi {
  getStatus(): Promise<IanseoLoginStatus>
  deploy(): Promise<IanseoLoginStatus>
  setEnabled(asked: { enabled?: boolean }): Promise<IanseoLoginStatus>
  saveOAuthConfig(client: Partial<OAuthClient>): Promise<IanseoLoginStatus>
  clearOAuthConfig(): Promise<IanseoLoginStatus>
  registerOAuth(asked: { accessToken?: string }): Promise<IanseoLoginStatus>
}

/** Each of these checks by itself who asks. */
const open = { right: 'anybody', accounts: true } as const

export const ianseoLoginOperations = operationsOf<IanseoLoginApi>()({
  getStatus: get('/ianseo-auth/status', { ...open, summary: 'Tell whether Ianseo asks for a login, and with what' }),
  deploy: post('/ianseo-auth/deploy', { ...open, summary: 'Copy the sign-in module into Ianseo' }),
  setEnabled: post('/ianseo-auth/enabled', {
    ...open,
    summary: 'Let Ianseo ask for a login, or open its pages to everybody',
    takes: { enabled: needed(flag()) },
  }),
  saveOAuthConfig: post('/ianseo-auth/oauth', {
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
  clearOAuthConfig: del('/ianseo-auth/oauth', {
    ...open,
    summary: 'End the sign-in with Marwen accounts at Ianseo',
  }),
  registerOAuth: post('/ianseo-auth/oauth/register', {
    ...open,
    summary: 'Get such a client from the account server, for the holder of a Marwen account',
    takes: { accessToken: needed(text()) },
  }),
})
