/*
 * Checks how a raw rule set becomes a template, and what the two readers of a raw set, the summary
 * and the session defaults, tell about it. Nearly every case goes through one helper that fixes
 * the start date. The sets hold only the columns a case is about, so where rows are compared with
 * toEqual, a column added by mistake fails too.
 */
import { describe, expect, test } from 'vitest'
import { getSetSessionDefaults, type RawSet, type RuleClass, summarizeRawSet } from './rule-set'
import { buildRuleTemplateFromRawSet } from './rule-template'

/**
 * The default day matters only to sets that name a season start; without one the season never
 * counts as started.
 */
const templateOf = (set: RawSet, startDate = '2027-03-06') => buildRuleTemplateFromRawSet(set, { startDate })

describe('the ages of a class', () => {
  // Returns the lowest age, the highest age and the shift that the template reports. The shift is
  // 0 by default, so that the first table shows the effect of the season's own ages alone.
  const agesOf = (row: RuleClass, startDate: string, seasonStartDate = '09-01', ageShiftWhenSeasonStarted = 0) => {
    const set = { Classes: { seasonStartDate, ageShiftWhenSeasonStarted, items: [row] } }
    const { meta, tables } = templateOf(set, startDate)
    return [tables.Classes[0]?.ClAgeFrom, tables.Classes[0]?.ClAgeTo, meta.appliedAgeShift]
  }
  const U18 = { ClAgeFrom: 15, ClAgeTo: 17, ClAgeFromSeason: 14, ClAgeToSeason: 16 }

  // Month and day are compared as text, without the year: '08-31' sorts before '09-01', and so
  // does '01-15' of the next year. A start of '9-1' or none fails the two-digit pattern, and an
  // empty date sorts before everything, so all three keep the ordinary ages.
  test.each([
    ['2026-08-31', '09-01', [15, 17, 0]],
    ['2026-09-01', '09-01', [14, 16, 0]],
    ['2027-01-15', '09-01', [15, 17, 0]],
    ['2026-12-31', '9-1', [15, 17, 0]],
    ['2026-12-31', '', [15, 17, 0]],
    ['', '09-01', [15, 17, 0]],
  ])('on %j, in a season from %j, are %j', (startDate, seasonStart, ages) => {
    expect(agesOf(U18, startDate, seasonStart)).toEqual(ages)
  })

  // The shift is -1 here. The lowest age stops at 1, and the highest never drops below the lowest,
  // so 1 to 10 becomes 1 to 9 while 1 to 1 stays. A single season age is enough to turn the shift
  // off for both ages: in the last case 15 stays 15.
  test.each([
    [{ ClAgeFrom: 1, ClAgeTo: 10 }, [1, 9]],
    [{ ClAgeFrom: 15, ClAgeTo: 15 }, [14, 14]],
    [{ ClAgeFrom: 1, ClAgeTo: 1 }, [1, 1]],
    [{ ClAgeTo: 1 }, [undefined, 1]],
    [U18, [14, 16]],
    [{ ClAgeFrom: 15, ClAgeTo: 17, ClAgeToSeason: 16 }, [15, 16]],
  ])('%j are shifted to %j where the season names none', (row, ages) => {
    // The reported shift is that of the set, so it is -1 even for classes that use their own
    // season ages.
    expect(agesOf(row, '2026-09-05', '09-01', -1)).toEqual([...ages, -1])
  })

  test('leave nothing behind that is no column', () => {
    // This set names no season start, so the ordinary ages stay and the two season fields are
    // dropped unused.
    expect(templateOf({ Classes: [U18] }).tables.Classes).toEqual([{ ClAgeFrom: 15, ClAgeTo: 17 }])
  })
})

test('blank record and ranking codes become the row’s own code', () => {
  // A text of spaces counts as blank. ClWaClass is absent from the class and stays so: only
  // columns that the row has are filled.
  const { tables } = templateOf({
    Divisions: [{ DivId: 'CL', DivRecDivision: ' ', DivWaDivision: 'R' }],
    Classes: [{ ClId: 'S1H', ClRecClass: '' }],
  })
  expect(tables.Divisions).toEqual([{ DivId: 'CL', DivRecDivision: 'CL', DivWaDivision: 'R' }])
  expect(tables.Classes).toEqual([{ ClId: 'S1H', ClRecClass: 'S1H' }])
})

test('a mixed team is a pair, and golds stay as the set has them', () => {
  // Only A changes: B has no team size to correct, and C is not mixed.
  const items = [
    { EvCode: 'A', EvMixedTeam: 1, EvMaxTeamPerson: 3, EvGolds: '' },
    { EvCode: 'B', EvMixedTeam: 1 },
    { EvCode: 'C', EvMixedTeam: 0, EvMaxTeamPerson: 3 },
  ]
  expect(templateOf({ Events: { items } }).tables.Events).toEqual([
    { ...items[0], EvMaxTeamPerson: 2 },
    ...items.slice(1),
  ])
})

