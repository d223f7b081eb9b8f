import { defineConfig } from 'vitest/config'

/** Measurements run one after the other, on the system as it is built for its users. */
export default defineConfig({
  test: {
    include: ['tests/bench/**/*.bench.ts'],
    globalSetup: ['tests/support/mariadb.ts', 'tests/journeys/support/build.ts'],
    fileParallelism: false,
    disableConsoleIntercept: true,
    testTimeout: 300_000,
  },
})
