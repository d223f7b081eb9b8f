/*
 * Configures, draws, schedules and scores the pools of team events. Changes to an event run
 * through one helper, which holds that event's lock, refuses while round robins are locked and
 * looks the event up; reads of an event run through another. A change first sets what its caller
 * knew against what is stored and then writes. A draw needs a configuration, and scores need a
 * draw. Standings rest on stored points and ranks, so draws, scores and tie orders end with a new
 * ranking under the same lock.
 */
import { groupBy } from '../../collections'
import type { Database } from '../../db/database'
import type { RoundRobinLevelRow } from '../../db/schema/round-robin'
import { deleteRows, type RowValues, updateRows } from '../../db/statements'
import { badRequest, codedError } from '../../errors'
import { integer } from '../../numbers'
import { LOCK_BITS } from '../locks/lock-bits'
import { assertUnlocked } from '../locks/locks.store'
import { requireKnownMatches } from '../operations/known-matches'
import { type Change, requireSeen } from '../operations/seen'
import { clubName } from '../teams/team-formation'
import { readTeams } from '../teams/teams.store'
import { roundsPerLeg } from './circle-grid'
import { archersByClub, clubInKey, fieldedTeams, poolTeamKey } from './fielded-teams'
import { namedGroup, snakeGroups } from './groups'
import { IRM_CODES } from './irm-codes'
import { isEntered, matchResult, type SideEntry } from './match-result'
import {
  clashOf,
  eventCodeIn,
  isShot,
  type MatchDays,
  matchDaysOf,
  type PoolSettings,
  pairsOf,
  poolsLock,
  ROUND_ROBIN,
  roundTimes,
} from './round-robin'
import {
  describeMatches,
  describePools,
  describeStandings,
  endsIn,
  keysOf,
  labelOf,
  type PoolEvent,
  poolParameters,
  readGroups,
  readLevel,
  readMatches,
  readMostAnEnd,
  readOptions,
  readParticipants,
  readPoolEvents,
  readPromoted,
  requirePoolEvent,
  type TieOrder,
  tieOrderOf,
} from './round-robin.reads'
import {
  clearGroup,
  type DrawnGroups,
  drawRows,
  groupRows,
  rankGroups,
  rankingRows,
  saveSettings,
} from './round-robin.writes'

/** As wide as Ianseo's columns are. */
const MOST_IN_ENDS = 36
/**
 * Longer notes are cut to this length, whereas ends that are too wide are refused.
 */
const MOST_IN_NOTES = 30

/** What is entered for one side of a match. */
export interface SideScore {
  /**
   * Must equal the number stored for the side at the same position; swapped sides find no match.
   */
  matchNo: number
  /** Who shot it, as whoever enters it has read. */
  teamId?: number
  ends: number[]
  /**
   * A code that IRM_CODES does not contain is read as 0, which stands for no status.
   */
  irm: number
  notes?: string
}

/**
 * Group, round and both match numbers together have to name one stored match.
 */
export interface MatchScore {
  group: number
  round: number
  sides: SideScore[]
}

export interface PoolDraw {
  /** The keys of the teams, by group; without them, the best by qualification are spread over the groups. */
  groups?: string[][]
  /** Stored together with the draw. */
  settings?: PoolSettings
  /** How many matches whoever asks knows to be shot. */
  shotMatches?: number
}

/**
 * Needed besides requirePoolEvent, which also returns individual events and events with a parent.
 */
const requireTopLevel = (event: PoolEvent) => {
  if (event.EvTeamEvent !== 1) throw badRequest('Round Robin is only available for team events')
  if (event.EvCodeParent.trim()) throw badRequest('Not a top-level event')
}

/** How many matches of an event's pools are shot. */
export const countShotPools = async (db: Database, tournamentId: number, event: string) =>
  pairsOf(await readMatches(db, tournamentId, event)).filter(isShot).length

/**
 * Takes the time from the database's clock, once for each change, so that all rows written with it
 * carry the same stamp.
 */
async function readNow(db: Database) {
  const [row] = await db.query<{ now: string }>('SELECT CURRENT_TIMESTAMP AS now')
  return row!.now
}

