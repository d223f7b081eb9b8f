/*
 * Finds, registers and changes archers for other programs. Reading goes straight to the database
 * by SQL, limited to the competitions that the caller may open. Writing goes through
 * `changeRegistrations`, whose callback gets the book of one competition and either changes a
 * registration in it or adds one. Both writing routes share `changePerson` and the participant
 * locks.
 */
import { placeholders } from '../../../../core/db/statements'
import { LOCK_BITS } from '../../../../core/engine/locks/lock-bits'
import { get, patch, post } from '../../../../core/engine/operations/declare'
import { integer, positive, text } from '../../../../core/engine/operations/fields'
import { moveTo, register } from '../../../../core/engine/registrations/registering'
import type { Registration } from '../../../../core/engine/registrations/registration'
import {
  type RegistrationBook,
  registrationsOf,
  requireRegistration,
} from '../../../../core/engine/registrations/registration-book'
import { changeRegistrations } from '../../../../core/engine/registrations/registration-book.store'
import { normalizeDisplayText } from '../../../../core/engine/registrations/stored-texts'
import { createTournamentStore } from '../../../../core/engine/tournaments/tournament.store'
import { openOnes } from '../../access/caller'
import { competitionOf } from '../../access/competitions'
import type { ApiRequest } from '../../lib/request'
import { route } from '../../lib/routes'

// How other programs list and register archers without the licence base.

const right = 'marwen.registrations'
const locks = LOCK_BITS.participant

/**
 * The names are the columns' own: as `changePerson` shows, `EnFirstName` holds the last name and
 * `EnName` the first name.
 */
interface FoundEntry {
  EnId: number
  EnCode: string
  EnName: string
  EnFirstName: string
  EnDivision: string
  EnClass: string
}
interface FoundPlace {
  QuId: number
  QuSession: number
  QuTarget: number
  QuLetter: string
}

/** The competitions whose archers who asks may see. */
export const openIds = async (request: ApiRequest) =>
  (await openOnes(request, await createTournamentStore(request.db).listTournaments(), right)).map(({ ToId }) => ToId)

async function findEntries(request: ApiRequest, { q = '', limit = 50, include = '' }) {
  const { db } = request
  const ids = await openIds(request)
  // `INSTR` takes % and _ in the search as ordinary characters, which `LIKE` would not.
  const searched = ['EnCode', 'EnName', 'EnFirstName'].map((column) => `INSTR(LOWER(${column}), LOWER(?)) > 0`)
  // The values follow the order of the marks: the ids, then `q` once for the test on empty and
  // once for each of the three columns. The brackets around the OR parts keep the search within
  // the open competitions. `limit` is part of the SQL text and so has to be a number.
  const entries = await db.query<FoundEntry>(
    `SELECT EnId, EnCode, EnName, EnFirstName, EnDivision, EnClass FROM Entries
     WHERE EnTournament IN (${placeholders(ids)}) AND (? = '' OR ${searched.join(' OR ')}) ORDER BY EnId LIMIT ${limit}`,
    [...ids, q, q, q, q],
  )
  // Looks for the word anywhere in the text, so a list such as 'x,qualifications' works too.
  if (!include.includes('qualifications')) return entries
  const found = entries.map(({ EnId }) => EnId)
  const places = await db.query<FoundPlace>(
    `SELECT QuId, QuSession, QuTarget, QuLetter FROM Qualifications WHERE QuId IN (${placeholders(found)})`,
    found,
  )
  // A place belongs to the entry whose `EnId` equals its `QuId`; an entry without one gets an
  // empty list.
  return entries.map((entry) => ({ ...entry, qualifications: places.filter(({ QuId }) => QuId === entry.EnId) }))
}

interface Person {
  lastName?: string
  firstName?: string
  division?: string
  classCode?: string
  sex?: number
}

