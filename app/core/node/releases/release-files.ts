import { readdirSync } from 'node:fs'
import { join } from 'node:path'

/** What belongs to an installation or to its build, by its path from the folder that holds `marwen`. */
const OWN = ['marwen/page/page-config.js', 'marwen/stamp', 'marwen/devtools.exclude.json']

/** What no release may hold, wherever it comes from: databases, local settings and copies. */
const FORBIDDEN = /\.sqlite$|\.local\.|\.old\.|api\/backup\/|api\/sqlite-backup|data\/sqlite-viewer\.\w+$/i
const NEVER_FORBIDDEN = /app\.local\.\w+\.example$/

const SAMPLE = 25

const GROUPS = {
  devOnlyFeatures: /^marwen\/features\/(?:devtools|release)/,
  devOnlyServices: /^marwen\/services\/devtools/,
  localApi: /^marwen\/localApi\//,
  sensitiveFiles: /config\.local|app\.local|\.sqlite$/i,
  other: /^/,
}
type Group = keyof typeof GROUPS

/** Rules as people write them; one stands for a path and all that lies below it. */
export const exclusionRules = (...lists: readonly (readonly string[])[]) => [
  ...new Set(
    [OWN, ...lists].flat().flatMap(
      (rule) =>
        rule
          .trim()
          .replaceAll('\\', '/')
          .replace(/^\/+|\/+$/g, '') || [],
    ),
  ),
]

function* pathsIn(folder: string, path = 'marwen'): Generator<{ path: string; isFolder: boolean }> {
  for (const entry of readdirSync(folder, { withFileTypes: true })) {
    const own = `${path}/${entry.name}`
    const isFolder = entry.isDirectory()
    yield { path: own, isFolder }
    if (isFolder) yield* pathsIn(join(folder, entry.name), own)
  }
}

/** What a release of the folder would take along, what stays, and what must not be there at all. */
export function scanRelease(folder: string, rules: readonly string[]) {
  const isExcluded = (path: string) => rules.some((rule) => path === rule || path.startsWith(`${rule}/`))
  const paths = [...pathsIn(folder)]
  const excluded = paths.flatMap(({ path }) => (isExcluded(path) ? path : []))
  const included = paths.flatMap(({ path, isFolder }) => (isFolder || isExcluded(path) ? [] : path))
  const groupOf = (path: string) => Object.entries(GROUPS).find(([, pattern]) => pattern.test(path))![0]
  const sample = included.slice(0, SAMPLE)
  return {
    included,
    scan: {
      forbiddenMatches: included.filter((path) => FORBIDDEN.test(path) && !NEVER_FORBIDDEN.test(path)),
      includedCount: included.length,
      includedSample: sample,
      excludedCount: excluded.length,
      excludedSample: excluded.slice(0, SAMPLE),
      copiedFileCount: included.length,
      copiedFileSample: sample,
      stripPreview: Object.fromEntries(
        Object.keys(GROUPS).map((group) => [group, excluded.filter((path) => groupOf(path) === group)]),
      ) as Record<Group, string[]>,
    },
  }
}
export type ReleaseScan = ReturnType<typeof scanRelease>['scan']
