/*
 * Reads and changes the setup of a Division 1 tournament: the clubs at the places of each event,
 * the start of the three days, the match length and the bonus points. Writes go through `change`,
 * which takes the locks, checks the lock bit and the rule set, and only then calls back. The
 * callback compares what the caller saw with what is stored, then writes in a transaction.
 * Afterwards the methods read everything anew through `config`, in an exclusive section of its
 * own. The draw stands in the parameters, in Teams and in the first pools, so `placeClub` must
 * change all of them together.
 */
import type { Database, Statement } from '../../db/database'
import { takeIds } from '../../db/ids'
import { rowOf } from '../../db/rows'
import type { CountriesRow, EventsRow, TournamentRow } from '../../db/schema'
import { Countries } from '../../db/schema/participants'
import { Teams } from '../../db/schema/teams'
import { deleteRows, insertRow, updateRows } from '../../db/statements'
import { codedError, notFound } from '../../errors'
import { integer } from '../../numbers'
import { LOCK_BITS } from '../locks/lock-bits'
import { assertUnlocked } from '../locks/locks.store'
import { type Change, requireSeen } from '../operations/seen'
import { rankingLock } from '../ranking/qualification-ranking.store'
import { isShot, pairsOf, poolsLock } from '../round-robin/round-robin'
import { readMatches } from '../round-robin/round-robin.reads'
import { parametersOf } from '../settings/parameters'
import { cleanTime, D1_DEFAULT_MATCH_LENGTH, daySchedule, isAmong, isD1, parseClubList } from './division-1'

/** By Ianseo's own names. */
const parameters = (db: Database, tournamentId: number) => parametersOf(db, 'FFTA', tournamentId)

/**
 * Event code, then place from 1 on, then club code; an empty code is a free place.
 */
type Winners = Record<string, Record<number, string>>
/**
 * Keyed D1 to D3. The stored `comp` goes in and out of this store under the name `place`.
 */
type Days = Record<string, { date?: string; time?: string; comp?: string }>
/**
 * Number of clubs in the event, then final place, then points; events of one size share a table.
 */
type Bonus = Record<number, Record<number, number>>

type D1Event = Pick<EventsRow, 'EvCode' | 'EvEventName' | 'EvNumQualified'>
type Club = Pick<CountriesRow, 'CoId' | 'CoCode' | 'CoName'>

const refused = (code: string, message: string) => codedError(code, message, { status: 409 })

/**
 * A stored match length of 0 counts as none and gives way to the default of 30, because the
 * fallback is `||` and not `??`.
 */
async function readParameters(db: Database, tournamentId: number) {
  const { map, value } = await parameters(db, tournamentId).read()
  return {
    winners: map<Winners>('D1Winners'),
    days: map<Days>('D1TourDates'),
    bonus: map<Bonus>('D1Bonus'),
    matchLength: integer(value('DefaultMatchTeam')) || D1_DEFAULT_MATCH_LENGTH,
  }
}

/**
 * Also hands back the rule set's name, since `daySchedule` lays out the second format's third day
 * differently.
 */
async function requireD1(db: Database, tournamentId: number) {
  const [tournament] = await db.query<Pick<TournamentRow, 'ToTypeSubRule'>>(
    'SELECT ToTypeSubRule FROM Tournament WHERE ToId = ?',
    [tournamentId],
  )
  if (!tournament) throw notFound('Tournament not found')
  if (!isD1(tournament)) throw refused('NOT_D1', 'Not a Division 1 tournament')
  return tournament.ToTypeSubRule
}

/** The events whose clubs are placed; those of the later halves get theirs from them. */
const readEvents = (db: Database, tournamentId: number) =>
  db.query<D1Event>(
    `SELECT EvCode, EvEventName, EvNumQualified FROM Events
     WHERE EvTournament = ? AND EvTeamEvent = 1 AND EvNumQualified <> 4 AND LENGTH(EvCode) = 3
     ORDER BY EvProgr, EvCode`,
    [tournamentId],
  )

