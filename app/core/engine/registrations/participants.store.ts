/*
 * Reads and changes what is kept of a competition's archers and clubs. Changes to archers run as
 * callbacks of changeRegistrations, which hands in the registration book; the callbacks alter its
 * registrations in place. Saving details, status or finals first calls requireSeen, which holds
 * the stored values against those that the caller saw before. Bulk changes are planned by
 * planBulkChange, and the preview uses the same plan without applying it. Clubs are written
 * straight to their table under the ranking lock, and the checks against licences and categories
 * only read.
 */
import { dayOf, isRealDay } from '../../days'
import type { Database } from '../../db/database'
import { folded } from '../../db/folded'
import { type CountriesRow, type EntriesRow, ZERO_DATE } from '../../db/schema'
import { type RowValues, updateRows } from '../../db/statements'
import { notFound } from '../../errors'
import { readLicenceRows } from '../archers/licences'
import { clubOnCards, withoutMarksOf } from '../badges/people.store'
import { archerName, placeLabel } from '../names'
import type { KnownBrackets } from '../operations/known-brackets'
import { type Change, requireSeen } from '../operations/seen'
import { rankingLock } from '../ranking/qualification-ranking.store'
import { isSameCode } from '../rules/codes'
import { requireTournament } from '../tournaments/tournament-details'
import { type BulkChange, planBulkChange, selectArchers } from './bulk-changes'
import { entryDetails } from './entry-details'
import { extraStatements, extrasIn, readExtras } from './extra-facts'
import { type CheckedEntry, compareWithLicences } from './licence-checks'
import {
  type DetailsChange,
  isRefusal,
  type ParticipantClub,
  type ParticipantDetails,
  refusal,
  requireStatus,
} from './participants'
import type { Registration } from './registration'
import { findOrAddClub, type RegistrationBook } from './registration-book'
import { changeRegistrations, PLACES, readRegistrationBook, WITH_PLACES } from './registration-book.store'
import type { CheckedRegistration } from './registration-checks'
import { normalizeDisplayText } from './stored-texts'

type StoredDetails = Parameters<typeof entryDetails.valuesOf>[0] &
  Pick<EntriesRow, 'EnDob' | 'EnCtrlCode'> &
  Record<'club' | 'club2' | 'club3', string | null>

/**
 * Serves both as the answer to a read and, within saveDetails, as the state that a change is
 * compared with.
 */
async function readDetails(
  db: Database,
  tournamentId: number,
  enId: number,
): Promise<ParticipantDetails & { enId: number }> {
  // The joins are outer ones, so an entry whose club is 0 or lacks a row still comes back, with
  // null for the code.
  const [entry] = await db.query<StoredDetails>(
    `SELECT ${Object.values(entryDetails.columns).join(', ')}, EnDob, EnCtrlCode, own.CoCode AS club,
       second.CoCode AS club2, third.CoCode AS club3
     FROM Entries
       LEFT JOIN Countries AS own ON own.CoId = EnCountry AND own.CoTournament = EnTournament
       LEFT JOIN Countries AS second ON second.CoId = EnCountry2 AND second.CoTournament = EnTournament
       LEFT JOIN Countries AS third ON third.CoId = EnCountry3 AND third.CoTournament = EnTournament
     WHERE EnId = ? AND EnTournament = ?`,
    [enId, tournamentId],
  )
  if (!entry) throw notFound('Entry not found')
  const extraOf = extrasIn(await readExtras(db, tournamentId, enId))
  // The birth date falls back to EnCtrlCode where EnDob holds no day, and to an empty string where
  // neither does.
  return {
    enId,
    ...entryDetails.valuesOf(entry),
    birthDate: dayOf(entry.EnDob) ?? dayOf(entry.EnCtrlCode) ?? '',
    club: entry.club?.trim() ?? '',
    club2: entry.club2?.trim() ?? '',
    club3: entry.club3?.trim() ?? '',
    email: extraOf(enId, 'email'),
    localBib: extraOf(enId, 'localBib'),
  }
}

/** The values without those that are left out. */
const given = <Values extends object>(values: Values) =>
  Object.fromEntries(Object.entries(values).filter(([, value]) => value !== undefined)) as Values & RowValues

/** The id of the club with that code; an empty code stands for none. */
function clubId(clubs: readonly Pick<CountriesRow, 'CoId' | 'CoCode'>[], code: string): number {
  // Must come before the search: 0 is what an entry or a club stores for none, and a blank code is
  // no error.
  if (!code.trim()) return 0
  const club = clubs.find(({ CoCode }) => isSameCode(CoCode, code))
  if (!club) throw refusal('CLUB_UNKNOWN')
  return club.CoId
}

