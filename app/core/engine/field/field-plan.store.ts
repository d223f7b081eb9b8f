import type { Database, Statement } from '../../db/database'
import type { EventsRow, SessionRow, TargetFacesRow, TargetsRow, TournamentDistancesRow } from '../../db/schema'
import { ZERO_DATE_TIME } from '../../db/schema/columns'
import { placeholders } from '../../db/statements'
import { badRequest, codedError } from '../../errors'
import { LOCK_BITS } from '../locks/locks'
import { assertUnlocked } from '../locks/locks.store'
import { type Change, requireSeen } from '../operations/seen'
import { rankingLock } from '../ranking/qualification-ranking.store'
import { DISTANCES } from '../ranking/ranking'
import { buildQuTargetNo, placeIn } from '../registrations/placing'
import type { PlacementAnswer, SessionPlaces } from '../registrations/registration'
import { readSessionPlaces } from '../registrations/registration-book.store'
import { distancesFor, firstDistance } from '../rules/category-distances'
import { layOut } from '../sessions/session-layout'
import { sessionsChanged } from '../sessions/session-moves'
import { LAST_TARGET } from '../sessions/session-places'
import { requireNoStagedEnds } from '../sessions/staged-ends'
import { createSettingsStore } from '../settings/settings.store'
import type { Board, BoardArcher, BoardSession, FieldChange, FoundElsewhere, SessionField } from './board'
import {
  type FaceSettings,
  FIELD_PLAN_MODULE,
  type PlaceReservation,
  parseBlocked,
  parseFaceSettings,
  withBlocked,
  withFaceSettings,
} from './field-settings'
import { isSamePlace, resolveMoves, type StoredPlace } from './moves'

/** What a competition without sessions is drawn as. */
const NO_SESSION: BoardSession = { order: 1, name: '', targets: 0, perTarget: 4, firstTarget: 1 }

async function readSessions(db: Database, tournamentId: number): Promise<BoardSession[]> {
  const rows = await db.query<SessionRow>(
    `SELECT SesOrder, SesName, SesTar4Session, SesAth4Target, SesFirstTarget
     FROM Session WHERE SesTournament = ? AND SesType = 'Q' ORDER BY SesOrder`,
    [tournamentId],
  )
  const sessions = rows.map((row) => ({
    order: row.SesOrder,
    name: row.SesName,
    targets: row.SesTar4Session,
    perTarget: row.SesAth4Target || 4,
    firstTarget: row.SesFirstTarget || 1,
  }))
  return sessions.length ? sessions : [NO_SESSION]
}

type StoredArcher = Omit<BoardArcher, 'EvDistance'>

const ARCHERS = `
  SELECT QuId, QuSession, QuTarget, UPPER(TRIM(QuLetter)) AS QuLetter, EnId, EnCode, EnName, EnFirstName,
    EnDivision, EnClass, EnSex, EnTargetFace, EnWChair, EnDoubleSpace, COALESCE(CoCode, '') AS clubCode, COALESCE(CoName, '') AS clubName
  FROM Entries JOIN Qualifications ON QuId = EnId
    LEFT JOIN Countries ON CoId = EnCountry AND CoTournament = EnTournament
  WHERE EnTournament = ? AND QuSession = ?
  ORDER BY QuTarget, QuLetter, EnFirstName, EnName, EnId`

type EventDistance = Pick<EventsRow, 'EvDistance'> & { EcDivision: string; EcClass: string }

/** Answers the first distance of a category. The finals may be shot at another one than the qualification. */
async function readDistances(db: Database, tournamentId: number) {
  const rules = await db.query<TournamentDistancesRow>(
    `SELECT TdClasses, Td1, TdDist1 FROM TournamentDistances JOIN Tournament ON ToId = TdTournament AND ToType = TdType
     WHERE TdTournament = ? ORDER BY TdClasses`,
    [tournamentId],
  )
  const events = await db.query<EventDistance>(
    `SELECT EcDivision, EcClass, EvDistance FROM EventClass
       JOIN Events ON EvCode = EcCode AND EvTournament = EcTournament AND EvTeamEvent = 0
     WHERE EcTournament = ? AND EcTeamEvent = 0 ORDER BY EvProgr, EvCode`,
    [tournamentId],
  )
  const found = new Map<string, string>()
  return ({ EnDivision, EnClass }: StoredArcher): string => {
    const key = `${EnDivision}|${EnClass}`
    const known = found.get(key)
    if (known !== undefined) return known
    const rule = distancesFor(rules, EnDivision, EnClass)
    const event = events.find(({ EcDivision, EcClass }) => EcDivision === EnDivision && EcClass === EnClass)
    const distance = String((rule && firstDistance(rule)) ?? event?.EvDistance.replace(/\s*m?\s*$/i, '') ?? '')
    found.set(key, distance)
    return distance
  }
}