const readClubs = (db: Database, tournamentId: number) =>
  db.query<Club>('SELECT CoId, CoCode, CoName FROM Countries WHERE CoTournament = ?', [tournamentId])

/**
 * An event for 8 clubs gives 1 to 8; there is no place 0.
 */
const placesOf = ({ EvNumQualified }: D1Event) => Array.from({ length: EvNumQualified }, (_, index) => index + 1)

/**
 * The clubs come from the stored draw, not from Teams, and get their names by trimmed code. A code
 * without a row in Countries is still shown, with an empty name.
 */
async function describe(db: Database, tournamentId: number) {
  const subRule = await requireD1(db, tournamentId)
  const events = await readEvents(db, tournamentId)
  const clubs = new Map((await readClubs(db, tournamentId)).map(({ CoCode, CoName }) => [CoCode.trim(), CoName.trim()]))
  const { winners, days, bonus, matchLength } = await readParameters(db, tournamentId)
  const described = []
  for (const event of events) {
    const { EvCode, EvEventName, EvNumQualified } = event
    const matches = pairsOf(await readMatches(db, tournamentId, EvCode))
    described.push({
      code: EvCode,
      name: EvEventName.trim(),
      size: EvNumQualified,
      /** How many matches are entered: a new club takes over those of the one before. */
      shotMatches: matches.filter(isShot).length,
      teams: placesOf(event).map((pos) => {
        const code = String(winners[EvCode]?.[pos] ?? '').trim()
        return { pos, code, name: clubs.get(code) ?? '' }
      }),
    })
  }
  return {
    subRule,
    matchLength,
    days: [1, 2, 3].map((day) => {
      // A day that was never saved may be stored as an empty array (see `saveDay`); it has none of
      // these fields, so each becomes an empty text.
      const { date = '', time = '', comp = '' } = days[`D${day}`] ?? {}
      return { day, date, time, place: comp }
    }),
    bonus: Object.fromEntries(
      events.map((event) => [
        event.EvNumQualified,
        Object.fromEntries(placesOf(event).map((place) => [place, Number(bonus[event.EvNumQualified]?.[place]) || 0])),
      ]),
    ) as Bonus,
    events: described,
  }
}
export type Division1 = Awaited<ReturnType<typeof describe>>

/** The club with that code; one that has no archer here yet comes from the licence base. */
async function requireClub(db: Database, tournamentId: number, code: string): Promise<number> {
  // The given code must be trimmed already, as only the stored one is trimmed here.
  const known = (await readClubs(db, tournamentId)).find(({ CoCode }) => CoCode.trim() === code)
  if (known) return known.CoId
  // One licence of the club is enough, since only the club's two names are taken from it.
  const [licence] = await db.query<{ LueCoShort: string; LueCoDescr: string }>(
    "SELECT LueCoShort, LueCoDescr FROM LookUpEntries WHERE LueIocCode LIKE 'FRA%' AND LueCountry = ? LIMIT 1",
    [code],
  )
  // Refused before an id is taken or a row written, so a mistyped code adds no club.
  if (!licence) throw refused('CLUB_NOT_FOUND', `Club ${code} not found in the licence base`)
  const CoId = await takeIds(db, 'Countries')
  const { sql, params } = insertRow(
    'Countries',
    rowOf(Countries, {
      CoId,
      CoTournament: tournamentId,
      CoCode: code,
      CoName: licence.LueCoShort.trim(),
      CoNameComplete: licence.LueCoDescr.trim(),
      CoLevelBitmap: 4,
    }),
  )
  // Once this row is there, the next call finds the club by its code above and inserts nothing.
  await db.execute(sql, params)
  return CoId
}

