/*
 * Reads and saves what surrounds the bracket of one event: how its matches are shot, when and
 * where, and which opponent stands first. `team` is fixed at creation and decides whether the
 * queries look at team events or at the others. Each save runs under the tournament's ranking lock
 * and reads the current state inside it, so that its checks and its writes see the same data. A
 * scored match blocks a swap, and a scored bracket blocks a change of format. Settings and
 * schedule are read again after their save, so the caller gets what is stored.
 */
import type { Database } from '../../../db/database'
import type { EventClassRow, EventsRow } from '../../../db/schema'
import { updateRows } from '../../../db/statements'
import { codedError, notFound } from '../../../errors'
import { type Change, requireSeen } from '../../operations/seen'
import { rankingLock, recomputeQualificationRanking } from '../../ranking/qualification-ranking.store'
import { descendantsOf } from '../../rules/classification-events'
import { isSameCode } from '../../rules/codes'
import { type MatchRow, matchAt } from '../bracket'
import { loadState, saveState } from '../bracket-state'
import { countRegistered } from '../registered'
import { readSchedule, type ScheduleChange, scheduleChanges, type Warmup } from './match-schedule'
import {
  describeSettings,
  eventSettingsPatch,
  type MatchSettings,
  type SettingsChange,
  TEAM_BUILD_COLUMNS,
} from './match-settings'
import { countExpected, readTargetCount } from './planning'

/**
 * A change to one of these is refused once any match of the event has started; saveSettings tests
 * only columns whose value really differs.
 */
const FORMAT_COLUMNS = [
  ...(['EvMatchMode', 'EvElimEnds', 'EvElimArrows', 'EvElimSO'] as const),
  ...(['EvFinEnds', 'EvFinArrows', 'EvFinSO', 'EvMatchArrowsNo'] as const),
]

/** Whether a side of a match has something that a change of its format, or of its opponents, would spoil. */
export const matchStarted = (side: MatchRow) =>
  side.FinArrowstring.trim() !== '' ||
  side.FinTiebreak.trim() !== '' ||
  side.FinScore > 0 ||
  side.FinSetScore > 0 ||
  side.FinWinLose > 0 ||
  side.FinTie === 1

/**
 * Without `rows` no match changes. Without `warmups` the stored ones are kept, whereas an empty
 * list asks for none at all.
 */
interface ScheduleSave {
  rows?: readonly ScheduleChange[]
  /** In place of those that stand. */
  warmups?: readonly Partial<Warmup>[]
}

/** Rounds by their phase, so that each compares with itself. */
const byPhase = ({ phases, ...settings }: Partial<MatchSettings> | SettingsChange) => ({
  ...settings,
  ...(phases && { phases: Object.fromEntries(phases.map((round) => [round.phase, round])) }),
})

