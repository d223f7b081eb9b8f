/*
 * Checks each set of the catalogue by building its full rule template and comparing the resulting
 * tables with each other, with the reference rows and with the column widths of the schema. The
 * checks run on the finished tables rather than on the definitions, so they cover the path from
 * definition through rawSetOf to template. One block is repeated for each set, while the tests
 * around it look at class ages, peg names, pools and the catalogue's texts.
 */
import { describe, expect, test } from 'vitest'
import { groupBy, sum } from '../core/collections'
import { ianseoTables } from '../core/db/schema'
import { referenceRows } from '../core/db/schema/reference-rows'
import { buildRuleTemplateFromRawSet } from '../core/engine/rules/rule-template'
import english from '../core/i18n/locales/en/competition.json'
import french from '../core/i18n/locales/fr/competition.json'
import { catalog, sets } from './catalogue'
import type { SetDefinition } from './definition'
import { rawSetOf } from './raw-set'

/**
 * The fixed default date keeps results independent of the day on which the tests run, since class
 * ages depend on the start date.
 */
const templateOf = (set: SetDefinition, startDate = '2027-05-15') =>
  buildRuleTemplateFromRawSet(rawSetOf(set), { startDate })

// The season turns on 1 September, but age is counted by calendar year. Somebody aged 10 is
// therefore U13 on 2026-12-31 (born in 2016) and U11 on 2027-08-31 (born in 2017), and both keep
// their class when the year changes within the season.
test.each([
  ['2026-09-01', 2017, 'U11'],
  ['2027-08-31', 2017, 'U11'],
  ['2026-12-31', 2016, 'U13'],
  ['2027-01-01', 2016, 'U13'],
  ['2026-10-03', 2006, 'S1'],
  ['2027-06-05', 2006, 'S1'],
  ['2027-09-04', 2006, 'S1'],
  ['2027-09-04', 2007, 'S1'],
])('on %s a woman born in %i is %s, and everybody is of one class', (day, birthYear, expected) => {
  const { Classes } = templateOf(sets[0]!, day).tables
  const classesOf = (age: number, sex: number) =>
    Classes.filter((row) => row.ClSex === sex && Number(row.ClAgeFrom) <= age && age <= Number(row.ClAgeTo))
  // The age is the year of the competition minus the year of birth, so 2027-09-04 and 2007 give
  // 20, which is already S1 in the autumn.
  expect(classesOf(Number(day.slice(0, 4)) - birthYear, 1).map((row) => row.ClId)).toEqual([`${expected}F`])
  // Exactly one class for each age from 4 to 99 and each sex means that the age ranges have
  // neither gaps nor overlaps.
  for (let age = 4; age < 100; age++) for (const sex of [0, 1]) expect(classesOf(age, sex)).toHaveLength(1)
})

