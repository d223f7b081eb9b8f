import { integer } from '../numbers'
import { type Fields, isRecord, recordOf } from '../records'

// What modules read of a competition. Each host names the fields of its rows in its own way.

type Read = (...asked: unknown[]) => Promise<unknown>

/** The part of the bridge that reads; another host may offer less of it. */
export interface CompetitionData {
  request?: (action: string, ...asked: unknown[]) => Promise<unknown>
  tournament?: { getCurrent?: Read; list?: Read }
  entries?: { list?: Read }
  scores?: { readQualificationScores?: Read }
  officials?: { list?: Read }
}

/** The first of a row's fields that says something. */
export const firstOf = (row: Fields, ...names: string[]) => names.map((name) => row[name]).find(Boolean)

const textOf = (value: unknown) => String(value ?? '').trim()
export const textIn = (row: Fields, ...names: string[]) => textOf(firstOf(row, ...names))

export const listOf = (rows: unknown): Fields[] => (Array.isArray(rows) ? rows : [])

export const hasTarget = (entry: Fields) =>
  !['', '0', '000'].includes(textIn(entry, 'target', 'targetNo', 'quTargetNo', 'QuTargetNo'))
export const isScored = (row: Fields) => Number(firstOf(row, 'score', 'total', 'quScore', 'QuScore')) > 0
export const isRanked = (row: Fields) => Number(firstOf(row, 'rank', 'quRank', 'quClRank', 'QuClRank')) > 0

/** The first count that is given, else 0. */
export const countOf = (...counts: unknown[]) => integer(counts.find((count) => count != null)) ?? 0

/** Ianseo keeps coaches among the entries. */
const shoots = ({ EnAthlete }: Fields) => EnAthlete === undefined || Number(EnAthlete) > 0

/** What a host has counted itself. This one never does. */
export async function askHost({ request }: CompetitionData, action: string, moduleId: string) {
  const answer = await request?.(action, {}, { moduleId }).catch(() => undefined)
  return isRecord(answer) ? answer : undefined
}

/** What somebody's role keeps from him counts as nothing; while nobody answers, nothing can be said. */
export async function readAllowed(reading?: Promise<unknown>) {
  try {
    return await reading
  } catch (error) {
    if (recordOf(error).status !== 403) throw error
  }
}

/** The selected competition and who shoots in it. */
export async function readCompetition(data: CompetitionData, moduleId: string) {
  const options = { moduleId }
  const tournament = await readAllowed(data.tournament?.getCurrent?.(options))
  const entries = await readAllowed(data.entries?.list?.({}, options))
  const scores = await readAllowed(data.scores?.readQualificationScores?.({}, options))
  return {
    tournament: isRecord(tournament) ? tournament : null,
    entries: listOf(entries).filter(shoots),
    scores: listOf(scores).filter(shoots),
  }
}
