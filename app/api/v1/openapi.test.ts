/*
 * Reads the paths and methods out of openapi.yaml by their indentation and looks each pair up
 * among the routes of the features.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { routes } from './features'
import { createRouteFinder } from './lib/routes'

const description = readFileSync(join(import.meta.dirname, 'openapi.yaml'), 'utf8')

const operations = [...description.matchAll(/^ {2}(\/.*):\n((?: {4}.*\n)+)/gm)].flatMap(
  ([, path = '', operations = '']) =>
    [...operations.matchAll(/^ {4}(get|post|put|patch|delete):/gm)].map(([, method = '']) => [method, path] as const),
)

const findRoute = createRouteFinder(routes)

test('the description names only routes that exist', () => {
  // Braces are filled in before the lookup: /a/{id} is asked for as /a/1.
  const missing = operations.filter(([method, path]) => !findRoute(method.toUpperCase(), path.replace(/\{\w+\}/g, '1')))
  expect(missing).toEqual([])
  // With patterns that match nothing, the check above would pass on an empty list.
  expect(operations).toContainEqual(['get', '/health'])
})