async function readFaces(db: Database, tournamentId: number) {
  const targetFaces = await db.query<TargetFacesRow>('SELECT * FROM TargetFaces WHERE TfTournament = ? ORDER BY TfId', [
    tournamentId,
  ])
  const named = [...new Set(targetFaces.flatMap((face) => DISTANCES.map((distance) => face[`TfT${distance}`])))]
  const targets = await db.query<TargetsRow>(
    `SELECT * FROM Targets WHERE TarId IN (${placeholders(named)}) ORDER BY TarId`,
    named,
  )
  return { targetFaces, targets }
}

async function readPlan(db: Database, tournamentId: number, session: number): Promise<string> {
  const [row] = await db.query<{ DiTargets: string }>(
    `SELECT DiTargets FROM DistanceInformation
     WHERE DiTournament = ? AND DiSession = ? AND DiDistance = 1 AND DiType = 'Q'`,
    [tournamentId, session],
  )
  return row?.DiTargets ?? ''
}

interface Assignment {
  qualificationId?: number
  session?: number
  target?: number
  letter?: string
}

/** What is read of a session before its places change. */
interface StoredField {
  session: SessionPlaces
  archers: StoredPlace[]
}

const PLACES = `
  SELECT QuId, QuTarget, UPPER(TRIM(QuLetter)) AS QuLetter FROM Entries JOIN Qualifications ON QuId = EnId
  WHERE EnTournament = ? AND QuSession = ? ORDER BY QuId`

/** The back number of who changes places counts as not printed yet. */
const PLACE = `
  UPDATE Qualifications SET QuTarget = ?, QuLetter = ?, QuTargetNo = ?, QuBacknoPrinted = '${ZERO_DATE_TIME}',
    QuTimestamp = CURRENT_TIMESTAMP
  WHERE QuId = ?`

function placing(session: number, archers: readonly StoredPlace[]): Statement[] {
  const ids = archers.map(({ QuId }) => QuId)
  return [
    ...archers.map(({ QuId, QuTarget, QuLetter }) => ({
      sql: PLACE,
      params: [...Object.values(placeIn(session, QuTarget, QuLetter)), QuId],
    })),
    {
      sql: `UPDATE Entries SET EnTimestamp = CURRENT_TIMESTAMP, EnMainInfoUpdate = CURRENT_TIMESTAMP
        WHERE EnId IN (${placeholders(ids)})`,
      params: ids,
    },
  ]
}

/** Tells what is stored in place of what somebody saw, with the names of those who stand elsewhere than he thought. */
async function fieldChanged(db: Database, field: SessionField, ids: readonly number[]) {
  const found = await db.query<FoundElsewhere>(
    `SELECT QuId, EnFirstName, EnName, QuSession, QuTarget, QuLetter FROM Entries JOIN Qualifications ON QuId = EnId
     WHERE EnId IN (${placeholders(ids)}) ORDER BY QuTarget, QuLetter`,
    ids,
  )
  return codedError('FIELD_CHANGED', 'field.errors.changed', { status: 409, field, found })
}

/** Changes who stands where in a session, as `decide` answers to what is stored. All is written, or nothing. */
const changeField = (
  db: Database,
  tournamentId: number,
  order: number,
  bits: number,
  decide: (field: StoredField) => Omit<FieldChange, 'session'>,
): Promise<SessionField> =>
  db.exclusive(async (db) => {
    // It may have been locked since the request was let in.
    await assertUnlocked(db, tournamentId, bits)
    const session = (await readSessionPlaces(db, tournamentId)).find(({ SesOrder }) => SesOrder === order)
    if (!session) throw sessionsChanged()
    const archers = await db.query<StoredPlace>(PLACES, [tournamentId, order])
    const { moves, targets = session.SesTar4Session, was } = decide({ session, archers })

    const firstTarget = session.SesFirstTarget || 1
    const isResized = targets !== session.SesTar4Session
    if (isResized && !(targets > 0 && firstTarget + targets - 1 <= LAST_TARGET)) {
      throw badRequest('Invalid number of targets')
    }
    const next = { ...session, SesTar4Session: targets }
    const { changes, found } = resolveMoves(session, next, archers, moves)
    const field = { session: order, targets: session.SesTar4Session, archers }
    if (found.length || (isResized && (was?.targets ?? session.SesTar4Session) !== session.SesTar4Session)) {
      throw await fieldChanged(db, field, found)
    }

    const changed = new Map(changes.map((change) => [change.QuId, change]))
    const left = archers.filter(({ QuId }) => changed.has(QuId))
    const places = [...left, ...changes].map(({ QuTarget, QuLetter }) => buildQuTargetNo(order, QuTarget, QuLetter))
    await requireNoStagedEnds(db, tournamentId, places)

    const perTarget = session.SesAth4Target || 4
    await db.transaction([
      ...(isResized ? layOut(tournamentId, order, { firstTarget, targets, perTarget }) : []),
      ...(changes.length ? placing(order, changes) : []),
    ])
    return { session: order, targets, archers: archers.map((archer) => changed.get(archer.QuId) ?? archer) }
  }, rankingLock(tournamentId))

