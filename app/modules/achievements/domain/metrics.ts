/*
 * Gathers the figures on which achievements are based. A scan first asks the host for finished
 * counts; without an answer it reads the selected competition and counts its rows. Both ways end
 * in normalizeMetrics, so the result has the same shape whichever was taken. Entries are grouped
 * by competition, because several figures are the highest of any one competition and not a sum.
 */
import { groupBy } from '../../../core/collections'
import {
  askHost,
  type CompetitionData,
  countOf,
  firstOf,
  hasTarget,
  isRanked,
  isScored,
  listOf,
  readAllowed,
  readCompetition,
  textIn,
} from '../../../core/modules/competition-rows'
import type { Fields } from '../../../core/records'

const MODULE_ID = 'achievements'

/**
 * The type Metric and the normalizing both follow this list, so a new count has to be named here
 * first.
 */
const COUNTS = [
  'tournamentCount',
  'tournamentCount2026',
  'totalEntryCount',
  'maxEntriesInTournament',
  'assignedEntryCount',
  'completedFieldPlanCount',
  'scoredEntryCount',
  'rankedEntryCount',
  'maxSessionCount',
  'multiSessionTournamentCount',
  'maxDivisionCount',
  'maxClubCount',
] as const
export type Metric = (typeof COUNTS)[number]

export type Metrics = Record<Metric, number> & { scannedAt: string; scanScope: 'current' | 'all' }

/** How other hosts name some of the counts. */
const OTHER_NAMES: Partial<Record<Metric, string>> = {
  totalEntryCount: 'entryCount',
  maxEntriesInTournament: 'entryCount',
  maxSessionCount: 'sessionCount',
  maxDivisionCount: 'divisionCount',
}

/**
 * Looks for each count under its own name and then under the other one, if it has any: an
 * entryCount of 7 fills both totalEntryCount and maxEntriesInTournament. Without a time the
 * present one is set, and any scope but current becomes all.
 */
export const normalizeMetrics = (given: Fields = {}): Metrics => ({
  ...(Object.fromEntries(COUNTS.map((name) => [name, countOf(given[name], given[OTHER_NAMES[name]!])])) as Record<
    Metric,
    number
  >),
  scannedAt: String(given.scannedAt || new Date().toISOString()),
  scanScope: given.scanScope === 'current' ? 'current' : 'all',
})

/**
 * Read as text, so that rows with 1 and '1' fall into the same competition.
 */
const idOf = (row: Fields) => textIn(row, 'tournamentId', 'tournament', 'EnTournament', 'ToId', 'id')
const startOf = (row: Fields) => firstOf(row, 'dateFrom', 'whenFrom', 'ToWhenFrom', 'startDate', 'startsAt')

/** Which session, division and club an entry belongs to. */
const PLACES = [
  ['session', 'sesOrder', 'QuSession'],
  ['division', 'enDivision', 'EnDivision'],
  ['clubCode', 'country', 'enCountry', 'EnCountry'],
]

/** Counts what there is in the competitions. */
export function buildMetrics(given: {
  tournaments?: unknown
  tournament?: unknown
  entries?: unknown
  scores?: unknown
}) {
  // The single competition stands in only when no list is given; an empty list stays empty.
  const tournaments = listOf(given.tournaments ?? [given.tournament].filter(Boolean))
  const entries = listOf(given.entries)
  const scores = listOf(given.scores)
  const ids = new Set([...tournaments, ...entries, ...scores].map(idOf).filter(Boolean))
  // Distinct ids count first. Without any id, the number of competition rows is taken, and with
  // entries alone there must be at least one competition.
  const tournamentCount = ids.size || tournaments.length || Number(entries.length > 0)

  const competitions = [...groupBy(entries, idOf).values()]
  // The 0 is needed because Math.max of nothing is -Infinity.
  const most = (counts: number[]) => Math.max(0, ...counts)
  // Gives for each kind of place a list with one number a competition: how many different values
  // its entries have. Entries with sessions 1 and 2 in one competition and 1 in another give [2,
  // 1], so the most is 2 and one competition has several sessions.
  const [sessions = [], divisions = [], clubs = []] = PLACES.map((names) =>
    competitions.map((own) => new Set(own.map((entry) => textIn(entry, ...names)).filter(Boolean)).size),
  )
  return normalizeMetrics({
    scanScope: tournamentCount > 1 ? 'all' : 'current',
    tournamentCount,
    tournamentCount2026: tournaments.filter((row) => String(startOf(row)).startsWith('2026')).length,
    totalEntryCount: entries.length,
    maxEntriesInTournament: most(competitions.map((own) => own.length)),
    assignedEntryCount: entries.filter(hasTarget).length,
    completedFieldPlanCount: competitions.filter((own) => own.every(hasTarget)).length,
    scoredEntryCount: scores.filter(isScored).length,
    rankedEntryCount: scores.filter(isRanked).length,
    maxSessionCount: most(sessions),
    multiSessionTournamentCount: sessions.filter((count) => count > 1).length,
    maxDivisionCount: most(divisions),
    maxClubCount: most(clubs),
  })
}

/** Of the selected competition, and how many there are at all. */
export async function scanAchievementMetrics({ data }: { data: CompetitionData }): Promise<Metrics> {
  // A host that can count by itself spares the reading of all rows.
  const counted = await askHost(data, 'scanOrganizerAchievements', MODULE_ID)
  if (counted) return normalizeMetrics(counted)
  const { tournament, entries, scores } = await readCompetition(data, MODULE_ID)
  // When the list cannot be had, undefined lets buildMetrics fall back on the selected
  // competition.
  const tournaments = (await readAllowed(data.tournament?.list?.({}, { moduleId: MODULE_ID }))) ?? undefined
  return buildMetrics({ tournaments, tournament, entries, scores })
}
