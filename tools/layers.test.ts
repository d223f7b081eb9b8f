/*
 * Holds the imports between source files to the rules of the architecture. The sources are loaded
 * as text and their relative imports gathered once into pairs of from and to; the tests filter
 * these for forbidden ones and expect none, so that a failure names the files. The last test
 * instead follows imported values from file to file with filesBehind.
 */
import { dirname, join } from 'node:path/posix'
import { expect, test } from 'vitest'
import { filesBehind } from './imports'

/** From the bottom to the top: code imports from its own layer and from those before it. */
const LAYERS = [
  '/app/core/db/',
  '/app/core/engine/',
  '/app/core/repositories/',
  '/app/core/services/',
  '/app/core/ui/',
  '/app/features/',
  '/app/app/',
]

const sources = import.meta.glob<string>(['/app/**/*.ts', '!/app/**/*.test.ts'], {
  query: '?raw',
  import: 'default',
  eager: true,
})

/**
 * Takes static and dynamic imports alike, types included. In /app/core/ui/a.ts, '../db/b' becomes
 * /app/core/db/b, without an extension.
 */
const imports = Object.entries(sources).flatMap(([file, source]) =>
  [...source.matchAll(/(?:from |import\()'(\.[^']+)'/g)].map(([, path = '']) => ({
    from: file,
    to: join(dirname(file), path),
  })),
)

/**
 * Gives -1 outside the layers: such a file may import anything, and importing it is never a step
 * up.
 */
const layerOf = (path: string) => LAYERS.findIndex((folder) => path.startsWith(folder))
const screenOf = (path: string) => path.match(/^\/app\/features\/([^/]+)/)?.[1]

test('no layer imports from one above it', () => {
  // Without any imports found, the filters below would pass without checking anything.
  expect(imports.length).toBeGreaterThan(0)
  expect(imports.filter(({ from, to }) => layerOf(from) >= 0 && layerOf(to) > layerOf(from))).toEqual([])
})

test('no screen imports from another', () => {
  const isForeign = ({ from, to }: (typeof imports)[number]) =>
    screenOf(from) && screenOf(to) && screenOf(from) !== screenOf(to)
  expect(imports.filter(isForeign)).toEqual([])
})

test('the host and the web server import nothing of the page', () => {
  const isServer = /^\/app\/(api|desktop)\//
  expect(
    imports.filter(
      ({ from, to }) => isServer.test(from) && /^\/app\/(features|app|core\/(repositories|services|ui))\//.test(to),
    ),
  ).toEqual([])
})

test('the lists of the domains leave out no operations, and nothing that a linked computer has to know of them', () => {
  const listed = new Set(imports.map(({ to }) => `${to}.ts`))
  const declared = Object.keys(sources).filter((file) => /\.(operations|linked)\.ts$/.test(file))
  expect(declared.filter((file) => !listed.has(file))).toEqual([])
})

/** What every operations file is made with. */
const DECLARING = /^app\/core\/engine\/(operations\/|access\/access-rules)/
/**
 * The count includes the empty piece after a final line break: 39 lines and a break make 40.
 */
const MOST_LINES = 40

test('an operations file takes only types from a file of rules, and constants from small files', () => {
  const operations = Object.keys(sources).filter((file) => file.endsWith('.operations.ts'))
  // The keys of sources start with a slash, but filesBehind reads from the working folder, so the
  // slash is cut here and put back for the lookup.
  const others = [...filesBehind(operations.map((file) => file.slice(1)))].filter(
    (file) => !file.endsWith('.operations.ts') && !DECLARING.test(file),
  )
  expect(others.length).toBeGreaterThan(0)
  expect(others.filter((file) => sources[`/${file}`]!.split('\n').length > MOST_LINES)).toEqual([])
})