/** Who stands where on the field of a competition, and what is kept free there. */
export function createFieldPlanStore(db: Database) {
  async function readSettings(db: Database, tournamentId: number) {
    const { blocked, faces } = await createSettingsStore(db, FIELD_PLAN_MODULE, tournamentId).getAllSettings()
    return { blocked: parseBlocked(blocked), faces: parseFaceSettings(faces) }
  }

  return {
    load: (tournamentId: number) => readSettings(db, tournamentId),

    /** Reserves a place, or frees it. */
    async setBlocked(tournamentId: number, { session = 0, target = 0, letter = '', label }: Partial<PlaceReservation>) {
      const blocked = await db.exclusive(async (db) => {
        await assertUnlocked(db, tournamentId, LOCK_BITS.participant)
        const stored = await readSettings(db, tournamentId)
        const next = withBlocked(stored.blocked, { session, target, letter, label })
        await createSettingsStore(db, FIELD_PLAN_MODULE, tournamentId).setSetting('blocked', JSON.stringify(next))
        return next
      }, rankingLock(tournamentId))
      return { blocked }
    },

    /** With `was`, only the numbers that are given change; without it, they take the place of all. */
    async setFaceSettings(tournamentId: number, { was, ...given }: Change<Partial<FaceSettings>>) {
      const faces = await db.exclusive(async (db) => {
        const stored = (await readSettings(db, tournamentId)).faces
        requireSeen(stored, { ...given, was })
        const next = was ? withFaceSettings(stored, given) : parseFaceSettings(given)
        await createSettingsStore(db, FIELD_PLAN_MODULE, tournamentId).setSetting('faces', JSON.stringify(next))
        return next
      }, rankingLock(tournamentId))
      return { faces }
    },

    /** A session as it is drawn, the first one where none is named. */
    board: (tournamentId: number, { session: asked }: { session?: number } = {}): Promise<Board> =>
      db.exclusive(async (db) => {
        const sessions = await readSessions(db, tournamentId)
        const session = asked ?? sessions[0]!.order
        const archers = await db.query<StoredArcher>(ARCHERS, [tournamentId, session])
        const distanceOf = await readDistances(db, tournamentId)
        return {
          session,
          sessions,
          archers: archers.map((archer) => ({ ...archer, EvDistance: distanceOf(archer) })),
          ...(await readFaces(db, tournamentId)),
          ...(await readSettings(db, tournamentId)),
          diTargets: await readPlan(db, tournamentId, session),
        }
      }),

    /** Places one archer, or takes his place from him. Whoever stands there gives it up. */
    async assign(
      tournamentId: number,
      { qualificationId = 0, session = 0, target = 0, letter = '' }: Assignment,
    ): Promise<{ result: PlacementAnswer }> {
      await changeField(db, tournamentId, session, LOCK_BITS.participant, ({ archers }) => {
        const archer = archers.find(({ QuId }) => QuId === qualificationId)
        if (!archer) throw badRequest('Invalid place')
        const place = { QuTarget: target, QuLetter: letter.toUpperCase() }
        const occupants = archers.filter((other) => target && other !== archer && isSamePlace(other, place))
        return {
          moves: [
            { ...place, QuId: archer.QuId, was: archer },
            ...occupants.map((occupant) => ({ QuId: occupant.QuId, QuTarget: 0, QuLetter: '', was: occupant })),
          ],
        }
      })
      return { result: [{ QuId: qualificationId, updated: true, error: null }] }
    },

    /** Moves archers on the field of a session, all or none. */
    placeArchers(tournamentId: number, { session, ...change }: FieldChange): Promise<SessionField> {
      const { participant, tournamentData } = LOCK_BITS
      const bits = change.targets === undefined ? participant : participant | tournamentData
      return changeField(db, tournamentId, session, bits, () => change)
    },
  }
}
export type FieldPlanStore = ReturnType<typeof createFieldPlanStore>
