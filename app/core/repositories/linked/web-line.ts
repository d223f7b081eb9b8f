import { operationOf } from '../../engine/linked/journal'
import { divide } from '../../engine/linked/outcomes'
import { isOverlooked } from '../../engine/linked/overlooked'
import { sentSchema } from '../../engine/operations/arguments'
import type { Api } from '../../engine/operations/domains'
import { codedError, isCoded } from '../../errors'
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

/** An older web lacks what this computer can do, or something of it. */
export const isLacking = (error: unknown) =>
  isCoded(error, 'WEB_IS_OLDER') || (isCoded(error, 'NOT_FOUND') && error.message === 'Route not found')
export const webIsOlder = () => codedError('WEB_IS_OLDER', 'errors.WEB_IS_OLDER')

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

  /** Parts a change by what an older web would leave out, and say that it has stored all. */
  async function dividedFor<Given extends Call>(call: Given) {
    const operation = operationOf(call)!
    // Nobody types what may go later.
    if (operation.method === 'GET' || operation.linked === 'later') return { known: call }
    const taken = await dataOf(remote.takenBy(operation.method, operation.path))
    return divide(call, (sent) => !taken || !isOverlooked(sent, sentSchema(operation), taken))
  }

  return {
    online: () => online,
    noteFailure,
    dividedFor,

    /** Has the web do something, as one of its own pages would ask for it. */
    async call(call: Call, context: Pick<RemoteRequest, 'user' | 'competition' | 'patience'>) {
      if ((await dividedFor(call)).overlooked) throw webIsOlder()
      const { domain, name, args } = call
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
