/*
 * Runs the command-line tools as separate processes against a temporary folder that resembles an
 * Ianseo checkout and an empty MariaDB with Ianseo's schema. Two tests drive the round trip, once
 * over collected sets and once over a competition stored through the app's own tournament store.
 * The third installs a working and a failing set, collects both and reads the written files back.
 * The checkout and the database are set up by the suite, and the `run` helper passes both to the
 * tool as options. The suite is skipped where PHP or its mysqli extension is absent.
 */
import { execFile, spawnSync } from 'node:child_process'
import { cpSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { gunzipSync } from 'node:zlib'
import { beforeEach, describe, expect, test } from 'vitest'
import { useEmptyMariaDb } from '../../../../tests/support/empty-mariadb'
import { useFolder } from '../../../../tests/support/folder'
import { installIanseoSchema } from '../../../api/v1/features/setup/ianseo-schema'
import { buildRuleTemplateFromRawSet } from '../../../core/engine/rules/rule-template'
import { createTournamentStore } from '../../../core/engine/tournaments/tournament.store'
import { rawSetOf } from '../../../rules/raw-set'
import { secondDivisionFinal } from '../../../rules/sets/divisions'
import { indoor18 } from '../../../rules/sets/indoor'
import { rawSetToTables } from '../domain/rule-tables'
import { buildSetFiles } from '../domain/set-exporter'
import { addRuleToManifest, buildRuleEntry } from '../domain/set-manifest'
import { compareTables } from './lib/comparison'

/** Whoever works on these tools has it, with its driver for MariaDB. */
const hasPhp = spawnSync('php', ['-r', 'exit(extension_loaded("mysqli") ? 0 : 1);']).status === 0

/**
 * Holds the PHP sources that take the place of Ianseo's database functions and set library.
 */
const STAND_IN = join(import.meta.dirname, '../../../../tests/support/ianseo')
/**
 * Written with nothing but an opening PHP tag, so that including them succeeds and defines
 * nothing.
 */
const EMPTY_LIBRARIES = [
  'Common/distro.inc.php',
  'Common/Globals.inc.php',
  'Common/Fun_Modules.php',
  'Common/Lib/Fun_Modules.php',
  'Common/Fun_Various.inc.php',
  'Common/Fun_ScriptsOnNewTour.inc.php',
  'Common/Fun_FormatText.inc.php',
  'Common/Lib/Fun_DateTime.inc.php',
  'Common/Lib/Fun_Phases.inc.php',
  'Tournament/Fun_Tournament.local.inc.php',
]

/**
 * Creates the folders on the way to each file. A file that is already there is overwritten.
 */
function writeFiles(folder: string, files: Record<string, string>) {
  for (const [path, text] of Object.entries(files)) {
    mkdirSync(dirname(join(folder, path)), { recursive: true })
    writeFileSync(join(folder, path), text)
  }
}

/** A folder that looks like a checkout of Ianseo, and does the same with rule sets. */
function useCheckout(): string {
  const folder = useFolder()
  // Gives every listed path the same content by turning the list into a record of path and text.
  writeFiles(folder, Object.fromEntries(EMPTY_LIBRARIES.map((path) => [path, '<?php\n'])))
  cpSync(join(STAND_IN, 'ianseo.php'), join(folder, 'Common/Fun_DB.inc.php'))
  // This copy also brings Modules/Sets into being, which the round trip lists when it builds its
  // overlay.
  cpSync(join(STAND_IN, 'lib.php'), join(folder, 'Modules/Sets/lib.php'))
  return folder
}

// The long timeout leaves room for starting a new Node process with tsx, and PHP from there,
// within a test.
describe.runIf(hasPhp)('over a stand-in of Ianseo', { timeout: 60_000 }, () => {
  const ianseo = useCheckout()
  const mariadb = useEmptyMariaDb()
  // Installs the schema before each test, ahead of any tool that writes competitions.
  beforeEach(() => installIanseoSchema(mariadb.db))

  // Starts a tool and resolves with its exit code and output. It does not reject when the tool
  // fails, because one of the tests expects a failure and looks at the code.
  const run = (tool: string, ...args: string[]) =>
    new Promise<{ code: unknown; output: string }>((resolve) => {
      const { host, port, dbName, user, pass } = mariadb.connection
      // Host and port travel as one option, in the form host:port.
      const options = { ianseo, host: `${host}:${port}`, db: dbName, user, pass }
      const given = Object.entries(options).map(([name, value]) => `--${name}=${value}`)
      const script = join(import.meta.dirname, `${tool}.ts`)
      // On success `error` is null, which gives code 0. Otherwise its code is the exit status of
      // the tool. Standard output comes before standard error, whatever the order in which they
      // were written.
      execFile(process.execPath, ['--import', 'tsx', script, ...given, ...args], (error, stdout, stderr) =>
        resolve({ code: error?.code ?? 0, output: stdout + stderr }),
      )
    })

  test('a set, exported as a folder, makes the same competition again', async () => {
    // The tool reports in the order of the catalog and not of --only, so this list has to follow
    // the catalog for the expected output to match.
    const only = ['FR/3-9', 'FR/3-12', 'FR/6-2', 'FR/10-1', 'FR/48-1']
    // The array turns into text joined by commas, which is the form that --only splits again.
    expect(await run('roundtrip', `--only=${only}`)).toEqual({
      code: 0,
      output: [...only.map((id) => `same ${id}`), '5 set(s) compared, 0 different.', ''].join('\n'),
    })
  })

  test('a competition, exported as a folder, is made again with all its rules', async () => {
    // Starts from a rule set of the app itself, so this path does not depend on the collected
    // data.
    const ruleTemplate = buildRuleTemplateFromRawSet(rawSetOf(secondDivisionFinal), { startDate: '2026-06-13' })
    const store = createTournamentStore(mariadb.db)
    const { ToId } = await store.createFromRulePack({
      code: 'CUP26',
      name: 'Coupe de l’été',
      start_date: '2026-06-13',
      end_date: '2026-06-14',
      organizer_code: 'LOCAL',
      organizer_descr: 'Arc Club',
      ruleTemplate,
    })
    const file = join(ianseo, 'competition.json')
    // Wrapped in `data` as the API answers, which the tool unwraps before it reads the Tournament
    // row.
    writeFileSync(file, JSON.stringify({ data: await store.getRuleTables(ToId) }))
    expect((await run('roundtrip', `--tables=${file}`)).output).toBe(
      'same competition CUP26\n1 set(s) compared, 0 different.\n',
    )
  })

  test('the sets of a checkout are collected, with the reason why one of them fails', async () => {
    const tables = rawSetToTables(rawSetOf(indoor18))
    const rule = buildRuleEntry(tables, { setCode: 'CLUB', label: 'Salle d’hiver' })
    // The message carries markup and the full path of the checkout. The expected output below has
    // neither, so the test also covers how the tool tidies a failure.
    const failing = "throw new Exception('<b>No</b> rules in ' . getcwd() . '/Modules/Sets/BAD');"
    // CLUB comes from the exporter and should work, while BAD is announced like a proper set but
    // throws as soon as its setup is run.
    writeFiles(join(ianseo, 'Modules/Sets'), {
      ...buildSetFiles(addRuleToManifest(undefined, rule, { setCode: 'CLUB', label: 'Notre club' })),
      'BAD/sets.php': "<?php $SetType['BAD'] = ['descr' => 'Broken', 'types' => ['6' => $TourTypes[6]]];",
      'BAD/Setup_6_BAD.php': `<?php ${failing}`,
    })
    const out = join(ianseo, 'data')
    const read = (path: string) => JSON.parse(readFileSync(join(out, path), 'utf8'))

    expect(await run('collect', `--out=${out}`)).toEqual({
      code: 4,
      output: expect.stringContaining('FAILED BAD 6-1.json.gz: No rules in Modules/Sets/BAD'),
    })
    // The label was given as plain text and is expected under both languages.
    const club = { code: 'CLUB', folder: 'CLUB', noc: 'FRA', label: { en: 'Notre club', fr: 'Notre club' }, sets: 1 }
    // The failing set is not counted, yet its federation stays in the index with 0 sets.
    expect(read('index.json')).toMatchObject({ ianseoBuild: 'stand-in', federations: [{ code: 'BAD', sets: 0 }, club] })
    // The rule's name is built from the set code and the label without its space and apostrophe:
    // 'CLUB' and 'Salle d’hiver' give SetCLUBSalledhiver.
    expect(read('CLUB/catalog.json').types).toMatchObject([
      {
        toType: 6,
        label: { en: 'Indoor 18 m - 2 Distances' },
        rules: [{ subRule: 1, name: 'SetCLUBSalledhiver', file: '6-1.json.gz', summary: { distances: 2 } }],
      },
    ])
    const collected = JSON.parse(gunzipSync(readFileSync(join(out, 'CLUB/6-1.json.gz'))).toString())
    // The types matter here: ToGolds stays text while ToNumEnds is a number.
    expect(collected.Tournament).toMatchObject({ ToType: 6, ToSubRule: 1, ToGolds: '10', ToNumEnds: 10 })
    // An empty list means that no row differs between the exported tables and those collected
    // after Ianseo created them.
    expect(compareTables(tables, rawSetToTables(collected))).toEqual([])

    // Collecting one federation again leaves the others in the index.
    await run('collect', `--out=${out}`, '--only=CLUB', '--quiet')
    // Arrays must agree in length here, so a lost or doubled federation would fail the test.
    expect(read('index.json').federations).toMatchObject([{ code: 'BAD' }, { code: 'CLUB' }])
  })
})
