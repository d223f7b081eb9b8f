/*
 * Reads and changes the races of an event: single laps, an athlete's result, imported times, the
 * set-up of later phases and the advance into them. The writing methods run inside changeRaces,
 * read the race there, build new rows without touching the ones they read, and hand both to
 * writeRace. Edits of results first pass requireSeen with what the caller saw, while steps that
 * discard results pass requireKnownResults with the number the caller knew of. These checks come
 * before the write they guard, so a refusal leaves those rows as they were.
 */
import { sum } from '../../collections'
import type { Database } from '../../db/database'
import { localSqlDateTime } from '../../db/date-time'
import type { RunArcheryRankRow, RunArcheryRow } from '../../db/schema'
import { updateRows } from '../../db/statements'
import { type Change, requireSeen } from '../operations/seen'
import { fillPhase, lotsOf, picksFor, picksInOrder } from './advancement'
import { eventFormat } from './event-format'
import { toMilliseconds } from './penalties'
import { cleanPhases, PHASE, slotsOf } from './phases'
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
import { IRM } from './race-ranks'
import { notesParameter, type Race, raceParameters, readRace, readRows, requireEvent } from './race-reads'
import {
  type Entrant,
  isEmptySlot,
  keyOf,
  lapKey,
  newLaps,
  newRank,
  placeholderOf,
  type RaceId,
  type RaceRows,
  rankKey,
} from './race-rows'
import { raceView } from './race-view'
import { lapsByKey, lapsRun, timedIn } from './recalculation'
import { isoStart } from './start-times'
import { readOverview } from './starts.store'
import { clockOn, parseTime } from './times'
import { parseTimeSheet } from './timing-sheet'

type Seconds = number | string

export interface AthleteChange {
  /** The clock at the line, on the day of the start. */
  finish: string
  /**
   * Wins over the finish when both are given.
   */
  running: Seconds
  /** What the referees add and deduct. */
  plus: Seconds
  minus: Seconds
  irm: number
  bib: string
  note: string
}

/** What somebody saw there. A time read off the clock also rests on the start. */
type SeenAthlete = AthleteChange & { startAt: string }
/**
 * A field left out stays as it is, while an empty text or 0 clears it.
 */
export type AthleteSave = Partial<AthleteChange> & { was?: Partial<SeenAthlete> }

export interface LapChange {
  arrows: number
  hits: number
  loopsDone: number
  lapTime: Seconds
}

const LONGEST_BIB = 10
const LONGEST_NOTE = 300

/** Times come as seconds, or as texts such as "6:22.1". */
const secondsOf = (time: Seconds) => (typeof time === 'number' ? toMilliseconds(Math.max(0, time)) : parseTime(time))
/**
 * Pulls a count into the range from 0 to the given most: 35 arrows become 30, -1 becomes 0.
 */
const within = (most: number, value: number) => Math.min(most, Math.max(0, value))

/** How long somebody has run when the clock showed that time. */
function runningAt(finish: string, startAt: string): number {
  // An empty finish takes the time away again. One that cannot be read, lacks a start or is not
  // after it is refused instead, so a typing mistake never wipes a result.
  if (!finish.trim()) return 0
  const running = startAt && parseTime(finish) ? clockOn(startAt, finish) : 0
  if (running <= 0) throw refused('BAD_FINISH', 'The finish time must come after the start time')
  return running
}

/**
 * Drops the fields that are undefined. Spread over a row they would otherwise overwrite stored
 * values with undefined; 0 and empty texts stay, since they are real changes.
 */
const given = <Values extends object>(values: Values) =>
  Object.fromEntries(Object.entries(values).filter(([, value]) => value !== undefined)) as Values

/** What a phase sends its best to. */
export function phaseBehind(phase: number, { phases, semi }: Race['format']): number {
  // Without semi-finals the qualification leads straight to the finals; the semi-finals always do.
  if (!phases) throw refused('NO_PHASES', 'This event has no semi-finals or finals')
  if (phase === PHASE.final) throw refused('NO_NEXT', 'The finals are the last phase')
  return phase === PHASE.qualification && semi ? PHASE.semi : PHASE.final
}