function changePerson(book: RegistrationBook, registration: Registration, person: Person) {
  // What is left out keeps its present value, but an empty text counts as given. For Ada Nord,
  // `EnFirstName` is Nord and `EnName` is Ada.
  const { lastName = registration.EnFirstName, firstName = registration.EnName, sex = registration.EnSex } = person
  moveTo(book, registration, { division: person.division, archerClass: person.classCode })
  const names = { EnFirstName: normalizeDisplayText(lastName), EnName: normalizeDisplayText(firstName) }
  // Changes the object in the book itself, so it has to run inside the callback of
  // `changeRegistrations`.
  return Object.assign(registration, names, { EnSex: sex })
}

interface NewEntry extends Person {
  tournamentId?: number
  sessionOrder?: number
  licence?: string
}

/** Registers somebody in a session, or changes who is registered there. Nobody else's session is changed this way. */
async function writeEntry({ db }: ApiRequest, { tournamentId, sessionOrder, licence, ...person }: NewEntry) {
  const { lastName, firstName, division, classCode, sex } = person
  // Refuses empty texts and 0 as well as missing fields, before the book is opened. `division` and
  // `sex` may be left out.
  if (!(tournamentId && sessionOrder && licence && lastName && firstName && classCode)) {
    throw new Error('Missing required fields')
  }
  const registration = await changeRegistrations(
    db,
    tournamentId,
    (book) => {
      // Posting a licence again for session 1 changes the entry that is there instead of adding a
      // second. If the archer is in session 1 and session 2 is asked for, the next line throws
      // before anything in the book is changed.
      const [known] = registrationsOf(book, licence)
      if (known && known.QuSession !== sessionOrder) throw new Error('The archer is registered in another session')
      if (known) return changePerson(book, known, person)
      const category = { divisionCode: division, classCode }
      return register(book, {
        tournamentId,
        session: sessionOrder,
        archerCode: licence,
        lastName,
        firstName,
        sex,
        ...category,
      })
    },
    { archerCodes: [licence] },
  )
  // Both ways through the callback answer a registration, so the caller gets an id whether the
  // archer was new or known.
  return { id: registration.EnId }
}

/**
 * Nothing is marked as needed here because a change may send a single field; what a new entry
 * requires is checked in `writeEntry`.
 */
const PERSON = { lastName: text(), firstName: text(), division: text(), classCode: text(), sex: integer() }

export const entries = [
  route(
    get('/entries', {
      summary: 'Find registered archers by a part of their names or licences',
      right,
      takes: {
        q: text(),
        limit: positive({ default: 50 }),
        include: text({ description: '`qualifications` adds the session and the place of each' }),
      },
    }),
    findEntries,
  ),
  route(
    post('/entries', {
      summary: 'Register an archer, or change who is registered in the session',
      right,
      locks,
      takes: { tournamentId: positive(), sessionOrder: positive(), licence: text(), ...PERSON },
    }),
    writeEntry,
  ),
  route(
    patch('/entries/#entryId', {
      summary: 'Change a registered archer',
      refusal: 'Invalid entry id',
      right,
      locks,
      takes: PERSON,
    }),
    async (request, entryId, person) => {
      // The path names only the entry, so the competition is found from the request, and the id is
      // then looked up in that competition's book.
      await changeRegistrations(request.db, await competitionOf(request), (book) => {
        changePerson(book, requireRegistration(book, entryId), person)
      })
      return { ok: true }
    },
  ),
  route(
    get('/registrations/classes', { summary: 'List the classes of all competitions that who asks may open', right }),
    async (request) => {
      const ids = await openIds(request)
      // Gives one row for each class of each competition, so a class that two of them share is
      // listed twice.
      const classes = await request.db.query(
        `SELECT ClId, ClDescription, ClSex, ClAgeFrom, ClAgeTo FROM Classes
         WHERE ClTournament IN (${placeholders(ids)}) ORDER BY ClDescription`,
        ids,
      )
      return { classes }
    },
  ),
]
