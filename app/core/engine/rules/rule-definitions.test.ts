/*
 * Checks the lookup of disciplines by id and by Ianseo's type, their texts in both languages, and
 * the dates proposed for a new competition.
 */
import { expect, test } from 'vitest'
import english from '../../i18n/locales/en/competition.json'
import french from '../../i18n/locales/fr/competition.json'
import { createTournamentRulesService, disciplineForIanseoType, getNextWeekendDates } from './rule-definitions'

const { getRuleDefinition, getOfficialRoleDefinitions } = createTournamentRulesService()

test('every profile gives the French definition of a discipline', async () => {
  const tae = await getRuleDefinition('DE', 'tae')
  expect(tae).toMatchObject({ countryProfile: 'FR', ianseoTournamentType: 3 })
  // The very same object comes back: the profile plays no part in the lookup, and the id is
  // trimmed.
  expect(await getRuleDefinition('fr', ' tae ')).toBe(tae)
  expect(getOfficialRoleDefinitions(tae!)).toEqual([
    { id: 'ChairmanJudge', state: 'required' },
    { id: 'Jury', state: 'required' },
    { id: 'Announcer', state: 'optional' },
  ])
})

test.each(['tae', 'indoor', 'field', 'nature', '3d', 'beursault', 'run-archery', 'leisure'])(
  'the discipline %s has its texts in both languages',
  async (discipline) => {
    // The default name in the definition has to equal the English label word for word, so a change
    // of one needs the other.
    const definition = (await getRuleDefinition('FR', discipline))!
    expect(english).toMatchObject({ [definition.labelKey]: definition.defaultTournamentName })
    const keys = [definition.labelKey, definition.descriptionKey, definition.defaultTournamentNameKey]
    for (const texts of [english, french]) expect(Object.keys(texts)).toEqual(expect.arrayContaining(keys))
  },
)

// Ids are trimmed but compared with their case, so '3D' does not find '3d'.
test.each([' ', 'archery', '3D'])('there is no discipline %j', async (discipline) => {
  expect(await getRuleDefinition('FR', discipline)).toBeNull()
})

// Numbers may come as text. Leisure has the type 0 in its definition, but 0 leads to no discipline
// here, and neither does null, which converts to 0.
test.each([
  [7, 'indoor'],
  ['50', 'beursault'],
  [15, ''],
  [0, ''],
  [null, ''],
])('the type %j is of the discipline %j', (type, discipline) => {
  expect(disciplineForIanseoType(type)).toBe(discipline)
})

// A Saturday leads to the one seven days later, a Sunday to the one in six days. The last two rows
// cross the ends of a week and a year.
test.each([
  ['2026-06-10', '2026-06-13', '2026-06-14'],
  ['2026-06-13', '2026-06-20', '2026-06-21'],
  ['2026-06-14', '2026-06-20', '2026-06-21'],
  ['2026-12-25', '2026-12-26', '2026-12-27'],
  ['2026-12-31', '2027-01-02', '2027-01-03'],
])('from %s the next weekend is %s to %s, at any hour', (day, startDate, endDate) => {
  // A time without a zone is read as local time, so both ends of the local day must give the same
  // dates.
  for (const time of ['00:00', '23:59']) {
    expect(getNextWeekendDates(new Date(`${day}T${time}`))).toEqual({ startDate, endDate })
  }
})
