import { messageOf } from '../../../../core/errors'
import { appFolder } from '../../../../core/node/app-folder'
import type { ApiRequest } from '../../lib/request'
import { createIanseoLogin } from '../ianseo/login'
import { createSignInSettingsStore } from './sign-in-settings.store'

const NO_IANSEO = createIanseoLogin()

export const ianseoLogin = createIanseoLogin(appFolder)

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
