/*
 * Reads the round robin pools of team events and shapes the rows for callers. The read functions
 * fetch the rows of one event, held to team rows and the one LEVEL used here; the describe
 * functions join them with the stored parameters into settings, matches and standings. Match rows
 * pass through pairsOf, which turns two rows into the two sides of a match. Nothing here takes a
 * lock, so a caller who needs several reads to agree has to run them in its own exclusive section.
 */
import { groupBy } from '../../collections'
import type { Database } from '../../db/database'
import type {
  EventsRow,
  RoundRobinGroupRow,
  RoundRobinLevelRow,
  RoundRobinMatchesRow,
  RoundRobinParticipantsRow,
  TargetsRow,
} from '../../db/schema'
import { notFound } from '../../errors'
import { targetKeypad } from '../finals/keypad'
import { parametersOf } from '../settings/parameters'
import { roundsPerLeg } from './circle-grid'
import { clubInKey } from './fielded-teams'
import { namedGroup } from './groups'
import { eventCodeIn, LEVEL, type MatchDays, matchDaysOf, pairsOf, ROUND_ROBIN, type Seeding } from './round-robin'

/** What Ianseo has no column for. */
export const poolParameters = (db: Database, tournamentId: number) =>
  parametersOf(db, 'Marwen-RoundRobin', tournamentId)

/**
 * Has the same columns as the EVENTS query. The two must change together, because the type given
 * to db.query is not checked against the SQL.
 */
export type PoolEvent = Pick<EventsRow, 'EvCode' | 'EvEventName' | 'EvElimType' | 'EvCodeParent' | 'EvTeamEvent'>

/**
 * Ends inside the WHERE clause, so that callers append more conditions and an ORDER BY. The
 * tournament id has to come first among the parameters.
 */
const EVENTS = `SELECT EvCode, EvEventName, EvElimType, EvCodeParent, EvTeamEvent FROM Events
  WHERE EvTournament = ?`

/** The team events that stand for themselves, by code. */
export const readPoolEvents = (db: Database, tournamentId: number) =>
  db.query<PoolEvent>(`${EVENTS} AND EvTeamEvent = 1 AND EvCodeParent = '' ORDER BY EvCode`, [tournamentId])

/** The event with that code; of a team event and an individual one, the team event. */
export async function requirePoolEvent(db: Database, tournamentId: number, given: string): Promise<PoolEvent> {
  const code = eventCodeIn(given)
  // Descending order puts EvTeamEvent 1 before 0 and only the first row is taken. An individual
  // event still comes back where no team event has the code, so callers who need a team event must
  // check.
  const [event] = await db.query<PoolEvent>(`${EVENTS} AND EvCode = ? ORDER BY EvTeamEvent DESC`, [tournamentId, code])
  if (!event) throw notFound(`Event ${code} not found`)
  return event
}

/**
 * A name of nothing but blanks trims to an empty string, and the code stands in for it.
 */
export const labelOf = ({ EvEventName, EvCode }: PoolEvent) => EvEventName.trim() || EvCode

/** The keys of an event's rows in the tables of round robins. */
export const keysOf = (prefix: string, tournamentId: number, event: string) => ({
  [`${prefix}Tournament`]: tournamentId,
  [`${prefix}Team`]: 1,
  [`${prefix}Event`]: event,
  [`${prefix}Level`]: LEVEL,
})

/**
 * Gives undefined for an event without a level row; callers then use defaults or refuse.
 */
export async function readLevel(db: Database, tournamentId: number, event: string) {
  const [level] = await db.query<RoundRobinLevelRow>(
    `SELECT * FROM RoundRobinLevel
     WHERE RrLevTournament = ? AND RrLevTeam = 1 AND RrLevEvent = ? AND RrLevLevel = ${LEVEL}`,
    [tournamentId, event],
  )
  return level
}

/**
 * Sorted by group number, so that the names in describePools line up with the groups by position.
 */
export const readGroups = (db: Database, tournamentId: number, event: string) =>
  db.query<Pick<RoundRobinGroupRow, 'RrGrGroup' | 'RrGrName'>>(
    `SELECT RrGrGroup, RrGrName FROM RoundRobinGroup
     WHERE RrGrTournament = ? AND RrGrTeam = 1 AND RrGrEvent = ? AND RrGrLevel = ${LEVEL} ORDER BY RrGrGroup`,
    [tournamentId, event],
  )

