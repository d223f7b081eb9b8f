import type { Database } from '../../db/database'
import type { SessionRow } from '../../db/schema'
import { type EventBracket, readBrackets } from '../finals/bracket-detail'
import { statusOf } from '../finals/bracket-list'
import { loadStates, type StoredBrackets } from '../finals/bracket-state'
import { isAwaited } from '../finals/progression'
import { shotDistances } from '../ranking/distances'
import { SETTLED_RANKS, type SettledRank } from '../ranking/settled-ranks'
import { anonymized } from '../registrations/entry-privacy'
import { readOptedOutEntries } from '../registrations/entry-privacy.store'
import { readPools } from '../round-robin/pools'
import { RUN_ARCHERY_TYPE } from '../run-archery/formats'
import { readBundleLists } from '../tournaments/tournament-bundle'
import { requireTournament, type TournamentDetails } from '../tournaments/tournament-details'
import { anonymousEvents } from './anonymous'
import type { BracketEvent } from './bracket-matches'
import type { ScheduleRow } from './match-times'
import { PARTICIPANT_COLUMNS, type ParticipantTables, participantRows, sessionList } from './participants'
import { isOfPools, placedInPools } from './pool-places'
import { placedInRaces, readRuns } from './race-places'

/** Where the rows of each list are; an own target face stands behind the one of that number that all may use. */
const SOURCES: Record<keyof typeof PARTICIPANT_COLUMNS, string> = {
  entries: 'Entries WHERE EnTournament = ? ORDER BY EnId',
  qualifications: 'Entries JOIN Qualifications ON QuId = EnId WHERE EnTournament = ?',
  countries: 'Countries WHERE CoTournament = ?',
  target_faces: 'TargetFaces WHERE TfTournament IN (0, ?) ORDER BY TfTournament',
  divisions: 'Divisions WHERE DivTournament = ?',
  classes: 'Classes WHERE ClTournament = ?',
}

/** What archers are made of, for a caller that reads in one transaction. */
export async function readParticipantTables(db: Database, tournamentId: number) {
  const lists = Object.entries(SOURCES).map(async ([name, source]) => {
    const columns = PARTICIPANT_COLUMNS[name as keyof typeof SOURCES]
    return [name, await db.query(`SELECT ${columns.join(', ')} FROM ${source}`, [tournamentId])]
  })
  return Object.fromEntries(await Promise.all(lists)) as Pick<ParticipantTables, keyof typeof SOURCES>
}

const SESSIONS = 'SELECT SesOrder, SesName, SesType, SesFirstTarget FROM Session WHERE SesTournament = ?'
const SCHEDULE = `
  SELECT FSEvent, FSTeamEvent, FSMatchNo, FSTarget, FSLetter, FSScheduledDate, FSScheduledTime, FSScheduledLen
  FROM FinSchedule WHERE FSTournament = ? ORDER BY FSScheduledDate, FSScheduledTime`

function eventOf({ state, main }: StoredBrackets, detail: EventBracket): BracketEvent {
  const { event, team, individuals, finals } = state
  const { EvCode, EvEventName, EvCodeParent, EvNumQualified, EvShootOff } = event
  const pendingTies = detail.pendingTies.length
  // Whoever comes into a classification event is ranked in the main one, and known once that is drawn.
  const isRanked = (state === main || EvShootOff === 1) && [...individuals.values()].some(({ IndRank }) => IndRank)
  const isWon = [0, 1].some((matchNo) => finals.get(matchNo)?.FinWinLose === 1)
  const isPlayed = [...finals.values()].some((slot) => slot.FinAthlete || isAwaited(state, slot.FinMatchNo))
  return {
    code: EvCode,
    name: EvEventName || EvCode,
    team,
    parent: EvCodeParent,
    status: statusOf(event, Number(isRanked), pendingTies, isWon),
    pendingTies,
    numQualified: EvNumQualified,
    isPlayed,
    detail,
  }
}

interface Choice {
  /** Whether teams come with the archers of their clubs, for which all entries are read once more. */
  archers?: boolean
  /** The entries of those who oppose the publication of results, and stay without a name. */
  optedOut?: ReadonlySet<number>
}

/** The events of both kinds with their brackets, those of archers first, for a caller that reads in one transaction. */
export async function readBracketEvents(
  db: Database,
  { ToId, ToType }: Pick<TournamentDetails, 'ToId' | 'ToType'>,
  { archers = false, optedOut = new Set() }: Choice = {},
): Promise<BracketEvent[]> {
  const isOfRaces = ToType === RUN_ARCHERY_TYPE
  const kinds = [false, true].map(async (team) => {
    const brackets = await loadStates(db, ToId, team)
    const details = await readBrackets(db, brackets, archers && !isOfRaces)
    return brackets.map((each, index) => eventOf(each, details[index]!))
  })
  const read = (await Promise.all(kinds)).flat()
  const events = isOfRaces
    ? placedInRaces(read, await readRuns(db, ToId))
    : placedInPools(read, read.some(isOfPools) ? await readPools(db, ToId) : new Map())
  return optedOut.size ? anonymousEvents(events, optedOut) : events
}

export interface DayOptions {
  /** Replaces name and licence of who opposes the publication of results. */
  anonymous?: boolean
}

/** A competition as the announcer and the hall show it, all as it is at one moment. Writes nothing. */
export const readDay = (db: Database, tournamentId: number, { anonymous }: DayOptions = {}) =>
  db.exclusive(async (db) => {
    const tournament = await requireTournament(db, tournamentId)
    const optedOut = anonymous ? await readOptedOutEntries(db, tournamentId) : new Set<number>()
    const [tables, settled_ranks, sessions, schedule, events] = await Promise.all([
      readParticipantTables(db, tournamentId),
      db.query<SettledRank>(SETTLED_RANKS, [tournamentId, tournamentId]),
      db.query<Pick<SessionRow, 'SesOrder' | 'SesName' | 'SesType' | 'SesFirstTarget'>>(SESSIONS, [tournamentId]),
      db.query<ScheduleRow>(SCHEDULE, [tournamentId]),
      readBracketEvents(db, tournament, { optedOut }),
    ])
    const entries = anonymized(tables.entries, optedOut)
    return {
      tournament,
      participants: participantRows({ tournament, ...tables, settled_ranks, entries }),
      sessions: sessionList({ sessions }),
      events,
      schedule,
    }
  })
export type CompetitionDay = Awaited<ReturnType<typeof readDay>>

/** A competition as documents are made of it: its bundle, and the brackets with the archers of each team. */
export const readPrinted = (db: Database, tournamentId: number, { anonymous }: DayOptions = {}) =>
  db.exclusive(async (db) => {
    const tournament = await requireTournament(db, tournamentId)
    const optedOut = anonymous ? await readOptedOutEntries(db, tournamentId) : new Set<number>()
    const lists = await readBundleLists(db, tournamentId)
    const brackets = await readBracketEvents(db, tournament, { archers: true, optedOut })
    const distance_info = shotDistances(lists.distance_info, tournament.ToNumDist, lists.qualifications)
    return { tournament, ...lists, distance_info, entries: anonymized(lists.entries, optedOut), brackets }
  })
export type PrintedDay = Awaited<ReturnType<typeof readPrinted>>
