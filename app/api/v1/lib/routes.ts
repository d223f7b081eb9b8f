import { unescape as decode } from 'node:querystring'
import { badRequest } from '../../../core/errors'
import type { ApiRequest } from './request'

type Method = 'GET' | 'POST' | 'PUT' | 'PATCH' | 'DELETE'

type Names<Path, Mark extends string> = Path extends `${string}${Mark}${infer Tail}`
  ? (Tail extends `${infer Name}/${string}` ? Name : Tail) | Names<Tail, Mark>
  : never
type Params<Path> = Record<Names<Path, '#'>, number> & Record<Names<Path, ':'>, string>

export interface Route {
  method: Method
  path: string
  pattern: RegExp
  /** Answers the data of the envelope, or an `Answer` of its own. */
  handle(request: ApiRequest, params: Params<string>): unknown
}

const PARAM = /([#:])(\w+)/g

/** In a path, `#name` stands for a whole number and `:name` for any other text up to the next slash. No id is 0. */
const route =
  (method: Method) =>
  <Path extends string>(path: Path, handle: (request: ApiRequest, params: Params<Path>) => unknown): Route => ({
    method,
    path,
    pattern: new RegExp(`^${path.replace(PARAM, (_, mark) => (mark === '#' ? '(\\d+)' : '([^/]+)'))}$`),
    handle,
  })

export const get = route('GET')
export const post = route('POST')
export const put = route('PUT')
export const patch = route('PATCH')
export const del = route('DELETE')

function readNumber(name: string, digits: string) {
  const number = Number(digits)
  if (!number && /id$/i.test(name)) {
    throw badRequest(`Invalid ${name.replace(/[A-Z]/g, (initial) => ` ${initial.toLowerCase()}`)}`)
  }
  return number
}

/** The first route of the list that takes the request, with what its path names. */
export function findRoute(routes: readonly Route[], method: string, path: string) {
  for (const route of routes) {
    const found = route.method === method && route.pattern.exec(path)
    if (!found) continue
    const params = [...route.path.matchAll(PARAM)].map(([, mark, name = ''], index) => {
      const text = found[index + 1]!
      return [name, mark === '#' ? readNumber(name, text) : decode(text)]
    })
    return { route, params: Object.fromEntries(params) as Params<string> }
  }
}
