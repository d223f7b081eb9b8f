import type { Database } from '../../../db/database'
import type { EventsRow } from '../../../db/schema'
import { placeholders } from '../../../db/statements'
import { listedName, storedName } from '../../names'
import { type FinalsState, opposite, phaseOf } from '../bracket'
import { bracketMatchNumbers, emptySlots } from '../seeding'

/** One side of a match, with whoever stands there. */
export interface GroupMatch {
  matchNo: number
  phase: number
  participantId: number | null
  participantCode: string | null
  participantName: string | null
  /** As screens write it. */
  listedName: string
  /** Before the draw, whether nobody will stand here, as the number of archers tells. */
  staysEmpty?: boolean
  score: number
  setScore: number
  winLose: number
  confirmed: number
  tie: number
  irmType: number
}

const RESULT = ['Score', 'SetScore', 'WinLose', 'Confirmed', 'Tie', 'IrmType']
const resultOf = (prefix: string) =>
  RESULT.map((column) => `${prefix}${column} AS ${column[0]!.toLowerCase()}${column.slice(1)}`).join(', ')

const MATCHES = [
  `SELECT FinEvent AS event, FinMatchNo AS matchNo, GrPhase AS phase, NULLIF(FinAthlete, 0) AS participantId,
     EnCode AS code, EnFirstName AS familyName, EnName AS givenName, ${resultOf('Fin')}
   FROM Finals JOIN Grids ON GrMatchNo = FinMatchNo
     LEFT JOIN Entries ON EnId = FinAthlete AND EnTournament = FinTournament
   WHERE FinTournament = ? AND FinEvent IN`,
  `SELECT TfEvent AS event, TfMatchNo AS matchNo, GrPhase AS phase, NULLIF(TfTeam, 0) AS participantId,
     CoCode AS code, CoName AS familyName, '' AS givenName, ${resultOf('Tf')}
   FROM TeamFinals JOIN Grids ON GrMatchNo = TfMatchNo LEFT JOIN Countries ON CoId = TfTeam
   WHERE TfTournament = ? AND TfEvent IN`,
]

interface Row extends Omit<GroupMatch, 'participantCode' | 'participantName' | 'listedName'> {
  event: string
  code: string | null
  familyName: string | null
  givenName: string | null
}

const emptyMatch = (matchNo: number): GroupMatch => ({
  matchNo,
  phase: phaseOf(matchNo),
  participantId: null,
  participantCode: null,
  participantName: null,
  listedName: '',
  score: 0,
  setScore: 0,
  winLose: 0,
  confirmed: 0,
  tie: 0,
  irmType: 0,
})

/**
 * The matches of an event as far as they can be planned: before its draw, all that somebody may shoot. `empty` has the
 * slots in which nobody will stand, going by those who have registered so far.
 */
export function matchesToPlan(
  event: EventsRow,
  stored: readonly GroupMatch[],
  { grids, phases }: Pick<FinalsState, 'grids' | 'phases'>,
  empty: ReadonlySet<number>,
): readonly GroupMatch[] {
  if (event.EvShootOff) return stored
  const matches = stored.length ? stored : bracketMatchNumbers(event, grids, phases).map(emptyMatch)
  const unused = emptySlots(event, grids)
  return matches
    .filter(({ matchNo, participantId }) => participantId || !(unused.has(matchNo) || unused.has(opposite(matchNo))))
    .map((match) => ({ ...match, staysEmpty: !match.participantId && empty.has(match.matchNo) }))
    .toSorted((a, b) => b.phase - a.phase || a.matchNo - b.matchNo)
}

/** The matches of events of one kind, first round first, by the event's code. */
export async function fetchBracketMatches(db: Database, events: readonly EventsRow[]) {
  const [first] = events
  if (!first) return () => []
  const codes = events.map(({ EvCode }) => EvCode)
  const rows = await db.query<Row>(
    `${MATCHES[first.EvTeamEvent ? 1 : 0]} (${placeholders(codes)}) ORDER BY phase DESC, matchNo`,
    [first.EvTournament, ...codes],
  )
  return (eventCode: string): GroupMatch[] =>
    rows
      .filter(({ event }) => event === eventCode)
      .map(({ event, code, familyName, givenName, ...match }) => ({
        ...match,
        participantCode: match.participantId === null ? null : (code ?? ''),
        participantName: match.participantId === null ? null : storedName(familyName, givenName),
        listedName: first.EvTeamEvent ? (familyName ?? '') : listedName(familyName, givenName),
      }))
}
