import { groupBy } from '../../collections'
import type { Database } from '../../db/database'
import { folded } from '../../db/folded'
import { rowOf } from '../../db/rows'
import { Qualifications } from '../../db/schema/qualification'
import { notFound } from '../../errors'
import { readLicences } from '../archers/licences'
import { LOCK_BITS } from '../locks/lock-bits'
import { isBlocked, lockedError } from '../locks/locks'
import { requireSeen } from '../operations/seen'
import { rankingLock, recomputeQualificationRanking } from '../ranking/qualification-ranking.store'
import { requireNoStagedEnds } from '../sessions/staged-ends'
import type { CategoryRules, ClassRule, DivisionRule, FaceRule } from './eligibility'
import { readOppositions } from './entry-privacy.store'
import { ENTRY_COLUMNS, PLACE_COLUMNS, type Registration, SCORE_COLUMNS, type SessionPlaces } from './registration'
import type { Club, RegistrationBook } from './registration-book'
import { writeRegistrationBook } from './registration-book.writer'
import { type SeenArchers, seenArchers } from './seen-archers'

export const readSessionPlaces = (db: Database, tournamentId: number) =>
  db.query<SessionPlaces>(
    `SELECT SesOrder, SesName, SesTar4Session, SesAth4Target, SesFirstTarget
     FROM Session WHERE SesTournament = ? AND SesType = 'Q' ORDER BY SesOrder`,
    [tournamentId],
  )

/** The choices that a competition's rules leave, in the order in which they are offered. */
export async function readCategoryRules(db: Database, tournamentId: number): Promise<CategoryRules> {
  const read = <Rule>(sql: string) => db.query<Rule>(sql, [tournamentId])
  return {
    classes: await read<ClassRule>(
      `SELECT ClId, ClDescription, ClSex, ClAgeFrom, ClAgeTo, ClValidClass, ClDivisionsAllowed
       FROM Classes WHERE ClTournament = ? ORDER BY ClViewOrder, ClId`,
    ),
    divisions: await read<DivisionRule>(
      'SELECT DivId, DivDescription FROM Divisions WHERE DivTournament = ? AND DivAthlete = 1 ORDER BY DivViewOrder, DivId',
    ),
    targetFaces: await read<FaceRule>(
      `SELECT TfId, TfName, TfClasses, TfRegExp, TfDefault
       FROM TargetFaces WHERE TfTournament = ? ORDER BY TfDefault DESC, TfId`,
    ),
  }
}

const UNPLACED = rowOf(Qualifications, {})

/** Where entries stand in the qualification. Whoever was in a session that was deleted has no row there any more. */
export const WITH_PLACES = 'Entries LEFT JOIN Qualifications ON QuId = EnId'
export const PLACES = [...PLACE_COLUMNS, ...SCORE_COLUMNS]
  .map((column) => `COALESCE(${column}, ${UNPLACED[column] === '' ? "''" : 0}) AS ${column}`)
  .join(', ')

/** A competition's registrations as they are stored, with the licences of those who may be registered now. */
export async function readRegistrationBook(
  db: Database,
  tournamentId: number,
  archerCodes: readonly string[] = [],
): Promise<RegistrationBook> {
  const registrations = await db.query<Registration>(
    `SELECT ${ENTRY_COLUMNS.join(', ')}, ${PLACES} FROM ${WITH_PLACES} WHERE EnTournament = ? ORDER BY EnId`,
    [tournamentId],
  )
  return {
    ...(await readCategoryRules(db, tournamentId)),
    tournamentId,
    sessions: await readSessionPlaces(db, tournamentId),
    clubs: await db.query<Club>(
      'SELECT CoId, CoCode, CoName, CoNameComplete, CoIocCode FROM Countries WHERE CoTournament = ? ORDER BY CoId',
      [tournamentId],
    ),
    registrations,
    archers: groupBy(registrations, ({ EnCode }) => folded(EnCode)),
    licences: await readLicences(db, archerCodes),
    ...(await readOppositions(db, tournamentId)),
  }
}

const hasShot = ({ QuScore, QuHits, QuIrmType }: Registration) => Boolean(QuScore || QuHits || QuIrmType)

/** The places that somebody has left or taken. */
function changedPlaces(before: ReadonlyMap<number, Registration>, registrations: readonly Registration[]) {
  const now = new Map(registrations.map((registration) => [registration.EnId, registration]))
  const ids = [...new Set([...before.keys(), ...now.keys()])]
  return ids.flatMap((id) => {
    const [former = '', next = ''] = [before.get(id)?.QuTargetNo, now.get(id)?.QuTargetNo]
    return former === next ? [] : [former, next].filter(Boolean)
  })
}

interface ChangeOptions {
  /** The archers who may be new, whose licences are read. */
  archerCodes?: readonly string[]
  /** With it, nothing is taken back that others have changed since. */
  was?: SeenArchers
  /** The drawn brackets that whoever asks gives up; without it, nobody is asked. */
  takenBack?: readonly string[]
}

/**
 * Changes a competition's registrations: `change` gets them as they are stored, and may change all that is in the book.
 * All is written, or nothing, and nobody else registers, places or scores anybody meanwhile. Where somebody has shot,
 * the ranks follow.
 */
export const changeRegistrations = <Result>(
  db: Database,
  tournamentId: number,
  change: (book: RegistrationBook, db: Database) => Result | Promise<Result>,
  { archerCodes, was, takenBack }: ChangeOptions = {},
): Promise<Result> =>
  db.exclusive(async (db) => {
    const [tournament] = await db.query<{ ToBlock: number; now: string }>(
      'SELECT ToBlock, CURRENT_TIMESTAMP AS now FROM Tournament WHERE ToId = ?',
      [tournamentId],
    )
    if (!tournament) throw notFound('Tournament not found')
    // It may have been locked since the request was let in.
    if (isBlocked(tournament.ToBlock, LOCK_BITS.participant)) throw lockedError(LOCK_BITS.participant)

    const book = await readRegistrationBook(db, tournamentId, archerCodes)
    const before = {
      registrations: new Map(book.registrations.map((registration) => [registration.EnId, { ...registration }])),
      clubs: new Map(book.clubs.map((club) => [club, club.CoCode])),
      optedOut: new Set(book.optedOut),
      formerOpponents: new Map(book.formerOpponents),
    }
    const result = await change(book, db)
    if (was?.archers) {
      requireSeen<SeenArchers>(seenArchers([...before.registrations.values()]), {
        ...seenArchers(book.registrations),
        was,
      })
    }
    await requireNoStagedEnds(db, tournamentId, changedPlaces(before.registrations, book.registrations))
    const isRanked = await writeRegistrationBook(db, book, before, tournament.now)
    const follow = isRanked && [...before.registrations.values()].some(hasShot)
    if (follow) await recomputeQualificationRanking(db, tournamentId, takenBack)
    return result
  }, rankingLock(tournamentId))
