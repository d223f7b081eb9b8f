/*
 * Reads and changes the registrations of a competition. Lists and cards are read under
 * `db.exclusive` and shaped by `rosterOf` and `archerCard`. Changes to registrations go through
 * `changeRegistrations`, which hands a callback the competition's book; the callback checks what
 * the caller had seen, alters the book, and refuses by throwing. The choice about publication does
 * not touch the book: it is written in a transaction of its own under the ranking lock. Within a
 * callback the order counts: first compare with `was`, then change, and mend the flags of
 * participation last.
 */
import type { Database } from '../../db/database'
import { folded } from '../../db/folded'
import { notFound } from '../../errors'
import { readLicences } from '../archers/licences'
import type { KnownBrackets } from '../operations/known-brackets'
import { type Change, requireSeen } from '../operations/seen'
import { readNamedOnline } from '../publication/online-places.store'
import { rankingLock } from '../ranking/qualification-ranking.store'
import { requireTournament } from '../tournaments/tournament-details'
import { archerCard } from './archer-card'
import { formerCodesOf } from './entry-privacy'
import { formerChoice, publicationChoice, readOppositions } from './entry-privacy.store'
import { getParticipationFlags } from './participation-flags'
import { place } from './placing'
import { isInPlayedBracket } from './played-brackets'
import { register } from './registering'
import {
  ENTRY_COLUMNS,
  type PlacementAnswer,
  type PlacementChange,
  type Registration,
  type RegistrationChange,
  type RosterRow,
} from './registration'
import type { RegistrationBook } from './registration-book'
import {
  normalizeParticipationFlags,
  registrationError,
  removeRegistration,
  requireRegistration,
} from './registration-book'
import {
  changeRegistrations,
  PLACES,
  readCategoryRules,
  readSessionPlaces,
  WITH_PLACES,
} from './registration-book.store'
import { rosterOf } from './roster'
import type { SeenArchers } from './seen-archers'

interface RosterQuestion {
  /** Leaves out what the system's own screens do without. */
  brief?: boolean
  /** Lists one archer alone, such as the one who was just changed. */
  archerCode?: string
}

/**
 * The club, the face label and the place columns are added by the query itself, so a brief row has
 * them too.
 */
const BRIEF = ENTRY_COLUMNS.join(', ')
/** Other programs know the club by the names of the licence base, too. */
const WHOLE = `Entries.*, Qualifications.*, COALESCE(CoCode, '') AS LueCountry, COALESCE(CoName, '') AS LueCoShort,
  COALESCE(CoNameComplete, '') AS LueCoDescr`

/**
 * The left joins keep archers without a club or a face of their own, for whom `COALESCE` gives
 * empty strings. A code is bound twice, once as typed and once folded, to meet the trimmed
 * upper-case form: '0123456a' finds '0123456A'. The placeholders and the list of parameters depend
 * on the same condition and must change together.
 */
const readRoster = (db: Database, tournamentId: number, { brief, archerCode }: RosterQuestion) =>
  db.query<RosterRow>(
    `SELECT ${brief ? BRIEF : WHOLE}, ${PLACES}, EnId AS QuId, COALESCE(CoCode, '') AS clubCode, COALESCE(CoName, '') AS clubShortName,
       COALESCE(CoNameComplete, '') AS clubName, COALESCE(TfName, '') AS targetFaceLabel
     FROM ${WITH_PLACES}
       LEFT JOIN Countries ON CoId = EnCountry AND CoTournament = EnTournament
       LEFT JOIN TargetFaces ON TfId = EnTargetFace AND TfTournament = EnTournament
     WHERE EnTournament = ? ${archerCode ? 'AND (EnCode = ? OR UPPER(TRIM(EnCode)) = ?)' : ''} ORDER BY QuSession, EnId`,
    archerCode ? [tournamentId, archerCode, folded(archerCode)] : [tournamentId],
  )

interface Removal extends KnownBrackets {
  autoNormalizeParticipationFlags?: boolean
  /** What was seen of it, such as the score: somebody may have shot meanwhile. */
  was?: Partial<Registration>
}

/**
 * Only the registration is needed to find the archer and the category. A `tournamentId` is a
 * cross-check.
 */
interface FlagsRepair extends KnownBrackets {
  tournamentId?: number
  qualificationId: number
  was?: SeenArchers
}

const missing = 'registrations.errors.missingQualificationAssignment'

