import { messageOf } from '../../../../core/errors'
import type { ApiRequest } from '../../lib/request'

/** The login that the pages of an Ianseo installation around this server ask for. */
export interface IanseoLogin {
  /** Nothing outside of an Ianseo installation. */
  ianseoUserAuth(): Promise<boolean | null>
  alignWithMarwen(request: ApiRequest, enabled: boolean): Promise<void>
  /** Ends the sign-in with maker accounts on those pages, where it was set up. */
  clearOAuthConfig(request: ApiRequest): Promise<void>
}

/** This server stands alone. */
export const ianseoLogin: IanseoLogin = {
  ianseoUserAuth: async () => null,
  alignWithMarwen: async () => {},
  clearOAuthConfig: async () => {},
}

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
  orLog(request, 'Ianseo login gate not aligned', ianseoLogin.alignWithMarwen(request, enabled))
