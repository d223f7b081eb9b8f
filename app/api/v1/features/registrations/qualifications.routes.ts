/*
 * Lists the places of archers in a session and lets other programs set or clear them. Reading goes
 * straight to the database, while writing passes through changeRegistrations, whose callback
 * alters the registrations of one competition in place. Placing by entry or licence finds the
 * entry, moves it to the session and then assigns the place. Setting and clearing a lane share one
 * handler, told apart by whether a lane was handed over. Both writing paths ask competitionOf
 * first and write nothing when it names no competition.
 */
import { placeholders } from '../../../../core/db/statements'
import { LOCK_BITS } from '../../../../core/engine/locks/lock-bits'
import { del, get, patch, post } from '../../../../core/engine/operations/declare'
import { positive, text, whole } from '../../../../core/engine/operations/fields'
import { NO_PLACE, placeIn } from '../../../../core/engine/registrations/placing'
import { moveTo } from '../../../../core/engine/registrations/registering'
import { type RegistrationBook, requireRegistration } from '../../../../core/engine/registrations/registration-book'
import { changeRegistrations } from '../../../../core/engine/registrations/registration-book.store'
import { badRequest } from '../../../../core/errors'
import { competitionOf } from '../../access/competitions'
import type { ApiRequest } from '../../lib/request'
import { route } from '../../lib/routes'
import { openIds } from './entries.routes'

// How other programs list and set the places of archers, which they call lanes.

const right = 'marwen.registrations'
/**
 * Handed to the three writing routes and not to the listing, so a competition locked for
 * participants can still be read.
 */
const locks = LOCK_BITS.participant
const refusal = 'Invalid QuId'

async function listPlaces(request: ApiRequest, { session }: { session: number }) {
  // These ids bound the query, so a session number shared by several competitions yields archers
  // from the permitted ones alone. The session fills the first placeholder and the ids the rest,
  // so the order of the parameters matters.
  const ids = await openIds(request)
  return request.db.query(
    `SELECT QuId, QuSession, QuTarget, QuLetter, EnId, EnCode, EnName, EnFirstName, EnDivision, EnClass
     FROM Qualifications JOIN Entries ON EnId = QuId
     WHERE QuSession = ? AND EnTournament IN (${placeholders(ids)}) ORDER BY QuTarget, QuLetter, QuId`,
    [session, ...ids],
  )
}

interface Lane {
  /**
   * Missing counts as 0, and a missing letter as the empty text, so a request may move an archer
   * without naming a place.
   */
  target?: number
  letter?: string
}

/** Their places are written as they say, whoever else stands there. */
const laneIn = (session: number, { target = 0, letter = '' }: Lane) =>
  placeIn(session, target, letter.slice(0, 1).toUpperCase())

interface Placing extends Lane {
  session?: number
  entryId?: number
  licence?: string
}

/** Of an archer's registrations, the one in that session, else the only one. */
function findEntry({ registrations }: RegistrationBook, { session, entryId, licence }: Placing) {
  // A given entryId decides alone, and a licence sent along with it is then ignored.
  const found = registrations.filter(({ EnId, EnCode }) => (entryId ? EnId === entryId : EnCode === licence))
  // With a licence in sessions 1 and 2, asking for 2 picks the second entry. Asking for 3 falls
  // back to the first, which the check on several entries below then refuses.
  const entry = found.find(({ QuSession }) => QuSession === session) ?? found[0]
  if (!entry) throw new Error('Entry not found')
  // A single entry in another session passes, since it is the one to be moved.
  if (found.length > 1 && entry.QuSession !== session) throw badRequest('The archer has several entries')
  return entry
}

async function placeEntry(request: ApiRequest, placing: Placing) {
  const { session, entryId, licence } = placing
  // Session and entry are optional as fields, so their absence, or a 0, is caught here before a
  // competition is looked for.
  if (!session) throw new Error('Missing session')
  if (!entryId && !licence) throw new Error('Missing entry')
  const tournamentId = await competitionOf(request)
  if (!tournamentId) throw new Error('Entry not found')
  const id = await changeRegistrations(request.db, tournamentId, (book) => {
    const entry = findEntry(book, placing)
    // The move comes before the place is assigned, so the fields from laneIn have the last word.
    moveTo(book, entry, { session })
    // Object.assign returns the entry itself, so the id handed back is that of the altered
    // registration.
    return Object.assign(entry, laneIn(session, placing)).EnId
  })
  return { id }
}

async function setLane(request: ApiRequest, qualificationId: number, lane?: Lane) {
  const tournamentId = await competitionOf(request)
  // Nobody has that id.
  if (!tournamentId) return { ok: true }
  await changeRegistrations(request.db, tournamentId, (book) => {
    const registration = requireRegistration(book, qualificationId)
    // The session is the registration's own, as a lane names none. Without a lane, which is how
    // the DELETE route calls, the place is cleared.
    Object.assign(registration, lane ? laneIn(registration.QuSession, lane) : NO_PLACE)
  })
  return { ok: true }
}

const LETTER = { maxLength: 1 }

export const qualifications = [
  route(
    get('/qualifications', {
      summary: 'List the archers of a session number, with their places, in all competitions that who asks may open',
      right,
      takes: { session: positive('Missing session') },
    }),
    listPlaces,
  ),
  route(
    post('/qualifications', {
      summary: 'Move a registered archer to a session, and give him a place there',
      right,
      locks,
      takes: {
        tournamentId: positive({ description: 'Needed where the licence is registered in several competitions' }),
        session: positive(),
        entryId: positive(),
        licence: text({ description: 'Names the archer where `entryId` does not' }),
        target: whole(),
        letter: text(LETTER),
      },
    }),
    placeEntry,
  ),
  route(
    patch('/qualifications/#qualificationId/lane', {
      summary: 'Give an archer a place, whoever else stands there',
      refusal,
      right,
      locks,
      takes: { target: positive('Missing lane'), letter: text('Missing lane', LETTER) },
      aliases: ['POST /qualifications/#qualificationId/assign-lane'],
    }),
    setLane,
  ),
  route(
    del('/qualifications/#qualificationId/lane', { summary: 'Take the place from an archer', refusal, right, locks }),
    (request, qualificationId) => setLane(request, qualificationId),
  ),
]
