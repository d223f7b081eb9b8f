import type { ApiOf, Operation } from '../../../core/engine/operations/declare'
import { type Api, operations } from '../../../core/engine/operations/domains'
import { stores } from '../../../core/engine/operations/stores'
import { recordOf } from '../../../core/records'
import type { ApiRequest } from './request'
import { type Route, route } from './routes'

/** What answers a domain's operations in a request. */
export type Answering<Domain extends keyof Api> = (request: ApiRequest) => Api[Domain]

type Answer = (...args: readonly unknown[]) => unknown

/** Of a whole competition, the log has its sessions and their distances alone: the people in it are none of its business. */
function sessionsIn(answer: unknown) {
  const { sessions = answer, distance_info: distanceInfo } = recordOf(answer)
  return { sessions, distanceInfo }
}

/** The routes of operations whose functions `answering` gives each request. */
export const routesFor = <Operations extends object>(
  asked: Operations,
  answering: (request: ApiRequest) => ApiOf<Operations>,
): Route[] =>
  Object.entries<Operation>(asked as Record<string, Operation>).map(([name, operation]) =>
    route(operation, async (request, ...args) => {
      const { log } = operation
      if (log) request.log.debug(channelOf(operation), `${log}.request`, { ...request.params, ...request.body })
      const answer = await (answering(request) as Record<string, Answer>)[name]!(...args)
      if (log) request.log.debug(channelOf(operation), `${log}.result`, sessionsIn(answer))
      return answer
    }),
  )

/** The routes of a domain: those of its store, unless the web has an answering of its own. */
export const routesOf = <Domain extends keyof Api>(
  domain: Domain,
  answering: Answering<Domain> = ({ db }) => stores[domain](db),
) => routesFor(operations[domain], answering as (request: ApiRequest) => ApiOf<(typeof operations)[Domain]>)

/** The log names what belongs together as the addresses do. */
const channelOf = ({ path }: Operation) => path.split('/')[1]!
