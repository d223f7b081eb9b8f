import { expect, test } from 'vitest'
import { createFeatureRegistry } from './feature-registry'

test('every screen has an id and addresses of its own', () => {
  const screens = createFeatureRegistry()
  const ids = screens.map(({ id }) => id)
  const addresses = screens.flatMap(({ path, aliases = [] }) => [path, ...aliases])
  expect(ids).toEqual([...new Set(ids)])
  expect(addresses).toEqual([...new Set(addresses)])
})
