import { defineConfig } from 'vitest/config'

/** Measurements run one after the other, on the system as the journeys use it. */
export default defineConfig({
  test: {
    include: ['tests/bench/**/*.bench.ts'],
    globalSetup: ['tests/support/mariadb.ts', 'tests/journeys/support/build.ts'],
    fileParallelism: false,
    disableConsoleIntercept: true,
    testTimeout: 300_000,
  },
})