/** The competition of a registration, which must be the named one where there is one. */
async function tournamentOf(db: Database, entryId: number, named?: number): Promise<number> {
  // The competition has to be known before its book can be opened, so this read comes ahead of
  // `changeRegistrations`. The registration may be gone by the time the callback runs, which is
  // why the callbacks look it up again.
  const [entry] = await db.query<{ EnTournament: number }>('SELECT EnTournament FROM Entries WHERE EnId = ?', [entryId])
  // An entry of competition 1 asked for under competition 2 is refused just like an unknown id.
  // Without a name, or with 0, the entry alone decides.
  if (!entry || (named && named !== entry.EnTournament)) throw notFound(missing)
  return entry.EnTournament
}

/** What stands of a registration, by the names under which it is changed. */
const valuesOf = (registration: Registration) => ({
  session: registration.QuSession,
  divisionCode: registration.EnDivision,
  ageClassCode: registration.EnAgeClass,
  classCode: registration.EnClass,
  subClassCode: registration.EnSubClass,
  targetFaceId: registration.EnTargetFace,
  targetNo: registration.QuTarget,
  targetLetter: registration.QuLetter,
  ...getParticipationFlags(registration),
})

/** Who shoots in which session of a competition, in which category and on which place. */
export function createRegistrationsStore(db: Database) {
  return {
    // The inner `db` hides the outer one, so the sessions and the archers are both read through
    // the handle that `exclusive` passes in.
    getRegistrations: (tournamentId: number, question: RosterQuestion = {}) =>
      db.exclusive(async (db) => {
        const sessions = await readSessionPlaces(db, tournamentId)
        return rosterOf(sessions, await readRoster(db, tournamentId, question))
      }),

    /** One archer, be he registered or only known to the licence base. */
    getArcher: (tournamentId: number, archerCode: string) =>
      db.exclusive(async (db) => {
        const { ToWhenFrom } = await requireTournament(db, tournamentId)
        const entries = await readRoster(db, tournamentId, { archerCode })
        const { optedOut, formerOpponents } = await readOppositions(db, tournamentId)
        // The card also has to work for somebody with no entry here. His opposition can then come
        // only from `formerOpponents`, and the search for his name online gets the code with empty
        // names. With several entries, one that opted out is enough.
        return archerCard({
          archerCode,
          entries,
          licence: (await readLicences(db, [archerCode])).get(folded(archerCode)),
          rules: await readCategoryRules(db, tournamentId),
          subClasses: await db.query<{ code: string; label: string }>(
            `SELECT ScId AS code, ScDescription AS label FROM SubClass
             WHERE ScTournament = ? ORDER BY ScViewOrder, ScId`,
            [tournamentId],
          ),
          tournamentDate: ToWhenFrom,
          publicationOptOut: entries.some(({ EnId }) => optedOut.has(EnId)) || formerOpponents.has(folded(archerCode)),
          namedOnline: await readNamedOnline(
            db,
            tournamentId,
            entries[0] ?? { EnCode: archerCode, EnFirstName: '', EnName: '' },
          ),
        })
      }),

    /** Registers an archer in a session and gives him a place, or changes his registration there. */
    async upsertRegistration({ was, takenBack, ...input }: RegistrationChange) {
      const { tournamentId, archerCode, qualificationId, autoNormalizeParticipationFlags = true } = input
      const { registration, normalized } = await changeRegistrations(
        db,
        tournamentId,
        (book) => {
          // The comparison comes before `register`, which works on the same book: afterwards the
          // new values could be mistaken for those that the caller should have seen. `valuesOf`
          // translates the columns into the names of the input. Without a `qualificationId` there
          // is no such comparison.
          if (qualificationId) requireSeen(valuesOf(requireRegistration(book, qualificationId)), { ...input, was })
          const registration = register(book, input)
          const { session: QuSession, targetNo: QuTarget, targetLetter: QuLetter } = input
          // An absent target leaves the place alone, while 0 is passed on and gives it up. No
          // permission to replace is passed, so an occupied place is refused, and the error keeps
          // the registration from being written as well.
          if (QuTarget !== undefined) place(book, registration, { QuSession, QuTarget, QuLetter })
          // This follows `register` because the category decides which of the archer's shoots are
          // compared.
          const normalized = autoNormalizeParticipationFlags ? normalizeParticipationFlags(book, registration) : 0
          return { registration, normalized }
        },
        { archerCodes: [archerCode], takenBack },
      )
      // Both ids are the same number, as a qualification has the id of its entry.
      return { ok: true, entryId: registration.EnId, qualificationId: registration.EnId, normalized }
    },

    /** Gives an archer a place, or takes it from him. */
    async updateTargetAssignment(
      tournamentId: number,
      qualificationId: number,
      change: PlacementChange,
    ): Promise<PlacementAnswer> {
      // The two names for replacing are split off, so that `placement` holds columns alone and can
      // be compared with the registration without `valuesOf`.
      const { was, replaceExisting, forceReplace, ...placement } = change
      await changeRegistrations(db, tournamentId, (book) => {
        const registration = requireRegistration(book, qualificationId)
        requireSeen(registration, { ...placement, was })
        place(book, registration, placement, replaceExisting || forceReplace)
      })
      return [{ QuId: qualificationId, updated: true, error: null }]
    },

    /** Takes an archer out of a session, with what was shot there. */
    async removeArcherFromSession(
      qualificationId: number,
      { autoNormalizeParticipationFlags = true, was, takenBack }: Removal = {},
    ) {
      const tournamentId = await tournamentOf(db, qualificationId)
      const remove = async (book: RegistrationBook, db: Database) => {
        const registration = book.registrations.find(({ EnId }) => EnId === qualificationId)
        // Somebody else has taken it away meanwhile.
        if (!registration) throw notFound(missing)
        // A removal brings no new values, so `was` stands alone here. A score entered since the
        // caller looked can thus stop it.
        requireSeen<Partial<Registration>>(registration, { was })
        // Checked inside the callback and with its own `db`, so that the answer belongs to the
        // same step as the removal.
        if (await isInPlayedBracket(db, qualificationId)) throw registrationError('inBracket')
        removeRegistration(book, registration)
        // The removed registration still tells the archer and the category. If his shoot in
        // session 1 goes, the one in session 2 becomes the first and takes over the flags.
        return autoNormalizeParticipationFlags ? normalizeParticipationFlags(book, registration) : 0
      }
      const normalized = await changeRegistrations(db, tournamentId, remove, { takenBack })
      return { ok: true, id: qualificationId, removed: true, normalized }
    },

    /** Keeps whether an archer opposes the publication of results, for all his sessions. */
    async setPublicationOptOut(
      tournamentId: number,
      archerCode: string,
      { publicationOptOut, was }: Change<{ publicationOptOut: boolean }>,
    ) {
      // Whoever registers him once more takes the choice over.
      return db.exclusive(async (db) => {
        // Reads all his sessions, since the choice belongs to the person. Reading, comparing and
        // writing happen under one ranking lock.
        const entries = await readRoster(db, tournamentId, { archerCode, brief: true })
        if (!entries.length) throw notFound(missing)
        const { optedOut, formerOpponents } = await readOppositions(db, tournamentId)
        const stored = { publicationOptOut: entries.some(({ EnId }) => optedOut.has(EnId)) }
        requireSeen(stored, { publicationOptOut, was })
        // One transaction writes the choice to every entry along with the statements for his
        // former codes, so a failure cannot leave his sessions with different choices.
        await db.transaction([
          ...entries.map(({ EnId }) => publicationChoice(db, tournamentId, EnId, publicationOptOut)),
          ...formerCodesOf(formerOpponents, entries[0]!).map((code) => formerChoice(db, tournamentId, code)),
        ])
        // Read after the write and still under the lock, so that the caller learns where results
        // online name him.
        return { publicationOptOut, namedOnline: await readNamedOnline(db, tournamentId, entries[0]!) }
      }, rankingLock(tournamentId))
    },

    /** Gives the flags of participation to an archer's first shoot of a category. */
    async recalculateParticipationFlags(asked: FlagsRepair) {
      const { qualificationId, was, takenBack } = asked
      const tournamentId = await tournamentOf(db, qualificationId, asked.tournamentId)
      // `requireRegistration` runs on the opened book, so a registration removed since
      // `tournamentOf` is refused here.
      const mend = (book: RegistrationBook) =>
        normalizeParticipationFlags(book, requireRegistration(book, qualificationId))
      // Here `was` covers several registrations of the archer, so it goes to `changeRegistrations`
      // instead of being compared in the callback.
      const normalized = await changeRegistrations(db, tournamentId, mend, { was, takenBack })
      return { ok: true, normalized }
    },
  }
}
/**
 * Derived from the returned object, so a changed method reaches the declared operations through
 * this type.
 */
export type RegistrationsStore = ReturnType<typeof createRegistrationsStore>
