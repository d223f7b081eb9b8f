/*
 * Reads and changes the qualification sessions of a competition, together with their distances,
 * their places and whatever refers to them by number. Sessions are numbered from 1 without an id
 * of their own, so a new order means renumbering everything that names them. The writing methods
 * all work inside `db.exclusive` under the competition's ranking lock and read the stored rows
 * there, so that no two of them decide on the same old state. Refusals are thrown, and inside that
 * block a throw also takes back what was already written.
 */
import type { Database } from '../../db/database'
import type { DistanceInformationRow, SessionRow } from '../../db/schema'
import { updateRows } from '../../db/statements'
import { badRequest, notFound } from '../../errors'
import { positive } from '../../numbers'
import { type KnownScores, requireKnownScores } from '../operations/known-scores'
import { type Change, requireSeen } from '../operations/seen'
import type { Distance } from '../ranking/distances'
import { countShooters } from '../ranking/distances.store'
import { rankingLock, recomputeQualificationRanking } from '../ranking/qualification-ranking.store'
import { tournamentCode } from '../tournaments/tournament-code'
import { followPlaces, layOut } from './session-layout'
import { matchSessions, sessionsChanged } from './session-moves'
import { MOST_ARCHERS_PER_TARGET } from './session-places'
import { MOST_SESSIONS, renumberReferences } from './session-references'
import {
  isStoredSchedule,
  readSessionRows,
  rowsOfSession,
  type StoredSchedule,
  sessionChanges,
  sessionNumbers,
  startOfStored,
} from './session-rows'
import { readSchedule, type SessionScheduleItem } from './session-schedule'
import { renumberSettings } from './session-settings'

export interface SessionLayout {
  targetsCount: number
  archersPerTarget: number
  /** Where it is left out, the stored one stays. */
  firstTarget?: number
}

export interface FieldOfPlay {
  /** Who shoots where, in Ianseo's own form. */
  diTargets: string
  /**
   * Comes back in the answer, as `standard` when left out; the update writes the plan alone.
   */
  mode?: string
}

interface ScheduleChange extends KnownScores {
  sessions: readonly SessionScheduleItem[]
  /** The stored list that this one was made from. */
  was?: StoredSchedule
}

type FirstDistance = Pick<DistanceInformationRow, 'DiDay' | 'DiStart' | 'DiWarmStart' | 'DiDuration' | 'DiOptions'>
/** A session with the schedule of its first distance, which may be missing, and the number of its archers. */
type ShootingSession = Omit<SessionRow, 'SesEvents'> & {
  /**
   * The list uses a LEFT JOIN, so these columns are null for a session without a first distance.
   */
  [Column in keyof FirstDistance]: FirstDistance[Column] | null
} & { archers: number }

/**
 * The conditions on the distance stand in the ON clause. In WHERE they would drop each session
 * that has no first distance.
 */
const LIST = `
  SELECT SesTournament, SesOrder, SesType, SesName, SesTar4Session, SesAth4Target, SesFirstTarget, SesFollow, SesStatus,
    SesDtStart, SesDtEnd, SesOdfCode, SesOdfPeriod, SesOdfVenue, SesOdfLocation, SesLocation,
    DiDay, DiStart, DiWarmStart, DiDuration, DiOptions,
    (SELECT COUNT(*) FROM Entries JOIN Qualifications ON QuId = EnId
     WHERE EnTournament = SesTournament AND QuSession = SesOrder) AS archers
  FROM Session LEFT JOIN DistanceInformation
    ON DiTournament = SesTournament AND DiSession = SesOrder AND DiDistance = 1 AND DiType = SesType
  WHERE SesTournament = ? AND SesType = 'Q' ORDER BY SesOrder`

const arrowsOf = ({ DiEnds, DiArrows }: DistanceInformationRow) => DiEnds * DiArrows

/** The distances that lose arrows, by the new numbers of their sessions. */
const shortened = (
  stored: readonly DistanceInformationRow[],
  { distances }: { distances: readonly DistanceInformationRow[] },
  sources: readonly (number | undefined)[],
) =>
  distances.flatMap((row) => {
    // Rows count sessions from 1 and `sources` from 0. With the sources 3, undefined, 1, the new
    // session 1 is compared with the old 3, while the new session 2 finds no earlier row and so
    // can't lose arrows.
    const before = stored.find(
      ({ DiSession, DiDistance }) => DiSession === sources[row.DiSession - 1] && DiDistance === row.DiDistance,
    )
    // Compares the product, not its parts: going from 10 ends of 3 arrows to 15 of 2 keeps 30
    // arrows and loses none.
    const isShorter = before && arrowsOf(row) < arrowsOf(before)
    return isShorter ? [{ session: row.DiSession, distance: row.DiDistance as Distance }] : []
  })

