/*
 * Decides who races in an event's phases and what start each entrant gets: bib, group, target and
 * time. Each change runs inside changeRaces: it reads the race, checks it, builds the new ranks
 * and laps and passes them to writeRace. Checks come before writes, and the callers get the phase
 * read again once the change is through. Rank and lap rows are matched by the same text key, which
 * entrantOf turns back into an entry and a sub-team. Bibs come from the candidate, from his other
 * races or from a running count, and relays have a count of their own.
 */
import type { Database, Statement } from '../../db/database'
import { localSqlDateTime } from '../../db/date-time'
import { rowOf } from '../../db/rows'
import type { RunArcheryRankRow } from '../../db/schema'
import { RunArcheryParticipants } from '../../db/schema/run-archery'
import { deleteRows, upsertRow } from '../../db/statements'
import type { Fields } from '../../records'
import { compareText } from '../names'
import { type Change, requireSeen } from '../operations/seen'
import { type Candidate, candidatesFor, clubRunners, readField } from './entrants'
import { eventFormat } from './event-format'
import { advisedPhases, PHASE } from './phases'
import {
  changeRaces,
  countResults,
  refused,
  requireKnownResults,
  requireRank,
  withLaps,
  withRank,
  writeRace,
} from './race-changes'
import { type Race, raceParameters, readRace, readRows, startParameter } from './race-reads'
import { entrantOf, lapKey, newLaps, newRank, type RaceId, type RaceRows, rankKey } from './race-rows'
import { relayStatements, withoutRelay } from './relay-rows'
import { cleanStartSettings, laterBy, type StartSettings, startList } from './start-list'
import { isoStart, startColumns, startIn } from './start-times'
import { startView } from './start-view'

const PHASES = Object.values(PHASE)
/**
 * In characters; longer bibs are cut, both on entering and when a bib is changed by hand.
 */
const LONGEST_BIB = 10

interface Entering {
  keys?: readonly string[]
  /** Enters them, or withdraws them from every phase. */
  isIn?: boolean
  /** How many results are known to go. */
  results?: number
}

/**
 * Also the shape in which updateEntry puts the stored values, so that the two can be compared
 * field by field.
 */
export interface EntryChange {
  bib: string
  group: number
  target: number
  /** A local date and time; an empty text clears the start. */
  startAt: string
  /** Who runs a lap of a relay; nobody with the id 0. */
  runner: { lap: number; id: number }
}

async function readSession(db: Database, tournamentId: number) {
  const [session] = await db.query<{ SesTar4Session: number; SesAth4Target: number }>(
    `SELECT SesTar4Session, SesAth4Target FROM Session WHERE SesTournament = ? AND SesType = 'Q' ORDER BY SesOrder LIMIT 1`,
    [tournamentId],
  )
  // Without a session of type Q there are 10 targets and 0 archers a target. A stored 0 for the
  // targets becomes 10 as well, because of the ||.
  return { targets: session?.SesTar4Session || 10, perTarget: session?.SesAth4Target ?? 0 }
}

interface PhaseCount {
  team: number
  event: string
  phase: number
  slots: number
  filled: number
  done: number
}

/**
 * One row for each phase that has ranks. A row counts as done once, whether it has a final time,
 * an RarIrmType or both. A phase without ranks gives no row at all, so readers need a default.
 */
const readCounts = (db: Database, tournamentId: number) =>
  db.query<PhaseCount>(
    `SELECT RarTeam AS team, RarEvent AS event, RarPhase AS phase, COUNT(*) AS slots,
       SUM(CASE WHEN RarEntry < 4000000000 THEN 1 ELSE 0 END) AS filled,
       SUM(CASE WHEN RarTimeFinal > 0 OR RarIrmType > 0 THEN 1 ELSE 0 END) AS done
     FROM RunArcheryRank WHERE RarTournament = ? GROUP BY RarTeam, RarEvent, RarPhase`,
    [tournamentId],
  )