/** What the given details come to in the columns of an entry. */
function entryChanges(book: RegistrationBook, details: DetailsChange): Partial<Registration> {
  // Fields left out add no column, so they stay as stored, whereas an empty string clears. Status
  // and day are checked before anything is looked up or added.
  const { clubs } = book
  const { status, lastName, firstName, birthDate, club, clubName, club2, club3 } = details
  if (status !== undefined) requireStatus(status)
  if (birthDate && !isRealDay(birthDate)) throw refusal('BAD_DAY')
  // A function, so that a club is looked up or added only if `club` was given, which is also what
  // makes `club!` hold. An empty code with a name goes to clubId and gives 0.
  const ownClub = () =>
    club && clubName ? findOrAddClub(book, club, { name: clubName, shortName: clubName }) : clubId(clubs, club!)
  // The birth date goes to both columns because readDetails falls back to EnCtrlCode: if clearing
  // touched EnDob alone, the old day would show up again.
  return {
    ...entryDetails.changesOf(details),
    ...(lastName !== undefined && { EnFirstName: normalizeDisplayText(lastName) }),
    ...(firstName !== undefined && { EnName: normalizeDisplayText(firstName) }),
    ...(birthDate !== undefined && { EnDob: birthDate || ZERO_DATE, EnCtrlCode: birthDate }),
    ...(club !== undefined && { EnCountry: ownClub() }),
    ...(club2 !== undefined && { EnCountry2: clubId(clubs, club2) }),
    ...(club3 !== undefined && { EnCountry3: clubId(clubs, club3) }),
  }
}

type ClubChange = Change<Partial<Pick<ParticipantClub, 'name' | 'nameComplete' | 'parent1' | 'parent2'>>>

type ListedClub = Pick<CountriesRow, 'CoId' | 'CoCode' | 'CoName' | 'CoNameComplete' | 'CoParent1' | 'CoParent2'> & {
  archers: number
}

/**
 * Counts the entries that have the club as their own; those that name it as second or third club
 * are left out.
 */
const readClubs = (db: Database, tournamentId: number) =>
  db.query<ListedClub>(
    `SELECT CoId, CoCode, CoName, CoNameComplete, CoParent1, CoParent2,
       (SELECT COUNT(*) FROM Entries WHERE EnTournament = CoTournament AND EnCountry = CoId) AS archers
     FROM Countries WHERE CoTournament = ? ORDER BY CoCode`,
    [tournamentId],
  )

function clubRecords(clubs: readonly ListedClub[]): ParticipantClub[] {
  // Parents are stored as ids but shown as codes. An id of 0, or one outside this competition,
  // becomes an empty string.
  const codes = new Map(clubs.map(({ CoId, CoCode }) => [CoId, CoCode.trim()]))
  return clubs.map(({ CoId, CoCode, CoName, CoNameComplete, CoParent1, CoParent2, archers }) => ({
    id: CoId,
    code: CoCode.trim(),
    name: CoName.trim(),
    nameComplete: CoNameComplete.trim(),
    parent1: codes.get(CoParent1) ?? '',
    parent2: codes.get(CoParent2) ?? '',
    archers,
  }))
}

/** The club of each entry, where the competition has it. */
const ITS_CLUB = 'LEFT JOIN Countries ON CoId = EnCountry AND CoTournament = EnTournament'

/**
 * Limits the people listed, not the count: with 250 selected, `count` is 250 and `people` holds
 * 200.
 */
const MOST_SHOWN = 200

/** What a change of many would do, and why it would be refused. */
function previewBulk(book: RegistrationBook, change: BulkChange) {
  const selected = selectArchers(book, change.filter)
  const answer = {
    count: selected.length,
    people: selected.slice(0, MOST_SHOWN).map((one) => ({
      enId: one.EnId,
      name: archerName(one),
      category: one.EnDivision + one.EnClass,
      session: one.QuSession,
      target: placeLabel(one),
    })),
  }
  // Planning may refuse the change, and for a preview that is a result to show, with 0 changes. An
  // unknown operation or any other error is still thrown.
  try {
    return { ...answer, changes: planBulkChange(book, selected, change).length, error: '', detail: [] }
  } catch (error) {
    if (!isRefusal(error) || error.code === 'UNKNOWN_OPERATION') throw error
    return { ...answer, changes: 0, error: error.code, detail: error.details }
  }
}

export type BulkPreview = ReturnType<typeof previewBulk>

interface StatusChange extends KnownBrackets {
  enIds: readonly number[]
  status: number
  /** The status that each of them had, by his id. */
  was?: { status?: Record<number, number> }
}

interface FinalsChange extends KnownBrackets {
  changes: readonly { enId: number; value: number }[]
  /** Who took part before, by his id. */
  was?: { finals?: Record<number, number> }
}

