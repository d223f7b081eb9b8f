// Writes the rule sets that the page offers: `npm run rules` after a change of their definitions.
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { catalog, sets } from '../app/rules/catalogue'
import { rawSetOf } from '../app/rules/raw-set'

export const RULES_FOLDER = join(import.meta.dirname, '../app/public/rules/FR')

/** JSON with one line for each row, so that a change shows which rows it touches. */
function format(value: unknown, margin = '\n'): string {
  const inner = `${margin}  `
  if (Array.isArray(value)) {
    return value.length ? `[${inner}${value.map((row) => JSON.stringify(row)).join(`,${inner}`)}${margin}]` : '[]'
  }
  if (typeof value !== 'object' || value === null) return JSON.stringify(value)
  const fields = Object.entries(value).map(([key, field]) => `${JSON.stringify(key)}: ${format(field, inner)}`)
  return `{${inner}${fields.join(`,${inner}`)}${margin}}`
}

/** The text of every file by its name. */
export const ruleFiles: Record<string, string> = Object.fromEntries(
  [
    ['sets.catalog.json', catalog] as const,
    ...sets.map((set) => [set.file, { _source: 'Written by npm run rules from app/rules', ...rawSetOf(set) }] as const),
  ].map(([file, content]) => [file, `${format(content)}\n`]),
)

if (import.meta.url === pathToFileURL(process.argv[1] ?? '').href) {
  mkdirSync(RULES_FOLDER, { recursive: true })
  for (const [file, text] of Object.entries(ruleFiles)) writeFileSync(join(RULES_FOLDER, file), text)
}
