/*
 * Works out the figures by which the checklist ticks items. A scan first asks the host for figures
 * already counted, and only without an answer reads the competition and its officials and counts
 * them in buildMetrics. Both ways end in normalizeMetrics, so the result has the same shape
 * whichever was taken.
 */
import {
  askHost,
  type CompetitionData,
  countOf,
  hasTarget,
  isRanked,
  isScored,
  listOf,
  readAllowed,
  readCompetition,
  textIn,
} from '../../../core/modules/competition-rows'
import { type Fields, recordOf } from '../../../core/records'

const MODULE_ID = 'assistant'

/**
 * A name added here joins both the AssistantMetrics type and the normalized result.
 */
const COUNTS = ['assignedEntryCount', 'scoredEntryCount', 'rankedEntryCount', 'responsibleJudgeCount'] as const

export type AssistantMetrics = Record<'entryCount' | 'totalEntryCount' | (typeof COUNTS)[number], number> & {
  scannedAt: string
  tournamentName: string
  tournamentCode: string
}

/**
 * Each of the two entry counts falls back on the other: a host that gives only a totalEntryCount
 * of 7 yields 7 for both.
 */
const normalizeMetrics = (given: Fields): AssistantMetrics => ({
  ...(Object.fromEntries(COUNTS.map((name) => [name, countOf(given[name])])) as Record<
    (typeof COUNTS)[number],
    number
  >),
  entryCount: countOf(given.entryCount, given.totalEntryCount),
  totalEntryCount: countOf(given.totalEntryCount, given.entryCount),
  scannedAt: String(given.scannedAt || new Date().toISOString()),
  tournamentName: String(given.tournamentName || ''),
  tournamentCode: String(given.tournamentCode || ''),
})

/** Any judge counts. */
const isJudge = (official: Fields) =>
  /respons|arbitre|judge|chair/i.test(textIn(official, 'role', 'type', 'ItDescription', 'TiDescription', 'description'))

/** Counts what there is in a competition. */
export function buildMetrics(given: {
  tournament?: unknown
  entries?: unknown
  scores?: unknown
  officials?: unknown
}) {
  const tournament = recordOf(given.tournament)
  const entries = listOf(given.entries)
  const scores = listOf(given.scores)
  // No scannedAt is given, so normalizing fills in the present time, by which the page sees that a
  // scan has been made.
  return normalizeMetrics({
    tournamentName: textIn(tournament, 'name', 'ToName', 'title'),
    tournamentCode: textIn(tournament, 'code', 'ToCode', 'id'),
    entryCount: entries.length,
    assignedEntryCount: entries.filter(hasTarget).length,
    scoredEntryCount: scores.filter(isScored).length,
    rankedEntryCount: scores.filter(isRanked).length,
    responsibleJudgeCount: listOf(given.officials).filter(isJudge).length,
  })
}

export async function scanAssistantMetrics({ data }: { data: CompetitionData }): Promise<AssistantMetrics> {
  const counted = await askHost(data, 'scanTournamentAssistant', MODULE_ID)
  if (counted) return normalizeMetrics(counted)
  const competition = await readCompetition(data, MODULE_ID)
  // The optional calls let data without officials pass, which then counts 0 judges; a list that
  // fails rejects the whole scan.
  const officials = await readAllowed(data.officials?.list?.({}, { moduleId: MODULE_ID }))
  return buildMetrics({ ...competition, officials })
}
