/*
 * Checks how award ceremonies are configured, stored and turned into what an announcer reads. The
 * tests at the top touch no database: they send hand-made configs and results through
 * `parsePositions`, `fillText` and `buildCeremonyScript`, and one lets `resultsOf` draw the
 * results from a printed day. The block at the end repeats its tests for each dialect, on a
 * competition that is inserted before every test. There, settings and ceremonies are saved through
 * the store and then read back, from `config` or from the answer of the saving call.
 */
import { beforeEach, describe, expect, test } from 'vitest'
import { createCompetition, insertCompetition } from '../../../../tests/support/competition'
import { DIALECTS, useDatabase } from '../../../../tests/support/databases'
import { rowOf } from '../../db/rows'
import { Teams } from '../../db/schema/teams'
import { insertRow, updateRows } from '../../db/statements'
import { type PrintedDay, readPrinted } from '../day/day'
import { recomputeQualificationRanking } from '../ranking/qualification-ranking.store'
import { createAwardsStore } from './awards.store'
import { type AwardsConfig, type Ceremony, OPTIONS, parsePositions, TEXT_KEYS } from './ceremonies'
import { buildCeremonyScript, type CeremonyResult, resultsOf } from './ceremony-script'
import { defaultTexts, fillText } from './default-texts'

// In the first row the second 2 falls away as a duplicate, and 17 because places end at 16. In
// "3-2-1" the pattern only looks ahead to the number behind a dash without consuming it, so the 2
// ends the span 3 to 2 and then starts the span 2 to 1.
test.each([
  ['3, 2; 2 17 1', [3, 2, 1]],
  ['1-4', [1, 2, 3, 4]],
  ['3-2-1', [3, 2, 1]],
  ['1 – 3, 8', [1, 2, 3, 8]],
  ['1.-4.', [1, 2, 3, 4]],
  ['', []],
])('the places of %j', (positions, places) => {
  expect(parsePositions(positions)).toEqual(places)
})

// A replacement string would expand `$&` to the matched mark; `fillText` passes a function, so the
// value goes in literally. "nl-BE" is cut to "nl", whose table has no `representingTeam`, and the
// English text shows through.
test('a value stands where the text has room for it, whatever signs it holds', () => {
  expect(fillText('by {$a} and $a', 'Arc $& Co')).toBe('by Arc $& Co and Arc $& Co')
  expect(defaultTexts('nl-BE').representingTeam).toBe('representing $a')
})

/**
 * The awarders are places in `config.awarders`, counted from 1: prize 1 goes to the mayor and S to
 * Ann. Prize 2 has nobody, so the script has a single line for presenters.
 */
const ceremony: Ceremony = {
  event: 'R',
  finEvent: 1,
  team: 0,
  key: 'R|1|0',
  name: 'Recurve',
  nameTrans: '',
  positions: '1,2,3',
  order: 1,
  included: true,
  awarders: { 1: 1, S: 2 },
}
/**
 * With all texts null, both languages fall back to the defaults, which is where the expected
 * sentences come from. Ann's second name is empty, so her first one is spoken in French as well.
 */
const config: AwardsConfig = {
  options: { representCountry: true, playAnthem: true, secondLanguage: true, swapLanguages: false },
  languages: { first: 'en', second: 'fr' },
  texts: Object.fromEntries(TEXT_KEYS.map((key) => [key, { 1: null, 2: null }])) as AwardsConfig['texts'],
  awarders: [
    { 1: 'the mayor', 2: 'le maire' },
    { 1: 'Ann', 2: '' },
  ],
  ceremonies: [ceremony],
  available: [],
}
/**
 * `country` decides whether an anthem is announced, apart from `club`, which is only spoken.
 * `values` come last and so override any of these.
 */
const result = (rank: number, values: Partial<CeremonyResult> = {}): CeremonyResult => ({
  rank,
  name: `N${rank}`,
  club: 'France',
  team: false,
  country: 'France',
  ...values,
})

