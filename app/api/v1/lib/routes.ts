import { unescape as decode } from 'node:querystring'
import type { Operation } from '../../../core/engine/operations/declare'
import type { Fields } from '../../../core/records'
import type { ApiRequest } from './request'

/** An operation with what answers it. */
export interface Route {
  operation: Operation
  addresses: readonly Address[]
  /** Says from whom more is taken than a few fields, where the operation's right does not. */
  admit?(request: ApiRequest): Promise<void>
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
  admit?: Route['admit'],
): Route => ({
  operation,
  admit,
  addresses: [`${operation.method} ${operation.path}`, ...(operation.aliases ?? [])].map(addressNamed),
  handle: handle as Route['handle'],
})

/** A path up to its second slash. */
function beginningOf(path: string) {
  const end = path.indexOf('/', 1)
  return end < 0 ? path : path.slice(0, end)
}

/** Finds the first route of the list that takes a request, with what its path names. */
export function createRouteFinder(routes: readonly Route[]) {
  const all = routes.flatMap((route) =>
    route.addresses.map((address) => ({ ...address, route, beginning: beginningOf(address.name.split(' ')[1]!) })),
  )
  // Some paths begin with a name, and so in any way.
  const beginningAs = (wanted?: string) =>
    all.filter(({ beginning }) => beginning === wanted || /^\/[#:]/.test(beginning))
  const known = new Map(all.map(({ beginning }) => [beginning, beginningAs(beginning)]))
  const others = beginningAs()

  return (method: string, path: string) => {
    for (const { method: taken, pattern, route } of known.get(beginningOf(path)) ?? others) {
      const found = taken === method && pattern.exec(path)
      if (!found) continue
      const params: Fields = Object.fromEntries(
        Object.entries(found.groups ?? {}).map(([name, text]) => [name, decode(text)]),
      )
      return { route, params }
    }
  }
}
