/*
 * Writes a checked import into the registration book, first the archers and then what the other
 * lines say of them. Each applied row carries its registration and a copy of how it was before,
 * from which the changes are counted and the participation flags are put in order. Directives find
 * their archers in the book by licence, so the rows must be applied first, or archers who are new
 * in the file are not reached. Neither step looks for errors in what it is given: that is for the
 * checks before it.
 */
import { inTurns } from '../../turns'
import { numberedTargetFaces } from '../registrations/eligibility'
import type { ExtraChange } from '../registrations/extra-facts'
import { PARTICIPATION_COLUMNS } from '../registrations/participation-columns'
import { place } from '../registrations/placing'
import { register } from '../registrations/registering'
import type { Registration } from '../registrations/registration'
import {
  findOrAddClub,
  normalizeParticipationFlags,
  type RegistrationBook,
  registrationsOf,
} from '../registrations/registration-book'
import { normalizeClubCode, normalizeDisplayText } from '../registrations/stored-texts'
import { isSameCode } from '../rules/codes'
import type { validateDirectives } from './check-directives'
import type { CheckedRow } from './check-rows'
import { serializedAddress } from './serialized-address'
import { SIMPLE_FACTS } from './simple-facts'

/** Registers the archers of a file, or changes their registrations: a change writes only what its row gives. */
export function applyRows(book: RegistrationBook, rows: readonly CheckedRow[]) {
  /** What rows of the same archer and session are about. */
  const registrations = new Map<string, Registration>()
  // Taken once, before any row is applied. Registrations made by the file itself are found through
  // the other map.
  const stored = new Map(book.registrations.map((registration) => [registration.EnId, registration]))

  function changeOf({ raw, normalized, resolution, change }: CheckedRow, known?: Registration) {
    const { flags, ageClassCode } = change
    const { divisionCode, classCode, sessionOrder: session, licenseNumber: archerCode } = normalized
    const row = { tournamentId: book.tournamentId, archerCode, session, divisionCode, classCode, ...flags }
    if (!known) {
      return {
        ...row,
        ageClassCode,
        firstName: resolution.lookupFirstName,
        lastName: resolution.lookupLastName,
        sex: resolution.lookupSex,
        birthDate: resolution.resolvedBirthDate,
        subClassCode: resolution.resolvedSubClassCode,
        clubCode: resolution.resolvedClubCode,
        clubName: resolution.resolvedClubName,
      }
    }
    // The age class is written only when the class changes. Someone of age class U21F who shoots
    // in S1F keeps U21F if the row says S1F again; a row that says S2F and gives no age class sets
    // both to S2F.
    const isOther = !isSameCode(known.EnClass, classCode)
    return {
      ...row,
      qualificationId: known.EnId,
      // Who shoots in a higher class than his own goes on doing so.
      ...(isOther && { ageClassCode: ageClassCode ?? classCode }),
      ...(raw.subClassCode && { subClassCode: raw.subClassCode }),
    }
  }

  return inTurns(rows, (row) => {
    const { rowIndex, normalized, resolution, change } = row
    const { licenseNumber, sessionOrder, divisionCode, classCode, targetNo, targetLetter } = normalized
    const result = { rowIndex, licenseNumber, sessionOrder, divisionCode, classCode, status: resolution.disposition }
    // Skipped rows leave without a registration key, which is how the functions below tell them
    // apart.
    if (result.status === 'skipped') return { ...result, reason: 'existing_registration_skipped' }

    // What an earlier row has registered comes before what was stored, so a second row for the
    // same archer and session changes that registration instead of adding another.
    const known = registrations.get(change.registrationKey) ?? stored.get(resolution.existingEntryId)
    // The copy keeps the old values even if the registration is changed in place. Without it,
    // countChanges could end up comparing an object with itself.
    const before = known && { ...known }
    const registration = register(book, changeOf(row, known))
    registrations.set(change.registrationKey, registration)
    const { QuTarget, QuLetter } = registration
    // A row without a target leaves the place alone. The stored letter is trimmed and put in
    // capitals first, so "b " on target 5 is the same place as 5B and nothing is moved.
    if (targetNo && (QuTarget !== targetNo || QuLetter.trim().toUpperCase() !== targetLetter)) {
      place(book, registration, { QuSession: sessionOrder, QuTarget: targetNo, QuLetter: targetLetter }, true)
    }
    return { ...result, registration, before }
  })
}
export type AppliedRow = Awaited<ReturnType<typeof applyRows>>[number]

const FLAG_COLUMNS = Object.values(PARTICIPATION_COLUMNS)
/**
 * Text such as 1,0,1 stays as it was when the registration is written to later, so it serves as a
 * snapshot.
 */
const flagsIn = (registration: Registration) => FLAG_COLUMNS.map((column) => registration[column]).join()

