import { unescape as decode } from 'node:querystring'
import type { Operation } from '../../../core/engine/operations/declare'
import type { Fields } from '../../../core/records'
import type { ApiRequest } from './request'

/** An operation with what answers it. */
export interface Route {
  operation: Operation
  addresses: readonly Address[]
  /** Answers the data of the envelope, or an `Answer` of its own. */
  // biome-ignore lint/suspicious/noExplicitAny: `route` has compared them with what the operation takes
  handle(request: ApiRequest, ...args: any[]): unknown
}

interface Address {
  /** As "GET /tournaments/#tournamentId". */
  name: string
  method: string
  pattern: RegExp
}

function addressNamed(name: string): Address {
  const [method = '', path = ''] = name.split(' ')
  const pattern = path.replace(/#(\w+)/g, '(?<$1>\\d+)').replace(/:(\w+)/g, '(?<$1>[^/]+)')
  return { name, method, pattern: new RegExp(`^${pattern}$`) }
}

type ArgumentsOf<Asked> = Asked extends Operation<infer Args> ? Args : never

/** Answers an operation by a handler, which gets its arguments checked behind the request. */
export const route = <Asked extends Operation>(
  operation: Asked,
  handle: (request: ApiRequest, ...args: ArgumentsOf<Asked>) => unknown,
): Route => ({
  operation,
  addresses: [`${operation.method} ${operation.path}`, ...(operation.aliases ?? [])].map(addressNamed),
  handle: handle as Route['handle'],
})

/** The first route of the list that takes the request, with what its path names. */
export function findRoute(routes: readonly Route[], method: string, path: string) {
  for (const route of routes) {
    for (const address of route.addresses) {
      const found = address.method === method && address.pattern.exec(path)
      if (!found) continue
      const params: Fields = Object.fromEntries(
        Object.entries(found.groups ?? {}).map(([name, text]) => [name, decode(text)]),
      )
      return { route, params }
    }
  }
}
