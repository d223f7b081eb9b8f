/*
 * Takes competition tables through to the finished files of a set and checks what comes out.
 * `ruleOf` turns tables into a rule entry, and `filesOf` gathers entries into one manifest and
 * renders it as texts keyed by path. Most cases spread one table over `EMPTY` and look for a
 * single call in the script, while the others check codes, names, literals, numbering and the way
 * back from a written manifest.
 */
import { expect, test } from 'vitest'
import { rawSetOf } from '../../../rules/raw-set'
import { beursault } from '../../../rules/sets/beursault'
import { fieldChampionship } from '../../../rules/sets/courses'
import { indoor18 } from '../../../rules/sets/indoor'
import { phpValue } from './php'
import { type RuleTables, rawSetToTables } from './rule-tables'
import { buildSetFiles } from './set-exporter'
import { addRuleToManifest, buildRuleEntry, parseSetManifest, ruleNameFor, validateSetCode } from './set-manifest'

/**
 * A type is all that a rule entry needs. Type 3 is why the scripts below are named `Rule_3_1.php`
 * and the like.
 */
const EMPTY = rawSetToTables({ Tournament: { ToType: 3 } })
const generatedAt = '2027-01-02 03:04:05'

const ruleOf = (tables: RuleTables, label = 'Rules') => buildRuleEntry(tables, { setCode: 'MWX', label })
/**
 * The explicit `undefined` makes the first rule begin the manifest. The code is given as `mwx`,
 * yet the paths start with `MWX/`, because `addRuleToManifest` raises it to capitals.
 */
const filesOf = (...rules: ReturnType<typeof ruleOf>[]) => {
  const manifest = rules.reduce<ReturnType<typeof addRuleToManifest> | undefined>(
    (set, rule) => addRuleToManifest(set, rule, { setCode: 'mwx', label: 'Our club' }),
    undefined,
  )
  return buildSetFiles(manifest!, { generatedAt })
}

// Trimming and capitals come before the check, so refused codes come back in capitals too. A code
// has 2 to 12 characters, and the last one here has 13.
test.each([
  [' mwsal27 ', { ok: true, code: 'MWSAL27' }],
  ['default', { ok: false, code: 'DEFAULT', reason: 'reserved' }],
  ['1AB', { ok: false, code: '1AB', reason: 'format' }],
  ['A', { ok: false, code: 'A', reason: 'format' }],
  ['ABCDEFGHIJKLM', { ok: false, code: 'ABCDEFGHIJKLM', reason: 'format' }],
])('the set code %j is %j', (code, checked) => {
  expect(validateSetCode(code)).toEqual(checked)
})

// Accents are split off and dropped along with spaces and punctuation, so `Été — 50 m` leaves
// `Ete50m`. Where nothing is left the name ends in `Rule`, and 40 letters are cut to 30.
test.each([
  ['Salle d’hiver 2027', 'SetMWXSalledhiver2027'],
  ['Été — 50 m', 'SetMWXEte50m'],
  ['…', 'SetMWXRule'],
  ['a'.repeat(40), `SetMWX${'a'.repeat(30)}`],
])('the sub-rule %j is called %s', (label, name) => {
  expect(ruleNameFor('MWX', label)).toBe(name)
})

test.each([
  ["l'arc \\ x", "'l\\'arc \\\\ x'"],
  [12, '12'],
  [1.5, '1.5'],
  ['12', "'12'"],
  [null, "''"],
  [true, '1'],
])('a script has %j as %s', (value, literal) => {
  expect(phpValue(value)).toBe(literal)
})

test('sub-rules are numbered by type, and one that is exported again comes last', () => {
  const indoor = { ...EMPTY, Tournament: { ToType: 6 } }
  // The second `A` pushes out the first, so type 3 holds `B` and then `A`. Type 6 was added first,
  // but its scripts follow those of type 3.
  const files = filesOf(ruleOf(indoor, 'Winter'), ruleOf(EMPTY, 'A'), ruleOf(EMPTY, 'B'), ruleOf(EMPTY, 'A'))
  expect(Object.keys(files)).toEqual(
    [
      'sets.php',
      'Setup_3_MWX.php',
      'Rule_3_1.php',
      'Rule_3_2.php',
      'Setup_6_MWX.php',
      'Rule_6_1.php',
      'marwen-set.json',
      'README.txt',
      'lang/Install.txt',
    ].map((name) => `MWX/${name}`),
  )
  // The list in `sets.php` counts from 0 and the setup script from 1, so `A`, the second sub-rule,
  // is `[1]` here and `case 2` there.
  expect(files['MWX/sets.php']).toContain(`$SetType['MWX']['rules']['3'][1]='SetMWXA'; // A`)
  expect(files['MWX/Setup_3_MWX.php']).toContain(`\tcase 2: // A\n\t\trequire(dirname(__FILE__).'/Rule_3_2.php');`)
  expect(files['MWX/lang/Install.txt']).toBe(
    "$lang['SetMWXWinter']='Winter';\n$lang['SetMWXB']='B';\n$lang['SetMWXA']='A';\n",
  )
})

