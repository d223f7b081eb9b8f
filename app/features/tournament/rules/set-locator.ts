/*
 * Finds the rule set that a competition belongs to, by its federation code, type number and
 * sub-rule name. The federations' catalogue is asked first; if it has no match or cannot be read,
 * the built-in sets are searched, though just for the code FR or an empty one. `readSetName` stops
 * at the catalogue entry, so that showing a name does not load a whole set.
 */
import type { TournamentRow } from '../../../core/db/schema'
import type { RawSet } from '../../../core/engine/rules/rule-set'
import { loadRawSet, loadSetsCatalog } from '../../../core/services/rule-sets'
import { createSetCatalogLoader } from '../../../modules/ianseo-sets/domain/set-catalog'

type Ruled = Pick<TournamentRow, 'ToLocRule' | 'ToType' | 'ToTypeSubRule'>

interface LocatedSet {
  raw: RawSet
  label: string
}

interface LocatorOptions {
  fetcher?: typeof fetch
  /** The folder of the federations' sets. */
  basePath?: string
}

/** Where the federations' sets describe the competition's own. */
async function findFederationRule(
  { ToLocRule, ToType, ToTypeSubRule }: Ruled,
  { fetcher, basePath = './modules/ianseo-sets/data' }: LocatorOptions,
) {
  const loader = createSetCatalogLoader({ basePath, fetcher })
  const code = ToLocRule.trim()
  const { federations } = await loader.loadIndex()
  // The stored code may be either the federation's code or the name of its folder.
  const federation = federations.find((each) => each.code === code || each.folder === code)
  if (!federation) return undefined
  const folder = federation.folder || federation.code
  const { types } = await loader.loadCatalog(folder)
  const rules = types.find(({ toType }) => toType === ToType)?.rules ?? []
  // An exact name wins. Failing that, a type with a single rule takes that one whatever name is
  // stored; with two or more the choice would be open, so none is taken.
  const rule = rules.find(({ name }) => name === ToTypeSubRule.trim()) ?? (rules.length === 1 ? rules[0] : undefined)
  // Loading the set is left to the caller, as `readSetName` needs no more than the entry.
  return rule && { ...rule, loadSet: () => loader.loadSet(folder, rule.file) }
}

/** What the competition's rule set is called; empty where this installation has none of that name. */
export async function readSetName(tournament: Ruled, locale: string, options: LocatorOptions = {}): Promise<string> {
  const rule = await findFederationRule(tournament, options).catch(() => undefined)
  // Every locale but French gets the English label, then the rule's own name.
  return (locale === 'fr' ? rule?.label.fr : rule?.label.en) || rule?.name || ''
}

async function locateFederationSet(tournament: Ruled, options: LocatorOptions): Promise<LocatedSet | null> {
  const rule = await findFederationRule(tournament, options)
  // An entry without a file cannot be loaded; null sends `locateRawSet` on to the built-in sets.
  if (!rule?.file) return null
  return { raw: await rule.loadSet(), label: rule.label.fr || rule.label.en || rule.name }
}

async function locateBuiltInSet({ ToType, ToTypeSubRule }: Ruled, options: LocatorOptions): Promise<LocatedSet | null> {
  const { sets } = await loadSetsCatalog({ fetcher: options.fetcher })
  // Narrowed by type before loading, then read one by one, as the sub-rule name is compared inside
  // each file; the first match ends the search.
  for (const { file, label } of sets.filter(({ toType }) => toType === ToType)) {
    // A file that cannot be loaded is passed over, so that it does not end the search.
    const raw = await loadRawSet(file, { fetcher: options.fetcher }).catch(() => null)
    if (raw?.Tournament?.ToTypeSubRule === ToTypeSubRule.trim()) return { raw, label: label || file }
  }
  return null
}

/** The rule set that a competition came from; none where it is not among those that this installation has. */
export async function locateRawSet(tournament: Ruled, options: LocatorOptions = {}): Promise<LocatedSet | null> {
  // Type 0 stands for no set, and is answered without any request.
  if (!tournament.ToType) return null
  // A failure counts as not found here, so that the built-in sets still get their turn.
  const found = await locateFederationSet(tournament, options).catch(() => null)
  if (found) return found
  const isFrench = ['', 'FR'].includes(tournament.ToLocRule.trim())
  return isFrench ? locateBuiltInSet(tournament, options) : null
}
