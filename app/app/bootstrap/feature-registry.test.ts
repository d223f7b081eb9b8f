import { expect, test, vi } from 'vitest'
import { createFeatureRegistry } from './feature-registry'

test('every screen has an id and addresses of its own', () => {
  const screens = createFeatureRegistry()
  const ids = screens.map(({ id }) => id)
  const addresses = screens.flatMap(({ path, aliases = [] }) => [path, ...aliases])
  expect(ids).toEqual([...new Set(ids)])
  expect(addresses).toEqual([...new Set(addresses)])
})

test('a release has the same screens but for those of developers', () => {
  const forUsers = createFeatureRegistry().filter(({ devOnly }) => !devOnly)
  vi.stubEnv('MODE', 'production')
  expect(createFeatureRegistry()).toEqual(forUsers)
})