// Rank 4 is not among the places "1,2,3" and drops out. The others are sorted backwards by their
// position in that list, so both who share rank 3 are read before the winner.
test('the winner is read last, with his prizes and his anthem, in both languages', () => {
  const [script] = buildCeremonyScript(config, () => [result(1), result(3), result(3), result(4)])
  expect(script!.places.map(({ rank }) => rank)).toEqual([3, 3, 1])
  expect(script).toMatchObject({
    presenters: [['Medals will be presented by the mayor', 'Les médailles seront remises par le maire']],
    special: [expect.stringContaining('by Ann'), expect.stringContaining('par Ann')],
    anthem: [expect.stringMatching(/Anthem of France$/), expect.stringMatching(/National de France$/)],
    empty: false,
  })
})

// Rank 1 is filtered out by the positions "2,3", so `textOf` finds no winner. It then leaves out
// the keys `special` and `anthem` altogether instead of setting them to undefined, and
// `toHaveProperty` relies on that.
test('without a winner nobody gets the special prize, and without results the ceremony says so', () => {
  const ceremonies = [{ ...ceremony, positions: '2,3' }]
  const [script] = buildCeremonyScript({ ...config, ceremonies }, () => [result(1), result(2)])
  expect(script).not.toHaveProperty('special')
  expect(script).not.toHaveProperty('anthem')
  expect(buildCeremonyScript(config, () => [])[0]).toMatchObject({ empty: true, places: [] })
})

test('the archers of a team are called by their names, too', () => {
  const members = [
    { familyName: 'ROUX', givenName: 'Anne' },
    { familyName: 'PETIT', givenName: 'Luc' },
  ]
  const detail = { event: { EvFinalFirstPhase: 0 }, entrants: [{ finalRank: 1, place: 1, clubName: 'Riom', members }] }
  // The cast lets the day hold nothing but brackets. That is enough because the ceremony has
  // `finEvent` 1, and `resultsOf` reads participants only for a category.
  const day = { brackets: [{ code: 'R', team: true, detail }] } as unknown as PrintedDay
  const [script] = buildCeremonyScript({ ...config, ceremonies: [{ ...ceremony, team: 1 }] }, resultsOf(day))
  expect(script!.places).toMatchObject([{ name: 'Riom', archers: 'ROUX Anne, PETIT Luc' }])
})

