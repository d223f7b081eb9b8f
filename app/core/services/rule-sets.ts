import { type RawSet, rowsOf, type SetSummary } from '../engine/rules/rule-set'

/** A kind of competition, as the first choice of its creation offers it. */
export interface CompetitionType {
  toType: number
  /** Stays the same from release to release; its words choose the picture. */
  id: string
  label: string
  labelKey: string
  description: string
  descriptionKey: string
}

export interface SetEntry {
  /** The set's file, which is also its id. */
  file: string
  label: string
  toType: number
  toSubRule: number
  summary?: SetSummary
}

export interface SetsCatalog {
  toTypes: CompetitionType[]
  sets: SetEntry[]
}

interface ReadOptions {
  basePath?: string
  fetcher?: typeof fetch
}

const BASE_PATH = './rules/FR'

/** The rule sets that come with the system; an empty catalogue where it cannot be read. */
export async function loadSetsCatalog({
  basePath = BASE_PATH,
  fetcher = fetch,
  logger = console,
}: ReadOptions & { logger?: Pick<Console, 'warn'> } = {}): Promise<SetsCatalog> {
  try {
    const answer = await fetcher(`${basePath}/sets.catalog.json`, { credentials: 'same-origin' })
    const catalog: Partial<SetsCatalog> | null = answer.ok ? await answer.json() : null
    return { toTypes: rowsOf(catalog?.toTypes), sets: rowsOf(catalog?.sets) }
  } catch (error) {
    logger.warn('[ianseo-set-adapter] catalog load failed', error)
    return { toTypes: [], sets: [] }
  }
}

export async function loadRawSet(file: string, { basePath = BASE_PATH, fetcher = fetch }: ReadOptions = {}) {
  if (!file.trim()) throw new Error('missing-set-file')
  const answer = await fetcher(`${basePath}/${file}`, { credentials: 'same-origin' })
  if (!answer.ok) throw new Error(`Unable to load rule set: ${file}`)
  return (await answer.json()) as RawSet
}