test('a set goes on from the file of its last export', () => {
  const text = filesOf(ruleOf(rawSetToTables(rawSetOf(indoor18))))['MWX/marwen-set.json']!
  const manifest = parseSetManifest(text)!
  expect(buildSetFiles(manifest, { generatedAt })['MWX/marwen-set.json']).toBe(text)
  expect(addRuleToManifest(manifest, ruleOf(EMPTY), {})).toMatchObject({
    code: 'MWX',
    label: 'Our club',
    noc: 'FRA',
    rules: [{ toType: 6 }, { toType: 3 }],
  })
  // The third text has the right format without rules, the fourth has rules under another format;
  // a manifest needs both.
  for (const other of ['', '[]', '{"format":"marwen-ianseo-set"}', '{"format":"other","rules":[]}']) {
    expect(parseSetManifest(other)).toBeUndefined()
  }
})

test('the scripts are the same whether numbers come as numbers or as texts', () => {
  const tables = rawSetToTables(rawSetOf(fieldChampionship))
  const asTexts = JSON.parse(JSON.stringify(tables), (_, value) => (typeof value === 'number' ? String(value) : value))
  // `buildRuleEntry` hands the rows on as they are, so the two manifests still differ, and only
  // the scripts can be compared.
  const scriptsOf = (tables: RuleTables) =>
    Object.entries(filesOf(ruleOf(tables))).filter(([path]) => path.endsWith('.php'))
  expect(scriptsOf(asTexts)).toEqual(scriptsOf(tables))
})

test('names from a competition stay within their comments and quotes', () => {
  // In PHP `?>` ends the script even inside a line comment, and a line break ends the comment.
  // Both are broken up there, while the quoted text keeps them and escapes just the apostrophe.
  const label = "Tir */ ?>\n l'été"
  const files = filesOf(ruleOf({ ...EMPTY, Events: [{ EvCode: 'A', EvEventName: label }] }, label))
  expect(files['MWX/Rule_3_1.php']).toContain("// Tir * / ? >  l'été — sub-rule 1 of type 3, rule set MWX.\n")
  expect(files['MWX/Rule_3_1.php']).toContain(`CreateEventNew($TourId, 'A', 'Tir */ ?>\n l\\'été', 0, array());`)
})

// The course fills `Td1` and `Td3`, so the gap between them is written as an empty name. The
// elimination's own tournament number 7 gives way to `$TourId`, and its score is left out.
test.each<[string, Partial<RuleTables>, string]>([
  ['a competition without sessions', {}, "CreateDistanceInformation($TourId, array(), 0, 4, 1, '');"],
  [
    'a course with more distances than it counts',
    { TournamentDistances: [{ TdType: 3, TdClasses: '%', Td1: 'A', Td3: 'C' }] },
    "CreateDistanceNew($TourId, 3, '%', array(array('A', 0), array('', 0), array('C', 0)));",
  ],
  [
    'a face without anything',
    { TargetFaces: [{ TfId: 1, TfName: 'X', TfRegExp: '^CL', TfDefault: '1' }] },
    "CreateTargetFace($TourId, 1, 'X', 'REG-^CL', '1', 0, 0);\n\n//",
  ],
  [
    'an elimination',
    { Eliminations: [{ ElTournament: 7, ElElimPhase: 0, ElEventCode: 'A', ElScore: 9 } as object] },
    "safe_w_sql('INSERT INTO Eliminations SET ElTournament=' . intval($TourId) . ', ElElimPhase=' . StrSafe_DB(0) . ', ElEventCode=' . StrSafe_DB('A'));",
  ],
])('writes %s', (_, tables, call) => {
  expect(filesOf(ruleOf({ ...EMPTY, ...tables }))['MWX/Rule_3_1.php']).toContain(call)
})

test('nothing is built without a type, a code or a rule', () => {
  expect(() => ruleOf({ ...EMPTY, Tournament: {} })).toThrow('missing-tournament-type')
  // A reserved code passes `addRuleToManifest` unchecked; `buildSetFiles` is what refuses it. The
  // next case swaps in a valid code so that the missing rules are what fails.
  const manifest = addRuleToManifest(undefined, ruleOf(rawSetToTables(rawSetOf(beursault))), { setCode: 'FR' })
  expect(() => buildSetFiles(manifest)).toThrow('invalid-set-code')
  expect(() => buildSetFiles({ ...manifest, code: 'MWX', rules: [] })).toThrow('empty-set')
})
