import { join } from 'node:path'
import { defineConfig } from 'vitest/config'
import { BaseSequencer, type TestSpecification } from 'vitest/node'

/** The longest file is a short text. Where the longest texts run first, all others would be through long before it. */
class LongestFirst extends BaseSequencer {
  override async sort(files: TestSpecification[]) {
    const isLongest = ({ moduleId }: TestSpecification) => moduleId.endsWith('/journeys/screens.test.ts')
    return (await super.sort(files)).sort((one, other) => Number(isLongest(other)) - Number(isLongest(one)))
  }
}

/** What an installed Marwen has in place of `better-sqlite3`. Older versions of Node lack the engine under it. */
const nodeSqlite = 'app/core/db/drivers/node-sqlite.ts'
const { DatabaseSync } = (process.getBuiltinModule('node:sqlite') ?? {}) as { DatabaseSync?: { prototype: object } }
const hasNodeSqlite = DatabaseSync && 'deserialize' in DatabaseSync.prototype

const code = {
  // Newer versions of Node have a `localStorage` without a page, which would stand before that of jsdom.
  execArgv: ['--no-experimental-webstorage'].filter((flag) => process.allowedNodeEnvironmentFlags.has(flag)),
  // All cores are busy: what takes a second alone may take a minute here.
  testTimeout: 180_000,
  hookTimeout: 180_000,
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
          ...code,
        },
      },
      ...(hasNodeSqlite
        ? [
            {
              test: {
                name: 'node-sqlite',
                include: ['app/core/{db,node}/**/*.test.ts', 'app/desktop/**/*.test.ts'],
                alias: { 'better-sqlite3': join(import.meta.dirname, nodeSqlite) },
                ...code,
              },
            },
          ]
        : []),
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
