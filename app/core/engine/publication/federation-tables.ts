/*
 * Reads everything that the federation's file is built from and settles two choices around it:
 * whose judge codes go into its head, and which level to assume. The officials are read apart from
 * the tables, and their order in the query decides which judge can stand in for a responsible one.
 * The tables are gathered step by step, as the standings need the events read before.
 */
import type { Database } from '../../db/database'
import { noneWhereMissing } from '../../db/missing'
import type { InvolvedTypeRow, TournamentInvolvedRow } from '../../db/schema'
import { readOptedOutEntries } from '../registrations/entry-privacy.store'
import { readUnfinishedArchers } from '../results/unfinished'
import { JUDGE_TYPES } from '../tournaments/official-input'
import { readNamedLists } from '../tournaments/tournament-bundle'
import { requireTournament } from '../tournaments/tournament-details'
import type { FederationEntry } from './federation-columns'
import type { FederationTables, JudgeCodes } from './federation-file'
import type { FederationLevel } from './federation-levels'
import { readStandings } from './standings'

type Official = Pick<TournamentInvolvedRow, 'TiType' | 'TiCode'> & Pick<InvolvedTypeRow, 'ItJudge' | 'ItDoS'>

/**
 * Officials whose type is unknown stay in, with 0 for both ranks. Sorting by ItDoS first puts
 * plain judges ahead of those with a value there.
 */
export const readOfficials = (db: Database, tournamentId: number) =>
  db
    .query<Official>(
      `SELECT TiType, TiCode, COALESCE(ItJudge, 0) AS ItJudge, COALESCE(ItDoS, 0) AS ItDoS
       FROM TournamentInvolved LEFT JOIN InvolvedType ON ItId = TiType
       WHERE TiTournament = ? ORDER BY ItDoS, ItJudge, TiId`,
      [tournamentId],
    )
    .catch(noneWhereMissing)

/** The first judge stands in for a responsible one without a licence. */
export function judgeCodes(officials: readonly Official[]): JudgeCodes {
  // Officials with a blank code drop out before anything is chosen, so a responsible judge without
  // one counts as absent.
  const named = officials.map((official) => ({ ...official, code: official.TiCode.trim() })).filter(({ code }) => code)
  const responsible = named.filter(({ TiType }) => TiType === JUDGE_TYPES.responsible)
  const judges = named.filter(
    ({ TiType, ItJudge, ItDoS }) => TiType !== JUDGE_TYPES.responsible && (ItJudge > 0 || ItDoS > 0),
  )
  const first = responsible.length ? responsible : judges.splice(0, 1)
  return [first.map(({ code }) => code), judges.map(({ code }) => code)]
}

/**
 * The inner join leaves out entries without a qualification row, and the last condition those that
 * are not athletes.
 */
const ENTRIES = `
  SELECT EnId, EnCode, EnIocCode, EnFirstName, EnName, EnDivision, EnClass, EnSubClass, EnAgeClass, EnSex, EnCountry,
    EnTargetFace, EnStatus, QuSession, QuScore, QuGold, QuXnine, QuArrow, QuIrmType, QuD1Arrowstring, QuD1Score, QuD2Score,
    QuD3Score, QuD4Score
  FROM Entries JOIN Qualifications ON QuId = EnId WHERE EnTournament = ? AND EnAthlete <> 0`

/** For a caller that reads in one transaction. */
export async function readFederationTables(db: Database, tournamentId: number): Promise<FederationTables> {
  const tournament = await requireTournament(db, tournamentId)
  const lists = await readNamedLists(
    ...([db, tournamentId, 'divisions', 'countries', 'target_faces', 'tournament_distances'] as const),
    ...(['distance_info', 'events', 'event_class', 'finals'] as const),
  )
  const unfinished = await readUnfinishedArchers(db, tournamentId)
  return {
    tournament,
    ...lists,
    unfinished: new Set(unfinished.map(({ EnId }) => EnId)),
    optedOut: await readOptedOutEntries(db, tournamentId),
    entries: await db.query<FederationEntry>(ENTRIES, [tournamentId]),
    individuals: await readStandings(db, tournamentId, lists.events),
  }
}

/** Where nobody but para archers has shot, the file is theirs. */
export function usualLevel({ entries, divisions }: FederationTables): FederationLevel {
  const para = new Set(divisions.filter(({ DivIsPara }) => DivIsPara).map(({ DivId }) => DivId))
  const shot = entries.filter(({ QuScore }) => QuScore)
  // The length check matters: every() holds for an empty list, so a competition without scores
  // would otherwise come out as 'SP'.
  return shot.length && shot.every(({ EnDivision }) => para.has(EnDivision)) ? 'SP' : 'S'
}
