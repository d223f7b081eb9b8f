/*
 * Holds the list of screens to three rules: no id or address twice, no feature file forgotten, and
 * in production the same screens in the same order without those marked devOnly.
 */
import { expect, test, vi } from 'vitest'
import type { FeatureDescriptor } from '../../core/ui/feature'
import { createFeatureRegistry } from './feature-registry'

test('every screen has an id and addresses of its own', () => {
  const screens = createFeatureRegistry()
  const ids = screens.map(({ id }) => id)
  const addresses = screens.flatMap(({ path, aliases = [] }) => [path, ...aliases])
  expect(ids).toEqual([...new Set(ids)])
  expect(addresses).toEqual([...new Set(addresses)])
})

test('no feature file is left out', () => {
  const files = import.meta.glob<Record<string, FeatureDescriptor>>('../../features/**/*.feature.ts', { eager: true })
  const listed = createFeatureRegistry()
  // One export that is not in the list, compared by identity, is enough to report its file.
  const others = Object.entries(files).filter(
    ([, own]) => !Object.values(own).every((screen) => listed.includes(screen)),
  )
  expect(others.map(([file]) => file)).toEqual([])
})

test('a release has the same screens but for those of developers', () => {
  const forUsers = createFeatureRegistry().filter(({ devOnly }) => !devOnly)
  // The mode is read at each call, so the list above was made before this change.
  vi.stubEnv('MODE', 'production')
  expect(createFeatureRegistry()).toEqual(forUsers)
})