/**
 * Compares as text, so 07 and 7 are different bibs. Only the stored bib is trimmed here.
 */
const isWearing = (bib: string, { RarBib }: RunArcheryRankRow) => RarBib.trim() === bib

/** The athletes of a phase by the bibs on a sheet of the timing, each worn by one of them alone. */
export function wearersOf({ ranks }: RaceRows, sheet: string): Record<string, string> {
  const { rows } = parseTimeSheet(sheet)
  // A bib that nobody or more than one wears is left out: if 12 is worn twice and 13 once, only 13
  // appears in the result.
  const found = rows.map(({ bib }) => [bib, ranks.filter((rank) => isWearing(bib, rank))] as const)
  return Object.fromEntries(
    found.flatMap(([bib, [one, ...others]]) => (one && !others.length ? [[bib, rankKey(one)]] : [])),
  )
}

type RunningTimes = Record<string, number | undefined>

/** Their running times by these bibs. */
export const timesOf = ({ ranks }: RaceRows, wearers: Readonly<Record<string, string>>): RunningTimes => {
  // Someone who is no longer in the phase gets undefined, which differs from a time of 0.
  const times = new Map(ranks.map((rank) => [rankKey(rank), rank.RarTimeTotal]))
  return Object.fromEntries(Object.entries(wearers).map(([bib, key]) => [bib, times.get(key)]))
}

/** Whether a running time is only that of the laps together: it follows them when one is corrected. */
const isAddedUp = (race: RaceRows, rank: RunArcheryRankRow) => {
  // Compares after the same rounding on both sides: laps of 180, 0 and 200.5 match a total of
  // 380.5. Someone with neither laps nor a total also counts as added up.
  const laps = lapsByKey(race).get(rankKey(rank)) ?? []
  return rank.RarTimeTotal === toMilliseconds(sum(laps.map(({ RaLapTime }) => RaLapTime)))
}

interface TimeImport {
  text?: string
  /** Who wore each bib when the times were taken over: by now somebody else may. */
  wearers?: Record<string, string>
  was?: { times?: RunningTimes }
}

