import { folded } from '../../db/folded'
import type { CountriesRow, LookUpEntriesRow } from '../../db/schema'
import { normalizeSearchText } from '../../search'
import { isSameCode } from '../rules/codes'
import type { CategoryRules } from './eligibility'
import { formerCodesOf } from './entry-privacy'
import {
  compareParticipationRegistrations,
  expectedParticipationFlagsForShoot,
  flagColumns,
} from './participation-flags'
import type { Registration, SessionPlaces } from './registration'
import { normalizeClubCode, normalizeDisplayText } from './stored-texts'

export type Club = Pick<CountriesRow, 'CoId' | 'CoCode' | 'CoName' | 'CoNameComplete' | 'CoIocCode'>

/** Whoever is not stored yet has an id from here on: real ones are given out when the book is written. */
export const UNSTORED = 1e12

/**
 * The registrations of a competition while they are changed, with what changes are checked against. Functions take it
 * first and change the records in it; `changeRegistrations` reads and writes it.
 */
export interface RegistrationBook extends CategoryRules {
  tournamentId: number
  /** A competition may do without. */
  sessions: readonly SessionPlaces[]
  clubs: Club[]
  registrations: Registration[]
  /** The registrations by their archers' codes as `folded` gives them. */
  archers: Map<string, Registration[]>
  /** The licences of those who may be registered now, by the same codes. */
  licences: ReadonlyMap<string, LookUpEntriesRow>
  /** The entries of those who oppose the publication of results. */
  optedOut: Set<number>
  /** Those who opposed it and are registered no more: their names by their codes. */
  formerOpponents: Map<string, string>
}

export const registrationError = (name: string) => new Error(`registrations.errors.${name}`)

export const nextId = (last = 0) => Math.max(UNSTORED, last + 1)

/** All registrations of one archer. */
export const registrationsOf = ({ archers }: RegistrationBook, archerCode: string) =>
  archers.get(folded(archerCode)) ?? []

export function addRegistration({ registrations, archers }: RegistrationBook, registration: Registration) {
  const code = folded(registration.EnCode)
  registrations.push(registration)
  archers.set(code, [...(archers.get(code) ?? []), registration])
}

export function removeRegistration(book: RegistrationBook, registration: Registration) {
  const isOther = (other: Registration) => other !== registration
  book.registrations = book.registrations.filter(isOther)
  book.archers.set(folded(registration.EnCode), registrationsOf(book, registration.EnCode).filter(isOther))
}

export function requireRegistration({ registrations }: RegistrationBook, id: number): Registration {
  const found = registrations.find(({ EnId }) => EnId === id)
  if (!found) throw registrationError('missingQualificationAssignment')
  return found
}

/** Where a competition has sessions, archers of any other would stand in no list. */
export function requireSession({ sessions }: RegistrationBook, session: number): SessionPlaces | undefined {
  const found = sessions.find(({ SesOrder }) => SesOrder === session)
  if (sessions.length && !found) throw registrationError('invalidSession')
  return found
}

/** MariaDB cuts a longer code by itself, to that of another club at worst. */
const CODE_LENGTH = 10

/** Spreadsheet programs take such a code for a number, and drop the zeros that it begins with. */
const isSameNumber = (one: string, other: string) =>
  [one, other].every((code) => /^\d+$/.test(code)) && one.replace(/^0+/, '') === other.replace(/^0+/, '')

/** Whether nothing speaks against the name: a club without one is called by its code. */
function mayBeCalled({ CoCode, CoName, CoNameComplete }: Club, names: readonly (string | undefined)[]) {
  const given = names.flatMap((name) => (name?.trim() ? [normalizeSearchText(name)] : []))
  const own = [CoName, CoNameComplete].filter((name) => name !== CoCode).map(normalizeSearchText)
  return !given.length || !own.length || given.some((name) => own.includes(name))
}

/** The id of the club with that code, which is added where the competition has none yet. */
export function findOrAddClub(
  { clubs }: RegistrationBook,
  given: string,
  { name, shortName, iocCode = '' }: { name?: string; shortName?: string; iocCode?: string },
): number {
  const code = normalizeClubCode(given).slice(0, CODE_LENGTH)
  const wanted = folded(code)
  const known =
    clubs.find(({ CoCode }) => folded(CoCode) === wanted) ??
    clubs.find((club) => isSameNumber(club.CoCode, code) && mayBeCalled(club, [name, shortName]))
  if (known) {
    if (code.length > known.CoCode.length) known.CoCode = code
    return known.CoId
  }
  const CoId = nextId(clubs.at(-1)?.CoId)
  const CoName = normalizeDisplayText(shortName) || code
  clubs.push({ CoId, CoCode: code, CoName, CoNameComplete: normalizeDisplayText(name) || CoName, CoIocCode: iocCode })
  return CoId
}

/** Whether somebody opposes publication is one choice, however often he shoots. */
export function setPublicationOptOut(book: RegistrationBook, archerCode: string, isOpposed: boolean) {
  for (const one of registrationsOf(book, archerCode)) {
    if (isOpposed) book.optedOut.add(one.EnId)
    else book.optedOut.delete(one.EnId)
    for (const code of formerCodesOf(book.formerOpponents, one)) book.formerOpponents.delete(code)
  }
}

/** An archer's registrations in the category of this one, in the order in which he shoots. */
export const shootsOf = (book: RegistrationBook, one: Registration) =>
  registrationsOf(book, one.EnCode)
    .filter(
      (other) =>
        isSameCode(other.EnDivision, one.EnDivision) &&
        isSameCode(other.EnClass, one.EnClass) &&
        isSameCode(other.EnAgeClass, one.EnAgeClass),
    )
    .sort(compareParticipationRegistrations)

/**
 * Gives an archer's first shoot of a category all flags of participation, and the later ones those that they may have.
 * Answers how many registrations that concerns.
 */
export function normalizeParticipationFlags(book: RegistrationBook, one: Registration): number {
  const shoots = shootsOf(book, one)
  for (const [index, registration] of shoots.entries()) {
    Object.assign(registration, flagColumns(expectedParticipationFlagsForShoot(index + 1)))
  }
  return shoots.length
}