/** The clubs of the drawn groups, each once, with their seeds. */
function drawnGroups(groups: readonly (readonly string[])[], clubs: ReadonlySet<number>): DrawnGroups['groups'] {
  // Shared by all groups, so a club named twice stays only where it comes first. Seeds run on
  // across groups: with keys for clubs 7 and 9 in the first group and 9 and 4 in the second, 7 and
  // 9 get seeds 1 and 2, and 4 gets seed 3.
  const taken = new Set<number>()
  return groups.map((keys) =>
    (Array.isArray(keys) ? keys : []).flatMap((key) => {
      // A key without a club, or with one that the tournament does not have, is dropped without an
      // error and uses up no seed.
      const clubId = clubInKey(key)
      if (!clubId || !clubs.has(clubId) || taken.has(clubId)) return []
      taken.add(clubId)
      return { clubId, seed: taken.size }
    }),
  )
}

/**
 * Brings given and stored entries into one form, so that they can be compared. Missing ends become
 * an empty list, and an end that is not a number becomes 0.
 */
const entryOf = ({ ends = [], irm }: Partial<SideEntry>): SideEntry => ({
  ends: ends.map((end) => Number(end) || 0),
  irm: IRM_CODES.find((code) => code === integer(irm)) ?? 0,
})

/** The pools of team events: who meets whom, and what comes of it. */
export function createRoundRobinStore(db: Database) {
  /** Changes an event's pools, while nobody else does. */
  const change = <Result>(
    tournamentId: number,
    given: string,
    write: (db: Database, event: PoolEvent) => Promise<Result>,
  ) =>
    db.exclusive(
      async (db) => {
        // Comes before the event is read and anything is written. The db used here is the one that
        // exclusive hands in, not the store's own, and write has to use it as well.
        await assertUnlocked(db, tournamentId, LOCK_BITS.roundRobin)
        return write(db, await requirePoolEvent(db, tournamentId, given))
      },
      poolsLock(tournamentId, eventCodeIn(given)),
    )

  // Does not call assertUnlocked, so pools can still be read while changes to them are locked.
  const read = <Result>(
    tournamentId: number,
    given: string,
    describe: (db: Database, tournamentId: number, event: PoolEvent) => Promise<Result>,
  ) => db.exclusive(async (db) => describe(db, tournamentId, await requirePoolEvent(db, tournamentId, given)))

  const saveConfig = (tournamentId: number, code: string, { was, ...settings }: Change<PoolSettings>) => {
    // Checked before change is called, because the code also goes into the name of the lock.
    if (!eventCodeIn(code)) throw badRequest('eventCode is required')
    return change(tournamentId, code, async (db, event) => {
      requireTopLevel(event)
      // Has to come before saveSettings; afterwards the comparison would be with the new settings
      // instead of those that the caller may not have seen.
      requireSeen<PoolSettings>(await describePools(db, tournamentId, event), { ...settings, was })
      await saveSettings(db, tournamentId, event, settings)
      // The event is read again because the one in hand dates from before the save, and
      // describePools takes its configured flag from the event's type.
      return describePools(db, tournamentId, await requirePoolEvent(db, tournamentId, code))
    })
  }

  return {
    listConfigs: (tournamentId: number) =>
      db.exclusive(async (db) => {
        const events = (await readPoolEvents(db, tournamentId)).filter(({ EvElimType }) => EvElimType === ROUND_ROBIN)
        const configs = []
        // Awaited one by one, so the queries do not overlap and the configurations keep the order
        // of the event codes.
        for (const event of events) configs.push(await describePools(db, tournamentId, event))
        return { tournamentId, configs }
      }),

    context: (tournamentId: number) =>
      db.exclusive(async (db) => {
        const [tournament] = await db.query<{ ToName: string }>('SELECT ToName FROM Tournament WHERE ToId = ?', [
          tournamentId,
        ])
        const rows = await readTeams(db, tournamentId)
        const events = (await readPoolEvents(db, tournamentId)).map((event) => {
          // The assertion relies on readTeams listing every event that readPoolEvents returns. The
          // count is of archers over all clubs, not of teams.
          const { clubs } = archersByClub(rows.events.find(({ EvCode }) => EvCode === event.EvCode)!, rows)
          return {
            code: event.EvCode,
            label: labelOf(event),
            entryCount: [...clubs.values()].flat().length,
            isRoundRobin: event.EvElimType === ROUND_ROBIN,
          }
        })
        return { tournamentId, tournamentName: tournament?.ToName.trim() ?? '', events }
      }),

    getConfig: (tournamentId: number, code: string) => read(tournamentId, code, describePools),

    // Creating is saving under the code from the body, with the same checks.
    createConfig: (tournamentId: number, { eventCode, ...settings }: PoolSettings & { eventCode: string }) =>
      saveConfig(tournamentId, eventCode, settings),
    saveConfig,

    /** Makes an ordinary event of it again. */
    deleteConfig: (tournamentId: number, code: string, { was }: { was?: { shotMatches?: number } } = {}) =>
      change(tournamentId, code, async (db, { EvCode }) => {
        // Comes before the deletion, because the results of shot matches go with the pools.
        requireKnownMatches(await countShotPools(db, tournamentId, EvCode), was?.shotMatches)
        // Each table with the prefix of its columns, from which keysOf builds the condition.
        const tables = {
          RoundRobinMatches: 'RrMatch',
          RoundRobinGrids: 'RrGrid',
          RoundRobinParticipants: 'RrPart',
          RoundRobinGroup: 'RrGr',
          RoundRobinLevel: 'RrLev',
        }
        // One transaction, so that the event cannot keep the type of a round robin after its rows
        // are gone, or lose the type while they remain.
        await db.transaction([
          ...Object.entries(tables).map(([table, prefix]) => {
            // The level is taken out of the keys, so rows of the event go at every level and not
            // only at LEVEL.
            const { [`${prefix}Level`]: _, ...keys } = keysOf(prefix, tournamentId, EvCode)
            return deleteRows(table, keys as RowValues)
          }),
          ...rankingRows(tournamentId, EvCode, [], ''),
          ...['Config', 'Order'].map((name) => poolParameters(db, tournamentId).set(`${name}-${EvCode}`)),
          updateRows('Events', { EvElimType: 0 }, { EvTournament: tournamentId, EvCode, EvTeamEvent: 1 }),
        ])
        return { ok: true, eventCode: EvCode }
      }),

    listTeams: (tournamentId: number, code: string) =>
      read(tournamentId, code, async (db, _, { EvCode }) => {
        const rows = await readTeams(db, tournamentId)
        const event = rows.events.find((event) => event.EvCode === EvCode)
        const participants = (await readParticipants(db, tournamentId, EvCode)).filter(
          ({ RrPartParticipant }) => RrPartParticipant > 0,
        )
        // An event that readTeams does not list has nobody fielded, but may still offer promoted
        // clubs.
        const fielded = event ? fieldedTeams(event, rows) : []
        const promoted = await readPromoted(db, tournamentId, EvCode)
        // Clubs may have come this far before they have registered an archer.
        const others = rows.countries.filter(
          ({ CoId }) => promoted.includes(CoId) && !fielded.some(({ clubId }) => clubId === CoId),
        )
        // The key is what a draw sends back, and drawnGroups reads the club from it. A team
        // without a score gets rank 0, whatever its place in the list, as do clubs that are here
        // only by promotion.
        return {
          eventCode: EvCode,
          teams: [
            ...fielded.map(({ clubId, code, name, archers, missing, score, rank }) => ({
              key: poolTeamKey(clubId),
              teamId: clubId,
              subTeam: 0,
              code,
              name,
              archers,
              missing,
              qualScore: score,
              qualRank: score ? rank : 0,
            })),
            ...others.map((club) => ({
              key: poolTeamKey(club.CoId),
              teamId: club.CoId,
              subTeam: 0,
              code: club.CoCode.trim(),
              name: clubName(club),
              archers: 0,
              missing: 0,
              qualScore: 0,
              qualRank: 0,
            })),
          ],
          /** Who comes from the pools before, into these that are still empty. */
          promoted: promoted.map(poolTeamKey),
          currentGroups: [...groupBy(participants, ({ RrPartGroup }) => RrPartGroup).values()].map((teams) =>
            teams.map(({ RrPartParticipant }) => poolTeamKey(RrPartParticipant)),
          ),
          ...(await readOptions(db, tournamentId, EvCode)),
        }
      }),

    /** Draws the groups with all their matches. What was entered before is deleted. */
    generate: (tournamentId: number, code: string, { groups: drawn, settings, shotMatches }: PoolDraw) =>
      change(tournamentId, code, async (db, event) => {
        const { EvCode } = event
        // Read before anything is cleared: the shot matches are counted from these rows, and
        // drawRows receives them along with the new groups.
        const former = await readMatches(db, tournamentId, EvCode)
        requireKnownMatches(pairsOf(former).filter(isShot).length, shotMatches)
        if (settings) {
          requireTopLevel(event)
          await saveSettings(db, tournamentId, event, settings)
        }
        // Read after the settings are saved, so that the draw uses the number of groups and the
        // points that came with it.
        const level = await readLevel(db, tournamentId, EvCode)
        if (!level) throw badRequest(`Round Robin ${EvCode} has no configuration (call saveConfig first)`)

        const rows = await readTeams(db, tournamentId)
        const teamEvent = rows.events.find((event) => event.EvCode === EvCode)
        // At least one class row for the event is required even where the groups are given by
        // hand.
        if (!teamEvent || !rows.eventClasses.some(({ EcCode }) => EcCode === EvCode)) {
          throw badRequest(`No source divisions/classes configured for team event ${EvCode}`, 'noCategories')
        }
        const teams = fieldedTeams(teamEvent, rows)
        // The position in fieldedTeams is the seed, counted from 1.
        const seeded = teams.map(({ clubId }, index) => ({ clubId, seed: index + 1 }))
        // Given groups may hold any club of the tournament, not only fielded ones, so promoted
        // clubs without archers can be drawn. Without given groups, the fielded teams are spread
        // over the configured number of groups.
        const groups = drawn
          ? drawnGroups(drawn, new Set(rows.countries.map(({ CoId }) => CoId)))
          : snakeGroups(seeded, level.RrLevGroups)
        // Counted after unknown and repeated keys have been dropped, so it can be lower than the
        // number of keys sent.
        const rankedCount = groups.flat().length
        // The size of the largest group: 4, 4 and 3 teams give 4. The extra 0 keeps Math.max from
        // returning -Infinity when there are no groups.
        const groupSize = Math.max(0, ...groups.map((teams) => teams.length))
        if (rankedCount < 2) throw badRequest('At least 2 teams are required to generate a Round Robin')
        if (groupSize < 2)
          throw badRequest('Each group needs at least 2 teams - reduce the number of groups', 'groupTooSmall')

        const { legs } = await readOptions(db, tournamentId, EvCode)
        const now = await readNow(db)
        const stored = await readGroups(db, tournamentId, EvCode)
        const winPoints = level.RrLevWinPoints
        // The order matters: the stored groups are cleared before new rows are written. Clearing
        // goes by the groups that exist, so a draw that goes from 4 groups to 2 leaves nothing of
        // the third and fourth. The level row takes over the drawn number and size, because later
        // reads work out the rounds per leg from it.
        await db.transaction([
          ...rankingRows(tournamentId, EvCode, teams, now),
          ...stored.flatMap(({ RrGrGroup }) => clearGroup(tournamentId, EvCode, RrGrGroup)),
          ...(await groupRows(db, tournamentId, EvCode, groups.length)),
          updateRows(
            'RoundRobinLevel',
            { RrLevGroups: groups.length, RrLevGroupArchers: groupSize },
            keysOf('RrLev', tournamentId, EvCode),
          ),
          ...drawRows(tournamentId, EvCode, { groups, legs, winPoints, now, former }),
        ])
        await rankGroups(db, tournamentId, EvCode)

        const pairs = pairsOf(await readMatches(db, tournamentId, EvCode))
        return {
          ok: true,
          eventCode: EvCode,
          rankedCount,
          legs,
          roundsPerLeg: roundsPerLeg(groupSize),
          groups: groups.map((teams, index) => {
            // Groups are numbered from 1 in the tables, while the index counts from 0.
            const own = pairs.filter(([{ RrMatchGroup }]) => RrMatchGroup === index + 1)
            // Exactly one side with a team makes a bye. A pair with nobody on either side counts
            // as a match but not as a bye.
            const byes = own.filter((sides) => sides.filter(({ RrMatchAthlete }) => RrMatchAthlete > 0).length === 1)
            return {
              ...namedGroup(index + 1),
              teamCount: teams.length,
              matchCount: own.length,
              byeCount: byes.length,
            }
          }),
        }
      }),

    listMatches: (tournamentId: number, code: string) =>
      read(tournamentId, code, (db, _, { EvCode }) => describeMatches(db, tournamentId, EvCode)),

    /** Enters a match, or takes back what was entered where nothing is given. The table of the group follows. */
    saveMatchScore: (tournamentId: number, code: string, score: Change<MatchScore>) =>
      change(tournamentId, code, async (db, { EvCode }) => {
        const { group, round, sides, was } = score
        if (sides.length !== 2) throw badRequest('sides must contain exactly 2 entries')
        const level: RoundRobinLevelRow | undefined = await readLevel(db, tournamentId, EvCode)
        if (!level) throw badRequest(`Round Robin ${EvCode} has no configuration`)
        const numbers = sides.map(({ matchNo }) => matchNo)
        // Both numbers must agree in their stored order, so from here on the given side and the
        // stored row at the same index belong together.
        const stored = pairsOf(await readMatches(db, tournamentId, EvCode)).find(
          (pair) =>
            pair[0].RrMatchGroup === group &&
            pair[0].RrMatchRound === round &&
            pair.every(({ RrMatchMatchNo }, index) => RrMatchMatchNo === numbers[index]),
        )
        // A side without a team id is not checked. Where ids are given, a match that no longer
        // exists also fails here, so the caller hears of a new draw and not of wrong numbers.
        const isSame = sides.every(({ teamId }, side) => !teamId || teamId === stored?.[side]?.RrMatchAthlete)
        if (!isSame) throw codedError('MATCHES_REDRAWN', 'errors.MATCHES_REDRAWN', { status: 409 })
        // The optional call gives undefined where no match was found, so this refuses that case as
        // well as a match against nobody.
        if (!stored?.every(({ RrMatchAthlete }) => RrMatchAthlete > 0)) throw badRequest('Invalid match numbers')

        const entries = sides.map(entryOf) as [SideEntry, SideEntry]
        const [one, other] = entries
        // Ends on one side alone need a status to explain them. Both sides empty pass, which is
        // how a result is taken back.
        if (!one.irm && !other.irm && isEntered(one) !== isEntered(other)) {
          throw badRequest('Enter the ends of both sides, or a status')
        }
        // Measured as the joined text: four ends as "28|27|30|29" take 11 characters.
        if (entries.some(({ ends }) => ends.join('|').length > MOST_IN_ENDS)) throw badRequest('Too many ends')
        const most = await readMostAnEnd(db, tournamentId, EvCode, level.RrLevArrows)
        // With 3 arrows and a highest value of 10, an end of 31 is refused. A side without ends
        // passes, since Math.max of nothing is -Infinity.
        if (entries.some(({ ends }) => Math.max(...ends) > most)) throw badRequest(`An end has at most ${most} points`)
        // Stored ends are text and given ones are numbers; after entryOf, "28|27" and the list 28,
        // 27 compare as equal. What the caller saw goes through it too.
        const before = stored.map(({ RrMatchSetPoints, RrMatchIrmType }) =>
          entryOf({ ends: endsIn(RrMatchSetPoints), irm: RrMatchIrmType }),
        )
        requireSeen<{ sides: SideEntry[] }>(
          { sides: before },
          { sides: entries, was: was?.sides && { sides: was.sides.map(entryOf) } },
          'SCORE_CHANGED',
        )

        const now = await readNow(db)
        // Worked out from both sides at once; results[index] belongs to the stored row at that
        // index.
        const results = matchResult(entries, level)
        // Both rows change in one transaction, so a match cannot end up with a result on one side
        // only. Notes that are left out are stored as empty, which removes former ones.
        await db.transaction(
          stored.map((row, index) =>
            updateRows(
              'RoundRobinMatches',
              {
                ...results[index]!,
                RrMatchNotes: (sides[index]!.notes ?? '').trim().slice(0, MOST_IN_NOTES),
                RrMatchDateTime: now,
              },
              {
                ...keysOf('RrMatch', tournamentId, EvCode),
                RrMatchGroup: group,
                RrMatchRound: round,
                RrMatchMatchNo: row.RrMatchMatchNo,
              },
            ),
          ),
        )
        // The standings show points and ranks as stored with the participants, so these have to be
        // brought up to date after the match.
        await rankGroups(db, tournamentId, EvCode)
        return { ok: true }
      }),

    getStandings: (tournamentId: number, code: string) =>
      read(tournamentId, code, (db, _, { EvCode }) => describeStandings(db, tournamentId, EvCode)),

    /** Settles the order of teams that are level on everything; 0 leaves it open. */
    setTieOrder: (
      tournamentId: number,
      code: string,
      { decisions, was }: { decisions: readonly { teamId: number; order: number }[]; was?: { order?: TieOrder } },
    ) =>
      change(tournamentId, code, async (db, { EvCode }) => {
        const order = Object.fromEntries(decisions.map(({ teamId, order }) => [teamId, order]))
        // The standings are read only if the caller says what it saw; otherwise an empty order
        // takes their place.
        requireSeen({ order: was ? tieOrderOf(await describeStandings(db, tournamentId, EvCode)) : {} }, { order, was })
        // Orders are stored as whole numbers from 0 up: 2.7 becomes 2, while -1 or a text that is
        // no number becomes 0 and leaves the order open.
        await db.transaction(
          decisions.map(({ teamId, order }) =>
            updateRows(
              'RoundRobinParticipants',
              { RrPartLevelRank: Math.max(0, Math.trunc(Number(order)) || 0) },
              { ...keysOf('RrPart', tournamentId, EvCode), RrPartParticipant: Number(teamId) || 0 },
            ),
          ),
        )
        // Has to come after the transaction and before the standings are read, so that the answer
        // shows the ranks under the new order.
        await rankGroups(db, tournamentId, EvCode)
        return describeStandings(db, tournamentId, EvCode)
      }),

    /** Gives each match its day, time and target. */
    saveSchedule: (tournamentId: number, code: string, { was, ...given }: Change<Partial<MatchDays>>) =>
      change(tournamentId, code, async (db, { EvCode }) => {
        const schedule = matchDaysOf(given)
        const clash = clashOf(schedule)
        if (clash) throw badRequest(`Rounds ${clash.join(' and ')} are at the same time`)
        const times = roundTimes(schedule)
        const { legs, seeding, schedule: stored } = await readOptions(db, tournamentId, EvCode)
        // An event without a stored schedule is compared as the one that matchDaysOf makes of
        // nothing, so both sides have the same form.
        requireSeen<Partial<MatchDays>>(stored ?? matchDaysOf({}), { ...schedule, was })
        // Collected by round across all groups, because the matches of a round start together and
        // share one row of targets.
        const rounds = groupBy(
          pairsOf(await readMatches(db, tournamentId, EvCode)),
          ([{ RrMatchRound }]) => RrMatchRound,
        )
        const statements = [...rounds].flatMap(([round, pairs]) => {
          // Undefined for a round that the schedule does not reach. Its matches then get the zero
          // date, which wipes an earlier plan.
          const start = times.get(round)
          // Starts anew for each round and runs on from one group to the next.
          let target = schedule.firstTarget
          return pairs.flatMap((sides) => {
            const isMatch = sides.every(({ RrMatchAthlete }) => RrMatchAthlete > 0)
            const first = target
            // Only a match between two teams uses up targets. From target 5 with two per match,
            // the first match gets 5 and 6, a bye gets none, and the next match 7 and 8. With one
            // per match, both sides share 5 and the next match has 6.
            if (isMatch) target += schedule.perMatch
            return sides.map(({ RrMatchGroup, RrMatchMatchNo }, side) =>
              updateRows(
                'RoundRobinMatches',
                {
                  RrMatchScheduledDate: start?.date ?? '0000-00-00',
                  RrMatchScheduledTime: start?.time ?? '00:00:00',
                  RrMatchScheduledLength: start ? schedule.length : 0,
                  RrMatchTarget: isMatch ? String(first + (schedule.perMatch === 2 ? side : 0)) : '',
                },
                {
                  ...keysOf('RrMatch', tournamentId, EvCode),
                  RrMatchGroup,
                  RrMatchRound: round,
                  RrMatchMatchNo,
                },
              ),
            )
          })
        })
        // Legs and seeding are kept in the same parameter as the schedule. They are written back
        // as read, or the next readOptions would fall back to one leg and seeding by
        // qualification.
        await db.transaction([
          ...statements,
          poolParameters(db, tournamentId).set(`Config-${EvCode}`, { legs, seeding, schedule }),
        ])
        return describeMatches(db, tournamentId, EvCode)
      }),
  }
}
export type RoundRobinStore = ReturnType<typeof createRoundRobinStore>
