/*
 * Checks the league engine from its settings to its exported standings. The tests outside the
 * describe block feed literal data to functions that need no database: validating and normalising
 * settings, grouping standings, matching teams and building spreadsheets. The describe block runs
 * once for each entry of DIALECTS and drives the league store on a database holding two legs,
 * competitions 1 and 2, and a master, competition 9. Its first test is one long sequence in which
 * each step relies on the settings, mappings and points that earlier steps have stored, so steps
 * cannot be reordered freely.
 */
import { strFromU8, unzipSync } from 'fflate'
import { beforeEach, describe, expect, test } from 'vitest'
import { createCompetition, insertCompetition } from '../../../../tests/support/competition'
import { DIALECTS, useDatabase } from '../../../../tests/support/databases'
import type { EventsRow, TeamFinalsRow, TeamsRow } from '../../db/schema'
import { insertRow, updateRows } from '../../db/statements'
import { recomputeQualificationRanking } from '../ranking/qualification-ranking.store'
import { createRoundRobinStore } from '../round-robin/round-robin.store'
import { createLeagueStore } from './league.store'
import {
  buildLeagueStandingsGroups,
  generateLeagueSuffixes,
  normalizeLeagueSettings,
  validateLeagueSettings,
} from './league-settings'
import { categoryOfEvent, coreCategory, matchLegTeams, readLegTeams } from './leg-teams'
import { buildLeagueStandingsCsv, buildLeagueStandingsXlsx } from './standings-table'

// Each case lists the codes in the order in which they are expected. A fault that occurs twice is
// reported twice: order 9 and the stage without an order each give stageOrderInvalid, and both 'x'
// criteria give their own code.
test.each([
  ['nothing', {}, 0, ['masterTournamentRequired', 'enabledStageRequired', 'categoryPointsRequired']],
  [
    'legs that share an order and a competition',
    {
      stages: [
        { order: 1, tournamentId: 2 },
        { order: 1, tournamentId: 2 },
        { order: 9, tournamentId: 3 },
        { enabled: 'false' },
      ],
    },
    1,
    [
      'duplicateStageOrder',
      'duplicateStageTournament',
      'stageOrderInvalid',
      'stageOrderInvalid',
      'categoryPointsRequired',
    ],
  ],
  [
    'criteria',
    {
      stages: [{ order: 1, tournamentId: 2 }],
      categoryPointSettings: { A: {} },
      tieBreakCriteria: ['x', 'y', 'x', 'match_wins_total'],
    },
    1,
    ['tooManyTieBreakCriteria', 'unknownTieBreakCriterion', 'unknownTieBreakCriterion'],
  ],
])('%s', (_, settings, masterTournamentId, codes) => {
  expect(validateLeagueSettings(settings, { masterTournamentId }).map(({ code }) => code)).toEqual(codes)
})

test('settings are stored in one form', () => {
  // Only the first row survives: its strings become the numbers 2 and 5, while rank 0 and the
  // negative points drop their rows.
  const grid = [
    { rank: '2', points: '5' },
    { rank: 0, points: 3 },
    { rank: 1, points: -1 },
  ]
  // Four legs go in and three come out, sorted by order. A name serves as label, and a leg without
  // a usable label gets "Manche" and its order. toMatchObject compares the length of arrays, so an
  // extra leg or grid row would fail here, whereas unnamed properties are free.
  expect(
    normalizeLeagueSettings({
      stages: [{ order: 3, name: 'Lyon' }, {}, { order: 5 }, { label: ' ' }],
      categoryPointSettings: { ' shcl ': { qualificationPointsGrid: grid } },
      tieBreakCriteria: ['match_wins_total', 'match_wins_total', 'x'],
    }),
  ).toMatchObject({
    stages: [
      { order: 2, label: 'Manche 2' },
      { order: 3, label: 'Lyon', status: 'linked' },
      { order: 4, label: 'Manche 4' },
    ],
    categoryPointSettings: { SHCL: { qualificationPointsGrid: [{ rank: 2, points: 5 }], bracketPointsGrid: [] } },
    tieBreakCriteria: ['match_wins_total'],
  })
  // The count is kept within bounds: 0 gives the three default letters, 7 stops at four, and the
  // string '2' is read as a number.
  expect([0, 7, '2'].map((legs) => generateLeagueSuffixes(legs).join(''))).toEqual(['ABC', 'ABCD', 'AB'])
  expect(['CLH', 'HCL', 'COF', 'X1'].map(categoryOfEvent)).toEqual(['HCL', 'HCL', 'FCO', 'X1'])
  expect(['SHCL', 'HCL', 'JEUNES'].map(coreCategory)).toEqual(['HCL', 'HCL', 'JEUNES'])
})