/**
 * Must run inside `exclusive`, since it writes in several transactions and can still refuse after
 * the first of them.
 */
async function replaceSessions(db: Database, tournamentId: number, { sessions, was = {}, shot }: ScheduleChange) {
  if ((await tournamentCode(db, tournamentId)) === undefined) throw notFound('Tournament not found')
  const stored = await readSessionRows(db, tournamentId)
  const numbers = sessionNumbers(stored)
  const list = readSchedule(sessions, (number) => startOfStored(stored, number))
  // Builds the rows for the new list, where `sources[index]` is the stored number that session
  // `index + 1` takes over from, or undefined for a new one.
  function rowsFrom(sources: readonly (number | undefined)[]) {
    const rows = list.map((plan, index) => rowsOfSession(tournamentId, index + 1, plan, stored, sources[index]))
    return {
      sessions: rows.flatMap(({ sessions }) => sessions),
      distances: rows.flatMap(({ distances }) => distances),
    }
  }

  // A list that is stored already comes again when its answer was lost, and must not move the sessions once more.
  const isWhole = list.length === numbers.length && !list.some(({ isUnchanged }) => isUnchanged)
  // Passing the stored numbers treats each item as if it already stood in its place. If nothing
  // would differ then, the list is a repeat. This has to come before the check of `was`, which a
  // repeated request would fail because its own first run changed the rows.
  if (isWhole && !(await sessionChanges(db, stored, rowsFrom(numbers))).length) return

  if (!isStoredSchedule(stored, was)) throw sessionsChanged()
  const found = matchSessions(numbers, list)
  if (found.moves.length || found.removed.length) {
    await renumberReferences(db, tournamentId, found)
    // Turns an old number into the new one. With the sources 3, undefined, 1, old 3 becomes 1 and
    // old 1 becomes 3; old 2 isn't found, and -1 + 1 gives the 0 that stands for removed.
    await renumberSettings(db, tournamentId, (number) => found.sources.indexOf(number) + 1)
  }
  const rows = rowsFrom(found.sources)
  // Counts under the new numbers, so the archers must have been moved by now. A refusal here
  // relies on the surrounding `exclusive` to undo that move.
  requireKnownScores(await countShooters(db, tournamentId, shortened(stored.distances, rows, found.sources)), shot)
  // The earlier row of each new session, in the new order; undefined where the session is new.
  // `followPlaces` gets them in pairs.
  const before = found.sources.map((number) => stored.sessions.find(({ SesOrder }) => SesOrder === number))
  await db.transaction([
    ...(await sessionChanges(db, stored, rows)),
    ...(await followPlaces(
      db,
      tournamentId,
      rows.sessions.map((session, index) => [session, before[index]]),
    )),
    updateRows('Tournament', { ToNumSession: list.length }, { ToId: tournamentId }),
  ])
  // A removed session takes its archers' places with it, so the ranking is worked out again, after
  // the new rows are written. Sessions that merely change numbers don't lead to this.
  if (found.removed.length) await recomputeQualificationRanking(db, tournamentId)
}

