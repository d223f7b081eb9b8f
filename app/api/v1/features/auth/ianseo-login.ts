import { messageOf } from '../../../../core/errors'
import type { ApiRequest } from '../../lib/request'
import { createSignInSettingsStore } from './sign-in-settings.store'

/** The login that the pages of an Ianseo installation around this server ask for. */
interface IanseoLogin {
  /** Nothing outside of an Ianseo installation. */
  ianseoUserAuth(): Promise<boolean | null>
  alignWithMarwen(request: ApiRequest, enabled: boolean): Promise<void>
  /** Ends the sign-in with Marwen accounts on those pages, where it was set up. */
  clearOAuthConfig(request: ApiRequest): Promise<void>
}

const NO_IANSEO: IanseoLogin = {
  ianseoUserAuth: async () => null,
  alignWithMarwen: async () => {},
  clearOAuthConfig: async () => {},
}

/** This server stands alone. */
export const ianseoLogin: IanseoLogin = { ...NO_IANSEO }

/** Ianseo shares its accounts with the server's own installation, and with no other that the server keeps. */
export const ianseoOf = ({ tenant }: ApiRequest) => (tenant === 'default' ? ianseoLogin : NO_IANSEO)

/** The outcome of a step whose failure must not fail the request. */
export async function orLog<T>({ log }: ApiRequest, failure: string, step: Promise<T>): Promise<T | undefined> {
  try {
    return await step
  } catch (error) {
    log.error('AuthModel', `${failure}: ${messageOf(error)}`)
  }
}

/** Makes Ianseo's login follow this installation's, where that can be done. */
export const alignIanseo = (request: ApiRequest, enabled: boolean) =>
  orLog(request, 'Ianseo login gate not aligned', ianseoOf(request).alignWithMarwen(request, enabled))

/** How people sign in now: where Ianseo's own pages ask for a login, sign-in is turned on first. */
export async function currentSettings(request: ApiRequest) {
  const settings = createSignInSettingsStore(request.tenantDb)
  const stored = await settings.read()
  const alignedFromIanseo =
    !stored.enabled &&
    (await orLog(request, 'Ianseo login state unreadable', ianseoOf(request).ianseoUserAuth())) === true
  if (alignedFromIanseo) await settings.turn('enabled', true)
  return { ...stored, enabled: stored.enabled || alignedFromIanseo, alignedFromIanseo }
}
