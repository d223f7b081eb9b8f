import { defineConfig } from 'vitest/config'
import { BaseSequencer, type TestSpecification } from 'vitest/node'

/** The longest file is a short text. Where the longest texts run first, all others would be through long before it. */
class LongestFirst extends BaseSequencer {
  override async sort(files: TestSpecification[]) {
    const isLongest = ({ moduleId }: TestSpecification) => moduleId.endsWith('/journeys/screens.test.ts')
    return (await super.sort(files)).sort((one, other) => Number(isLongest(other)) - Number(isLongest(one)))
  }
}

export default defineConfig({
  test: {
    globalSetup: ['tests/support/mariadb.ts'],
    silent: 'passed-only',
    sequence: { sequencer: LongestFirst },
    projects: [
      {
        test: {
          name: 'code',
          include: ['app/**/*.test.ts', 'tests/support/**/*.test.ts', 'tools/**/*.test.ts'],
          // All cores are busy: what takes a second alone may take a minute here.
          testTimeout: 180_000,
          hookTimeout: 180_000,
        },
      },
      {
        test: {
          name: 'journeys',
          include: ['tests/journeys/**/*.test.ts'],
          globalSetup: ['tests/journeys/support/build.ts'],
          testTimeout: 600_000,
          hookTimeout: 300_000,
          // As long as the browser waits for what it shows.
          expect: { poll: { timeout: 90_000 } },
        },
      },
    ],
  },
})
