import { describe, expect, test } from 'vitest'
import { sum } from '../core/collections'
import { ianseoTables } from '../core/db/schema'
import { referenceRows } from '../core/db/schema/reference-rows'
import { buildRuleTemplateFromRawSet } from '../core/engine/rules/rule-template'
import english from '../core/i18n/locales/en/competition.json'
import french from '../core/i18n/locales/fr/competition.json'
import { catalog, sets } from './catalogue'
import type { SetDefinition } from './definition'
import { rawSetOf } from './raw-set'

const templateOf = (set: SetDefinition, startDate = '2027-05-15') =>
  buildRuleTemplateFromRawSet(rawSetOf(set), { startDate })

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
  expect(classesOf(Number(day.slice(0, 4)) - birthYear, 1).map((row) => row.ClId)).toEqual([`${expected}F`])
  for (let age = 4; age < 100; age++) for (const sex of [0, 1]) expect(classesOf(age, sex)).toHaveLength(1)
})

describe.each(sets.map((set) => [set.file, set] as const))('%s', (_, set) => {
  const { tournamentPatch, tables } = templateOf(set)
  const mayShoot = (allowed: string | undefined, division: string) => !allowed || allowed.split(',').includes(division)
  const categories = tables.Divisions.flatMap(({ DivId: division = '' }) =>
    tables.Classes.filter((row) => mayShoot(row.ClDivisionsAllowed, division)).map((row) => division + row.ClId),
  )
  const distancesOf = (category: string) =>
    tables.TournamentDistances.filter((row) =>
      new RegExp(`^${row.TdClasses?.replaceAll('%', '.*').replaceAll('_', '.')}$`).test(category),
    )
  const usualFacesOf = (category: string) =>
    tables.TargetFaces.filter((row) => row.TfDefault === '1' && new RegExp(row.TfRegExp!).test(category))

  test('every category has one event, at its distance and on its usual face', () => {
    for (const category of categories) {
      const [distances, faces] = [distancesOf(category), usualFacesOf(category)]
      const classes = tables.EventClass.filter(
        (row) => row.EcTeamEvent === 0 && row.EcDivision + row.EcClass! === category,
      )
      expect([category, distances.length, faces.length, classes.length]).toEqual([category, 1, 1, 1])
      expect(tables.Events.find((event) => event.EvCode === classes[0]!.EcCode)).toMatchObject({
        EvDistance: String(distances[0]!.TdDist1),
        EvTargetSize: faces[0]!.TfW1,
        EvFinalTargetType: faces[0]!.TfT1,
      })
    }
  })

  test('an event has archers who all shoot the same, and its teams the right number of them', () => {
    for (const event of tables.Events) {
      const classes = tables.EventClass.filter(
        (row) => row.EcCode === event.EvCode && Number(row.EcTeamEvent) > 0 === (event.EvTeamEvent === 1),
      )
      const members = classes.map((row) => row.EcDivision + row.EcClass!)
      expect(categories).toEqual(expect.arrayContaining(members))
      const shot = members.map((category) => `${distancesOf(category)[0]?.Td1} ${usualFacesOf(category)[0]?.TfId}`)
      expect(new Set(shot).size).toBe(1)
      const groups = new Map(classes.map((row) => [row.EcTeamEvent, Number(row.EcNumber)]))
      expect(sum(groups.values())).toBe(event.EvMaxTeamPerson)
    }
  })

  test('every reference leads somewhere', () => {
    const distances = tables.DistanceInformation.map((row) => row.DiDistance)
    const type = referenceRows.TourTypes!.find((row) => row.TtId === tournamentPatch.ToType)
    expect([tournamentPatch.ToNumDist, type?.TtDistance]).toEqual([distances.length, distances.length])
    const targets = tables.TargetFaces.flatMap((face) => distances.map((number) => face[`TfT${number}` as 'TfT1']))
    expect(referenceRows.Targets!.map((target) => target.TarId)).toEqual(expect.arrayContaining(targets))
    const choices = tables.Classes.flatMap((row) => row.ClValidClass!.split(','))
    expect(tables.Classes.map((row) => row.ClId)).toEqual(expect.arrayContaining(choices))
  })

  test('every text fits its column', () => {
    const { Sessions, ...others } = tables
    const tooLong = Object.entries({ ...others, Session: Sessions }).flatMap(([table, rows]) =>
      rows
        .flatMap((row) => Object.entries(row))
        .filter(([column, value]) => {
          const width = /^VARCHAR\((\d+)\)/.exec(ianseoTables[table]![column]!.mysql)?.[1]
          return width && String(value).length > Number(width)
        }),
    )
    expect(tooLong).toEqual([])
  })
})

test('the catalogue has sets for all its types, and texts in both languages', () => {
  expect(catalog.toTypes.map((type) => type.toType)).toEqual([...new Set(catalog.sets.map((set) => set.toType))])
  for (const { label, labelKey, description, descriptionKey } of catalog.toTypes) {
    expect(english).toMatchObject({ [labelKey]: label, [descriptionKey]: description })
    expect(Object.keys(french)).toEqual(expect.arrayContaining([labelKey, descriptionKey]))
  }
})