test('teams without a rank stand last in their category', () => {
  // Rank 0 stands for having no rank. Such teams follow the ranked ones and are sorted by name,
  // with "Ève" before "Zoé", which a plain comparison of character codes would reverse.
  const team = (teamName: string, rank: number, categoryKey = 'B') => ({ teamName, rank, categoryKey })
  const groups = buildLeagueStandingsGroups([
    team('Zoé', 0),
    team('Ève', 0),
    team('Un', 1),
    team('X', 1, ''),
    team('Y', 1, 'a'),
  ])
  expect(groups.map(({ label, rows }) => [label, ...rows.map(({ teamName }) => teamName)])).toEqual([
    ['A', 'Y'],
    ['B', 'Un', 'Ève', 'Zoé'],
    ['UNKNOWN', 'X'],
  ])
})

test('an entry takes one team a leg: the one matched by hand, else the best', () => {
  // The leg says HCL where the master below says SHCL, so a match by club succeeds only through
  // coreCategory.
  const legTeam = (mappingKey: string, coCode: string, qualRank: number) => ({
    mappingKey,
    coCode,
    qualRank,
    teamName: mappingKey,
    categoryKey: 'HCL',
    qualScore: 0,
    bracketRank: qualRank,
    isProvisional: false,
    values: { match_points_total: 4, match_points_diff: 2, qualification_score_total: 9, match_wins_total: 1 },
  })
  const master = (qualificationId: number, coCode: string) => ({
    qualificationId,
    coCode,
    teamName: coCode,
    categoryKey: 'SHCL',
  })
  const settings = normalizeLeagueSettings({
    categoryPointSettings: { SHCL: { qualificationPointsGrid: [{ rank: 1, points: 8 }] } },
    tieBreakCriteria: ['match_wins_total', 'match_points_diff'],
  })
  // c1 has no club code but is mapped to entry 2, so it takes that entry before b1, which would
  // match it by club. a2 is mapped to 99, which no entry has, so it falls back to club A, where a1
  // with the better rank is already in place.
  const { matched, unmatched } = matchLegTeams(
    [legTeam('a1', 'A', 1), legTeam('a2', 'A', 2), legTeam('b1', 'B', 3), legTeam('c1', '', 4)],
    [master(1, 'A'), master(2, 'B')],
    { mappings: { c1: 2, a2: 99 }, settings },
  )
  // goldValue is 1 because match_wins_total is the first criterion. c1 is fourth in qualification
  // and the grid pays rank 1 only, hence 0 points.
  expect(matched.map((team) => [team.mappingKey, team.qualificationId, team.qualPoints, team.goldValue])).toEqual([
    ['a1', 1, 8, 1],
    ['c1', 2, 0, 1],
  ])
  expect(unmatched.map(({ mappingKey }) => mappingKey)).toEqual(['a2', 'b1'])
})