/** Puts a club, or nobody (0), at a place of the first pools: into the group and into all its matches. */
function poolStatements(tournamentId: number, event: string, pos: number, clubId: number): Statement[] {
  // The group knows its places by source rank, but a match row does not hold one. The grid does:
  // with `pos` 3, the rows change whose round and match number have item 3 in the grid. Only the
  // club and its sub-team are set, so scores already entered stay with the match.
  return [
    updateRows(
      'RoundRobinParticipants',
      { RrPartParticipant: clubId, RrPartSubTeam: 0 },
      {
        RrPartTournament: tournamentId,
        RrPartTeam: 1,
        RrPartEvent: event,
        RrPartLevel: 1,
        RrPartGroup: 1,
        RrPartSourceRank: pos,
      },
    ),
    {
      sql: `UPDATE RoundRobinMatches SET RrMatchAthlete = ?, RrMatchSubTeam = 0
        WHERE RrMatchTournament = ? AND RrMatchTeam = 1 AND RrMatchEvent = ? AND RrMatchLevel = 1 AND RrMatchGroup = 1
          AND EXISTS (SELECT * FROM RoundRobinGrids
            WHERE RrGridTournament = RrMatchTournament AND RrGridTeam = 1 AND RrGridEvent = RrMatchEvent
              AND RrGridLevel = 1 AND RrGridGroup = 1 AND RrGridRound = RrMatchRound
              AND RrGridMatchno = RrMatchMatchNo AND RrGridItem = ?)`,
      params: [clubId, tournamentId, event, pos],
    },
  ]
}

interface Place {
  event: string
  pos: number
  club: string
  /** Who stood there. */
  was?: { club?: string }
}

/** Places one club, and frees the place where it stood; an empty code frees this place. */
async function placeClub(db: Database, tournamentId: number, given: Place) {
  const { event: code, pos } = given
  const club = given.club.trim()
  const events = await readEvents(db, tournamentId)
  const event = events.find(({ EvCode }) => EvCode === code)
  // Checked first, because the code below relies on the event and the place being there.
  if (!event || pos < 1 || pos > event.EvNumQualified) throw refused('BAD_PLACE', 'Unknown event or place')

  // An empty code skips the look-up and leaves an empty text here, which the statements below turn
  // into 0, nobody.
  const clubId = club && (await requireClub(db, tournamentId, club))
  const { winners } = await readParameters(db, tournamentId)
  // Writes out every place of every event, free ones as empty texts, because the parameter is
  // replaced as a whole and the other events must survive that.
  const places = (event: D1Event) =>
    Object.fromEntries(placesOf(event).map((place) => [place, String(winners[event.EvCode]?.[place] ?? '')]))
  const all: Winners = Object.fromEntries(events.map((event) => [event.EvCode, places(event)]))
  // Has to come before the two assignments below: afterwards `all` would hold the new club and not
  // the one to compare with.
  requireSeen({ club: all[code]![pos] }, { club, was: given.was })
  // A club may stand at one place of an event only. If B moves from 2 to 1, `former` is [2]: place
  // 2 becomes free, and the club that stood at 1 is out, not swapped. Leaving out `pos` itself
  // lets a club be placed again where it already stands.
  const former = club ? placesOf(event).filter((place) => place !== pos && all[code]![place] === club) : []
  for (const place of former) all[code]![place] = ''
  all[code]![pos] = club

  const team = { TeTournament: tournamentId, TeEvent: code, TeFinEvent: 1 }
  const [{ now } = { now: '' }] = await db.query<{ now: string }>('SELECT CURRENT_TIMESTAMP AS now')
  const row = rowOf(Teams, { ...team, TeCoId: clubId || 0, TeRank: pos, TeHits: 1, TeTimeStamp: now })
  // Both deletions must precede the insertion: one removes the team at this rank, the other the
  // club's own row from a former rank. With an empty code only the first runs, so a free place has
  // no team. In one transaction, the draw, the teams and the matches cannot part.
  await db.transaction([
    parameters(db, tournamentId).set('D1Winners', all),
    deleteRows('Teams', { ...team, TeRank: pos }),
    ...(clubId ? [deleteRows('Teams', { ...team, TeCoId: clubId, TeSubTeam: 0 }), insertRow('Teams', row)] : []),
    ...former.flatMap((place) => poolStatements(tournamentId, code, place, 0)),
    ...poolStatements(tournamentId, code, pos, clubId || 0),
  ])

  const members = await db.query<{ RrPartParticipant: number }>(
    `SELECT RrPartParticipant FROM RoundRobinParticipants
     WHERE RrPartTournament = ? AND RrPartTeam = 1 AND RrPartEvent = ? AND RrPartLevel = 1 AND RrPartGroup = 1`,
    [tournamentId, code],
  )
  // Read back after the writing. With 15 of 16 places filled, one participant is still 0 and the
  // event is left as it is; the sixteenth club lets it pass.
  if (!members.length || members.some(({ RrPartParticipant }) => !RrPartParticipant)) return
  // The first pools can begin.
  await db.transaction([
    updateRows('Events', { EvE1ShootOff: 1 }, { EvTournament: tournamentId, EvCode: code, EvTeamEvent: 1 }),
  ])
}

