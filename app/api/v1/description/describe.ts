/*
 * Turns the declared routes into OpenAPI text. `describeApi` spreads them into single addresses,
 * gathers these by path, has `describeOperation` fill in each method, and sets the result into the
 * handwritten frame. Arguments come from the operation's schema and go either into the address or
 * into the body. Common parameters and responses are only referred to by name, so the frame has to
 * define them.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { parse, stringify } from 'yaml'
import { groupBy } from '../../../core/collections'
import { sentSchema } from '../../../core/engine/operations/arguments'
import type { Operation } from '../../../core/engine/operations/declare'
import type { Schema } from '../../../core/engine/operations/fields'
import type { Route } from '../lib/routes'

/** What the description says besides the routes, written by hand. */
const FRAME = join(import.meta.dirname, 'frame.yaml')

/** What belongs together for its readers; other paths go by their first word. */
const TAGS: readonly (readonly [tag: string, paths: RegExp])[] = [
  ['team', /^\/(?:roles|tournaments\/#\w+\/(?:roles|team|invitations))/],
  ['finals', /^\/tournaments\/#\w+\/(?:finals|brackets|team-brackets)/],
  ['competitions', /^\/(?:tournaments|sessions)/],
  ['sign-in', /^\/(?:auth|ianseo-auth)/],
  ['companion app', /^\/app/],
  ['preferences', /^\/module-preferences/],
  ['server', /^\/(?:setup|admin|openapi)/],
]

/**
 * Nothing checks that the target exists: `component('responses', 'Ok')` just gives
 * `#/components/responses/Ok`.
 */
const component = (kind: string, name: string) => ({ $ref: `#/components/${kind}/${name}` })

/**
 * In a path, `#` marks an integer and `:` a string, so `/app/tokens/:id` gives a required string
 * `id`. A `tournamentId` refers to the common parameter, whatever its mark.
 */
function pathParameters(path: string) {
  return [...path.matchAll(/([#:])(\w+)/g)].map(([, mark, name]) =>
    name === 'tournamentId'
      ? component('parameters', 'Competition')
      : { name, in: 'path', required: true, schema: mark === '#' ? { type: 'integer' } : { type: 'string' } },
  )
}

/**
 * Makes one query parameter of each property. The description moves from the schema to the
 * parameter, and a schema without properties gives an empty list.
 */
function inAddress(schema: Schema) {
  const { properties = {}, required = [] } = schema as { properties?: Record<string, Schema>; required?: string[] }
  return Object.entries(properties).map(([name, { description, ...schema }]) => ({
    name,
    in: 'query',
    ...(description !== undefined && { description }),
    ...(required.includes(name) && { required: true }),
    schema,
  }))
}

/**
 * JSON has no form for raw bytes, so the quoted word `"binary"` at any depth of the schema makes
 * the whole body a form.
 */
const contentOf = (schema: Schema) => ({
  [JSON.stringify(schema).includes('"binary"') ? 'multipart/form-data' : 'application/json']: { schema },
})

function describeOperation(operation: Operation) {
  // An `answer` that the operation names wins over both defaults. `file` has to be unpacked before
  // it, as the default reads it.
  const { method, path, summary, description, takes, from, locks, file, answer = file ? 'File' : 'Ok' } = operation
  const isInAddress = method === 'GET' || from === 'query'
  // The first matching tag wins, which is why the narrow patterns stand before `competitions`:
  // `/tournaments/#id/team` matches both and goes to `team`. A path that matches none, such as
  // `/archers/x`, is tagged `archers`.
  return {
    tags: [TAGS.find(([, paths]) => paths.test(path))?.[0] ?? path.split('/')[1]],
    summary,
    ...(description && { description }),
    ...(takes && isInAddress && { parameters: inAddress(sentSchema(operation)) }),
    ...(takes && !isInAddress && { requestBody: { content: contentOf(sentSchema(operation)) } }),
    responses: {
      200: component('responses', answer),
      ...(locks && { 423: component('responses', 'Locked') }),
      default: component('responses', 'Failure'),
    },
  }
}

/** The description of the API that others read: `openapi.yaml`. */
export function describeApi(routes: readonly Route[]): string {
  // A name consists of method and path with a blank between them, and the part after the blank is
  // the path. An operation with several addresses is described at each.
  const addresses = routes.flatMap(({ operation, addresses }) =>
    addresses.map(({ name, method }) => ({ operation, method, path: name.split(' ')[1]! })),
  )
  // Paths keep their marks until the parameters are read from them; only the key is rewritten,
  // from `/app/tokens/:id` to `/app/tokens/{id}`. The `Offline` parameter is left out only where
  // every operation of the path has `accounts` set.
  const paths = [...groupBy(addresses, ({ path }) => path)].map(([path, group]) => [
    path.replace(/[#:](\w+)/g, '{$1}'),
    {
      parameters: [
        component('parameters', 'Tenant'),
        ...(group.every(({ operation }) => operation.accounts) ? [] : [component('parameters', 'Offline')]),
        ...pathParameters(path),
      ],
      ...Object.fromEntries(group.map(({ method, operation }) => [method.toLowerCase(), describeOperation(operation)])),
    },
  ])
  // Taken out of the frame so that the components can follow the paths in the text.
  const { components, ...frame } = parse(readFileSync(FRAME, 'utf8'))
  // Without `aliasDuplicateObjects: false`, an object that occurs twice would be written as a YAML
  // anchor and an alias.
  return stringify(
    { ...frame, paths: Object.fromEntries(paths), components },
    { lineWidth: 120, aliasDuplicateObjects: false },
  )
}
