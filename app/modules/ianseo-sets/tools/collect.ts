// Collects the rule sets of an Ianseo checkout into the module's data folder, through Ianseo's own code:
// npx tsx app/modules/ianseo-sets/tools/collect.ts --ianseo=FOLDER
import { existsSync, mkdirSync, realpathSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { parseArgs } from 'node:util'
import { gzipSync } from 'node:zlib'
import { type CatalogRule, type Federation, type SetCatalog, type SetIndex, summaryOf } from '../domain/set-catalog'
import { CHECKOUT_OPTIONS, CHECKOUT_USAGE, type Checkout, collectOne, DATA_FOLDER } from './lib/checkout'
import { buildSet, type RunResult } from './lib/collected-set'
import { mergeFederations, pretty, readData } from './lib/set-index'

/** What Ianseo offers for a new competition. */
interface Offer {
  ianseoBuild: string
  dbVersion: string
  federations: OfferedFederation[]
}
type OfferedFederation = Federation & { types: OfferedType[] }
/**
 * An offered rule has no file, summary or error yet; `collectSet` adds those.
 */
type OfferedType = Omit<SetCatalog['types'][number], 'rules'> & {
  rules: Pick<CatalogRule, 'subRule' | 'name' | 'label'>[]
}

/** Ianseo moves the ages of classes once a season has started, but not all of them alike. */
const SEASON_RUNS = {
  spring: { from: '2026-06-13', to: '2026-06-14' },
  autumn: { from: '2026-10-17', to: '2026-10-18' },
}

const { values: options } = parseArgs({
  options: {
    ...CHECKOUT_OPTIONS,
    out: { type: 'string', default: DATA_FOLDER },
    only: { type: 'string', default: '' },
    quiet: { type: 'boolean', default: false },
  },
})

/**
 * The return type `never` tells the compiler that nothing after a call runs, so the options and
 * the offer count as present further down.
 */
function stop(message: string): never {
  console.error(message)
  process.exit(1)
}

/** One line of what Ianseo, or its error page, says. */
const cleanError = (text: string, { ianseo }: Checkout) =>
  text
    .replaceAll(`${ianseo}/`, '')
    .replace(/<[^>]*>/g, ' ')
    .replaceAll('For technical reasons it is not possible to serve the page requested', '')
    .replace(/\s+/g, ' ')
    .trim()
    .slice(0, 400)

/** What Ianseo wrote for a competition, or why it could not create it. */
function runOne(checkout: Checkout, set: Record<string, string | number>): RunResult | string {
  const { status, stdout, stderr, answer } = collectOne(checkout, { run: true, ...set })
  // A reported error wins over the exit status. The text must not end up empty, since the counts
  // at the end take an empty error for success.
  if (answer.Error) return cleanError(String(answer.Error), checkout) || 'unknown error'
  if (status === 0 && answer.Tournament) return answer as RunResult
  return cleanError(`${stderr} ${stdout}`, checkout) || `collect-one exited with ${status}`
}

function write(file: string, content: string | Uint8Array) {
  mkdirSync(dirname(file), { recursive: true })
  writeFileSync(file, content)
}

/** Collects one set, and answers its entry in the catalogue. */
function collectSet(
  checkout: Checkout,
  federation: OfferedFederation,
  toType: number,
  rule: OfferedType['rules'][number],
  build: string,
): CatalogRule {
  const { subRule, name, label } = rule
  // Sub-rule 2 of type 3 goes to `3-2.json.gz`. A failed set keeps this name in its entry, though
  // no file is written for it.
  const entry = { subRule, name, label, file: `${toType}-${subRule}.json.gz` }
  const set = { rule: federation.code, type: toType, sub: subRule, name }
  // The same set is created twice, differing only in its dates, and `buildSet` needs both results.
  const spring = runOne(checkout, { ...set, ...SEASON_RUNS.spring })
  const autumn = runOne(checkout, { ...set, ...SEASON_RUNS.autumn })
  if (typeof spring === 'string' || typeof autumn === 'string') {
    // Where both runs failed, the catalogue gets the error of the spring run.
    const error = typeof spring === 'string' ? spring : String(autumn)
    console.error(`FAILED ${federation.code} ${entry.file}: ${error}`)
    return { ...entry, error }
  }

  const rawSet = buildSet({ federation, toType, subRule, build, spring, autumn })
  write(join(options.out, federation.code, entry.file), gzipSync(`${JSON.stringify(rawSet)}\n`, { level: 9 }))
  const summary = summaryOf(rawSet)
  // `--quiet` drops just this line; failures are still printed.
  if (!options.quiet) {
    const { divisions, classes, events, targetFaces, extras } = summary
    const names = `${federation.code.padEnd(8)} ${entry.file.padEnd(10)} ${name.padEnd(28)}`
    const counts = `div=${divisions} cl=${classes} ev=${events} tf=${targetFaces}`
    console.log(`${names} ${counts}${extras.length ? ` +${extras.join()}` : ''}`)
  }
  return { ...entry, summary }
}

/** Leaves the federations of an earlier index that were not asked for. */
function mergeIndex(collected: SetIndex): SetIndex {
  // With `--only=FR`, an index of `AT` and `FR` keeps `AT` as it was and gets a new `FR` in the
  // same place. A run without `--only` replaces the whole index.
  const earlier = options.only ? readData<SetIndex>(options.out, 'index.json') : undefined
  return { ...collected, federations: mergeFederations(earlier?.federations ?? [], collected.federations) }
}

if (!options.ianseo) stop(`usage: collect ${CHECKOUT_USAGE} [--out=FOLDER] [--only=CODE,…] [--quiet]`)
const { ianseo, db, host, user, pass } = options
/**
 * `realpathSync` throws on a missing path, so such a folder is passed on as typed. `cleanError`
 * later cuts this same path out of messages.
 */
const checkout = { ianseo: existsSync(ianseo) ? realpathSync(ianseo) : ianseo, db, host, user, pass }

const listing = collectOne(checkout, { list: true })
const offer = listing.answer as Partial<Offer>
// A missing list and an empty one both end the run here, before anything is written.
if (!offer.federations?.length) {
  stop(`error: could not list Ianseo's sets: ${listing.answer.Error || listing.stderr.trim() || 'empty answer'}`)
}
const { ianseoBuild = '', dbVersion = '' } = offer
const build = `${ianseoBuild}, database ${dbVersion}`.trim()

/**
 * ` FR,,AT ` gives `FR` and `AT`. An empty list means all federations, and codes must match in
 * their capitals.
 */
const only = options.only
  .split(',')
  .map((code) => code.trim())
  .filter(Boolean)
/**
 * The collecting happens inside this `map`, one set after another. Each federation's catalogue is
 * written once its sets are done, and the index comes last.
 */
const federations = offer.federations
  .filter(({ code }) => !only.length || only.includes(code))
  .map((federation) => {
    const { code, folder, noc, label } = federation
    const types = federation.types.map((type) => {
      // Ianseo's form offers a type without sub-rules too, as its first one.
      const rules = type.rules.length ? type.rules : [{ subRule: 1, name: '', label: type.label }]
      // A type without sub-rules is thus collected as sub-rule 1 with an empty name, under the
      // label of the type.
      return { ...type, rules: rules.map((rule) => collectSet(checkout, federation, type.toType, rule, build)) }
    })
    write(join(options.out, code, 'catalog.json'), pretty({ code, folder, noc, label, ianseoBuild, types }))
    // The rules of all types come along for counting only, and are taken off again before the
    // index is written.
    return { code, folder, noc, label, rules: types.flatMap(({ rules }) => rules) }
  })

// Of five sets with one failure, `sets` says 4, while the catalogue still lists all five.
write(
  join(options.out, 'index.json'),
  pretty(
    mergeIndex({
      ianseoBuild,
      dbVersion,
      federations: federations.map(({ rules, ...federation }) => ({
        ...federation,
        sets: rules.filter(({ error }) => !error).length,
      })),
    }),
  ),
)
const failures = federations.flatMap(({ rules }) => rules).filter(({ error }) => error).length
console.error(failures ? `${failures} set(s) failed, see above.` : 'All sets collected.')
// Status 4 means that the data was written but some sets failed, whereas `stop` ends with 1.
// Setting `exitCode` lets the process finish its output by itself.
process.exitCode = failures ? 4 : 0