describe.each(sets.map((set) => [set.file, set] as const))('%s', (_, set) => {
  // Built while the tests are being collected, so a definition that throws stops the file before
  // any single test is reported.
  const { tournamentPatch, tables } = templateOf(set)
  // An empty list of divisions means that the class is open to all of them.
  const mayShoot = (allowed: string | undefined, division: string) => !allowed || allowed.split(',').includes(division)
  // A category is written as division followed by class, such as CL and S1F giving CLS1F. The
  // patterns and event rows below are compared with this form.
  const categories = tables.Divisions.flatMap(({ DivId: division = '' }) =>
    tables.Classes.filter((row) => mayShoot(row.ClDivisionsAllowed, division)).map((row) => division + row.ClId),
  )
  // TdClasses is a pattern in the style of SQL's LIKE: % stands for any run of characters and _
  // for a single one. It is anchored at both ends so that it has to cover the whole category, not
  // a part of it.
  const distancesOf = (category: string) =>
    tables.TournamentDistances.filter((row) =>
      new RegExp(`^${row.TdClasses?.replaceAll('%', '.*').replaceAll('_', '.')}$`).test(category),
    )
  const usualFacesOf = (category: string) =>
    tables.TargetFaces.filter((row) => row.TfDefault === '1' && new RegExp(row.TfRegExp!).test(category))

  test('every category has its distance and its usual face, and one event unless it only shoots for its club', () => {
    for (const category of categories) {
      const [distances, faces] = [distancesOf(category), usualFacesOf(category)]
      // The category is included on both sides only so that a failure names it.
      expect([category, distances.length, faces.length]).toEqual([category, 1, 1])
      // Sets without individual matches, such as those of Division 1, have no individual events to
      // look for.
      if (set.individual === undefined) continue
      const classes = tables.EventClass.filter(
        (row) => row.EcTeamEvent === 0 && row.EcDivision + row.EcClass! === category,
      )
      expect([category, classes.length]).toEqual([category, 1])
      // The event has to repeat what its archers shoot in qualification: the distance, or an empty
      // text where none is given, and the size and type of the usual face.
      expect(tables.Events.find((event) => event.EvCode === classes[0]!.EcCode)).toMatchObject({
        EvDistance: String(distances[0]!.TdDist1 || ''),
        EvTargetSize: faces[0]!.TfW1,
        EvFinalTargetType: faces[0]!.TfT1,
      })
    }
  })

  test('an event has archers who all shoot the same, and its teams the right number of them', () => {
    for (const event of tables.Events.filter((event) => !event.EvCodeParent)) {
      // The comparison > binds more tightly than ===, so this compares two booleans and keeps the
      // rows of the event's own kind, individual or team.
      const classes = tables.EventClass.filter(
        (row) => row.EcCode === event.EvCode && Number(row.EcTeamEvent) > 0 === (event.EvTeamEvent === 1),
      )
      const groups = [...groupBy(classes, (row) => row.EcTeamEvent).values()]
      // Rows with the same EcTeamEvent are alternatives for the same places, so EcNumber counts
      // once for each group. Two groups of one archer each make a team of 2, however many classes
      // each group lists.
      expect(sum(groups.map((group) => Number(group[0]!.EcNumber)))).toBe(event.EvMaxTeamPerson)
      for (const group of groups) {
        const members = group.map((row) => row.EcDivision + row.EcClass!)
        expect(categories).toEqual(expect.arrayContaining(members))
        // Distance and usual face are joined into one text, so a group whose members differ in
        // either leaves more than one entry in the Set.
        const shot = members.map((category) => `${distancesOf(category)[0]?.Td1} ${usualFacesOf(category)[0]?.TfId}`)
        expect(new Set(shot).size).toBe(1)
      }
    }
  })

  test('every reference leads somewhere', () => {
    const distances = tables.DistanceInformation.map((row) => row.DiDistance)
    const type = referenceRows.TourTypes!.find((row) => row.TtId === tournamentPatch.ToType)
    // Three sources have to agree on the number of distances: the tournament's own column, the
    // reference row of its type and the rows of DistanceInformation.
    expect([tournamentPatch.ToNumDist, type?.TtDistance]).toEqual([distances.length, distances.length])
    // A face has one target column for each distance, TfT1, TfT2 and so on. The cast only
    // satisfies the type checker, as the column name is put together at run time.
    const targets = tables.TargetFaces.flatMap((face) => distances.map((number) => face[`TfT${number}` as 'TfT1']))
    expect(referenceRows.Targets!.map((target) => target.TarId)).toEqual(expect.arrayContaining(targets))
    const choices = tables.Classes.flatMap((row) => row.ClValidClass!.split(','))
    expect(tables.Classes.map((row) => row.ClId)).toEqual(expect.arrayContaining(choices))
    const codes = tables.Events.map((event) => event.EvCode)
    expect(new Set(codes).size).toBe(codes.length)
  })

  test('every text fits its column', () => {
    // The template says Sessions where the schema says Session, so the key is renamed for the
    // lookup in ianseoTables.
    const { Sessions, ...others } = tables
    const tooLong = Object.entries({ ...others, Session: Sessions }).flatMap(([table, rows]) =>
      rows
        .flatMap((row) => Object.entries(row))
        .filter(([column, value]) => {
          // Columns of other types give no width and are passed over. A table or column that the
          // schema does not know throws instead.
          const width = /^VARCHAR\((\d+)\)/.exec(ianseoTables[table]![column]!.mysql)?.[1]
          return width && String(value).length > Number(width)
        }),
    )
    expect(tooLong).toEqual([])
  })
})

test('the results file finds every peg, and leaves no class out', () => {
  const tables = sets.map((set) => templateOf(set).tables)
  // The federation's file leaves out classes that begin with a D.
  expect(tables.flatMap(({ Classes }) => Classes).filter((row) => row.ClId!.startsWith('D'))).toEqual([])
  // Categories 4 and 8 are those that the field and 3D sets carry; their face names must contain
  // the colour of a peg.
  const courses = sets.filter(({ category }) => [4, 8].includes(category))
  const pegs = courses.flatMap((set) => templateOf(set).tables.TargetFaces.map((face) => face.TfName))
  expect(pegs.filter((name) => !/rouge|bleu|blanc/.test(name!))).toEqual([])
})