export async function readOverview(db: Database, tournamentId: number) {
  const field = await readField(db, tournamentId)
  const counts = await readCounts(db, tournamentId)
  const parameters = await raceParameters(db, tournamentId).read()
  const { ToCode, ToName, ToType, ToWhenFrom, ToWhenTo, ToWhere } = field.tournament
  return {
    tournament: { code: ToCode, name: ToName, type: ToType, date: ToWhenFrom, dateTo: ToWhenTo, where: ToWhere },
    ...(await readSession(db, tournamentId)),
    events: field.events.map((event) => {
      const { EvCode: code, EvTeamEvent: team, EvEventName: name } = event
      // Both are compared because an individual event and a team event may share a code.
      const phases = counts.filter((count) => count.team === team && count.event === code)
      const eligible = candidatesFor(field, event).length
      // Nobody entered means no count for the phase, hence the 0; the advice on phases then goes
      // by those eligible instead.
      const racing = phases.find(({ phase }) => phase === PHASE.qualification)?.slots ?? 0
      const start = parameters.value(startParameter({ tournamentId, team, event: code, phase: PHASE.qualification }))
      return {
        code,
        team,
        name,
        eligible,
        racing,
        format: eventFormat(event),
        phases: Object.fromEntries(
          phases.map(({ phase, slots, filled, done }) => [phase, { slots, filled, done }]),
        ) as Partial<Record<number, Pick<PhaseCount, 'slots' | 'filled' | 'done'>>>,
        advised: advisedPhases(racing || eligible),
        start: (start ?? null) as Partial<StartSettings> | null,
      }
    }),
  }
}
export type RunArcheryOverview = Awaited<ReturnType<typeof readOverview>>

async function readStart(db: Database, id: RaceId) {
  const race = await readRace(db, id)
  const parameters = await raceParameters(db, id.tournamentId).read()
  return startView(race, await readField(db, id.tournamentId), parameters.map<Fields>(startParameter(id)))
}

/** Relays have numbers of their own, which count on through the competition. */
async function highestRelayBib(db: Database, tournamentId: number) {
  const rows = await db.query<{ RarBib: string }>(
    'SELECT RarBib FROM RunArcheryRank WHERE RarTournament = ? AND RarTeam = 1',
    [tournamentId],
  )
  // Number.parseInt reads leading digits, so "12a" counts as 12 and a bib without any as 0. The
  // extra 0 keeps the result from being -Infinity while there are no relays.
  return Math.max(0, ...rows.map(({ RarBib }) => Number.parseInt(RarBib, 10) || 0))
}

/** The number of each archer without a licence: that of his other races, or the lowest that nobody wears. */
async function numbersFor(db: Database, tournamentId: number, candidates: readonly Candidate[]) {
  const worn = await db.query<{ RarEntry: number; RarBib: string }>(
    "SELECT RarEntry, RarBib FROM RunArcheryRank WHERE RarTournament = ? AND RarTeam = 0 AND RarBib <> ''",
    [tournamentId],
  )
  // Includes the bibs that candidates bring along, even of those not racing yet, so that no number
  // is given out which one of them would wear later.
  const taken = new Set([...worn.map(({ RarBib }) => RarBib), ...candidates.map(({ bib }) => bib)])
  // Where an archer has different bibs in several races, the last row read wins.
  const numbers = new Map(worn.map(({ RarEntry, RarBib }) => [RarEntry, RarBib]))
  let number = 1
  // The returned function keeps its count between calls. With 1 and 3 taken, the first archer gets
  // 2 and the next one 4.
  return ({ entry }: Candidate) => {
    // An archer who already has a number skips the loop, so he does not use up a new one.
    while (!numbers.has(entry) && taken.has(String(number))) number++
    const bib = numbers.get(entry) ?? String(number++)
    numbers.set(entry, bib)
    return bib
  }
}