describe.each(DIALECTS)('on %s', (dialect) => {
  const db = useDatabase(dialect)
  const store = createLeagueStore(db)
  const MASTER = 9
  // One full set of places is worth 10 + 8 + 6 + 4 + 2 + 1 = 31 points, the unit in which the
  // totals below are counted.
  const points = [10, 8, 6, 4, 2, 1].map((points, index) => ({ rank: index + 1, points }))

  /** Two legs, whose clubs have the codes of the master's; in the master, an archer stands for a team. */
  beforeEach(async () => {
    for (const tournamentId of [1, 2]) {
      const leg = createCompetition({ tournamentId, archers: 48, individualEvents: 4, teamEvents: 1 })
      // Without a first phase the event has no bracket, so readLegTeams uses the qualification
      // place as bracket place too. Each leg then hands out 31 points twice.
      for (const event of leg.Events) if (event.EvTeamEvent === 1) event.EvFinalFirstPhase = 0
      await insertCompetition(db, leg)
      await recomputeQualificationRanking(db, tournamentId)
    }
    // The master gets no arrows, since synchronising refuses a master that has been shot, as the
    // end of the next test shows.
    const master = createCompetition({
      tournamentId: MASTER,
      archers: 48,
      individualEvents: 1,
      teamEvents: 0,
      arrows: 0,
    })
    // The remainder deals the countries out in turn, so the first entries, as many as there are
    // countries, each belong to a different one. The two splices below keep just these, and both
    // must cut at the same length.
    for (const [index, entry] of master.Entries.entries()) {
      Object.assign(entry, {
        EnName: '',
        EnCtrlCode: '1990-05-16',
        EnCountry: master.Countries[index % master.Countries.length]!.CoId,
      })
    }
    master.Entries.splice(master.Countries.length)
    master.Qualifications.splice(master.Countries.length)
    await insertCompetition(db, master)
  })

  test('points of two legs, one of them a round robin, add up; nobody’s scores are overwritten', async () => {
    const pools = createRoundRobinStore(db)
    const code = (await pools.context(2)).events[0]!.code
    // There has to be exactly one group: readLegTeams lets a pool replace the bracket only if the
    // event has a single one.
    await pools.generate(2, code, { settings: { groups: 1 } })
    const { matches } = await pools.listMatches(2, code)
    for (const { group, round, sides } of matches) {
      // A bye has no opponent to score against.
      if (sides.some(({ isBye }) => isBye)) continue
      // The higher its id, the more a team scores.
      const scored = sides.map(({ matchNo, teamId }) => ({ matchNo, ends: [teamId % 1000], irm: 0 }))
      await pools.saveMatchScore(2, code, { group, round, sides: scored })
    }

    const { teams } = await store.getSettings(MASTER)
    const category = teams[0]!.categoryKey
    const legTeams = (await store.getSettings(1)).teams
    expect([category, legTeams.length > 0]).toEqual([expect.stringMatching(/^\w+$/), true])
    // The third leg is switched off and has no competition. It must neither stop the
    // synchronisation nor end up as synced.
    const settings = {
      leagueName: 'DR',
      stages: [
        { order: 1, tournamentId: 1 },
        { order: 2, tournamentId: 2 },
        { order: 3, tournamentId: 0, enabled: false },
      ],
      categoryPointSettings: { [category]: { qualificationPointsGrid: points, bracketPointsGrid: points } },
      tieBreakCriteria: ['match_wins_total', 'match_points_diff', 'qualification_score_total'],
    }
    // A dry run reports what would happen and writes no rows. Six teams in each of two legs make
    // 12, and none finds its entry without help.
    const preview = await store.syncQualification(MASTER, { dryRun: true, settings })
    expect(preview.summary).toMatchObject({ matchedTeams: 0, unmatchedTeams: 12, rowsWritten: 0 })

    // The club code links each unmatched team to its entry. Both legs fit in one object because a
    // mapping key starts with the number of its competition.
    const mappings = Object.fromEntries(
      preview.stages.flatMap(({ unmatched }) =>
        unmatched.map(({ mappingKey, coCode }) => [
          mappingKey,
          teams.find((team) => team.coCode === coCode)!.qualificationId,
        ]),
      ),
    )
    await store.saveMappings(MASTER, { mappings })
    // The second pass must replace the points of the first. If it added to them, the sum checked
    // below would double.
    for (const _ of ['first', 'again']) {
      const { summary } = await store.syncQualification(MASTER, { settings })
      expect(summary).toMatchObject({ matchedTeams: 12, unmatchedTeams: 0, rowsWritten: 12 })
    }
    const league = await store.getSettings(MASTER)
    const [first] = league.standingsGroups[0]!.rows
    expect(first!.rank).toBe(1)
    const all = league.teams.map(({ total }) => total)
    // Two legs, each with a qualification and a bracket set of 31 points, make 124. This holds
    // only while all six teams of a leg have different places.
    expect(all.reduce((sum, total) => sum + total, 0)).toBe(4 * 31)
    const pool = (await pools.getStandings(2, code)).groups[0]!.standings
    const winner = league.teams.find(({ coCode }) => coCode === pool[0]!.teamCode)!
    expect(winner.stages[2]!.bracketPoints).toBe(10)
    // Level 1 is the number of matches won. The pool's winner beat the five other teams, and the
    // first leg, having no matches, adds nothing.
    expect(winner.tieBreak.level1).toBe(5)
    expect(league.settings.stages.map(({ status }) => status)).toEqual(['synced', 'synced', 'linked'])

    // A leg that goes takes its points along, and so does a competition that makes room for another one.
    const totals = async () => (await store.getSettings(MASTER)).teams.reduce((sum, { total }) => sum + total, 0)
    // Only the first leg stays, so the second leg's 62 points must disappear on saving, without
    // another synchronisation.
    await store.saveSettings(MASTER, { ...settings, stages: [settings.stages[0]] })
    expect(await totals()).toBe(2 * 31)
    // Order 1 now belongs to competition 2. A leg is the same only if both order and competition
    // agree, so this one counts as new: the 'once' that was sent is ignored, and the points of
    // competition 1 are removed.
    const moved = { ...settings, stages: [{ order: 1, tournamentId: 2, lastSyncAt: 'once' }] }
    expect((await store.saveSettings(MASTER, moved)).settings.stages).toMatchObject([{ lastSyncAt: null }])
    expect(await totals()).toBe(0)
    await store.syncQualification(MASTER, { settings: moved })
    expect(await totals()).toBe(2 * 31)

    const [key] = Object.keys(mappings)
    // Null as a target deletes the stored mapping.
    expect((await store.saveMappings(MASTER, { mappings: { [key!]: null } })).mappings).not.toHaveProperty(key!)

    // Taken before the two refused calls, to show that neither changes a row.
    const before = await db.query('SELECT * FROM Qualifications ORDER BY QuId')
    await expect(store.syncQualification(1, { settings })).rejects.toMatchObject({ code: 'LEAGUE_MASTER_IS_LEG' })
    // With competition 1 no longer among its own legs, the first check passes and the one for a
    // master with scores is reached.
    const other = { ...settings, stages: [{ order: 1, tournamentId: 2 }] }
    await expect(store.syncQualification(1, { settings: other })).rejects.toMatchObject({ code: 'LEAGUE_MASTER_SHOT' })
    expect(await db.query('SELECT * FROM Qualifications ORDER BY QuId')).toEqual(before)
  })

  test('the matches for all places count, and places are provisional until they are shot', async () => {
    const [main] = await db.query<EventsRow>('SELECT * FROM Events WHERE EvTournament = 1 AND EvTeamEvent = 1')
    const [first, second] = await db.query<TeamsRow>('SELECT * FROM Teams WHERE TeTournament = 1 ORDER BY TeRank')
    // Match numbers 0 and 1 are the two sides of one match, because readLegTeams pairs an even
    // number with the next odd one.
    const side = (TfMatchNo: number, { TeCoId }: TeamsRow, result: Partial<TeamFinalsRow>) =>
      insertRow('TeamFinals', { TfTournament: 1, TfEvent: 'R05', TfMatchNo, TfTeam: TeCoId, TfSubTeam: 0, ...result })
    // Order matters within the transaction. TeRankFinal is cleared for the whole competition
    // before the second team gets its 1; the other way round that place would be lost. R05 becomes
    // a classification event through its parent code, and the first team is also entered there to
    // show that it isn't listed twice.
    await db.transaction([
      updateRows('Events', { EvFinalFirstPhase: 1 }, { EvTournament: 1, EvTeamEvent: 1 }),
      insertRow('Events', { ...main!, EvCode: 'R05', EvCodeParent: main!.EvCode }),
      insertRow('Teams', { ...first!, TeEvent: 'R05' }),
      side(0, first!, { TfSetScore: 2 }),
      side(1, second!, { TfSetScore: 6, TfWinLose: 1 }),
      updateRows('Teams', { TeRankFinal: 0 }, { TeTournament: 1 }),
      updateRows('Teams', { TeRankFinal: 1 }, { TeTournament: 1, TeCoId: second!.TeCoId }),
    ])
    const teams = await readLegTeams(db, 1)
    expect(new Set(teams.map(({ categoryKey }) => categoryKey)).size).toBe(1)
    // The first team has no final place yet, so it keeps qualification place 1 provisionally, with
    // 2 - 6 = -4 as difference. The second has its final place 1 and 6 - 2 = 4. Both results come
    // from R05 but are credited in the main event.
    expect(
      teams.slice(0, 2).map(({ bracketRank, isProvisional, values }) => [bracketRank, isProvisional, values]),
    ).toMatchObject([
      [1, true, { match_points_total: 2, match_points_diff: -4, match_wins_total: 0 }],
      [1, false, { match_points_total: 6, match_points_diff: 4, match_wins_total: 1 }],
    ])
  })
})