/**
 * One side of a match. The club columns are null where the left join finds no country with the
 * athlete's id.
 */
export type MatchSideRow = RoundRobinMatchesRow & { CoCode: string | null; CoName: string | null }

/**
 * RrMatchAthlete holds a country's id, since the sides are teams. The order keeps the rows of a
 * group's round together, by match number, before they go to pairsOf.
 */
export const readMatches = (db: Database, tournamentId: number, event: string) =>
  db.query<MatchSideRow>(
    `SELECT RoundRobinMatches.*, CoCode, CoName FROM RoundRobinMatches
       LEFT JOIN Countries ON CoId = RrMatchAthlete AND CoTournament = RrMatchTournament
     WHERE RrMatchTournament = ? AND RrMatchTeam = 1 AND RrMatchEvent = ? AND RrMatchLevel = ${LEVEL}
     ORDER BY RrMatchGroup, RrMatchRound, RrMatchMatchNo`,
    [tournamentId, event],
  )

export type Participant = RoundRobinParticipantsRow & { CoCode: string | null; CoName: string | null }

/**
 * Places without a club are included, with participant 0. readPromoted depends on seeing them;
 * whoever wants teams only has to filter them out.
 */
export const readParticipants = (db: Database, tournamentId: number, event: string) =>
  db.query<Participant>(
    `SELECT RoundRobinParticipants.*, CoCode, CoName FROM RoundRobinParticipants
       LEFT JOIN Countries ON CoId = RrPartParticipant AND CoTournament = RrPartTournament
     WHERE RrPartTournament = ? AND RrPartTeam = 1 AND RrPartEvent = ? AND RrPartLevel = ${LEVEL}
     ORDER BY RrPartGroup, RrPartDestItem`,
    [tournamentId, event],
  )

interface PoolOptions {
  legs: number
  seeding: Seeding
  /** The teams' keys as the organiser has placed them. */
  order: string[]
  schedule: MatchDays | null
}

/**
 * Stored values are narrowed, not passed on as they are: legs other than 2 become 1, and seeding
 * other than manual becomes qualification. The schedule stays null until one has been stored.
 */
export async function readOptions(db: Database, tournamentId: number, event: string): Promise<PoolOptions> {
  const { map, list } = await poolParameters(db, tournamentId).read()
  const { legs, seeding, schedule } = map<Partial<PoolOptions>>(`Config-${event}`)
  return {
    legs: legs === 2 ? 2 : 1,
    seeding: seeding === 'manual' ? 'manual' : 'qualification',
    order: list(`Order-${event}`).map(String),
    schedule: schedule ? matchDaysOf(schedule) : null,
  }
}

/**
 * Keeps the order and any duplicates; only entries in which clubInKey finds no club are dropped.
 */
export const keysIn = (order: readonly unknown[]) => order.map(String).filter((key) => clubInKey(key))

/** An event's settings, as they are chosen or usual. */
export async function describePools(db: Database, tournamentId: number, event: PoolEvent) {
  const { EvCode, EvElimType } = event
  const level = await readLevel(db, tournamentId, EvCode)
  const groups = await readGroups(db, tournamentId, EvCode)
  // One row is enough to tell that the pools are drawn. This query is not held to a level, unlike
  // the other reads of matches.
  const [match] = await db.query(
    `SELECT RrMatchMatchNo FROM RoundRobinMatches
     WHERE RrMatchTournament = ? AND RrMatchTeam = 1 AND RrMatchEvent = ? LIMIT 1`,
    [tournamentId, EvCode],
  )
  // An event without a level row still gets usable settings from the defaults. The ?? operator
  // keeps a stored 0, so a tie worth 0 points does not turn into 1. Whether it counts as
  // configured depends on the event's type, not on the level row.
  return {
    eventCode: EvCode,
    eventLabel: labelOf(event),
    configured: EvElimType === ROUND_ROBIN,
    groups: level?.RrLevGroups ?? 2,
    groupSize: level?.RrLevGroupArchers ?? 0,
    scoreMode: level?.RrLevMatchMode ?? 0,
    arrows: level?.RrLevArrows ?? 6,
    ends: level?.RrLevEnds ?? 4,
    generated: match !== undefined,
    groupNames: groups.map(({ RrGrName }) => RrGrName),
    winPoints: level?.RrLevWinPoints ?? 2,
    tiePoints: level?.RrLevTiePoints ?? 1,
    roundsPerLeg: level ? roundsPerLeg(level.RrLevGroupArchers) : 0,
    ...(await readOptions(db, tournamentId, EvCode)),
  }
}