/** How many of those who were registered have changed, and in what. */
export function countChanges(rows: readonly AppliedRow[]) {
  const updated = rows.flatMap((row) =>
    'registration' in row && row.status === 'updated' && row.before ? [[row.before, row.registration] as const] : [],
  )
  // Counts rows, not columns: one whose division and class have both changed adds 1. The
  // registration is read as it stands at the time of the call.
  const count = (...columns: (keyof Registration)[]) =>
    updated.filter(([before, after]) => columns.some((column) => before[column] !== after[column])).length
  return {
    changedCategories: count('EnDivision', 'EnClass', 'EnAgeClass', 'EnSubClass'),
    changedFlags: count(...FLAG_COLUMNS),
    changedPlaces: count('QuTargetNo'),
  }
}

/**
 * Gives the flags of participation to the first shoot of each archer in each imported category. Answers how many
 * registrations that has changed.
 */
export async function normalizeFlags(book: RegistrationBook, rows: readonly AppliedRow[]): Promise<number> {
  const imported = rows.flatMap((row) => ('registration' in row ? [row.registration] : []))
  // Takes in registrations that the file does not name, since moving a flag to an archer's first
  // shoot can change another registration of the same archer.
  const concerned = new Set(imported.flatMap(({ EnCode }) => registrationsOf(book, EnCode)))
  const before = new Map(Array.from(concerned, (registration) => [registration, flagsIn(registration)]))
  await inTurns([...new Set(imported)], (registration) => normalizeParticipationFlags(book, registration))
  return [...before].filter(([registration, flags]) => flagsIn(registration) !== flags).length
}

const LONGEST_CODE = 10
const LONGEST_NAME = 30

/** The club of a team. A code that begins with ## asks for the team of that name, which gets a numbered code. */
function teamFor(book: RegistrationBook, teamCode: string, teamName: string): number {
  const code = normalizeClubCode(teamCode)
  if (!code.startsWith('##')) return findOrAddClub(book, code, { name: teamName, shortName: teamName })
  const name = normalizeDisplayText(teamName).slice(0, LONGEST_NAME)
  // Names are compared at the length they are stored with, so lines that ask for the same long
  // name share one team.
  const known = book.clubs.find(({ CoName }) => isSameCode(CoName.slice(0, LONGEST_NAME), name))
  if (known) return known.CoId
  // Leaves room for the dash and three digits within ten characters: ##PARISOUEST gives PARISO-
  // and then PARISO-001.
  const prefix = `${code.slice(2, LONGEST_CODE - 2)}-`
  // The new number follows the highest in use, so gaps stay open: after 001 and 004 comes 005. An
  // ending that is not a number counts as 0.
  const numbers = book.clubs
    .filter(({ CoCode }) => CoCode.startsWith(prefix))
    .map(({ CoCode }) => Number(CoCode.slice(prefix.length)) || 0)
  return findOrAddClub(book, prefix + String(Math.max(0, ...numbers) + 1).padStart(3, '0'), {
    name,
    shortName: name,
  })
}

type CheckedDirectives = Awaited<ReturnType<typeof validateDirectives>>

/** Does what the other lines of a file say of its archers. Answers how many entries each kind has reached. */
export async function applyDirectives(book: RegistrationBook, checked: CheckedDirectives) {
  const extras: ExtraChange[] = []
  const applied = <Line extends { normalized: { licenseNumber: string } }>(
    lines: readonly Line[],
    apply: (registration: Registration, line: Line['normalized']) => void,
    concerns: (registration: Registration, line: Line['normalized']) => boolean = () => true,
  ) =>
    inTurns(lines, ({ normalized }) => {
      // One line reaches all registrations of the archer that it concerns. If there are none, it
      // is still answered, with affected at 0.
      const own = registrationsOf(book, normalized.licenseNumber).filter((one) => concerns(one, normalized))
      for (const registration of own) apply(registration, normalized)
      return { ...normalized, affected: own.length }
    })

  return {
    teamDirectives: await applied(checked.teamDirectives, (registration, { slot, teamCode, teamName }) => {
      registration[slot === 2 ? 'EnCountry2' : 'EnCountry3'] = teamFor(book, teamCode, teamName)
    }),
    targetDirectives: await applied(
      checked.targetDirectives,
      (registration, { divisionCode, classCode, index }) => {
        // The index counts from 0 and must have passed the check against this same list of faces.
        // A sessionOrder of 0 below means every session.
        registration.EnTargetFace = numberedTargetFaces(book.targetFaces, divisionCode, classCode)[index]!.TfId
      },
      ({ EnDivision, EnClass, QuSession }, { divisionCode, classCode, sessionOrder }) =>
        isSameCode(EnDivision, divisionCode) &&
        isSameCode(EnClass, classCode) &&
        (!sessionOrder || QuSession === sessionOrder),
    ),
    addressDirectives: await applied(checked.addressDirectives, (entry, address) => {
      extras.push({ entry, facts: { address: serializedAddress(address) } })
    }),
    simpleDirectives: await applied(checked.simpleDirectives, (entry, { kind, value }) => {
      // A fact is either named by a text, and then handed back among the extras for the caller to
      // store, or it has its own way of writing to the registration, which may add a club by its
      // code alone.
      const { stored } = SIMPLE_FACTS[kind]
      if (typeof stored === 'string') extras.push({ entry, facts: { [stored]: value } })
      else stored.write(entry, value, (code) => findOrAddClub(book, code, {}))
    }),
    extras,
  }
}