async function enter(db: Database, id: RaceId, keys: readonly string[]) {
  const race = await readRace(db, id)
  const racing = new Set(race.ranks.map(rankKey))
  const candidates = candidatesFor(await readField(db, id.tournamentId), race.event)
  // Keys that already race are passed over, so entering somebody twice adds no second row; keys
  // that are no candidates are ignored too.
  const isMeant = ({ key }: Candidate) => keys.includes(key) && !racing.has(key)
  const now = localSqlDateTime()
  let relayBib = id.team ? await highestRelayBib(db, id.tournamentId) : 0
  const numberOf = await numbersFor(db, id.tournamentId, candidates)
  const entered = candidates.filter(isMeant)
  const others: Statement[] = []
  for (const { entry, sub, runners } of entered) {
    const row = rowOf(RunArcheryParticipants, {
      ...participantKey(id, { entry, sub }),
      RapParticipates: 1,
      RapLastUpdate: now,
    })
    // The key columns are those of participantKey, so a participant row that is already there is
    // updated rather than doubled.
    others.push(upsertRow(db.dialect, 'RunArcheryParticipants', row, Object.keys(participantKey(id, { entry, sub }))))
    if (id.team) others.push(...(await relayStatements(db, id, { entry, sub }, runners)))
  }
  // Numbers follow the order of the candidates, not that of the keys: if the highest relay bib is
  // 7, the first team entered gets 8 and the next 9. numberOf is asked only where an archer has no
  // bib of his own, as each call may use up a number.
  const ranks = entered.map((one) => ({
    ...newRank(id, one),
    RarBib: (id.team ? String(++relayBib) : one.bib || numberOf(one)).slice(0, LONGEST_BIB),
    RarLastUpdate: now,
  }))
  // Laps count from 1 and runners from 0, so lap 1 takes runners[0]. A lap without a runner gets
  // 0, which stands for nobody.
  const laps = entered.flatMap((one) =>
    newLaps(id, race.format, one, (lap) => one.runners[lap - 1] ?? 0).map((lap) => ({ ...lap, RaLastUpdate: now })),
  )
  // The rows already there are passed along with the new ones, since writeRace takes the phase as
  // it shall be; withdraw removes rows by leaving them out.
  await writeRace(db, race, { ranks: [...race.ranks, ...ranks], laps: [...race.laps, ...laps] }, others)
}

/**
 * Has no phase, so one row stands for the entrant in the whole event. Entering and withdrawing
 * both use it, which keeps them on the same row.
 */
const participantKey = ({ tournamentId, event, team }: RaceId, { entry, sub }: { entry: number; sub: number }) => ({
  RapTournament: tournamentId,
  RapEntry: entry,
  RapEvent: event,
  RapTeamEvent: team,
  RapSubTeam: sub,
})

async function withdraw(db: Database, id: RaceId, keys: readonly string[], known: number | undefined) {
  const races: Race[] = []
  // All phases are read before anything is deleted, so that the results at stake are counted
  // together: 1 in the qualification and 2 later on make 3.
  for (const phase of PHASES) races.push(await readRace(db, { ...id, phase }))
  const isGone = (key: string) => keys.includes(key)
  requireKnownResults(
    known,
    races.reduce((total, race) => total + countResults(race, isGone), 0),
  )
  const entrants = keys.map(entrantOf)
  await db.transaction([
    ...entrants.map((entrant) => deleteRows('RunArcheryParticipants', participantKey(id, entrant))),
    ...(id.team ? entrants.flatMap((entrant) => withoutRelay(id, entrant)) : []),
  ])
  for (const race of races) {
    // Ranks and laps go by the same key, so that no lap stays behind without its rank.
    const ranks = race.ranks.filter((rank) => !isGone(rankKey(rank)))
    await writeRace(db, race, { ranks, laps: race.laps.filter((lap) => !isGone(lapKey(lap))) })
  }
}

/**
 * Both texts are read as UTC, so the time zone of the machine and a change of clocks do not
 * matter. From 09:00:00 to 09:05:30 gives 330, the other way round -330.
 */
const secondsBetween = (from: string, to: string) =>
  (Date.parse(`${to.replace(' ', 'T')}Z`) - Date.parse(`${from.replace(' ', 'T')}Z`)) / 1000

/** The race of somebody whose clock at the line was read, once his start was another one. */
function withFinishKept(race: RaceRows, key: string, start: string): RaceRows {
  const rank = requireRank(race, key)
  const before = startIn(rank.RarStartlist)
  // Without a former start or a total there is nothing to shift.
  if (!before || !rank.RarTimeTotal) return race
  // Positive if the new start is later, which shortens the time. A start 30 seconds later turns a
  // total of 382.1 into 352.1; an earlier one makes it longer.
  const late = secondsBetween(before, start)
  // Only the first timed lap begins at the start; the later ones run from line to line and keep
  // their times.
  const first = race.laps.find((lap) => lapKey(lap) === key && lap.RaLapTime > 0)
  // Neither the total nor that first lap may shrink to 0 or below.
  if (rank.RarTimeTotal <= late || (first && first.RaLapTime <= late)) {
    throw refused('BAD_FINISH', 'The finish time must come after the start time')
  }
  const moved = withRank(race, key, { RarTimeTotal: rank.RarTimeTotal - late })
  return withLaps(moved, key, (lap) => (lap.RaLap === first?.RaLap ? { RaLapTime: lap.RaLapTime - late } : {}))
}

