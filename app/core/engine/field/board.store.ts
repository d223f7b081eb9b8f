/*
 * Reads the database rows of one session and assembles them into a `Board`. `readBoard` settles
 * the session first, because archers, distances and the plan are all looked up by its number,
 * while faces and settings belong to the whole competition. Distances are not stored with the
 * archers: `readDistances` loads the rules and events once and answers a function that works them
 * out for each category.
 */
import type { Database } from '../../db/database'
import type { EventsRow, TargetFacesRow, TargetsRow, TournamentDistancesRow, TournamentRow } from '../../db/schema'
import { placeholders } from '../../db/statements'
import { DISTANCES } from '../ranking/distances'
import { readShotDistances } from '../ranking/distances.store'
import { readSessionPlaces } from '../registrations/registration-book.store'
import { distancesFor, metresOf } from '../rules/category-distances'
import { createSettingsStore } from '../settings/settings.store'
import type { Board, BoardArcher, BoardSession } from './board'
import { isOnCourse } from './courses'
import { FIELD_PLAN_MODULE, parseBlocked, parseFaceSettings } from './field-settings'

/** What a competition without sessions is drawn as. */
const NO_SESSION: BoardSession = { order: 1, name: '', targets: 0, perTarget: 4, firstTarget: 1 }

async function readSessions(db: Database, tournamentId: number): Promise<BoardSession[]> {
  // A 0 counts as unset, hence `||` and not `??`: four archers on a target, and numbers from 1.
  const sessions = (await readSessionPlaces(db, tournamentId)).map((row) => ({
    order: row.SesOrder,
    name: row.SesName,
    targets: row.SesTar4Session,
    perTarget: row.SesAth4Target || 4,
    firstTarget: row.SesFirstTarget || 1,
  }))
  // The list is never empty, which `readBoard` relies on when it takes the first session.
  return sessions.length ? sessions : [NO_SESSION]
}

type Distances = Pick<BoardArcher, 'EvDistance' | 'furtherDistances'>
type StoredArcher = Omit<BoardArcher, keyof Distances>

/**
 * Withdrawn archers come along, so whoever places them has to filter by `EnStatus`. The left join
 * keeps those without a club, whose code and name become empty strings. Letters are trimmed and
 * put in capitals, so that ` a` and `A` are one place.
 */
const ARCHERS = `
  SELECT QuId, QuSession, QuTarget, UPPER(TRIM(QuLetter)) AS QuLetter, EnId, EnCode, EnName, EnFirstName,
    EnDivision, EnClass, EnSex, EnStatus, EnTargetFace, EnWChair, EnDoubleSpace,
    COALESCE(CoCode, '') AS clubCode, COALESCE(CoName, '') AS clubName, (QuScore > 0 OR QuHits > 0) AS isShot
  FROM Entries JOIN Qualifications ON QuId = EnId
    LEFT JOIN Countries ON CoId = EnCountry AND CoTournament = EnTournament
  WHERE EnTournament = ? AND QuSession = ?
  ORDER BY QuTarget, QuLetter, EnFirstName, EnName, EnId`

type EventDistance = Pick<EventsRow, 'EvDistance'> & { EcDivision: string; EcClass: string }

