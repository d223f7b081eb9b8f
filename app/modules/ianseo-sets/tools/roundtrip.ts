// Proves the exporter against Ianseo: each set is exported, installed beside the checkout's own sets, and created by
// Ianseo, which must give the rows that the folder was made from.
// npx tsx app/modules/ianseo-sets/tools/roundtrip.ts --ianseo=FOLDER
import {
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  realpathSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { parseArgs } from 'node:util'
import { gunzipSync } from 'node:zlib'
import type { RawSet } from '../../../core/engine/rules/rule-set'
import { type RuleTables, rawSetToTables } from '../domain/rule-tables'
import { listCatalogSets, type SetCatalog, type SetIndex } from '../domain/set-catalog'
import { buildSetFiles } from '../domain/set-exporter'
import { addRuleToManifest, buildRuleEntry } from '../domain/set-manifest'
import { CHECKOUT_OPTIONS, CHECKOUT_USAGE, collectOne, DATA_FOLDER } from './lib/checkout'
import type { RunResult } from './lib/collected-set'
import { compareTables } from './lib/comparison'

/**
 * Parsed at load, so a wrong option stops the run before the overlay exists. The connection
 * options come from CHECKOUT_OPTIONS. `tables` has no default, because its absence is what selects
 * the collected sets in the loop at the end.
 */
const { values: options } = parseArgs({
  options: {
    ...CHECKOUT_OPTIONS,
    data: { type: 'string', default: DATA_FOLDER },
    only: { type: 'string', default: '' },
    tables: { type: 'string' },
    quiet: { type: 'boolean', default: false },
  },
})
if (!options.ianseo) {
  console.error(`usage: roundtrip ${CHECKOUT_USAGE} [--data=FOLDER] [--only=ID,…] [--tables=FILE] [--quiet]`)
  process.exit(1)
}
const { ianseo, db, host, user, pass } = options

interface Job {
  id: string
  toType: number
  label: string
  tables: RuleTables
}

/**
 * Takes the parts of a path and joins them, so that callers need not build the path themselves.
 */
const readJson = (...path: string[]) => JSON.parse(readFileSync(join(...path), 'utf8'))

/** One competition, from the API's answer about its rule tables. */
function competitionJob(file: string): Job {
  const content = readJson(file)
  // Takes the API's answer with its `data` wrapper as well as the bare tables.
  const tables: RuleTables = content.data ?? content
  const { ToCode, ToType, ToName } = tables.Tournament
  // The type may come as text, so it is made a number. An empty name falls back to a fixed label,
  // because the label goes into the rule entry.
  return { id: `competition ${ToCode}`, toType: Number(ToType), label: String(ToName || 'competition'), tables }
}

/**
 * A generator, so a set is unpacked when the loop below asks for it and the sets need not be held
 * in memory together.
 */
function* collectedJobs(folder: string): Generator<Job> {
  // Splitting an empty string gives one empty entry. Without the filter, a run without --only
  // would match no set at all.
  const only = options.only.split(',').filter(Boolean)
  const index: SetIndex = readJson(folder, 'index.json')
  for (const { code } of index.federations) {
    const catalog: SetCatalog = readJson(folder, code, 'catalog.json')
    for (const { id: path, file, error, toType, label, name } of listCatalogSets(catalog)) {
      // Drops the file ending, so that 'FR/3-9.json.gz' is asked for as --only=FR/3-9.
      const id = path.replace(/\.json(\.gz)?$/, '')
      // Sets that already failed when they were collected have no rows to compare with.
      if (error || (only.length && !only.includes(id))) continue
      const rawSet: RawSet = JSON.parse(gunzipSync(readFileSync(join(folder, code, file))).toString())
      yield { id, toType, label: label || name, tables: rawSetToTables(rawSet) }
    }
  }
}

/** The checkout once more, by links, with a folder for sets that can be written to. */
function createOverlay(checkout: string): string {
  const overlay = mkdtempSync(join(tmpdir(), 'ianseo-roundtrip-'))
  // Makes a real folder and fills it with links to the checkout's entries. The one named in
  // `except` is left out, to become a real folder itself.
  const link = (folder: string, except?: string) => {
    mkdirSync(join(overlay, folder), { recursive: true })
    for (const name of readdirSync(join(checkout, folder))) {
      if (name !== except) symlinkSync(join(checkout, folder, name), join(overlay, folder, name))
    }
  }
  // Works from the top down: Modules and Modules/Sets become real folders while the rest stays
  // linked. New sets written there therefore land in the overlay and not in the checkout.
  link('', 'Modules')
  link('Modules', 'Sets')
  link('Modules/Sets')
  return overlay
}

/** Lets Ianseo create a competition from an export, and tells in what it differs or why there is none. */
function problemsOf({ id, toType, label, tables }: Job, overlay: string): string[] | string {
  // Sets of the same type share a code, for example RT6 for type 6, which is why the folder is
  // cleared before it is written.
  const setCode = `RT${toType}`
  const rule = buildRuleEntry(tables, { setCode, label, sourceCode: id })
  const manifest = addRuleToManifest(undefined, rule, { setCode, label: `Round trip ${id}` })
  const sets = join(overlay, 'Modules/Sets')
  // Removes what the previous job of this type left, so that no stale file takes part in the next
  // creation.
  rmSync(join(sets, setCode), { recursive: true, force: true })
  // The time is fixed, so the generated files do not change from one run to the next.
  for (const [path, text] of Object.entries(buildSetFiles(manifest, { generatedAt: '2026-01-01 00:00:00' }))) {
    mkdirSync(dirname(join(sets, path)), { recursive: true })
    writeFileSync(join(sets, path), text)
  }

  // The manifest was begun from nothing and holds this one rule, hence sub-rule 1.
  const { stdout, stderr, answer } = collectOne(
    { ianseo: overlay, db, host, user, pass },
    { run: true, rule: setCode, type: toType, sub: 1, name: rule.name, from: '2026-06-13', to: '2026-06-14' },
  )
  if (answer.Error) return String(answer.Error)
  // Without a Tournament in the answer, the end of what was printed serves as the reason, since
  // the last 400 characters are the likeliest to hold the error. An empty result must not come
  // back here, as the loop would take it for a match.
  return answer.Tournament ? compareTables(tables, answer as RunResult) : (stderr || stdout).slice(-400) || 'no answer'
}

/**
 * The real path is absolute. A link to a relative path would be resolved from the overlay's own
 * folder and lead nowhere.
 */
const overlay = createOverlay(realpathSync(ianseo))
let compared = 0
let different = 0
try {
  for (const job of options.tables ? [competitionJob(options.tables)] : collectedJobs(options.data)) {
    const problems = problemsOf(job, overlay)
    compared += 1
    // Text and list both have a length, so a creation that failed counts as different too.
    if (problems.length) different += 1
    if (typeof problems === 'string') console.log(`FAIL ${job.id}: ${problems}`)
    else if (problems.length)
      console.log([`DIFF ${job.id} (${problems.length})`, ...problems.slice(0, 12)].join('\n  '))
    else if (!options.quiet) console.log(`same ${job.id}`)
  }
} finally {
  // Runs after an exception as well. Removing the links leaves the files they point to in place.
  rmSync(overlay, { recursive: true, force: true })
}
console.log(`${compared} set(s) compared, ${different} different.`)
// Sets the code without ending the process, so that pending output is still written.
process.exitCode = different ? 1 : 0