/**
 * Gives the shape of `was`, such as { 12: 1 } for entry 12, so that stored and seen values can be
 * compared directly.
 */
const byEntry = (registrations: readonly Registration[], column: 'EnStatus' | 'EnIndFEvent'): Record<number, number> =>
  Object.fromEntries(registrations.map((one) => [one.EnId, one[column]]))
export const statusesOf = (registrations: readonly Registration[]) => byEntry(registrations, 'EnStatus')
export const finalistsOf = (registrations: readonly Registration[]) => byEntry(registrations, 'EnIndFEvent')

/** What is kept of the registered archers besides their categories and places, and changes of many at once. */
export function createParticipantsStore(db: Database) {
  return {
    details: (tournamentId: number, enId: number) => readDetails(db, tournamentId, enId),

    async saveDetails(
      tournamentId: number,
      enId: number,
      { takenBack, ...change }: Change<DetailsChange> & KnownBrackets,
    ) {
      // The `db` handed in hides the outer one on purpose: reads and writes here belong to the
      // change that changeRegistrations is running.
      const save = async (book: RegistrationBook, db: Database) => {
        // Has to precede the assignment below, and reads afresh so that the comparison is with
        // what is stored now.
        requireSeen(await readDetails(db, tournamentId, enId), change)
        const registration = book.registrations.find(({ EnId }) => EnId === enId)
        if (!registration) throw notFound('Entry not found')
        Object.assign(registration, entryChanges(book, change))
        // Facts such as the email are not columns of the entry, so altering the registration does
        // not save them; they need statements of their own.
        const extras = await readExtras(db, tournamentId, enId)
        await db.transaction(extraStatements(extras, [{ entry: registration, facts: change }]))
      }
      await changeRegistrations(db, tournamentId, save, { takenBack })
      // Read again, since names are normalized on the way in and may differ from what was sent.
      return readDetails(db, tournamentId, enId)
    },

    async setStatus(tournamentId: number, { enIds, status, was, takenBack }: StatusChange) {
      requireStatus(status)
      // Drops zeros, non-numbers and duplicates: [7, 7, 0] leaves 7 alone. With nothing left, the
      // book is not opened.
      const ids = new Set(enIds.map(Number).filter(Boolean))
      if (!ids.size) return { updated: 0 }
      const change = ({ registrations }: RegistrationBook) => {
        const meant = registrations.filter(({ EnId }) => ids.has(EnId))
        // Holds the new status for the entries found here, so that it covers the same ids as the
        // stored statuses it is compared with.
        const given = Object.fromEntries(meant.map(({ EnId }) => [EnId, status]))
        requireSeen({ status: statusesOf(meant) }, { status: given, was })
        for (const registration of meant) registration.EnStatus = status
      }
      await changeRegistrations(db, tournamentId, change, { takenBack })
      // Counts the distinct ids asked for, not the entries found.
      return { updated: ids.size }
    },

    /** Sets who takes part in the individual finals. */
    async setFinals(tournamentId: number, { changes, was, takenBack }: FinalsChange) {
      // Other values are dropped without an error, and the returned number counts what remains.
      const valid = changes.filter(({ enId, value }) => enId > 0 && (value === 0 || value === 1))
      // If an id comes twice, its last value wins.
      const values = new Map(valid.map(({ enId, value }) => [enId, value]))
      const change = ({ registrations }: RegistrationBook) => {
        requireSeen({ finals: finalistsOf(registrations) }, { finals: Object.fromEntries(values), was })
        for (const registration of registrations) {
          // `??` and not `||`, because 0 is a real value that takes an archer out of the finals.
          registration.EnIndFEvent = values.get(registration.EnId) ?? registration.EnIndFEvent
        }
      }
      await changeRegistrations(db, tournamentId, change, { takenBack })
      return { changes: valid.length }
    },

    clubs: async (tournamentId: number) => clubRecords(await readClubs(db, tournamentId)),

    async saveClub(tournamentId: number, id: number, change: ClubChange) {
      const { name, nameComplete, parent1, parent2 } = change
      // Reading, comparing and writing happen under one lock, so no other holder of it can change
      // the club in between.
      await db.exclusive(async (db) => {
        const clubs = await readClubs(db, tournamentId)
        const stored = clubRecords(clubs).find((club) => club.id === id)
        if (!stored) throw notFound('Club not found')
        requireSeen(stored, change)
        // Names are trimmed, then cut to 30 and 80 characters. `given` removes only undefined, so
        // a parent of 0, which means none, is kept and written.
        const changes = given({
          CoName: name?.trim().slice(0, 30),
          CoNameComplete: nameComplete?.trim().slice(0, 80),
          CoParent1: parent1 === undefined ? undefined : clubId(clubs, parent1),
          CoParent2: parent2 === undefined ? undefined : clubId(clubs, parent2),
        })
        // Compared by id after the lookup, as the parents arrive as codes that may be spelt
        // differently.
        if (changes.CoParent1 === id || changes.CoParent2 === id) throw refusal('CLUB_SELF')
        // An update without columns would not be valid SQL; the caller still gets the club as it
        // stands.
        if (!Object.keys(changes).length) return
        const club = clubs.find(({ CoId }) => CoId === id)!
        // Judged by what clubOnCards gives before and after, so a change of parents that leaves it
        // alone adds no statements. If it differs, the marks go in the same transaction as the new
        // name.
        const isRenamed = clubOnCards(club) !== clubOnCards({ ...club, ...changes })
        await db.transaction([
          updateRows('Countries', changes, { CoId: id }),
          ...(isRenamed ? withoutMarksOf(tournamentId, id) : []),
        ])
      }, rankingLock(tournamentId))
      return clubRecords(await readClubs(db, tournamentId)).find((club) => club.id === id)!
    },

    /** Changes many archers at once, or tells with `preview` what would become of them. */
    async bulk(
      tournamentId: number,
      change: BulkChange,
    ): Promise<BulkPreview | Pick<BulkPreview, 'count' | 'changes'>> {
      // Reads the book directly and stays out of changeRegistrations, so nothing can be written.
      if (change.preview) return previewBulk(await readRegistrationBook(db, tournamentId), change)
      const apply = (book: RegistrationBook) => {
        const selected = selectArchers(book, change.filter)
        const changed = planBulkChange(book, selected, change)
        const after = new Map(changed.map((one) => [one.EnId, one]))
        // Archers whom the plan leaves alone are missing from the map, and Object.assign ignores
        // undefined.
        for (const registration of selected) Object.assign(registration, after.get(registration.EnId))
        return { count: selected.length, changes: changed.length }
      }
      return changeRegistrations(db, tournamentId, apply, change)
    },

    /** Compares the archers with the licence base. */
    async discrepancies(tournamentId: number) {
      // Only athletes with a licence number can be compared. Entries without a club stay in, with
      // an empty code.
      const entries = await db.query<CheckedEntry>(
        `SELECT EnId, EnCode, EnFirstName, EnName, EnSex, EnDivision, EnClass, EnStatus, COALESCE(CoCode, '') AS CoCode
         FROM Entries ${ITS_CLUB} WHERE EnTournament = ? AND EnAthlete = 1 AND TRIM(EnCode) <> '' ORDER BY EnId`,
        [tournamentId],
      )
      // Nothing to compare, so neither the licence base nor the tournament is read.
      if (!entries.length) return compareWithLicences([], [], { baseSize: 0 })
      const [base] = await db.query<{ size: number }>('SELECT COUNT(*) AS size FROM LookUpEntries')
      const licences = await readLicenceRows(
        db,
        entries.map(({ EnCode }) => EnCode),
      )
      const lastDay = dayOf((await requireTournament(db, tournamentId)).ToWhenTo)
      return compareWithLicences(entries, licences, { lastDay, baseSize: base!.size })
    },

    /** What the checks of a competition look at. */
    async verificationRows(tournamentId: number): Promise<CheckedRegistration[]> {
      const rows = await db.query<Omit<CheckedRegistration, 'unknownCodes'>>(
        `SELECT EnId, EnCode, EnFirstName, EnName, EnDivision, EnClass, EnAgeClass, EnIndFEvent, EnAthlete, EnStatus,
           COALESCE(CoCode, '') AS CoCode, ${PLACES}
         FROM ${WITH_PLACES} ${ITS_CLUB} WHERE EnTournament = ?`,
        [tournamentId],
      )
      // Table and column names cannot be bound as parameters, so they are built into the text;
      // both come from the constants below. Codes are folded here and at the lookup, so that they
      // compare alike.
      const codesIn = async (table: string, prefix: string) => {
        const sql = `SELECT ${prefix}Id AS code FROM ${table} WHERE ${prefix}Tournament = ?`
        return new Set((await db.query<{ code: string }>(sql, [tournamentId])).map(({ code }) => folded(code)))
      }
      const [divisions, classes] = [await codesIn('Divisions', 'Div'), await codesIn('Classes', 'Cl')]
      return rows.map((row) => {
        // The set lists a code once when age class and class are the same unknown one. The
        // division stays outside it, so an unknown 'XX' in both division and class is listed
        // twice.
        const unknownCodes = [
          ...[row.EnDivision].filter((code) => !divisions.has(folded(code))),
          ...new Set([row.EnAgeClass, row.EnClass].filter((code) => !classes.has(folded(code)))),
        ]
        return { ...row, unknownCodes }
      })
    },
  }
}
export type ParticipantsStore = ReturnType<typeof createParticipantsStore>
