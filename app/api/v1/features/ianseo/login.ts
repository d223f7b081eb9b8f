import { existsSync } from 'node:fs'
import { isAbsolute, join, relative } from 'node:path'
import type { Database } from '../../../../core/db/database'
import type { IanseoLoginStatus, OAuthClient } from '../../../../core/engine/access/ianseo-login.operations'
import { createVault } from '../../../../core/node/vault'
import { recordOf } from '../../../../core/records'
import { textOf } from '../../lib/body'
import type { ApiRequest } from '../../lib/request'
import { askMarwenService, marwenAddress, reasonOf } from '../auth/marwen-account'
import { refusal } from '../auth/refusals'
import { findIanseoRoot, IANSEO_CONFIG } from '../setup/ianseo-installation'
import { type ModuleSource, readGate, withManagedLogin } from './configuration'
import { changeConfiguration, readConfiguration } from './configuration-file'
import { createLoginStore, type LoginStore } from './login.store'
import { compareModule, deployModule } from './sign-in-module'

const TARGET = 'Modules/Authentication'
const CALLBACK = `/${TARGET}/MarwenCallback.php`
const CLIENTS = '/api/v1/auth/self-service/ianseo-clients'

/** Begins the ids of clients that the account server has given by itself, and takes back. */
const SELF_SERVICE = 'ianseo-self-'

/** Held while what is stored and what Ianseo's configuration repeats change together. */
const LOGIN_LOCK = 'ianseo-login'

type Change = (store: LoginStore) => Promise<unknown>

/** Gives the account server's answer about the clients that Ianseo signs people in by. */
async function askAboutClients(address: string, asked: Parameters<typeof askMarwenService>[1]) {
  try {
    return await askMarwenService(address + CLIENTS, asked)
  } catch (error) {
    throw refusal(`Appel réseau vers Marwen impossible : ${reasonOf(error)}`)
  }
}

/**
 * The login that the pages of an Ianseo installation ask for. `appFolder` is where this server lies, and has the sign-in
 * module that it brings; without it, there is no such installation.
 */