/** Puts a runner on a lap in every phase, and the team's list in line with it. */
async function changeRunner(db: Database, race: Race, key: string, { lap, id }: EntryChange['runner']) {
  const { tournamentId, team, event } = race.id
  const { entry, sub } = entrantOf(key)
  const members = clubRunners(await readField(db, tournamentId), race.event, entry)
  // An id of 0 clears the lap, so it needs no membership.
  if (id && !members.some((member) => member.id === id)) {
    throw refused('NO_MEMBER', 'This archer cannot run for that team')
  }
  // The condition names no phase, which is what carries the change into all of them.
  await db.execute(
    `UPDATE RunArchery SET RaArcher = ?, RaLastUpdate = ?
     WHERE RaTournament = ? AND RaTeam = ? AND RaEvent = ? AND RaEntry = ? AND RaSubTeam = ? AND RaLap = ?`,
    [id, localSqlDateTime(), tournamentId, team, event, entry, sub, lap],
  )
  // Read again after the update, because `race` still holds the former runner.
  const { laps } = await readRows(db, { ...race.id, phase: PHASE.qualification })
  const runners = laps.filter((lap) => lapKey(lap) === key).map(({ RaArcher }) => RaArcher)
  await db.transaction(await relayStatements(db, race.id, { entry, sub }, runners))
}

interface Lots {
  keepOrder?: boolean
  /**
   * Can be replaced to make a draw repeatable.
   */
  random?: () => number
  /** Those who have their lots, in the order in which they start. */
  drawn?: readonly string[]
}

/** The rows of a phase in the order in which they start, with the time, the group and the target of each. */
function startsOf(race: Race, settings: StartSettings, { keepOrder = false, random = Math.random, drawn = [] }: Lots) {
  // Lots, a kept order and `drawn` matter in the qualification only.
  if (race.id.phase !== PHASE.qualification) return startsByPool(race, settings)
  const places = new Map(drawn.map((key, index) => [key, index]))
  // Those drawn get their index and the others a number behind it: after 3 drawn, the rest lie
  // from 3 up to 4. Each lot is fixed before sorting, because a comparison that drew anew every
  // time would contradict itself.
  const lots = new Map(race.ranks.map((rank) => [rank, places.get(rankKey(rank)) ?? drawn.length + random()]))
  const byLot = (one: RunArcheryRankRow, other: RunArcheryRankRow) => lots.get(one)! - lots.get(other)!
  const order = race.ranks.toSorted(keepOrder ? byFormerStart : byLot)
  const starts = startList(order.length, settings)
  return order.map((rank, index) => ({ rank, ...starts[index]! }))
}

/** Whoever has no start yet comes last. */
const byFormerStart = (one: RunArcheryRankRow, other: RunArcheryRankRow) =>
  compareText(isoStart(one.RarStartlist) || '9999', isoStart(other.RarStartlist) || '9999') ||
  one.RarGroup - other.RarGroup ||
  (one.RarTarget || Number.POSITIVE_INFINITY) - (other.RarTarget || Number.POSITIVE_INFINITY) ||
  compareText(one.RarBib, other.RarBib)

/** Behind the qualification each pool starts at once, final B before final A. */
function startsByPool({ id, ranks }: Race, { start, groupGap }: StartSettings) {
  const pools = [...new Set(ranks.map(({ RarPool }) => RarPool))].toSorted((one, other) =>
    id.phase === PHASE.final ? other - one : one - other,
  )
  // The place of a pool in this order sets its group and time: with a gap of 2.5 minutes the pools
  // start after 0, 150 and 300 seconds. Within a pool, targets count from 1 by RarFromType and
  // then RarFromRank, with a type of 0 last.
  return pools.flatMap((pool, index) =>
    ranks
      .filter(({ RarPool }) => RarPool === pool)
      .toSorted(
        (one, other) =>
          (one.RarFromType || Number.POSITIVE_INFINITY) - (other.RarFromType || Number.POSITIVE_INFINITY) ||
          one.RarFromRank - other.RarFromRank,
      )
      .map((rank, place) => ({
        rank,
        group: index + 1,
        target: place + 1,
        at: laterBy(start, Math.round(60 * groupGap * index)),
      })),
  )
}

