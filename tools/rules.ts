// Writes the rule sets that the page offers: `npm run rules` after a change of their definitions.
import { mkdirSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { gzipSync } from 'node:zlib'
import { summarizeRawSet } from '../app/core/engine/rules/rule-set'
import english from '../app/core/i18n/locales/en/competition.json'
import french from '../app/core/i18n/locales/fr/competition.json'
import { type SetCatalog, type SetIndex, summaryOf } from '../app/modules/ianseo-sets/domain/set-catalog'
import { mergeFederations, pretty, readData } from '../app/modules/ianseo-sets/tools/lib/set-index'
import { catalog, sets } from '../app/rules/catalogue'
import type { SetDefinition } from '../app/rules/definition'
import { rawSetOf } from '../app/rules/raw-set'

export const PUBLIC_FOLDER = join(import.meta.dirname, '../app/public')
const BUILT_IN = 'rules/FR'
const MODULE_DATA = 'modules/ianseo-sets/data'

const _source = 'Written by npm run rules from app/rules'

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

const federation = { code: 'FR', folder: 'FR', noc: 'FRA', label: { en: 'France', fr: 'France' } }
/** No Ianseo had a part in these sets. */
const ianseoBuild = ''

// What was collected from an Ianseo stays, be it other federations or the same one.
const stored = <Content>(path: string) => readData<Content>(join(PUBLIC_FOLDER, MODULE_DATA), path)
const isCollected = Boolean(stored<SetCatalog>(`${federation.code}/catalog.json`)?.ianseoBuild)
const index = stored<SetIndex>('index.json') ?? { ianseoBuild, dbVersion: '', federations: [] }
const federations = mergeFederations(index.federations, [{ ...federation, sets: sets.length }])

/** The folders that hold nothing else. */
export const RULE_FOLDERS = [BUILT_IN, ...(isCollected ? [] : [`${MODULE_DATA}/${federation.code}`])]

const fileOf = ({ toType, toSubRule }: SetDefinition) => `${toType}-${toSubRule}.json.gz`

const federationCatalog: SetCatalog = {
  ...federation,
  ianseoBuild,
  types: catalog.toTypes.map(({ toType, labelKey }) => ({
    toType,
    labelKey,
    label: { en: english[labelKey as keyof typeof english], fr: french[labelKey as keyof typeof french] },
    rules: sets
      .filter((set) => set.toType === toType)
      .map((set) => ({
        subRule: set.toSubRule,
        name: set.subRule,
        label: { en: set.label, fr: set.label },
        file: fileOf(set),
        summary: summaryOf(rawSetOf(set)),
      })),
  })),
}

/** Says what each set holds, so that the page need not read it before somebody chooses it. */
const builtInCatalog = {
  ...catalog,
  sets: catalog.sets.map((entry, index) => ({ ...entry, summary: summarizeRawSet(rawSetOf(sets[index]!)) })),
}

const { code, folder, noc } = federation
const moduleFiles = {
  'index.json': pretty({ ...index, federations }),
  [`${code}/catalog.json`]: pretty(federationCatalog),
  ...Object.fromEntries(
    sets.map((set) => [
      `${code}/${fileOf(set)}`,
      JSON.stringify({ _source, Federation: { code, folder, noc }, ...rawSetOf(set) }),
    ]),
  ),
}

/** The text of every file by its path below the public folder. */
export const ruleFiles: Record<string, string> = {
  [`${BUILT_IN}/sets.catalog.json`]: `${format(builtInCatalog)}\n`,
  ...Object.fromEntries(sets.map((set) => [`${BUILT_IN}/${set.file}`, `${format({ _source, ...rawSetOf(set) })}\n`])),
  ...(isCollected
    ? {}
    : Object.fromEntries(Object.entries(moduleFiles).map(([path, text]) => [`${MODULE_DATA}/${path}`, text]))),
}

if (import.meta.url === pathToFileURL(process.argv[1] ?? '').href) {
  for (const [path, text] of Object.entries(ruleFiles)) {
    const file = join(PUBLIC_FOLDER, path)
    mkdirSync(dirname(file), { recursive: true })
    writeFileSync(file, file.endsWith('.gz') ? gzipSync(text, { level: 9 }) : text)
  }
}