/**
 * Keeps each end at its position: "27||x" gives 27, 0, 0. The empty text is handled apart, because
 * splitting it would give one end of 0 instead of none.
 */
export const endsIn = (text: string) => (text ? text.split('|').map((end) => Number(end) || 0) : [])

const sideOf = (row: MatchSideRow) => ({
  matchNo: row.RrMatchMatchNo,
  teamId: row.RrMatchAthlete,
  teamName: row.CoName?.trim() ?? '',
  teamCode: row.CoCode?.trim() ?? '',
  ends: endsIn(row.RrMatchSetPoints),
  score: row.RrMatchScore,
  setScore: row.RrMatchSetScore,
  winLose: row.RrMatchWinLose,
  tie: row.RrMatchTie,
  roundPoints: row.RrMatchRoundPoints,
  irm: row.RrMatchIrmType,
  notes: row.RrMatchNotes,
  confirmed: row.RrMatchConfirmed,
  isBye: row.RrMatchAthlete === 0,
  target: row.RrMatchTarget.trim(),
})
export type PoolMatchSide = ReturnType<typeof sideOf>

/**
 * The limit where arrows and target face give none.
 */
const MOST_DIGITS = 999

/** The most points of an end: all its arrows in the innermost ring of what is shot at. */
export async function readMostAnEnd(db: Database, tournamentId: number, event: string, arrows: number) {
  const [face] = await db.query<TargetsRow>(
    `SELECT Targets.* FROM Events JOIN Targets ON TarId = EvFinalTargetType
     WHERE EvTournament = ? AND EvCode = ? AND EvTeamEvent = 1`,
    [tournamentId, event],
  )
  // The highest value on the keypad times the arrows: 3 arrows on a face that goes up to 10 give
  // 30. With 0 arrows the product is 0, and the fallback takes its place.
  return arrows * Math.max(...targetKeypad(face).map(({ value }) => value)) || MOST_DIGITS
}

/**
 * A date starting with 0000 means no day; saveSchedule in the store writes 0000-00-00 for rounds
 * without one.
 */
const isDay = (date: string) => date !== '' && !date.startsWith('0000')

/** All matches of an event, with when and where they are shot. */
export async function describeMatches(db: Database, tournamentId: number, event: string) {
  const level = await readLevel(db, tournamentId, event)
  const { legs, schedule } = await readOptions(db, tournamentId, event)
  const matches = pairsOf(await readMatches(db, tournamentId, event)).map((sides) => {
    // Read from the first side only, as saveSchedule writes the same date, time and length to both
    // rows of a match. The target may differ and is therefore kept by side.
    const { RrMatchGroup, RrMatchRound, RrMatchScheduledDate, RrMatchScheduledTime, RrMatchScheduledLength } = sides[0]
    // Without a day the time is blanked too, since a stored 00:00:00 would read as midnight.
    // Otherwise "09:30:00" is cut to "09:30".
    const isPlanned = isDay(RrMatchScheduledDate)
    return {
      ...namedGroup(RrMatchGroup),
      round: RrMatchRound,
      date: isPlanned ? RrMatchScheduledDate : '',
      time: isPlanned ? RrMatchScheduledTime.slice(0, 5) : '',
      length: RrMatchScheduledLength,
      sides: sides.map(sideOf) as [PoolMatchSide, PoolMatchSide],
    }
  })
  // Missing level values become 0 here, not the usual settings that describePools offers.
  return {
    eventCode: event,
    scoreMode: level?.RrLevMatchMode ?? 0,
    arrows: level?.RrLevArrows ?? 0,
    ends: level?.RrLevEnds ?? 0,
    mostAnEnd: await readMostAnEnd(db, tournamentId, event, level?.RrLevArrows ?? 0),
    legs,
    roundsPerLeg: roundsPerLeg(level?.RrLevGroupArchers ?? 0),
    schedule,
    matches,
  }
}
export type PoolMatches = Awaited<ReturnType<typeof describeMatches>>
export type PoolMatch = PoolMatches['matches'][number]

