import type { Database } from '../../db/database'
import type { EventClassRow, EventsRow, IndividualsRow, TeamComponentRow, TeamsRow } from '../../db/schema'
import { BEURSAULT_TYPE } from '../beursault/beursault'
import { requireKnownBrackets } from '../operations/known-brackets'
import { RUN_ARCHERY_TYPE } from '../run-archery/formats'
import { DISTANCES } from './distances'
import { type BracketSlot, isDrawn, SHOT } from './drawn-brackets'
import { rerank, type StoredCompetition, type StoredEntry } from './reranking'
import { SUB_TEAMS } from './team-key'

const QUALIFICATION_COLUMNS = [
  'QuId, QuIrmType, QuScore, QuGold, QuXnine, QuHits, QuClRank, QuSubClassRank, QuTie',
  ...DISTANCES.flatMap((distance) =>
    ['Score', 'Gold', 'Xnine', 'Hits', 'Rank'].map((column) => `QuD${distance}${column}`),
  ),
].join(', ')

/** Without its reference row, a DNS, DSQ or DQB leaves an archer without a rank. */
const ENTRIES = `
  SELECT EnId, EnDivision, EnClass, EnSubClass, EnAthlete, EnStatus, EnIndClEvent, EnIndFEvent, EnTeamFEvent,
    EnTeamMixEvent, EnCountry, EnCountry2, EnCountry3, EnSubTeam, ${QUALIFICATION_COLUMNS},
    COALESCE(IrmShowRank, QuIrmType NOT IN (10, 15, 20)) AS IrmShowRank,
    CASE ToType WHEN ${BEURSAULT_TYPE} THEN QuArrow ELSE 0 END AS honours
  FROM Entries JOIN Qualifications ON QuId = EnId JOIN Tournament ON ToId = EnTournament
    LEFT JOIN IrmTypes ON IrmId = QuIrmType
  WHERE EnTournament = ?`

/** The competition's entries with what their rankings read. */
export const loadRankingEntries = (db: Database, tournamentId: number) => db.query<StoredEntry>(ENTRIES, [tournamentId])

/** Brackets matter once they are drawn: who stands in one keeps his rank while it is being shot. */
const SLOTS = `
  SELECT FinEvent AS event, 0 AS team, FinAthlete AS id, ${SHOT.individual} AS isShot
  FROM Finals WHERE FinTournament = ? AND FinAthlete > 0
  UNION ALL
  SELECT TfEvent, 1, TfTeam * ${SUB_TEAMS} + TfSubTeam, ${SHOT.team}
  FROM TeamFinals WHERE TfTournament = ? AND TfTeam > 0`

/** All that a re-ranking reads, asked for at once: from the desktop's page, one trip after the other takes longer. */
export async function loadCompetition(db: Database, tournamentId: number): Promise<StoredCompetition | undefined> {
  const rows = <Row>(table: string, condition: string) =>
    db.query<Row>(`SELECT * FROM ${table} WHERE ${condition}`, [tournamentId])
  const [[tournament], entries, events, eventClasses, individuals, teams, components] = await Promise.all([
    db.query<{ distances: number; type: number; now: string }>(
      'SELECT ToNumDist AS distances, ToType AS type, CURRENT_TIMESTAMP AS now FROM Tournament WHERE ToId = ?',
      [tournamentId],
    ),
    loadRankingEntries(db, tournamentId),
    rows<EventsRow>('Events', 'EvTournament = ?'),
    rows<EventClassRow>('EventClass', 'EcTournament = ?'),
    rows<IndividualsRow>('Individuals', 'IndTournament = ?'),
    rows<TeamsRow>('Teams', 'TeTournament = ? AND TeFinEvent = 1'),
    rows<TeamComponentRow>('TeamComponent', 'TcTournament = ? AND TcFinEvent = 1'),
  ])
  if (!tournament || !entries.length) return undefined
  const slots = events.some(isDrawn) ? await db.query<BracketSlot>(SLOTS, [tournamentId, tournamentId]) : []
  const { distances, type, now } = tournament
  return {
    tournamentId,
    distances,
    now,
    isRunArchery: type === RUN_ARCHERY_TYPE,
    entries,
    events,
    eventClasses,
    individuals,
    teams,
    components,
    slots,
  }
}

/** Held by whoever writes what a competition's ranks come from, scores above all. */
export const rankingLock = (tournamentId: number) => `ranking/${tournamentId}`

/**
 * Runs a write that could change a rank and ranks the whole competition again, both or neither. The lock comes before
 * the write's own first read: taken later, two writers would wait for each other. With `known`, the drawn brackets that
 * its user gives up, it is refused where it takes others back.
 */
export const recomputeAfter = async <T>(
  db: Database,
  tournamentId: number,
  write: (db: Database) => Promise<T>,
  known?: readonly string[],
): Promise<T> => (await rankAfter(db, tournamentId, write, known)).result

/** Ranks anew after a change, for those who tell their user which brackets are no longer drawn since. */
export const rankAfter = <T>(
  db: Database,
  tournamentId: number,
  write: (db: Database) => Promise<T>,
  known?: readonly string[],
) =>
  db.exclusive(async (db) => {
    const drawn = await readDrawn(db, tournamentId)
    const result = await write(db)
    const competition = await loadCompetition(db, tournamentId)
    if (competition) await db.transaction(rerank(competition))
    const left = new Set(drawn.length ? (await readDrawn(db, tournamentId)).map(keyOf) : [])
    const takenBack = drawn.filter((event) => !left.has(keyOf(event))).map(({ name }) => name)
    requireKnownBrackets(takenBack, known)
    return { result, takenBack }
  }, rankingLock(tournamentId))

/** The events whose bracket is drawn. */
const readDrawn = (db: Database, tournamentId: number) =>
  db.query<{ code: string; team: number; name: string }>(
    `SELECT EvCode AS code, EvTeamEvent AS team, COALESCE(NULLIF(EvEventName, ''), EvCode) AS name
     FROM Events WHERE EvTournament = ? AND EvShootOff = 1 AND EvFinalFirstPhase <> 0
     ORDER BY EvTeamEvent, EvProgr, EvCode`,
    [tournamentId],
  )
const keyOf = ({ code, team }: { code: string; team: number }) => `${team}/${code}`

/** Brings the stored ranks of a competition in line with its scores. */
export const recomputeQualificationRanking = (db: Database, tournamentId: number, known?: readonly string[]) =>
  recomputeAfter(db, tournamentId, async () => {}, known)
