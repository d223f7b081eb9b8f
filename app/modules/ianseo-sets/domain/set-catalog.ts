import { groupBy } from '../../../core/collections'
import { type RawSet, rowsOf } from '../../../core/engine/rules/rule-set'
import { isRecord } from '../../../core/records'
import { filledExtras } from './rule-tables'

/** A name in the languages that a federation's sets were collected in. */
export interface Label {
  en: string
  fr: string
}

export interface Federation {
  code: string
  folder: string
  noc: string
  label: Label
}

/** What `index.json` holds; it names no build where the sets come from this system's own definitions. */
export interface SetIndex {
  ianseoBuild: string
  dbVersion: string
  /** `sets` counts those that can be used. */
  federations: (Federation & { sets: number })[]
}

interface SetSummary {
  divisions: number
  classes: number
  events: number
  distances: number
  targetFaces: number
  extras: string[]
}

export interface CatalogRule {
  subRule: number
  /** The set's name in Ianseo, empty for a type that has but one. */
  name: string
  label: Label
  file: string
  /** Why Ianseo cannot create the set, in place of its summary. */
  error?: string
  summary?: SetSummary
}

export const summaryOf = (set: RawSet): SetSummary => ({
  divisions: rowsOf(set.Divisions).length,
  classes: rowsOf(set.Classes).length,
  events: rowsOf(set.Events).length,
  distances: Number(set.Tournament?.ToNumDist) || 0,
  targetFaces: rowsOf(set.Blasons).length,
  extras: filledExtras(set),
})

/** What a federation's `catalog.json` holds. */
export interface SetCatalog extends Federation {
  ianseoBuild: string
  /** Where Marwen has a text of its own for a type, its key comes along. */
  types: { toType: number; labelKey?: string; label: Label; rules: CatalogRule[] }[]
}

interface LoaderOptions {
  /** The address of the data folder. */
  basePath: string
  fetcher?: typeof fetch
  gunzip?: (bytes: Uint8Array<ArrayBuffer>) => Promise<string>
}

export async function gunzipToText(bytes: Uint8Array<ArrayBuffer>): Promise<string> {
  if (typeof DecompressionStream === 'undefined') throw new Error('gzip-unsupported')
  return new Response(new Blob([bytes]).stream().pipeThrough(new DecompressionStream('gzip'))).text()
}

const isGzipped = (bytes: Uint8Array) => bytes[0] === 0x1f && bytes[1] === 0x8b

/** Reads the data folder, each file once. */
export function createSetCatalogLoader({ basePath, fetcher = fetch, gunzip = gunzipToText }: LoaderOptions) {
  const base = basePath.replace(/\/$/, '')
  const reads = new Map<string, Promise<unknown>>()

  async function readFile(path: string): Promise<unknown> {
    const answer = await fetcher(`${base}/${path}`, { credentials: 'same-origin' })
    if (!answer?.ok) throw new Error(`not-found:${path}`)
    if (!path.endsWith('.gz')) return answer.json()
    const bytes = new Uint8Array(await answer.arrayBuffer())
    // Some web servers declare the file as compressed content, and the browser has inflated it already.
    return JSON.parse(isGzipped(bytes) ? await gunzip(bytes) : new TextDecoder().decode(bytes))
  }

  function read<Content>(path: string): Promise<Content> {
    const earlier = reads.get(path)
    if (earlier) return earlier as Promise<Content>
    const started = readFile(path)
    reads.set(path, started)
    started.catch(() => reads.delete(path))
    return started as Promise<Content>
  }

  return {
    loadIndex: () => read<SetIndex>('index.json'),
    loadCatalog: (code: string) => read<SetCatalog>(`${encodeURIComponent(code)}/catalog.json`),
    loadSet: (code: string, file: string) => read<RawSet>(`${encodeURIComponent(code)}/${file}`),
  }
}
export type SetCatalogLoader = ReturnType<typeof createSetCatalogLoader>

/** The label in the language of the locale, else in English, else in any. */
export function localized(label: unknown, locale = 'en'): string {
  if (!isRecord(label)) return String(label ?? '')
  const language = (locale || 'en').slice(0, 2).toLowerCase()
  return String(label[language] ?? label.en ?? Object.values(label)[0] ?? '')
}

/** As Ianseo marks a text that it has no translation for: `[[Key]@[language]@[module]]`. */
const UNTRANSLATED = /\[\[([^\]]+)\]@\[/

export function cleanIanseoLabel(value: unknown, fallback = ''): string {
  const text = String(value ?? '')
  const key = UNTRANSLATED.exec(text)?.[1]
  return key ? fallback || key : text.replace(/<[^>]*>/g, '').trim() || fallback
}

export interface CatalogSetEntry {
  id: string
  federation: string
  toType: number
  typeLabel: string
  subRule: number
  name: string
  label: string
  file: string
  /** Empty where the set works. */
  error: string
  summary?: SetSummary
}

export const listCatalogSets = (catalog: SetCatalog, locale = 'en'): CatalogSetEntry[] =>
  rowsOf(catalog.types).flatMap(({ toType, label, rules }) => {
    const typeName = localized(label, locale)
    return rowsOf(rules).map((rule) => ({
      id: `${catalog.code}/${rule.file}`,
      federation: catalog.code,
      toType: Number(toType),
      typeLabel: cleanIanseoLabel(typeName, `Type ${toType}`),
      subRule: Number(rule.subRule),
      name: rule.name ?? '',
      label: cleanIanseoLabel(localized(rule.label, locale), rule.name || cleanIanseoLabel(typeName)),
      file: rule.file ?? '',
      error: rule.error ?? '',
      summary: rule.summary,
    }))
  })

export interface CatalogTypeGroup {
  toType: number
  label: string
  sets: CatalogSetEntry[]
}

export function groupCatalogByType(catalog: SetCatalog, locale = 'en'): CatalogTypeGroup[] {
  const types = groupBy(listCatalogSets(catalog, locale), ({ toType }) => toType)
  return [...types].map(([toType, sets]) => ({ toType, label: sets[0]!.typeLabel, sets }))
}