/** The codes of the clubs of an event, by their places. */
export type PlacedClubs = Record<number, string>
/**
 * Has the shape of the `places` that callers send back as seen. Free places are included as empty
 * texts; an unknown event gives an empty object.
 */
export const placedClubs = ({ events }: Division1, event: string): PlacedClubs =>
  Object.fromEntries(events.find(({ code }) => code === event)?.teams.map(({ pos, code }) => [pos, code]) ?? [])

export interface D1Settings {
  /** Minutes. */
  matchLength?: number
  /** The points by the number of clubs and by place. */
  bonus?: Bonus
}

/**
 * A field left out keeps its stored value, while an empty text clears it.
 */
export interface D1Day {
  day: number
  date?: string
  time?: string
  place?: string
}

const DAY = /^\d{4}-\d{2}-\d{2}$/

/** The clubs, days and points of the French first division, kept as Ianseo's own pages keep them. */
export function createDivision1Store(db: Database) {
  // One exclusive section around all the reads, so that the parts of the description belong to the
  // same state.
  const config = (tournamentId: number) => db.exclusive((db) => describe(db, tournamentId))

  const change = <Result>(
    tournamentId: number,
    write: (db: Database, rule: string) => Promise<Result>,
    ...locks: string[]
  ) =>
    db.exclusive(
      async (db) => {
        // Checked within the exclusive section, so nothing that respects these locks can come
        // between the check and the writing.
        await assertUnlocked(db, tournamentId, LOCK_BITS.tournamentData)
        return write(db, await requireD1(db, tournamentId))
      },
      rankingLock(tournamentId),
      ...locks,
    )

  /** Nobody enters a match of the event while its clubs change. */
  const place = (tournamentId: number, given: Place) =>
    change(tournamentId, (db) => placeClub(db, tournamentId, given), poolsLock(tournamentId, given.event))

  return {
    config,

    async assignTeam(tournamentId: number, given: Place) {
      await place(tournamentId, given)
      return config(tournamentId)
    },

    /** Fills the places in order. Where one cannot be filled, those before it stay. */
    async assignTeams(
      tournamentId: number,
      { event, clubs, was }: { event: string; clubs: string | string[]; was?: { places?: PlacedClubs } },
    ) {
      // Blank entries are dropped before places are counted: A, blank, B puts B at 2.
      const codes = typeof clubs === 'string' ? parseClubList(clubs) : clubs.map((code) => code.trim()).filter(Boolean)
      if (was) {
        const places = Object.fromEntries(codes.map((code, index) => [index + 1, code]))
        // Compared once, before the loop, as the loop itself changes the draw; the single placings
        // therefore carry no `was`.
        requireSeen({ places: placedClubs(await config(tournamentId), event) }, { places, was })
      }
      // Each club gets its own transaction, one after the other. A club listed twice ends at its
      // later place: A, B, A leaves place 1 free. A seventeenth code for 16 places is refused
      // after the sixteen are placed, and places beyond a shorter list are not cleared.
      for (const [index, club] of codes.entries()) {
        await place(tournamentId, { event, pos: index + 1, club })
      }
      return config(tournamentId)
    },

    /** Keeps a day; what is not given stays. With a date and a start, its rounds get their times. */
    async saveDay(tournamentId: number, { day, was, ...given }: Change<D1Day>) {
      if (![1, 2, 3].includes(day)) throw refused('BAD_DAY', 'Day 1, 2 or 3')
      const scheduled = await change(tournamentId, async (db, rule) => {
        const { days, matchLength } = await readParameters(db, tournamentId)
        // The empty texts come first so that stored fields override them; a day stored as an empty
        // array adds nothing.
        const stored = { date: '', time: '', comp: '', ...days[`D${day}`] }
        const [date, comp] = [(given.date ?? stored.date).trim(), (given.place ?? stored.comp).trim()]
        // A date of another form, or a time that `cleanTime` cannot read, is kept as an empty
        // text. `daySchedule` then gives no rounds, and the matches keep the times they had.
        const saved = { date: DAY.test(date) ? date : '', time: cleanTime(given.time ?? stored.time), comp }
        // Compares the cleaned values, so "9h" and a stored "09:00" count as the same.
        requireSeen<Omit<D1Day, 'day'>>(
          { ...stored, place: stored.comp },
          { date: saved.date, time: saved.time, place: saved.comp, was },
        )
        // With a start at 09:00 and 40 minutes a match, round 1 gets 09:00 and round 2 gets 09:40.
        const rounds = daySchedule(rule, day, { ...saved, length: matchLength })
        const codes = await db.query<{ code: string }>(
          'SELECT DISTINCT RrMatchEvent AS code FROM RoundRobinMatches WHERE RrMatchTournament = ? AND RrMatchTeam = 1',
          [tournamentId],
        )
        // In the object, later keys win: empty days, then the stored ones, then this one. The day
        // and its match times are saved together or not at all.
        await db.transaction([
          parameters(db, tournamentId).set('D1TourDates', {
            D1: [],
            D2: [],
            D3: [],
            ...days,
            [`D${day}`]: saved,
          }),
          ...rounds.flatMap(({ events, level, round, date, time, length }) =>
            codes
              .filter(({ code }) => isAmong(code, events))
              .map(({ code }) =>
                updateRows(
                  'RoundRobinMatches',
                  { RrMatchScheduledDate: date, RrMatchScheduledTime: time, RrMatchScheduledLength: length },
                  {
                    RrMatchTournament: tournamentId,
                    RrMatchTeam: 1,
                    RrMatchEvent: code,
                    RrMatchLevel: level,
                    RrMatchGroup: 1,
                    RrMatchRound: round,
                  },
                ),
              ),
          ),
        ])
        // Counts rounds, not matches or changed rows: 7 for the first day, however many events
        // shoot them.
        return rounds.length
      })
      return { ...(await config(tournamentId)), scheduled }
    },

    /** Sets the length of a match, and points by final place; what is not given stays. */
    async saveSettings(tournamentId: number, { matchLength, bonus, was }: Change<D1Settings>) {
      await change(tournamentId, async (db) => {
        // `describe` fills missing points with 0, so a caller who saw 0 matches a place that has
        // nothing stored.
        if (was) requireSeen<D1Settings>(await describe(db, tournamentId), { matchLength, bonus, was })
        const stored = (await readParameters(db, tournamentId)).bonus
        // Merged by size and by place: {1: 5} stored and {2: 3} given make {1: 5, 2: 3}. A value
        // that gives no integer counts as 0.
        for (const [size, points] of Object.entries(bonus ?? {})) {
          const given = Object.entries(points).map(([place, value]) => [place, integer(value) ?? 0])
          stored[Number(size)] = { ...stored[Number(size)], ...Object.fromEntries(given) }
        }
        // The length is at least 1, because a stored 0 would be read back as the default of 30.
        await db.transaction([
          ...(matchLength === undefined
            ? []
            : [parameters(db, tournamentId).set('DefaultMatchTeam', Math.max(1, matchLength))]),
          ...(bonus ? [parameters(db, tournamentId).set('D1Bonus', stored)] : []),
        ])
      })
      return config(tournamentId)
    },
  }
}
export type Division1Store = ReturnType<typeof createDivision1Store>
