import type { Api } from '../../engine/operations/domains'
import { isCoded } from '../../errors'
import { isLost, isPassing } from '../../http/save-failures'
import type { RemoteLink, RemoteRequest } from '../../platform/desktop-api'
import { makeWebBuilders } from '../api'
import { dataOf } from './remote-answer'
import { createRemoteApiClient } from './remote-client'

/** A call of a declared operation. */
export interface Call {
  domain: keyof Api
  name: string
  args: readonly unknown[]
}
export type Functions = Record<string, (...args: readonly unknown[]) => Promise<unknown>>

/** Null until it was tried; `revoked` where the web no longer takes who works here. */
export type Online = boolean | 'revoked' | null

/** Whether a request has changed nothing, since it did not get in. */
export const isAway = (error: unknown) =>
  ['OFFLINE', 'NOT_LINKED', 'APP_TOKEN_INVALID'].some((code) => isCoded(error, code))

/** An older web lacks what this computer can do. */
export const isLacking = (error: unknown) => isCoded(error, 'NOT_FOUND') && error.message === 'Route not found'

/** Whether the web has said no to a change, rather than nothing, or that all have to wait. */
export const isRefused = (error: unknown) =>
  !(isLost(error) || isAway(error) || isPassing(error) || isCoded(error, 'LOCKED') || isLacking(error))

/** The line to the web edition, as far as it is known to hold. */
export function createWebLine(remote: RemoteLink, onChange: (online: Online) => void) {
  let online: Online = null

  function set(next: Online) {
    if (next === online) return
    online = next
    onChange(next)
  }

  /** Notes from a failure whether the web answers. */
  function noteFailure(error: unknown) {
    if (isCoded(error, 'APP_TOKEN_INVALID')) set('revoked')
    else if (isAway(error) || isLost(error)) set(false)
  }

  return {
    online: () => online,
    noteFailure,

    /** Has the web do something, as one of its own pages would ask for it. */
    async call({ domain, name, args }: Call, context: Pick<RemoteRequest, 'user' | 'competition' | 'patience'>) {
      const repository = makeWebBuilders(createRemoteApiClient({ remote, ...context }))[domain]!() as object
      const answer = await (repository as Functions)[name]!(...args)
      // Another person's token says nothing of who works here.
      if (context.user === undefined || online !== 'revoked') set(true)
      return answer
    },

    async check() {
      try {
        await dataOf(remote.request({ method: 'GET', path: '/app/me' }))
        set(true)
      } catch (error) {
        if (isAway(error) || isLost(error)) noteFailure(error)
        else set(true)
      }
      return online
    },
  }
}
export type WebLine = ReturnType<typeof createWebLine>
