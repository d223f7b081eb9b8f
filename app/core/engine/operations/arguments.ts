import { badRequest } from '../../errors'
import { type Fields, recordOf } from '../../records'
import type { Operation, Taken } from './declare'
import type { Field, Schema } from './fields'
import { oncePerOperation } from './once-per-operation'
import { shaped } from './shaped'

const PLACE = /([#:])(\w+)/g
const placesIn = oncePerOperation(({ path }) =>
  [...path.matchAll(PLACE)].map(([, mark, name = '']) => ({ name, isNumber: mark === '#' })),
)

const isField = (taken: Taken): taken is Field => typeof taken.read === 'function'

/** The schema of what is sent along. */
export function sentSchema({ takes = {} }: Operation): Schema {
  if (isField(takes)) return takes.schema
  const fields = Object.entries(takes)
  const required = fields.filter(([, field]) => field.required).map(([name]) => name)
  return {
    type: 'object',
    ...(required.length && { required }),
    properties: Object.fromEntries(fields.map(([name, { schema }]) => [name, schema])),
  }
}

/** No session and nothing with an id has the number 0. */
const isReal = (name: string, number: number) => number > 0 || !/(?:id|order)$/i.test(name)

/** The arguments of the function that answers, from what stands in the path and what was sent along. */
export function readArguments(operation: Operation, params: Fields, sent: unknown): unknown[] {
  const { takes = {}, refusal } = operation
  const inPath = placesIn(operation).map(({ name, isNumber }) => {
    if (!isNumber) return String(params[name])
    const number = Number(params[name])
    if (isReal(name, number)) return number
    throw badRequest(refusal ?? `Invalid ${name.replace(/[A-Z]/g, (initial) => ` ${initial.toLowerCase()}`)}`)
  })
  if (isField(takes)) return [...inPath, takes.read(shaped(sent, takes.schema))]

  const fields = Object.entries(takes)
  if (!fields.length) return inPath
  const given = recordOf(sent)
  const read = fields.map(([name, field]) => [name, field.read(shaped(given[name], field.schema, name))] as const)
  return [...inPath, Object.fromEntries(read.filter(([, value]) => value !== undefined))]
}

/** What the arguments come to in a request: the numbers and names of its path, and what is sent along. */
export function splitArguments(operation: Operation, args: readonly unknown[]): { params: Fields; sent: unknown } {
  const places = placesIn(operation)
  return {
    params: Object.fromEntries(places.map(({ name }, index) => [name, args[index]])),
    sent: args[places.length],
  }
}

/** The path with its numbers and names filled in. */
export const pathFor = ({ path }: Operation, params: Fields) =>
  path.replace(PLACE, (_, _mark, name) => encodeURIComponent(String(params[name])))