test('the first session waits for its size and the first qualification session proposes one', () => {
  // The placeholders go to whichever session comes first, here the eliminations, while the
  // defaults look for the first of type Q and so find 30 and 3 in the second.
  const set: RawSet = {
    Sessions: [
      { SesType: 'E', SesName: 'Éliminations', SesTar4Session: 8, SesAth4Target: 2 },
      { SesType: 'Q', SesName: '', SesTar4Session: 30, SesAth4Target: 3 },
    ],
  }
  expect(templateOf(set).tables.Sessions).toEqual([
    { SesType: 'E', SesName: 'Éliminations', SesTar4Session: '{SessionTargets}', SesAth4Target: '{SessionAthletes}' },
    set.Sessions?.[1],
  ])
  expect(templateOf({ Sessions: [{ SesName: ' ' }] }).tables.Sessions[0]?.SesName).toBe('{Session1Name}')
  expect(getSetSessionDefaults(set)).toEqual({ targets: 30, athletes: 3 })
  expect(getSetSessionDefaults({})).toEqual({ targets: 20, athletes: 4 })
})

test('a set without anything gives the nine base tables, and extra tables come only with rows', () => {
  // The names come from an empty set, so the later comparison shows just what the extras add.
  const base = Object.keys(templateOf({}).tables)
  expect(base).toHaveLength(9)
  const { tables } = templateOf({
    Extras: { RoundRobinLevel: [], Eliminations: [{ ElQualRank: 1 }, { ElDateTime: '2027-03-06 10:00:00' }] },
  })
  expect(Object.keys(tables)).toEqual([...base, 'Eliminations'])
  // The zero date is put in before the row's own columns, so a date that the set gives wins.
  expect(tables.Eliminations?.map((row) => row.ElDateTime)).toEqual(['0000-00-00 00:00:00', '2027-03-06 10:00:00'])
})

test('names the set, and falls back on what the caller says', () => {
  const set: RawSet = { Tournament: { ToType: 6, ToSubRule: 1, ToTypeSubRule: 'SetFrSelectif' } }
  // For the type the set wins over the caller, 6 over 3; for the id and the name the caller wins
  // over the set.
  const context = { startDate: '2027-01-09', templateId: 'SetFrSelectif.json', name: 'Salle 18 m', tourType: 3 }
  expect(buildRuleTemplateFromRawSet(set, context).meta).toMatchObject({
    templateId: 'SetFrSelectif.json',
    name: 'Salle 18 m',
    tourType: 6,
    subRule: 1,
    tourRules: 'SetFrSelectif',
  })
  expect(templateOf(set).meta).toMatchObject({ templateId: 'SetFrSelectif', name: 'SetFrSelectif' })
  expect(buildRuleTemplateFromRawSet({}, context).meta).toMatchObject({ tourType: 3, subRule: 0, tourRules: '' })
  expect(templateOf({}).meta).toMatchObject({ templateId: 'fr-set', name: 'FR rule set' })
})

test('building a template changes nothing in the set', () => {
  const set: RawSet = {
    Classes: { seasonStartDate: '09-01', items: [{ ClId: 'U18H', ClAgeFrom: 15, ClAgeFromSeason: 14, ClWaClass: '' }] },
    Sessions: [{ SesName: '', SesTar4Session: 12 }],
  }
  const before = JSON.stringify(set)
  // The day lies after the season start, so ages, codes and the session are all rewritten, and the
  // result is then changed as well. None of it may reach the set that was passed in.
  templateOf(set, '2026-10-03').tables.Classes[0]!.ClId = 'X'
  expect(JSON.stringify(set)).toBe(before)
})

test('summarises what archers can enter', () => {
  // Staff entries, those with '0' as athlete flag, are left out. A division without description
  // shows its trimmed id, and an event without EvTeamEvent counts as individual.
  const set: RawSet = {
    Tournament: { ToNumDist: 2 },
    Divisions: {
      items: [{ DivId: 'CL', DivDescription: 'Arc classique' }, { DivId: ' CO ' }, { DivId: 'X', DivAthlete: '0' }],
    },
    Classes: [{ ClId: 'S1H' }, { ClId: 'S1F', ClAthlete: '1' }, { ClId: 'COACH', ClAthlete: '0' }],
    Events: [
      { EvCode: 'CLS1H', EvTeamEvent: 0, EvFinalFirstPhase: 8 },
      { EvCode: 'CLS1F' },
      { EvCode: 'CLH', EvTeamEvent: 1, EvFinalFirstPhase: 2 },
    ],
  }
  expect(summarizeRawSet(set)).toEqual({
    divisions: ['Arc classique', 'CO'],
    classes: 2,
    distances: 2,
    individualEvents: 2,
    teamEvents: 1,
    finalsEvents: 2,
  })
  expect(summarizeRawSet({})).toMatchObject({ divisions: [], classes: 0, distances: 0, finalsEvents: 0 })
})
