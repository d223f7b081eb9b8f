import { isLetterOf, placeNumber } from '../sessions/session-places'
import type { Placement, Registration, SessionPlaces } from './registration'
import { type RegistrationBook, registrationError, requireSession } from './registration-book'

/** Stands for having no place. */
export const NO_PLACE = { QuTarget: 0, QuLetter: '', QuTargetNo: '' }

/** The place as it is numbered; nothing without a target or a letter. */
export const buildQuTargetNo = (session: number, target: number, letter: string) =>
  session > 0 && target > 0 && letter.trim() ? placeNumber(session, target, letter.trim()) : ''

/** A place with its number, as it is stored. */
export const placeIn = (session: number, QuTarget: number, QuLetter: string) => ({
  QuTarget,
  QuLetter,
  QuTargetNo: buildQuTargetNo(session, QuTarget, QuLetter),
})

/** Whether a session has that place. */
export function isPlaceIn(
  { SesFirstTarget, SesTar4Session, SesAth4Target }: SessionPlaces,
  target: number,
  letter: string,
) {
  const first = SesFirstTarget || 1
  const isTarget = !SesTar4Session || (target >= first && target < first + SesTar4Session)
  return isTarget && isLetterOf(letter, SesAth4Target || 4)
}

/** The others who stand on a registration's place. */
export const occupantsOf = (
  { registrations }: RegistrationBook,
  { EnId, QuSession, QuTarget, QuLetter }: Registration,
) =>
  registrations.filter(
    (other) =>
      other.EnId !== EnId &&
      other.QuSession === QuSession &&
      other.QuTarget === QuTarget &&
      other.QuLetter.toUpperCase() === QuLetter,
  )

/**
 * Gives somebody a place in the session that he shoots in, or takes it from him where no target is given. A taken place
 * is refused, unless whoever stands there is to give it up.
 */
export function place(book: RegistrationBook, registration: Registration, placement: Placement, replaces = false) {
  const { QuSession, QuTarget = 0 } = placement
  const session = requireSession(book, QuSession)
  // Somebody else may have moved him meanwhile.
  if (registration.QuSession !== QuSession) throw registrationError('invalidSession')
  if (!QuTarget) return void Object.assign(registration, NO_PLACE)

  const given = placement.QuLetter?.trim().toUpperCase()
  const QuLetter = given || (session?.SesAth4Target === 1 ? 'A' : '')
  if (!/^[A-Z]$/.test(QuLetter)) throw registrationError('invalidTargetPosition')
  if (session && !isPlaceIn(session, QuTarget, QuLetter)) throw registrationError('invalidSession')

  const placed = placeIn(QuSession, QuTarget, QuLetter)
  const occupants = occupantsOf(book, { ...registration, ...placed })
  if (occupants.length && !replaces) throw registrationError('occupiedTargetSlot')
  for (const occupant of occupants) Object.assign(occupant, NO_PLACE)
  Object.assign(registration, placed)
}
