/*
 * Checks the counting of metrics, their reading from a host and the unlocking of achievements.
 * Rows with mixed kinds of ids and small fake data objects stand for competitions, so no network
 * is needed. The expected totals depend on the catalogue: adding or removing an item there changes
 * them.
 */
import { expect, test } from 'vitest'
import { applyDomainEvent, buildSummary, evaluateAchievements, getCategories } from './achievements'
import { buildMetrics, scanAchievementMetrics } from './metrics'

/**
 * Ids come as numbers and as strings on purpose: 1 and '1' have to count as one competition.
 */
const tournaments = [
  { ToId: 1, ToWhenFrom: '2026-01-10' },
  { ToId: '2', ToWhenFrom: '2025-01-10' },
]
/**
 * Competition 1 has two entries on targets, with two sessions, divisions and clubs. The only entry
 * of competition 2 has target 000, which counts as not assigned, so just one field plan is
 * complete.
 */
const entries = [
  { EnTournament: '1', QuTargetNo: '001A', QuSession: 1, EnDivision: 'CL', EnCountry: 'A' },
  { EnTournament: 1, QuTargetNo: '002A', QuSession: 2, EnDivision: 'BB', EnCountry: 'B' },
  { EnTournament: 2, QuTargetNo: '000', QuSession: 1, EnDivision: 'CO', EnCountry: ' ' },
]
const scores = [
  { EnTournament: 1, QuScore: 250, QuClRank: 1 },
  { EnTournament: 2, QuScore: 0, QuClRank: 0 },
]

test('counts what there is in the competitions', () => {
  expect(buildMetrics({ tournaments, entries, scores })).toMatchObject({
    scanScope: 'all',
    tournamentCount: 2,
    tournamentCount2026: 1,
    totalEntryCount: 3,
    maxEntriesInTournament: 2,
    assignedEntryCount: 2,
    completedFieldPlanCount: 1,
    scoredEntryCount: 1,
    rankedEntryCount: 1,
    maxSessionCount: 2,
    multiSessionTournamentCount: 1,
    maxDivisionCount: 2,
    maxClubCount: 2,
  })
  // An entry without any id still proves that there is one competition.
  expect(buildMetrics({ entries: [{}] })).toMatchObject({ tournamentCount: 1, scanScope: 'current' })
  expect(buildMetrics({})).toMatchObject({ tournamentCount: 0, maxEntriesInTournament: 0 })
})

/**
 * Makes a reader that ignores its arguments and resolves to the given answer.
 */
const read = (answer: unknown) => async () => answer

test('reads the selected competition without its coaches, and the number of all', async () => {
  // EnAthlete 0 marks this row as a coach, which must not raise the number of entries from 2 to 3.
  const coach = { EnTournament: 1, EnAthlete: 0 }
  const data = {
    // The host refuses the scan of its own, so the figures have to come from the single readers.
    request: () => Promise.reject(new Error('unknown')),
    tournament: { getCurrent: read(tournaments[0]), list: read(tournaments) },
    entries: { list: read([...entries.slice(0, 2), coach]) },
    scores: { readQualificationScores: read([scores[0], coach]) },
  }
  // The 2 competitions come from the list; the entries belong to competition 1 alone.
  const counted = { tournamentCount: 2, totalEntryCount: 2, completedFieldPlanCount: 1 }
  expect(await scanAchievementMetrics({ data })).toMatchObject(counted)
  // An answer of the host is enough by itself, and its entryCount fills both counts of entries.
  expect(await scanAchievementMetrics({ data: { request: read({ entryCount: 7 }) } })).toMatchObject({
    totalEntryCount: 7,
    maxEntriesInTournament: 7,
  })
  // Scores that may not be read (403) count as none, while a failure to read the entries rejects
  // the whole scan.
  const refused = () => Promise.reject(Object.assign(new Error(), { status: 403 }))
  const withoutScores = { ...data, scores: { readQualificationScores: refused } }
  expect(await scanAchievementMetrics({ data: withoutScores })).toMatchObject({ ...counted, scoredEntryCount: 0 })
  const offline = () => Promise.reject(new Error('offline'))
  await expect(scanAchievementMetrics({ data: { ...data, entries: { list: offline } } })).rejects.toThrow('offline')
})

const unlockedOf = (given: Parameters<typeof evaluateAchievements>[0]) =>
  evaluateAchievements(given)
    .filter(({ unlocked }) => unlocked)
    .map(({ id }) => id)

test('unlocks what has been reached, by counts and by events', () => {
  // 12 competitions pass the levels of 1 and 10 but not 25; 66 entries pass 10 and 50 but not 100.
  const metrics = { tournamentCount: 12, tournamentCount2026: 1, maxEntriesInTournament: 66, scannedAt: 'now' }
  const reached = ['competitions.total.1', 'competitions.total.10', 'annual.competition.2026.1']
  expect(unlockedOf({ metrics })).toEqual([...reached, 'entries.perCompetition.10', 'entries.perCompetition.50'])

  const events = applyDomainEvent([], { type: 'record.broken', occurredAt: 'then' })
  // The second event gets the present time, yet unlockedAt stays that of the first.
  const evaluated = evaluateAchievements({ metrics, events: applyDomainEvent(events, { type: 'record.broken' }) })
  const byId = Object.fromEntries(evaluated.map((achievement) => [achievement.id, achievement]))
  expect(byId['record.witnessed']).toMatchObject({ current: 2, progress: 100, unlocked: true, unlockedAt: 'then' })
  expect(byId['entries.perCompetition.100']).toMatchObject({ current: 66, progress: 66, unlockedAt: null })
  expect(byId['competitions.total.1']).toMatchObject({ current: 12, progress: 100, unlockedAt: 'now' })
  // Six of 32 are 18.75 percent, rounded to 19.
  expect(buildSummary(evaluated)).toEqual({ total: 32, unlocked: 6, percent: 19 })
  expect(getCategories()).toHaveLength(12)
})

test('keeps no event without a type', () => {
  expect(() => applyDomainEvent([], {})).toThrow('Achievement event type is required.')
})