/** The table of each group. Matches against nobody give points, but do not count as played. */
export async function describeStandings(db: Database, tournamentId: number, event: string) {
  const played = pairsOf(await readMatches(db, tournamentId, event)).filter((sides) =>
    sides.every(({ RrMatchAthlete }) => RrMatchAthlete > 0),
  )
  // Each of a match's two rows counts for its own team, and only once it is confirmed.
  const matchesOf = groupBy(
    played.flat().filter(({ RrMatchConfirmed }) => RrMatchConfirmed === 1),
    ({ RrMatchAthlete }) => RrMatchAthlete,
  )
  // Points, difference and ranks come as stored in the participant's row; only the match counts
  // are worked out here. Lost is what remains: 5 played with 3 won and 1 tied leave 1. That relies
  // on no row being both won and tied.
  const standingOf = (team: Participant) => {
    const own = matchesOf.get(team.RrPartParticipant) ?? []
    const tied = own.filter(({ RrMatchTie }) => RrMatchTie === 1).length
    const won = own.filter(({ RrMatchWinLose }) => RrMatchWinLose === 1).length
    return {
      teamId: team.RrPartParticipant,
      teamName: team.CoName?.trim() ?? '',
      teamCode: team.CoCode?.trim() ?? '',
      points: team.RrPartPoints,
      diff: team.RrPartTieBreaker,
      rank: team.RrPartGroupRank,
      manualOrder: team.RrPartLevelRank,
      played: own.length,
      won,
      tied,
      lost: own.length - won - tied,
    }
  }
  // Empty places get no line, so a group in which nobody stands yet is absent from the result.
  const participants = (await readParticipants(db, tournamentId, event)).filter(
    ({ RrPartParticipant }) => RrPartParticipant > 0,
  )
  return {
    eventCode: event,
    groups: [...groupBy(participants, ({ RrPartGroup }) => RrPartGroup)].map(([group, teams]) => ({
      ...namedGroup(group),
      standings: teams.map(standingOf).sort((a, b) => a.rank - b.rank),
    })),
  }
}
/** In the first division, sixteen clubs go on in two halves: HCLA and HCLB take theirs from HCL. */
const HALF = /^([A-Z]{3})[AB]$/
/**
 * Gives undefined for a code of any other form, by which readPromoted knows that there is no
 * source.
 */
export const wholeOf = (event: string) => event.match(HALF)?.[1]

/**
 * The clubs that go on into pools which nobody stands in yet, by their places in those before; none where these are
 * still to be shot.
 */
export async function readPromoted(db: Database, tournamentId: number, event: string): Promise<number[]> {
  const source = wholeOf(event)
  const places = await readParticipants(db, tournamentId, event)
  // The length is checked because every() is true for an empty list, and an event without places
  // has none to fill.
  const isEmpty = places.length > 0 && places.every(({ RrPartParticipant }) => !RrPartParticipant)
  if (!source || !isEmpty) return []
  const { groups } = await describeStandings(db, tournamentId, source)
  const standings = groups.flatMap(({ standings }) => standings)
  // Until some team has a confirmed match, the ranks rest on nothing that was shot.
  if (!standings.some(({ played }) => played)) return []
  // Follows the order of the places, not of the standings. A place whose source rank nobody holds
  // adds nothing, so the result can be shorter than the list of places.
  return places.flatMap(({ RrPartSourceRank }) => standings.find(({ rank }) => rank === RrPartSourceRank)?.teamId ?? [])
}

export type PoolStandings = Awaited<ReturnType<typeof describeStandings>>

/** The order that somebody gave to teams that are level, by their ids; 0 where it is open. */
export type TieOrder = Readonly<Record<number, number>>

/**
 * Puts the teams of all groups into one object, the form in which setTieOrder compares the stored
 * order with what its caller saw.
 */
export const tieOrderOf = ({ groups }: PoolStandings): TieOrder =>
  Object.fromEntries(groups.flatMap(({ standings }) => standings.map((team) => [team.teamId, team.manualOrder])))

export type PoolStanding = PoolStandings['groups'][number]['standings'][number]
