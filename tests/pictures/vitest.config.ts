import { defineConfig } from 'vitest/config'

/** Pictures of the system as its users see it. */
export default defineConfig({
  test: {
    include: ['tests/pictures/**/*.pictures.ts'],
    globalSetup: ['tests/journeys/support/build.ts'],
    testTimeout: 120_000,
    hookTimeout: 60_000,
  },
})