/** Who races, and when each of them starts. */
export function createStartsStore(db: Database, random = Math.random) {
  const participants = (tournamentId: number, team: number, event: string, phase: number) =>
    db.exclusive((db) => readStart(db, { tournamentId, team, event, phase }))

  return {
    overview: (tournamentId: number) => db.exclusive((db) => readOverview(db, tournamentId)),

    participants,

    /** Enters those who may race and do not yet, or withdraws athletes from every phase. */
    async setParticipants(
      tournamentId: number,
      team: number,
      event: string,
      { keys = [], isIn = true, results }: Entering,
    ) {
      // Entering takes place in the qualification; withdraw replaces this phase by each one in
      // turn.
      const id = { tournamentId, team, event, phase: PHASE.qualification }
      await changeRaces(db, tournamentId, (db) => (isIn ? enter(db, id, keys) : withdraw(db, id, keys, results)))
      return participants(tournamentId, team, event, PHASE.qualification)
    },

    /** Changes what somebody starts with. `keepFinish` says that his time at the line was measured, not how long he ran. */
    async updateEntry(
      tournamentId: number,
      team: number,
      event: string,
      phase: number,
      key: string,
      { was, keepFinish, ...given }: Change<Partial<EntryChange>> & { keepFinish?: boolean },
    ) {
      await changeRaces(db, tournamentId, async (db) => {
        const race = await readRace(db, { tournamentId, team, event, phase })
        const rank = requireRank(race, key)
        // Undefined means that the start is not to change, whereas an empty text was given on
        // purpose and clears it.
        const start = given.startAt === undefined ? undefined : startIn(given.startAt)
        const runner = race.laps.find((lap) => lapKey(lap) === key && lap.RaLap === given.runner?.lap)
        const stored: Partial<EntryChange> = {
          bib: rank.RarBib,
          group: rank.RarGroup,
          target: rank.RarTarget,
          startAt: isoStart(rank.RarStartlist),
          runner: runner && { lap: runner.RaLap, id: runner.RaArcher },
        }
        // Must come before changeRunner, which writes at once. The T brings the given start into
        // the form that isoStart gives the stored one.
        requireSeen<Partial<EntryChange>>(stored, { ...given, startAt: start?.replace(' ', 'T') ?? '', was })
        // A runner is ignored in an individual race.
        if (given.runner && team) await changeRunner(db, race, key, given.runner)

        // Holds only the fields that were given, so the others keep their values. Negative groups
        // and targets become 0.
        const change: Partial<RunArcheryRankRow> = {
          ...(given.bib !== undefined && { RarBib: given.bib.trim().slice(0, LONGEST_BIB) }),
          ...(given.group !== undefined && { RarGroup: Math.max(0, given.group) }),
          ...(given.target !== undefined && { RarTarget: Math.max(0, given.target) }),
          ...(given.startAt !== undefined && startColumns(start)),
        }
        // Ends here if only a runner was given, as he is stored already.
        if (!Object.keys(change).length) return
        // Has to see the former start, so it runs before the change is laid over the rank.
        // Clearing a start leaves the times as they are.
        const kept = keepFinish && start ? withFinishKept(race, key, start) : race
        await writeRace(db, race, withRank(kept, key, change))
      })
      return participants(tournamentId, team, event, phase)
    },

    /** Gives everybody of a phase a start, in the qualification by lot. */
    async drawStart(
      tournamentId: number,
      team: number,
      event: string,
      phase: number,
      { keepOrder, order, results, ...given }: Fields & { keepOrder?: boolean; order?: string[]; results?: number },
    ) {
      const id = { tournamentId, team, event, phase }
      await changeRaces(db, tournamentId, async (db) => {
        const race = await readRace(db, id)
        const settings = cleanStartSettings(given, race.format)
        const start = startIn(settings.start)
        // This and the next two checks come before the draw, so a refused one leaves the phase
        // untouched.
        if (!start) throw refused('BAD_START', 'Give the start date and time')
        if (!race.ranks.length) throw refused('EMPTY', 'errors.noRunners')
        requireKnownResults(results, countResults(race))
        const now = localSqlDateTime()
        // The new start, group and target are spread over the old rank, which keeps its bib and
        // all else.
        const ranks = startsOf(race, { ...settings, start }, { keepOrder, random, drawn: order }).map(
          ({ rank, group, target, at }) => ({
            ...rank,
            ...startColumns(at),
            RarGroup: group,
            RarTarget: target,
            RarLastUpdate: now,
          }),
        )
        // Goes to writeRace with the new ranks. readOverview and readStart find the settings again
        // under the same startParameter.
        const kept = raceParameters(db, tournamentId).set(startParameter(id), settings)
        await writeRace(db, race, { ranks, laps: race.laps }, [kept])
      })
      return participants(tournamentId, team, event, phase)
    },
  }
}