/** Answers the distances of a category. The finals may be shot at another one than the qualification. */
async function readDistances(db: Database, tournamentId: number, session: number) {
  // The highest distance that the session shoots decides how many follow the first: with 3,
  // `further` holds the second and the third. Without rows the 1 in `Math.max` leaves it empty.
  const shot = (await readShotDistances(db, tournamentId)).filter(({ DiSession }) => DiSession === session)
  const [, ...further] = DISTANCES.slice(0, Math.max(1, ...shot.map(({ DiDistance }) => DiDistance)))
  // The join on `ToType` drops distances that were entered for another type of competition than
  // the present one.
  const rules = await db.query<TournamentDistancesRow>(
    `SELECT TournamentDistances.* FROM TournamentDistances JOIN Tournament ON ToId = TdTournament AND ToType = TdType
     WHERE TdTournament = ? ORDER BY TdClasses`,
    [tournamentId],
  )
  // Individual events only. The order matters, since `find` below takes the first event of a
  // category where it belongs to several.
  const events = await db.query<EventDistance>(
    `SELECT EcDivision, EcClass, EvDistance FROM EventClass
       JOIN Events ON EvCode = EcCode AND EvTournament = EcTournament AND EvTeamEvent = 0
     WHERE EcTournament = ? AND EcTeamEvent = 0 ORDER BY EvProgr, EvCode`,
    [tournamentId],
  )
  // Many archers share a category, so each is worked out once. They then also share one
  // `furtherDistances` array, which must not be changed in place.
  const found = new Map<string, Distances>()
  return ({ EnDivision, EnClass }: StoredArcher): Distances => {
    const key = `${EnDivision}|${EnClass}`
    const known = found.get(key)
    if (known) return known
    const rule = distancesFor(rules, EnDivision, EnClass)
    const event = events.find(({ EcDivision, EcClass }) => EcDivision === EnDivision && EcClass === EnClass)
    // The rules go before the event, whose `70 m` is cut to `70`; with neither, the distance is
    // empty. The event stands in for the first distance alone, so later ones stay empty without a
    // rule.
    const distances = {
      EvDistance: String((rule && metresOf(rule, 1)) ?? event?.EvDistance.replace(/\s*m?\s*$/i, '') ?? ''),
      furtherDistances: further.map((distance) => String((rule && metresOf(rule, distance)) ?? '')),
    }
    found.set(key, distances)
    return distances
  }
}

async function readFaces(db: Database, tournamentId: number) {
  const targetFaces = await db.query<TargetFacesRow>('SELECT * FROM TargetFaces WHERE TfTournament = ? ORDER BY TfId', [
    tournamentId,
  ])
  // A face may name another target type at each distance, so those of all distances are gathered,
  // without duplicates, before the targets are read.
  const named = [...new Set(targetFaces.flatMap((face) => DISTANCES.map((distance) => face[`TfT${distance}`])))]
  const targets = await db.query<TargetsRow>(
    `SELECT * FROM Targets WHERE TarId IN (${placeholders(named)}) ORDER BY TarId`,
    named,
  )
  return { targetFaces, targets }
}

async function readPlan(db: Database, tournamentId: number, session: number): Promise<string> {
  // The plan is looked up in the row of the session's first distance; where that is absent, it is
  // an empty string.
  const [row] = await db.query<{ DiTargets: string }>(
    `SELECT DiTargets FROM DistanceInformation
     WHERE DiTournament = ? AND DiSession = ? AND DiDistance = 1 AND DiType = 'Q'`,
    [tournamentId, session],
  )
  return row?.DiTargets ?? ''
}

/** The reserved places of a competition, and how many faces it orders. */
export async function readFieldSettings(db: Database, tournamentId: number) {
  const { blocked, faces } = await createSettingsStore(db, FIELD_PLAN_MODULE, tournamentId).getAllSettings()
  return { blocked: parseBlocked(blocked), faces: parseFaceSettings(faces) }
}

/** A session as it is drawn, the first one where none is named. */
export const readBoard = (db: Database, tournamentId: number, asked?: number): Promise<Board> =>
  db.exclusive(async (db) => {
    const sessions = await readSessions(db, tournamentId)
    // `??` falls back only where no session was given. A number that is not among the sessions is
    // kept as it is.
    const session = asked ?? sessions[0]!.order
    const archers = await db.query<StoredArcher>(ARCHERS, [tournamentId, session])
    const distancesOf = await readDistances(db, tournamentId, session)
    const [tournament] = await db.query<Pick<TournamentRow, 'ToCategory'>>(
      'SELECT ToCategory FROM Tournament WHERE ToId = ?',
      [tournamentId],
    )
    // Each archer gets the distances of his category here, which completes a `StoredArcher` to a
    // `BoardArcher`.
    return {
      session,
      sessions,
      isOnCourse: isOnCourse(tournament),
      archers: archers.map((archer) => ({ ...archer, ...distancesOf(archer) })),
      ...(await readFaces(db, tournamentId)),
      ...(await readFieldSettings(db, tournamentId)),
      diTargets: await readPlan(db, tournamentId, session),
    }
  })