/** What the organiser sets around the brackets of archers, or of teams: formats, targets, times and opponents. */
export function createFinalsSetupStore(db: Database, { team = false }: { team?: boolean } = {}) {
  // The `db` parameter shadows the store's own, so that callers inside `db.exclusive` read through
  // the handle they were given. All events are loaded because descendantsOf needs the whole list
  // to find those below this one.
  async function readEvents(db: Database, tournamentId: number, code: string) {
    const events = await db.query<EventsRow>('SELECT * FROM Events WHERE EvTournament = ? AND EvTeamEvent = ?', [
      tournamentId,
      Number(team),
    ])
    const event = events.find(({ EvCode }) => isSameCode(EvCode, code))
    if (!event) throw notFound(`Event ${code} not found`)
    return { event, below: descendantsOf(event, events) }
  }

  // One started side anywhere in the bracket is enough.
  const hasStarted = async (db: Database, tournamentId: number, code: string) =>
    [...(await loadState(db, tournamentId, team, code)).state.finals.values()].some(matchStarted)

  async function settings(tournamentId: number, code: string) {
    const { event } = await readEvents(db, tournamentId, code)
    const links = await db.query<EventClassRow>('SELECT * FROM EventClass WHERE EcTournament = ?', [tournamentId])
    // countExpected gives back a function from an event to its number, which is applied to this
    // event below.
    const expectedIn = await countExpected(db, tournamentId, await countRegistered(db, tournamentId, links))
    return {
      ...describeSettings(event),
      started: await hasStarted(db, tournamentId, code),
      targetCount: await readTargetCount(db, tournamentId),
      /** How many archers or teams will be ranked, as far as that can be told. */
      expected: expectedIn(event),
    }
  }

  async function schedule(tournamentId: number, code: string) {
    const { event } = await readEvents(db, tournamentId, code)
    // Passes the code as the event stores it, since isSameCode may have accepted another spelling
    // and the schedule queries compare with the code itself.
    return readSchedule(db, { tournamentId, team, code: event.EvCode })
  }

  return {
    /** How an event's matches are shot, and how its teams are made. */
    settings,

    // The order matters: first the comparison with what the caller had seen, then the refusals,
    // then the writes, so that a refused save leaves the event untouched.
    async saveSettings(tournamentId: number, code: string, { was, ...change }: Change<SettingsChange>) {
      await db.exclusive(async (db) => {
        const { event, below } = await readEvents(db, tournamentId, code)
        const stored = describeSettings(event)
        // describeSettings calls the team make-up `teamBuild` while a change calls it `team`, so
        // it is added under that name to be compared. Both sides go through byPhase, so the order
        // of the rounds in the lists has no effect.
        requireSeen(byPhase({ ...stored, team: stored.teamBuild }), { ...byPhase(change), was: was && byPhase(was) })

        const wanted = Object.entries(eventSettingsPatch(event, change)) as [keyof EventsRow, number][]
        // Only real differences count. Sending the same number of ends again passes even after
        // scoring, because that column drops out here.
        const changed = wanted.filter(([column, value]) => event[column] !== value)
        const changes = (columns: readonly string[]) => changed.some(([column]) => columns.includes(column))
        const remakesTeams = changes(TEAM_BUILD_COLUMNS)
        // Teams are already in a drawn bracket, so their make-up is frozen from the draw on,
        // earlier than the format.
        if (remakesTeams && event.EvShootOff === 1) {
          const message = 'The bracket is drawn: start it over before changing how teams are made.'
          throw codedError('BRACKET_DRAWN', message, { status: 409 })
        }
        // The bracket is loaded only when a format column differs.
        if (changes(FORMAT_COLUMNS) && (await hasStarted(db, tournamentId, code))) {
          const message = 'Matches have been scored: the format can no longer change.'
          throw codedError('MATCHES_STARTED', message, { status: 409 })
        }
        if (!changed.length) return

        const isOfTeams = (column: string) => TEAM_BUILD_COLUMNS.some((name) => name === column)
        // Whatever is not about making teams goes down to the events below; the team columns are
        // written to this event alone.
        const format = changed.filter(([column]) => !isOfTeams(column))
        const keyOf = ({ EvCode, EvTeamEvent, EvTournament }: EventsRow) => ({ EvCode, EvTeamEvent, EvTournament })
        // The event and those below it change together or not at all, so they cannot end up with
        // different formats.
        await db.transaction([
          updateRows('Events', Object.fromEntries(changed), keyOf(event)),
          // Whoever plays on for a place shoots in the same way.
          ...(format.length ? below.map((each) => updateRows('Events', Object.fromEntries(format), keyOf(each))) : []),
        ])
        // Has to follow the transaction, as the ranking is worked out from the stored settings,
        // and stays under the lock.
        if (remakesTeams) await recomputeQualificationRanking(db, tournamentId)
      }, rankingLock(tournamentId))
      return settings(tournamentId, code)
    },

    /** The targets, days and times of an event's matches, with the warm-ups before them. */
    schedule,

    async saveSchedule(tournamentId: number, code: string, { rows = [], warmups }: ScheduleSave) {
      await db.exclusive(async (db) => {
        const { event } = await readEvents(db, tournamentId, code)
        // scheduleChanges only reads and builds statements. A row that it rejects therefore throws
        // before anything is written.
        await db.transaction(await scheduleChanges(db, { tournamentId, team, code: event.EvCode }, rows, warmups))
      }, rankingLock(tournamentId))
      return schedule(tournamentId, code)
    },

    /**
     * Lets the opponents of a match change places; the targets stay with the sides. `first` says who stands first then: he
     * may have been brought there meanwhile.
     */
    async swap(tournamentId: number, code: string, matchNo: number, { first: wanted }: { first?: number } = {}) {
      await db.exclusive(async (db) => {
        const brackets = await loadState(db, tournamentId, team, code)
        const match = matchAt(brackets.state, matchNo)
        if (!match) throw notFound('Match not found')
        // A score on either side blocks the swap, and this comes before the look at `first`, so a
        // repeated request is refused too once scoring has begun.
        if (match.some(matchStarted)) {
          const message = 'This match has been scored: its opponents can no longer swap.'
          throw codedError('MATCH_STARTED', message, { status: 409 })
        }
        const [first, second] = match
        // Makes a repeated request harmless. With 12 first and 34 second, `first: 34` swaps them;
        // sent again, it finds 34 in first place and changes nothing.
        if (wanted !== undefined && wanted === first.FinAthlete) return
        if (wanted !== undefined && wanted !== second.FinAthlete) {
          // The wanted archer or team is on neither side, so the caller was looking at another
          // draw.
          throw codedError('MATCHES_REDRAWN', 'errors.MATCHES_REDRAWN', { status: 409 })
        }
        // Kept aside because the next line overwrites them. Only the opponent and the coach move;
        // the other fields stay with their side.
        const { FinAthlete, FinCoach } = first
        Object.assign(first, { FinAthlete: second.FinAthlete, FinCoach: second.FinCoach })
        Object.assign(second, { FinAthlete, FinCoach })
        // The sides were changed in place inside `brackets`, so saving that object stores the
        // swap.
        await saveState(db, brackets)
      }, rankingLock(tournamentId))
      // Names the match by its even side: 7 gives 6, and 6 stays 6.
      return { ok: true, matchNo: matchNo - (matchNo % 2) }
    },
  }
}
export type FinalsSetupStore = ReturnType<typeof createFinalsSetupStore>