/** The sessions in which a competition's qualification is shot, with their distances and places. */
export function createSessionsStore(db: Database) {
  const listSessions = (tournamentId: number) => db.query<ShootingSession>(LIST, [tournamentId])

  return {
    listSessions,

    /**
     * Makes the list the competition's sessions, numbered by their places. Archers, places and all else that belongs
     * to a session follow it to its new number; only what belongs to a session that is no longer listed goes.
     */
    async replaceTournamentSessions(tournamentId: number, change: ScheduleChange) {
      const { length } = change.sessions
      if (!length) throw new Error('At least one session is required')
      if (length > MOST_SESSIONS) throw badRequest(`A competition has at most ${MOST_SESSIONS} sessions`)
      // The inner `db` is the connection that holds the lock, and the helpers have to use it. The
      // list returned below is read after the block has ended.
      await db.exclusive((db) => replaceSessions(db, tournamentId, change), rankingLock(tournamentId))
      return listSessions(tournamentId)
    },

    /** Sets the targets of a session, and makes a place for each archer on them. */
    async saveSessionLayout(tournamentId: number, sessionOrder: number, layout: Change<SessionLayout>) {
      const targetsCount = positive(layout.targetsCount) ?? 1
      const archersPerTarget = Math.min(MOST_ARCHERS_PER_TARGET, positive(layout.archersPerTarget) ?? 1)

      // The first target is settled inside the lock, because it may come from the stored row, and
      // is handed out for the answer.
      const firstTarget = await db.exclusive(async (db) => {
        const stored = (await readSessionRows(db, tournamentId)).sessions.find((row) => row.SesOrder === sessionOrder)
        if (!stored) throw sessionsChanged()
        const { SesTar4Session, SesAth4Target, SesFirstTarget } = stored
        requireSeen(
          { targetsCount: SesTar4Session, archersPerTarget: SesAth4Target, firstTarget: SesFirstTarget },
          layout,
        )
        // The given target, else the stored one, else 1.
        const first = positive(layout.firstTarget, SesFirstTarget) ?? 1
        const size = { firstTarget: first, targets: targetsCount, perTarget: archersPerTarget }
        await db.transaction(layOut(tournamentId, sessionOrder, size))
        return first
      }, rankingLock(tournamentId))
      // A product, not a count of rows: 10 targets of 3 archers give 30.
      const availableTargetCount = targetsCount * archersPerTarget
      return { ok: true, tournamentId, sessionOrder, targetsCount, archersPerTarget, firstTarget, availableTargetCount }
    },

    /** Keeps a session's field-of-play plan, which stands with its first distance. */
    async saveSessionFop(tournamentId: number, sessionOrder: number, change: Change<FieldOfPlay>) {
      const { mode = 'standard', was } = change
      // Trimmed once, so that the text compared, stored and returned is the same.
      const plan = change.diTargets.trim()
      const distance = { DiTournament: tournamentId, DiSession: sessionOrder, DiDistance: 1, DiType: 'Q' }
      const { sql, params } = updateRows('DistanceInformation', { DiTargets: plan }, distance)
      // Sessions that change places meanwhile would leave it behind.
      const saved = await db.exclusive(async (db) => {
        const { distances } = await readSessionRows(db, tournamentId)
        // Undefined when the session has no first distance. The update then finds no row, and the
        // answer says 0 updated rows.
        const stored = distances.find(({ DiSession, DiDistance }) => DiSession === sessionOrder && DiDistance === 1)
        requireSeen({ diTargets: stored?.DiTargets }, { diTargets: plan, was: { diTargets: was?.diTargets } })
        return db.execute(sql, params)
      }, rankingLock(tournamentId))
      return { ok: true, tournamentId, sessionOrder, diTargets: plan, mode, updatedRows: saved.changes }
    },

    /** Names and sizes one session, which may be new, and leaves the others alone. */
    async upsertSessionByOrder(tournamentId: number, sessionOrder: number, name: string, targetsCount: number) {
      // Written as a negated range so that NaN is refused too, as every comparison with it is
      // false.
      if (!(sessionOrder > 0 && sessionOrder <= MOST_SESSIONS)) throw new Error('Invalid session order')
      if (!(targetsCount > 0)) throw new Error('Invalid targets count')
      const session = { SesTournament: tournamentId, SesOrder: sessionOrder, SesType: 'Q' }
      return db.exclusive(async (db) => {
        const stored = await readSessionRows(db, tournamentId)
        const before = stored.sessions.find(({ SesOrder }) => SesOrder === sessionOrder)
        if (before) {
          const changes = { SesName: name, SesTar4Session: targetsCount }
          // The old and the new row go to `followPlaces` together, so that it can tell a change of
          // size from a mere new name.
          await db.transaction([
            updateRows('Session', changes, session),
            ...(await followPlaces(db, tournamentId, [[{ ...before, ...changes }, before]])),
          ])
          return { sessionOrder, name, targetsCount, disposition: 'updated' }
        }
        const [plan] = readSchedule([{ name, targetsCount }])
        const added = rowsOfSession(tournamentId, sessionOrder, plan!, stored, sessionOrder)
        // Distances may be stored under this number although the session isn't. They are handed
        // over as the earlier state, while the list of sessions is empty, so that the session row
        // counts as new.
        const distances = stored.distances.filter(({ DiSession }) => DiSession === sessionOrder)
        // The count of sessions is only ever raised here: adding session 4 to three makes it 4,
        // while filling a gap at 2 among five leaves it at 5.
        await db.transaction([
          ...(await sessionChanges(db, { sessions: [], distances }, added)),
          ...(await followPlaces(db, tournamentId, [[added.sessions[0]!]])),
          {
            sql: 'UPDATE Tournament SET ToNumSession = ? WHERE ToId = ? AND ToNumSession < ?',
            params: [sessionOrder, tournamentId, sessionOrder],
          },
        ])
        return { sessionOrder, name, targetsCount, disposition: 'created' }
      }, rankingLock(tournamentId))
    },
  }
}
/**
 * Derived from the factory, so a changed method also changes what the declared operations are
 * typed against.
 */
export type SessionsStore = ReturnType<typeof createSessionsStore>