describe.each(DIALECTS)('ceremonies on %s', (dialect) => {
  const db = useDatabase(dialect)
  const store = createAwardsStore(db)
  beforeEach(() => insertCompetition(db, createCompetition({ archers: 8, individualEvents: 2, teamEvents: 0 })))

  // In the keys, the middle 1 stands for the final ranking of an event and 0 for the qualification
  // of a category. The events are offered first.
  test('begin with every event and category on offer, and none in the list', async () => {
    const { options, ceremonies, available } = await store.config(1)
    // Built from `OPTIONS` itself, so a changed default needs no change here.
    expect(options).toEqual(
      Object.fromEntries(Object.entries(OPTIONS).map(([name, { otherwise }]) => [name, otherwise])),
    )
    expect([ceremonies.length, available.map(({ key }) => key)]).toEqual([
      0,
      ['CLS1F|1|0', 'CLS1H|1|0', 'CLS1F|0|0', 'CLS1H|0|0'],
    ])
  })

  // The language is not copied when the competition starts: it follows `ToPrintLang` from "fr" to
  // "de". Once "it" is saved, that choice wins.
  test('are read in the language of the papers until somebody chooses another', async () => {
    const firstLanguage = async () => (await store.config(1)).languages.first
    expect(await firstLanguage()).toBe('fr')
    await db.execute("UPDATE Tournament SET ToPrintLang = 'de' WHERE ToId = 1")
    expect(await firstLanguage()).toBe('de')
    await store.saveSettings(1, { languages: { first: 'it' } })
    expect(await firstLanguage()).toBe('it')
  })

  test('tell which events somebody shoots', async () => {
    const rows = createCompetition({ tournamentId: 2, archers: 4, individualEvents: 2, teamEvents: 1 })
    await insertCompetition(db, rows)
    // Everybody lands in one class, so nobody shoots CLS1H, and each archer gets a club of his
    // own, so that no club has archers for a team.
    await db.execute("UPDATE Entries SET EnClass = 'S1F', EnCountry = EnId WHERE EnTournament = 2")
    const shot = async () =>
      (await store.config(2)).available.filter(({ finEvent, isShot }) => finEvent && isShot).map(({ event }) => event)
    expect(await shot()).toEqual(['CLS1F'])
    // A club that the organiser has placed needs no archers.
    const team = rowOf(Teams, { TeTournament: 2, TeEvent: 'CLS1T', TeFinEvent: 1, TeCoId: 20_001, TeRank: 1 })
    await db.transaction([insertRow('Teams', team)])
    expect(await shot()).toEqual(['CLS1F', 'CLS1T'])
  })

  // "CLF" is the beginning of "CLFB", so a comparison by prefix would take one for the other. Both
  // must count as main events.
  test('are meant for an event whose code goes on where that of another ends, too', async () => {
    const codes = { CLS1F: 'CLF', CLS1H: 'CLFB' }
    await db.transaction(
      Object.entries(codes).map(([EvCode, code]) => updateRows('Events', { EvCode: code, EvTeamEvent: 1 }, { EvCode })),
    )
    const { available } = await store.config(1)
    expect(available.filter(({ team, isMain }) => team && isMain).map(({ event }) => event)).toEqual(['CLF', 'CLFB'])
  })

  // A, B and C have the numbers 1, 2 and 3. The ceremony gives prize 1 to A and prize 2 to C. When
  // A leaves, C moves up to number 2, so prize 2 must point to 2, and prize 1 loses its entry.
  // Adding the same ceremony twice leaves one, and the positions "1 2 2" are kept as "1,2".
  test('keep their presenters when another one leaves, and name nobody for who is gone', async () => {
    const [first, second, third] = ['A', 'B', 'C'].map((name) => ({ 1: name, 2: '' }))
    await store.saveSettings(1, { awarders: [first!, second!, third!] })
    await store.addCeremony(1, { event: 'CLS1F', finEvent: 1, team: 0 })
    await store.addCeremony(1, { event: 'CLS1F', finEvent: 1, team: 0 })
    await store.updateCeremony(1, { key: 'CLS1F|1|0', patch: { awarders: { 1: 1, 2: 3 }, positions: '1 2 2' } })
    // `number` is the place each presenter had in the former list. It tells the store whom a
    // ceremony meant before the list got shorter.
    const left = [
      { ...second!, number: 2 },
      { ...third!, number: 3 },
    ]
    const change = { awarders: left, was: { awarders: [first!, second!, third!] } }
    await store.saveSettings(1, change)
    // It comes again where its answer was lost.
    const { ceremonies, awarders } = await store.saveSettings(1, change)
    expect(awarders.map((presenter) => presenter[1])).toEqual(['B', 'C'])
    expect(ceremonies).toMatchObject([{ awarders: { 2: 2 }, positions: '1,2', order: 1 }])
    expect(ceremonies[0]!.awarders).not.toHaveProperty('1')
  })

  // An empty text is a choice and differs from null, so it is kept and no default replaces it. It
  // also counts in the comparison: `was` says "Hi" while "" is stored, and the change is refused.
  test('refuse to overwrite what somebody else has written, and keep an empty text', async () => {
    await store.saveSettings(1, { texts: { intro: { 1: '' } }, languages: { first: 'de' } })
    const stale = store.saveSettings(1, { texts: { intro: { 1: 'Hello' } }, was: { texts: { intro: { 1: 'Hi' } } } })
    await expect(stale).rejects.toMatchObject({ code: 'CHANGED_MEANWHILE' })
    expect((await store.config(1)).texts.intro).toEqual({ 1: '', 2: null })
    await expect(store.deleteCeremony(1, { key: '|1|0' })).rejects.toMatchObject({ code: 'BAD_KEY' })
  })

  test('name the first of the qualification for what he is until the finals are drawn', async () => {
    await db.execute('UPDATE Events SET EvFinalFirstPhase = 2, EvNumQualified = 4')
    await recomputeQualificationRanking(db, 1)
    // The day is read anew at each call, so that the update between the two calls shows. The flag
    // comes from those who have a place, so it can only be true if the ranking gives somebody one
    // of the places 1 to 3.
    const isBeforeFinals = async () => {
      const asked = { ...ceremony, event: 'CLS1F', key: 'CLS1F|1|0' }
      const [script] = buildCeremonyScript({ ...config, ceremonies: [asked] }, resultsOf(await readPrinted(db, 1)))
      return script!.isBeforeFinals
    }
    expect(await isBeforeFinals()).toBe(true)
    await db.execute('UPDATE Events SET EvFinalFirstPhase = 0')
    expect(await isBeforeFinals()).toBe(false)
  })
})
