/*
 * Turns the races of a competition into events with final places, in the shape that events with
 * brackets have. readRuns gets the ranking rows with the names of archers or clubs and the sum of
 * the lap times. placedInRaces groups these rows by event, has finalPlaces work out the places and
 * makes an entrant of each through entrantOf.
 */
import { groupBy } from '../../collections'
import type { Database } from '../../db/database'
import { type BracketEntrant, unqualified } from '../finals/entrants'
import { eventFormat } from '../run-archery/event-format'
import { finalPlaces, type TimedRun } from '../run-archery/final-places'
import { rankKey } from '../run-archery/race-rows'
import type { BracketEvent } from './bracket-matches'

type Run = TimedRun & Pick<BracketEntrant, 'code' | 'clubCode' | 'club' | 'clubName'> & Named
/**
 * Optional for an entrant but required here, as the query replaces missing names with empty
 * strings.
 */
type Named = Required<Pick<BracketEntrant, 'familyName' | 'givenName'>>

/** The races of a competition with who ran them: archers, or the clubs of relays. */
export const readRuns = (db: Database, tournamentId: number) =>
  db.query<Run>(
    `SELECT RunArcheryRank.*, COALESCE(EnCode, '') AS code, COALESCE(EnFirstName, '') AS familyName,
       COALESCE(EnName, '') AS givenName, COALESCE(CoCode, '') AS clubCode, COALESCE(CoName, '') AS club,
       COALESCE(NULLIF(CoNameComplete, ''), CoName, '') AS clubName,
       COALESCE((
         SELECT SUM(RaLapTime) FROM RunArchery WHERE RaTournament = RarTournament AND RaTeam = RarTeam
           AND RaEvent = RarEvent AND RaPhase = RarPhase AND RaEntry = RarEntry AND RaSubTeam = RarSubTeam
       ), 0) AS timed
     FROM RunArcheryRank
       LEFT JOIN Entries ON EnId = RarEntry AND RarTeam = 0
       LEFT JOIN Countries ON CoId = CASE RarTeam WHEN 0 THEN EnCountry ELSE RarEntry END
     WHERE RarTournament = ?`,
    [tournamentId],
  )

/**
 * Team and individual events may share a code, so the flag goes first: "1 X" for the relay, "0 X"
 * for the archers. Events and runs must both be keyed this way to meet.
 */
const keyOf = (team: boolean, code: string) => `${Number(team)} ${code}`

/**
 * For a relay RarEntry is the club, for others the archer. The first relay keeps subTeam 0, and
 * RarSubTeam 1 becomes 2.
 */
function entrantOf(run: Run, finalRank: number): BracketEntrant {
  const { RarEntry: id, RarSubTeam, RarTeam, code, clubCode, club, clubName, familyName, givenName } = run
  return unqualified({
    id,
    code,
    clubCode,
    club,
    clubName,
    finalRank,
    // From a club's second relay on, the number tells them apart.
    ...(RarTeam ? { subTeam: RarSubTeam && RarSubTeam + 1, members: [] } : { familyName, givenName }),
  })
}

/** The races that all have finished, as events without a bracket, with their final places. */
export function placedInRaces(events: readonly BracketEvent[], runs: readonly Run[]): BracketEvent[] {
  const runsOf = groupBy(runs, ({ RarTeam, RarEvent }) => keyOf(RarTeam > 0, RarEvent))
  return events.flatMap((event): BracketEvent[] => {
    const { detail, team, code } = event
    const own = runsOf.get(keyOf(team, code)) ?? []
    // finalPlaces names runners by the same rankKey, which is why the lookup below can rely on a
    // hit. Where rows share a key the last one stays.
    const people = new Map(own.map((run) => [rankKey(run), run]))
    const places = [...finalPlaces(own, eventFormat(detail.event))].filter(([, place]) => place)
    // Events without a place are left out, not passed on unchanged, so the result can be shorter
    // than the input.
    if (!places.length) return []
    const entrants = places.map(([key, place]) => entrantOf(people.get(key)!, place))
    // Races keep their phases where others have brackets.
    const row = { ...detail.event, EvFinalFirstPhase: 0 }
    // A copy with no finals and no pending ties, so the bracket fields can't contradict the
    // places; the event passed in stays as it was.
    return [{ ...event, status: 'off', detail: { ...detail, event: row, finals: [], pendingTies: [], entrants } }]
  })
}