/** Who runs the races, and how they end. */
export function createRacesStore(db: Database, random = Math.random) {
  async function readNotes(db: Database, id: RaceId) {
    const parameters = await raceParameters(db, id.tournamentId).read()
    return parameters.map<Record<string, string>>(notesParameter(id))
  }
  const viewOf = async (db: Database, race: Race, notes?: Record<string, string>) =>
    raceView(race, notes ?? (await readNotes(db, race.id)))

  return {
    race: (tournamentId: number, team: number, event: string, phase: number) =>
      db.exclusive(async (db) => viewOf(db, await readRace(db, { tournamentId, team, event, phase }))),

    /** Enters a lap and the shoot behind it. */
    saveLap: (
      tournamentId: number,
      team: number,
      event: string,
      phase: number,
      key: string,
      number: number,
      { was, ...change }: Change<Partial<LapChange>>,
    ) =>
      changeRaces(db, tournamentId, async (db) => {
        const race = await readRace(db, { tournamentId, team, event, phase })
        const rank = requireRank(race, key)
        // Laps count from 1, which is why the fallback below picks from the new laps by number -
        // 1.
        if (number < 1 || number > race.format.laps) throw refused('NO_LAP', 'This race has no such lap')
        const isMeant = (lap: RunArcheryRow) => lapKey(lap) === key && lap.RaLap === number
        const slot = { pool: rank.RarPool, fromType: rank.RarFromType, fromRank: rank.RarFromRank }
        const entrant = { entry: rank.RarEntry, sub: rank.RarSubTeam }
        // Another program may have left it out.
        const lap =
          race.laps.find(isMeant) ??
          newLaps(race.id, race.format, entrant, () => (team ? 0 : entrant.entry), slot)[number - 1]!
        // Fields that were not sent stay undefined here, so that given leaves them out further
        // down.
        const values = {
          arrows: change.arrows === undefined ? undefined : within(30, change.arrows),
          hits: change.hits === undefined ? undefined : within(20, change.hits),
          loopsDone: change.loopsDone === undefined ? undefined : within(20, change.loopsDone),
          lapTime: change.lapTime === undefined ? undefined : secondsOf(change.lapTime),
        }
        const stored = { arrows: lap.RaArrowsShot, hits: lap.RaHits, loopsDone: lap.RaLoopDone, lapTime: lap.RaLapTime }
        // Compares the values after clamping and parsing, in the form in which they would be
        // stored.
        requireSeen<Partial<LapChange>>(stored, { ...values, was })
        const changed = {
          ...lap,
          ...given({
            RaArrowsShot: values.arrows,
            RaHits: values.hits,
            RaLoopDone: values.loopsDone,
            RaLapTime: values.lapTime,
          }),
          RaLastUpdate: localSqlDateTime(),
        } as RunArcheryRow
        // A total of 0 makes the laps count again. With laps of 120, 120 and 120 and a total of
        // 360, correcting one to 125 must give 365; left at 360, the old sum would pass for a time
        // entered for the whole race. A total that differs from the laps was entered on its own
        // and stays.
        const { ranks } = isAddedUp(race, rank) ? withRank(race, key, { RarTimeTotal: 0 }) : race
        // Takes the old row out and puts the changed one in, which also adds a lap that was not
        // there before.
        const laps = [...race.laps.filter((lap) => !isMeant(lap)), changed].toSorted((a, b) => a.RaLap - b.RaLap)
        return viewOf(db, await writeRace(db, race, { ranks, laps }))
      }),

    /** Enters how an athlete's race ended. A time for the whole race takes the place of those of the laps. */
    saveAthlete: (
      tournamentId: number,
      team: number,
      event: string,
      phase: number,
      key: string,
      { was, ...change }: AthleteSave,
    ) =>
      changeRaces(db, tournamentId, async (db) => {
        const id = { tournamentId, team, event, phase }
        const [race, notes] = await Promise.all([readRace(db, id), readNotes(db, id)])
        const rank = requireRank(race, key)
        const startAt = isoStart(rank.RarStartlist)
        // Both ways of entering a time end in one running time, and undefined means that neither
        // was sent. A finish of 11:11:22.1 after a start at 11:05:00 becomes 382.1.
        const running =
          change.running === undefined
            ? change.finish === undefined
              ? undefined
              : runningAt(change.finish, startAt)
            : secondsOf(change.running)
        // A mark other than the three known ones becomes 0, that is, no mark. Bib and note are
        // trimmed before they are cut to length, so blanks at the front use up no room.
        const values = given({
          running,
          plus: change.plus === undefined ? undefined : secondsOf(change.plus),
          minus: change.minus === undefined ? undefined : secondsOf(change.minus),
          irm:
            change.irm === undefined ? undefined : ([IRM.dnf, IRM.dns, IRM.dsq].find((irm) => irm === change.irm) ?? 0),
          bib: change.bib?.trim().slice(0, LONGEST_BIB),
          note: change.note?.trim().slice(0, LONGEST_NOTE),
        })
        const stored = {
          running: rank.RarTimeTotal,
          plus: rank.RarTimeAdjustPlus,
          minus: rank.RarTimeAdjustMinus,
          irm: rank.RarIrmType,
          bib: rank.RarBib,
          note: notes[key] ?? '',
          // A time read off the clock rests on the start that stood there.
          startAt,
        }
        requireSeen<Partial<AthleteChange>>(stored, { ...values, was } as Change<Partial<AthleteChange>>)

        // Clearing the time counts as well: running is then 0, not undefined, and the lap times go
        // too. Otherwise they would be added up to a new total.
        const timed =
          running === undefined ? race : withLaps(race, key, () => ({ RaLapTime: 0, RaLastUpdate: localSqlDateTime() }))
        // Builds on the rows with the cleared laps, so both changes reach the same write.
        const changed = withRank(
          timed,
          key,
          given({
            RarTimeTotal: values.running,
            RarTimeAdjustPlus: values.plus,
            RarTimeAdjustMinus: values.minus,
            RarIrmType: values.irm,
            RarBib: values.bib,
          }) as Partial<RaceRows['ranks'][number]>,
        )
        // No note sent keeps all notes, an empty one removes this athlete's, and a text replaces
        // it.
        const { [key]: _former, ...others } = notes
        const { note } = values
        const kept = note === undefined ? notes : note ? { ...others, [key]: note } : others
        // When the last note goes, the parameter is set to undefined rather than to an empty
        // record.
        const parameter = Object.keys(kept).length ? kept : undefined
        const noted =
          note === undefined ? [] : [raceParameters(db, tournamentId).set(notesParameter(race.id), parameter)]
        // Passes the notes on as they now are, which saves reading them again.
        return viewOf(db, await writeRace(db, race, changed, noted), kept)
      }),

    /** Takes the times over from a sheet of the timing. */
    importTimes: (
      tournamentId: number,
      team: number,
      event: string,
      phase: number,
      { text = '', wearers: known = {}, was }: TimeImport,
    ) =>
      changeRaces(db, tournamentId, async (db) => {
        const race = await readRace(db, { tournamentId, team, event, phase })
        const { rows, errors } = parseTimeSheet(text)
        let changed: RaceRows = race
        let imported = 0
        // When a bib stands on the sheet twice, the later total wins here, as it does in the loop
        // below.
        const given = Object.fromEntries(rows.map(({ bib, total }) => [bib, total]))
        // Looks up the times by the wearers the caller knew, not by who wears the bibs now.
        requireSeen<{ times: RunningTimes }>({ times: timesOf(race, known) }, { times: given, was })
        // Each row builds on the result of the one before, and everything is written once at the
        // end. A row that cannot be matched is reported among the errors and does not stop the
        // others.
        for (const { bib, total, laps } of rows) {
          const wearers = race.ranks.filter((rank) =>
            known[bib] ? rankKey(rank) === known[bib] : isWearing(bib, rank),
          )
          // Nobody can tell whose time it is when two wear one bib.
          if (wearers.length !== 1) {
            errors.push(bib)
            continue
          }
          const key = rankKey(wearers[0]!)
          // Laps missing from the sheet are set to 0. A line with only a total therefore clears
          // the lap times, so that old ones do not stand beside a new total.
          changed = withLaps(withRank(changed, key, { RarTimeTotal: total }), key, ({ RaLap }) => ({
            RaLapTime: laps[RaLap - 1] ?? 0,
          }))
          imported++
        }
        return { imported, errors, race: await viewOf(db, await writeRace(db, race, changed)) }
      }),

    /** Sets up the places of the semi-finals and finals; whatever was run in them goes. */
    async configurePhases(
      tournamentId: number,
      team: number,
      event: string,
      { results, ...wanted }: { firstPhase?: number; semi?: number; final?: number; results?: number },
    ) {
      const { firstPhase, semi, final } = cleanPhases(wanted)
      await changeRaces(db, tournamentId, async (db) => {
        const places = { EvFinalFirstPhase: firstPhase, EvElim1: semi, EvElim2: final }
        // The new places are laid over the stored event before its format is worked out, because
        // the slots below must follow the new set-up and not the old one.
        const row = { ...(await requireEvent(db, { tournamentId, team, event })), ...places }
        const format = eventFormat(row)
        const races: Race[] = []
        for (const phase of [PHASE.semi, PHASE.final]) {
          races.push(await readRace(db, { tournamentId, team, event, phase }))
        }
        // Counts the results of both phases together, before anything is changed.
        requireKnownResults(
          results,
          races.reduce((total, race) => total + countResults(race), 0),
        )
        // Marks of who qualified belong to the former places and are cleared along with them.
        await db.transaction([
          updateRows('Events', places, { EvTournament: tournamentId, EvTeamEvent: team, EvCode: event }),
          updateRows(
            'RunArcheryRank',
            { RarQualified: '' },
            { RarTournament: tournamentId, RarTeam: team, RarEvent: event, RarPhase: PHASE.qualification },
          ),
        ])
        // Every slot starts with a placeholder as its entrant, and its laps have runner 0 until
        // advance fills them.
        for (const race of races) {
          const slots = slotsOf(race.id.phase, format)
          await writeRace(db, race, {
            ranks: slots.map((slot) => newRank(race.id, placeholderOf(slot), slot)),
            laps: slots.flatMap((slot) => newLaps(race.id, format, placeholderOf(slot), () => 0, slot)),
          })
        }
      })
      // Read only after the change is complete, so the overview shows the new places.
      return db.exclusive((db) => readOverview(db, tournamentId))
    },

    /** Sends the best of a phase on to the next one, or those to whom its places went when that was decided. */
    advance: (
      tournamentId: number,
      team: number,
      event: string,
      phase: number,
      { results, order }: { results?: number; order?: readonly string[] } = {},
    ) =>
      changeRaces(db, tournamentId, async (db) => {
        const read = await readRace(db, { tournamentId, team, event, phase })
        // Throws for the finals and for events without later phases, before anything is written.
        const next = phaseBehind(phase, read.format)
        // The picks below rest on the rows this write returns, not on those that were read.
        const race = await writeRace(db, read, read)
        const before = await readRace(db, { ...race.id, phase: next })
        if (!before.ranks.length) throw refused('NO_SLOTS', 'Configure the phases first')

        const slots = slotsOf(next, race.format)
        // Places still held by a placeholder cannot send anybody on.
        const filled = race.ranks.filter(({ RarEntry }) => !isEmptySlot(RarEntry))
        const laps = lapsByKey(race)
        // Somebody with only a total has no timed laps; lapsRun credits him with the full number,
        // so he is not put behind those whose laps were timed.
        const lapsOf = (rank: RunArcheryRankRow) => lapsRun(rank, timedIn(laps.get(rankKey(rank))), race.format)
        const best = picksFor(slots, phase, filled, lapsOf, lotsOf(slots, before.ranks, random))
        // A given order replaces the computed choice, but the computed picks still serve as its
        // basis.
        const picks = order ? picksInOrder(best, filled, order) : best
        // Relays run on with the runners of their qualification laps, so those are looked up lap
        // by lap; a lap not found there gets 0. Individual athletes run all their laps themselves.
        const first = team ? await readRows(db, { ...race.id, phase: PHASE.qualification }) : undefined
        const runnerOf = (entrant: Entrant, lap: number) =>
          first
            ? (first.laps.find((row) => lapKey(row) === keyOf(entrant) && row.RaLap === lap)?.RaArcher ?? 0)
            : entrant.entry
        const { lost, ...rows } = fillPhase(before.id, race.format, picks, before, runnerOf)
        // Must come before the two writes below, since filling the next phase may discard what was
        // run in it.
        requireKnownResults(results, lost)

        // Picks without a rank are places that stay open; they get no mark and do not count as
        // sent.
        const marks = new Map(picks.flatMap(({ rank, mark }) => (rank ? [[rankKey(rank), mark] as const] : [])))
        // Whoever was not picked gets an empty mark, which also removes one from an earlier
        // advance.
        await writeRace(db, race, {
          ranks: race.ranks.map((rank) => ({ ...rank, RarQualified: marks.get(rankKey(rank)) ?? '' })),
          laps: race.laps,
        })
        await writeRace(db, before, rows)
        return { next, sent: marks.size, race: await viewOf(db, await readRace(db, before.id)) }
      }),
  }
}