export function createIanseoLogin(appFolder?: string) {
  const source = join(appFolder ?? '', 'ianseo-authentication/Authentication')
  /** Looked for once: nobody puts an Ianseo around a server that runs. */
  let found: string | null | undefined
  function root() {
    if (found === undefined) found = (appFolder && findIanseoRoot(appFolder)) || null
    return found
  }
  const folderOf = (ianseo: string) => join(ianseo, TARGET)
  const vaultOf = ({ databases }: ApiRequest) => createVault(databases.folder)
  const storeOf = (request: ApiRequest, db: Database = request.tenantDb) => createLoginStore(db, vaultOf(request))

  const moduleSource = (ianseo: string): ModuleSource => {
    const path = relative(ianseo, source).replaceAll('\\', '/')
    const isBelowIanseo = !path.startsWith('..') && !isAbsolute(path)
    return { path: isBelowIanseo ? path : source, isBelowIanseo }
  }

  const redirectUriOf = ({ host, protocol }: ApiRequest) => (root() && host ? `${protocol}://${host}${CALLBACK}` : '')

  /** Makes a change to what is stored, and has Ianseo's configuration repeat it: both or neither. */
  const change = (request: ApiRequest, work: Change) =>
    request.tenantDb.exclusive(async (db) => {
      const ianseo = root()
      if (!ianseo) throw refusal("Common/config.inc.php introuvable (hors d'une installation Ianseo).")
      const store = storeOf(request, db)
      await work(store)
      const login = await store.read()
      changeConfiguration(join(ianseo, IANSEO_CONFIG), request.databases.folder, (configuration) =>
        withManagedLogin(configuration, login, moduleSource(ianseo)),
      )
    }, LOGIN_LOCK)

  /** Whether Ianseo asks for a login; nothing outside of an installation. */
  async function ianseoUserAuth(): Promise<boolean | null> {
    const ianseo = root()
    return ianseo ? readGate(readConfiguration(join(ianseo, IANSEO_CONFIG))) : null
  }

  /** Changes Ianseo's client. Where Ianseo asks for a login by itself, it goes on to do so. */
  const changeClient = (request: ApiRequest, work: Change) =>
    change(request, async (store) => {
      if (await ianseoUserAuth()) await store.turn(true)
      await work(store)
    })

  async function status(request: ApiRequest): Promise<IanseoLoginStatus> {
    const ianseo = root()
    const { enabled, oauth } = await storeOf(request).read()
    const { clientSecret: _kept, ...client } = oauth ?? { clientSecret: '' }
    return {
      ianseoDetected: Boolean(ianseo),
      ianseoRoot: ianseo,
      deployable: existsSync(source),
      ...(ianseo ? compareModule(source, folderOf(ianseo)) : { deployed: false, drift: false, files: {} }),
      userAuthEnabled: await ianseoUserAuth().catch(() => null),
      managedEnabled: enabled,
      redirectUriHint: redirectUriOf(request),
      oauth: { configured: Boolean(oauth), ...client },
    }
  }

  const isDeployed = (ianseo: string) => compareModule(source, folderOf(ianseo)).deployed

  function deploy({ log }: ApiRequest) {
    const ianseo = root()
    if (!ianseo) throw refusal("Emplacement Modules/ introuvable (hors d'une installation Ianseo).")
    deployModule(source, folderOf(ianseo), log)
  }

  async function setEnabled(request: ApiRequest, enabled: boolean) {
    const ianseo = root()
    if (enabled && !(ianseo && isDeployed(ianseo))) {
      throw refusal("Déployez d'abord les fichiers avant d'activer l'authentification.")
    }
    await change(request, (store) => store.turn(enabled))
  }

  return {
    status,
    ianseoUserAuth,
    deploy: async (request: ApiRequest) => deploy(request),
    setEnabled,

    /** Lets Ianseo ask for a login as long as this installation does. */
    async alignWithMarwen(request: ApiRequest, enabled: boolean) {
      const ianseo = root()
      if (!ianseo) return
      if (enabled && !isDeployed(ianseo)) deploy(request)
      const { enabled: stored } = await storeOf(request).read()
      if (stored !== enabled || (await ianseoUserAuth()) !== enabled) await setEnabled(request, enabled)
    },

    /** Keeps a client that somebody has got from the account server. Without its secret, the stored one stays. */
    async saveOAuthConfig(request: ApiRequest, typed: Partial<OAuthClient>) {
      const textIn = (name: keyof OAuthClient) => typed[name]?.trim()
      const clientId = textIn('clientId')
      const redirectUri = textIn('redirectUri') || redirectUriOf(request)
      if (!clientId || !redirectUri) throw refusal('Client id et redirect URI sont requis.')
      await changeClient(request, async (store) => {
        const clientSecret = textIn('clientSecret') || (await store.read()).oauth?.clientSecret
        if (!clientSecret) throw refusal('Client secret requis.')
        await store.keepClient({
          clientId,
          clientSecret,
          redirectUri,
          authBaseUrl: textIn('authBaseUrl') || marwenAddress('MARWEN_AUTH_BASE_URL'),
          cloudBaseUrl: textIn('cloudBaseUrl') || marwenAddress('MARWEN_CLOUD_BASE_URL'),
        })
      })
    },

    /** Gets a client from the account server, for whoever the access token was given to. */
    async registerViaMarwenAccount(request: ApiRequest, accessToken?: string) {
      if (!accessToken) throw refusal('Jeton de connexion Marwen manquant.')
      const authBaseUrl = marwenAddress('MARWEN_AUTH_BASE_URL')
      const redirectUri = redirectUriOf(request)
      const asked = { method: 'POST', accessToken, body: { redirectUri } }
      const { status, content } = await askAboutClients(authBaseUrl, asked)
      const [clientId, clientSecret] = ['clientId', 'clientSecret'].map((name) =>
        textOf(recordOf(content.client)[name]),
      )
      if (status !== 200 || !clientId || !clientSecret) {
        const reason = textOf(content.message) || textOf(content.error) || `HTTP ${status}`
        throw refusal(`Enregistrement auprès de Marwen refusé : ${reason}`)
      }
      const cloudBaseUrl = marwenAddress('MARWEN_CLOUD_BASE_URL')
      await changeClient(request, (store) =>
        store.keepClient({ clientId, clientSecret, authBaseUrl, cloudBaseUrl, redirectUri }),
      )
    },

    /** Ends the sign-in with Marwen accounts on Ianseo's pages. */
    async clearOAuthConfig(request: ApiRequest) {
      const { oauth } = await storeOf(request).read()
      if (!oauth) return
      const { clientId, clientSecret, authBaseUrl } = oauth
      if (clientId.startsWith(SELF_SERVICE) && clientSecret) {
        await askAboutClients(authBaseUrl, { method: 'DELETE', body: { clientId, clientSecret } }).catch((error) =>
          request.log.error('IanseoAuth', `Best-effort upstream revoke failed: ${error.message}`),
        )
      }
      await changeClient(request, (store) => store.keepClient())
    },
  }
}