test('in a pool everybody meets everybody once a level, in rounds that the days of Division 1 schedule', () => {
  const levels = sets.flatMap((set) => {
    const { RoundRobinLevel, RoundRobinGrids = [], RoundRobinMatches = [] } = templateOf(set).tables
    return (RoundRobinLevel ?? []).map(({ RrLevEvent, RrLevLevel, RrLevGroupArchers }) => {
      const grid = RoundRobinGrids.filter((row) => row.RrGridEvent === RrLevEvent && row.RrGridLevel === RrLevLevel)
      const matches = RoundRobinMatches.filter(
        (row) => row.RrMatchEvent === RrLevEvent && row.RrMatchLevel === RrLevLevel,
      )
      const slots = matches.map((row) => `${row.RrMatchRound} ${row.RrMatchMatchNo}`)
      // Sorted lists are compared, not Sets, so a missing match, a surplus one and a duplicate all
      // show up.
      expect(slots.sort()).toEqual(grid.map((row) => `${row.RrGridRound} ${row.RrGridMatchno}`).sort())
      // Match numbers 2n and 2n + 1 face each other: 4 and 5 both give 2 and so form one pairing
      // within their round.
      const pairings = groupBy(grid, (row) => `${row.RrGridRound} ${Math.floor(Number(row.RrGridMatchno) / 2)}`)
      const opponents = [...pairings.values()].map((sides) =>
        sides
          .map((row) => row.RrGridItem)
          .sort()
          .join(),
      )
      const clubs = Number(RrLevGroupArchers)
      // Sorting the two sides above makes A against B the same as B against A. A pool of 16 then
      // needs 120 different pairings and one of 8 needs 28.
      expect(new Set(opponents).size).toBe((clubs * (clubs - 1)) / 2)
      return `${set.subRule} ${RrLevEvent} ${RrLevLevel}: ${Math.max(...grid.map((row) => Number(row.RrGridRound)))}`
    })
  })
  // Each line ends with the highest round of its level. Sixteen clubs play 8 matches a round and
  // so need 15 rounds for their 120 pairings; eight clubs need 7 for 28.
  expect(levels).toMatchInlineSnapshot(`
    [
      "SetFRD12023 FCL 1: 15",
      "SetFRD12023 FCL 2: 15",
      "SetFRD12023 FCO 1: 7",
      "SetFRD12023 FCO 2: 7",
      "SetFRD12023 FCO 3: 7",
      "SetFRD12023 FCO 4: 7",
      "SetFRD12023 HCL 1: 15",
      "SetFRD12023 HCL 2: 15",
      "SetFRD12023 HCO 1: 15",
      "SetFRD12023 HCO 2: 15",
      "SetFRD12026 FCL 1: 15",
      "SetFRD12026 FCLA 1: 7",
      "SetFRD12026 FCLB 1: 7",
      "SetFRD12026 FCO 1: 7",
      "SetFRD12026 FCO 2: 7",
      "SetFRD12026 FCO 3: 7",
      "SetFRD12026 HCL 1: 15",
      "SetFRD12026 HCLA 1: 7",
      "SetFRD12026 HCLB 1: 7",
      "SetFRD12026 HCO 1: 15",
      "SetFRD12026 HCOA 1: 7",
      "SetFRD12026 HCOB 1: 7",
    ]
  `)
})

test('the catalogue has sets for all its types, and texts in both languages', () => {
  expect(catalog.toTypes.map((type) => type.toType)).toEqual([...new Set(catalog.sets.map((set) => set.toType))])
  // A competition finds its set again by its type and the set's name.
  for (const name of ['subRule', 'toSubRule', 'file'] as const) {
    // The type belongs in the key because sets of different types may share a name: SetFrSelectif
    // is used for types 6, 7 and 8.
    expect(new Set(sets.map((set) => `${set.toType} ${set[name]}`)).size).toBe(sets.length)
  }
  for (const { label, labelKey, description, descriptionKey } of catalog.toTypes) {
    // The English text has to equal the catalogue's own, whereas for French only the presence of
    // the keys is checked.
    expect(english).toMatchObject({ [labelKey]: label, [descriptionKey]: description })
    expect(Object.keys(french)).toEqual(expect.arrayContaining([labelKey, descriptionKey]))
  }
})
