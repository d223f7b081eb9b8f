import { defineConfig } from 'vitest/config'

export default defineConfig({
  test: {
    globalSetup: ['tests/support/mariadb.ts'],
    silent: 'passed-only',
    projects: [
      {
        test: {
          name: 'code',
          include: ['app/**/*.test.ts', 'tests/support/**/*.test.ts', 'tools/**/*.test.ts'],
          testTimeout: 60_000,
          hookTimeout: 60_000,
        },
      },
      {
        test: {
          name: 'journeys',
          include: ['tests/journeys/**/*.test.ts'],
          globalSetup: ['tests/journeys/support/build.ts'],
          testTimeout: 300_000,
          hookTimeout: 180_000,
          // As long as the browser waits for what it shows.
          expect: { poll: { timeout: 45_000 } },
        },
      },
    ],
  },
})
