import { existsSync, readFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { parseSync } from 'vite'

const hasValues = (entries: readonly { isType: boolean }[]) => entries.some(({ isType }) => !isType)

/** The source files whose values a file imports or passes on. */
function importsOf(path: string): string[] {
  const { staticImports, staticExports } = parseSync(path, readFileSync(path, 'utf8')).module
  return [
    ...staticImports.filter(({ entries }) => !entries.length || hasValues(entries)).map((one) => one.moduleRequest),
    ...staticExports.flatMap(({ entries }) => entries.filter((one) => !one.isType).map((one) => one.moduleRequest)),
  ]
    .filter((request) => request?.value.startsWith('.'))
    .map((request) => `${join(dirname(path), request!.value)}.ts`)
    .filter(existsSync)
}

/** The source files that load along with the given ones, these included. */
export function filesBehind(files: readonly string[]): Set<string> {
  const found = new Set(files)
  // The set grows while it is gone through.
  for (const file of found) for (const imported of importsOf(file)) found.add(imported)
  return found
}