test('a spreadsheet program reads the standings category by category', () => {
  // Points are stored by the order of the leg. Leg 1 is absent here, and its column must show 0.
  const row = (teamName: string, total: number) => ({
    rank: 1,
    teamName,
    coCode: 'A',
    categoryKey: 'SHCL',
    total,
    stages: { 2: { total } },
  })
  const group = (label: string, ...rows: ReturnType<typeof row>[]) => ({ label, categoryKey: label, rows })
  const groups = [group('SHCL', row('Val, "Haut"', 10)), group('EMPTY'), group('SFCL', row('B', 8))]
  const stages = [
    { order: 1, label: '' },
    { order: 2, label: 'Lyon' },
  ]
  // Spaces become underscores and accented letters are dropped, so "Été" leaves only "t". A name
  // of which nothing remains falls back to the default, as checked below.
  const { filename, content } = buildLeagueStandingsCsv(groups, stages, 'Ligue Été 2027')
  expect(filename).toBe('Ligue_t_2027.csv')
  // One character precedes the header and is cut off first. A category without rows leaves no
  // trace, an empty row separates the others, and quotes inside a field are doubled.
  expect(content.slice(1).split('\r\n')).toEqual([
    'Rank,Team,Club,Category,Manche 1,Lyon,Total',
    'SHCL,(1),,,,,',
    '1,"Val, ""Haut""",A,SHCL,0,10,10',
    ',,,,,,',
    'SFCL,(1),,,,,',
    '1,B,A,SHCL,0,8,8',
  ])
  expect(buildLeagueStandingsCsv([], [], 'é').filename).toBe('league-standings.csv')

  const workbook = buildLeagueStandingsXlsx(groups, stages)
  // An xlsx file is a zip archive, so the sheet's XML can be read directly.
  const sheet = strFromU8(unzipSync(workbook.bytes)['xl/worksheets/sheet1.xml']!)
  expect(workbook.filename).toBe('league-standings.xlsx')
  // The header and both categories.
  expect(sheet.match(/<c r="A\d" s="1"/g)).toHaveLength(3)
})
