import { codedError } from '../../errors'
import type { ApiClient } from '../../http/api-client'
import type { Envelope } from '../../http/http-client'
import type { RemoteLink, RemoteRequest } from '../../platform/desktop-api'
import { dataOf } from './remote-answer'

/** Whose change it is and which competition it concerns, where the host cannot tell. */
type Context = Pick<RemoteRequest, 'user' | 'competition'>

const uploadRefused = () =>
  codedError('UNSUPPORTED', 'File uploads are not sent to the Marwen web from the desktop.', { status: 400 })

/** Reaches the web edition to which this computer is linked, in the way in which pages of the web reach their server. */
export function createRemoteApiClient({
  remote,
  ...context
}: Context & { remote: Pick<RemoteLink, 'request'> }): ApiClient {
  async function ask<Data>(method: string, path: string, body?: unknown) {
    if (body instanceof FormData) throw uploadRefused()
    return (await dataOf(remote.request({ method, path, body, ...context }))) as Envelope<Data>
  }
  return {
    buildUrl: (path) => path,
    get: (path) => ask('GET', path),
    getFile: async () => {
      throw uploadRefused()
    },
    post: (path, body = {}) => ask('POST', path, body),
    put: (path, body = {}) => ask('PUT', path, body),
    patch: (path, body = {}) => ask('PATCH', path, body),
    delete: (path, body) => ask('DELETE', path, body),
  }
}
