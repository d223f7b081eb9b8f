/*
 * Compares the archers of an import file with the competition as it stands, and gives for each row
 * its messages, its cleaned values and the registration it is about. Lookups over the whole file
 * come first: clubs by name, licences shared by several people, sessions named per licence. Then
 * the rows are taken in turn: identity is settled before the category, because the class checks
 * use its sex and birth date, and flags, place and clashes follow. What has been asked for so far
 * is kept between rows, so a row's result can depend on the rows before it.
 */
import { groupBy } from '../../collections'
import { dayOf, isRealDay } from '../../days'
import { folded } from '../../db/folded'
import type { LookUpEntriesRow } from '../../db/schema'
import { normalizeSearchText } from '../../search'
import { inTurns } from '../../turns'
import { listedName, placeLabel, writePlace } from '../names'
import { getAllowedDivisionsForSelection, getOpenClasses } from '../registrations/eligibility'
import type { ParticipationFlag } from '../registrations/participation-columns'
import { expectedParticipationFlagsForShoot, getParticipationFlags } from '../registrations/participation-flags'
import { isPlaceIn, occupantsOf } from '../registrations/placing'
import type { Registration, SessionPlaces } from '../registrations/registration'
import { type RegistrationBook, registrationsOf, shootsOf } from '../registrations/registration-book'
import { isWithoutSession } from '../registrations/roster'
import { isSamePerson, type PersonName } from '../registrations/same-person'
import { isMan } from '../registrations/sexes'
import { isSameCode } from '../rules/codes'
import { FLAG_FIELDS, ROW_FIELDS } from './import-fields'
import type { ParticipantImportRow } from './import-file'
import { createFindings, type Findings } from './import-messages'

/** Whether archers who are registered already are left alone or changed. */
export type ExistingMode = 'insertOnly' | 'upsert'

/** A competition as an import finds it. */
export interface ImportContext {
  /**
   * Read as it stands before the import; isChanged looks a registration up in it by object
   * identity, so registrations must come from this same book.
   */
  book: RegistrationBook
  /** Its first day. */
  tournamentDate: string
  /**
   * Decides between the messages for an existing registration and between the dispositions
   * 'updated' and 'skipped'; rows for new registrations are the same in both modes.
   */
  existingMode: ExistingMode
  /** Whether the first shoot of each archer in a category gets all flags, whatever the rows say. */
  normalizes: boolean
}

/**
 * Gives undefined for an unknown code. The row check then reports it and keeps the file's own text
 * in the normalized values.
 */
export const divisionFor = ({ divisions }: RegistrationBook, code: string) =>
  divisions.find(({ DivId }) => isSameCode(DivId, code))
export const classFor = ({ classes }: RegistrationBook, code: string) =>
  classes.find(({ ClId }) => isSameCode(ClId, code))

/** The codes of all clubs that anybody here names, by their names. */
function readClubCodes({ clubs, licences }: RegistrationBook, rows: readonly ParticipantImportRow[]) {
  // Order matters here: in the Map below a later pair replaces an earlier one of the same name.
  // The competition's clubs therefore win over the licence base, and that wins over the file.
  const named = [
    ...rows.map(({ clubName, clubCode }) => [clubName, clubCode] as const),
    ...Array.from(licences.values(), ({ LueCoDescr, LueCountry }) => [LueCoDescr, LueCountry] as const),
    ...clubs.flatMap(({ CoName, CoNameComplete, CoCode }) => [
      [CoName, CoCode] as const,
      [CoNameComplete, CoCode] as const,
    ]),
  ]
  // Pairs that lack a name or a code are dropped, so an empty club name cannot lead to a code.
  return new Map(named.flatMap(([name, code]) => (name && code ? [[normalizeSearchText(name), code]] : [])))
}

const nameIn = ({ familyName, givenName }: PersonName) => listedName(familyName, givenName)

/** Another row with the same licence for somebody else. */
function findOthers(rows: readonly ParticipantImportRow[]) {
  // The licence is folded here as it is for the row's own code, so that both spellings of one
  // licence fall into one group.
  const byLicence = groupBy(rows, ({ licenseNumber }) => folded(licenseNumber))
  return new Map(
    [...byLicence].flatMap(([licence, own]) => {
      // Keeps one row for each exact spelling of a name, the last one. Two spellings may still be
      // one person; isSamePerson decides that below.
      const names = [...new Map(own.map((row) => [`${row.familyName}|${row.givenName}`, row])).values()]
      // Rows without a licence all share the empty key and would otherwise look like several
      // people with one licence.
      if (!licence || names.length < 2) return []
      // The key is the row object itself, so lookups need the very objects of this list. Where the
      // names differ only in a way that isSamePerson accepts, the value is undefined, which reads
      // the same as a missing entry.
      return own.map((row) => [row, names.find((other) => !isSamePerson(row, other))] as const)
    }),
  )
}

/** Who is registered here, and the licence base, know better than the file who somebody is. */
function identify(
  row: ParticipantImportRow,
  clubCodes: ReadonlyMap<string, string>,
  licence?: LookUpEntriesRow,
  entry?: Registration,
) {
  // 0 for a man and 1 for any other text, the coding that EnSex has in the export as well. An
  // empty cell stays null, so that it does not count as a man.
  const sex = row.sex ? Number(!isMan(row.sex)) : null
  // Names come from the registration, then the licence base, then the file; EnName is the given
  // name and EnFirstName the family name. Birth date, subclass and club code skip the registration
  // and start with the licence base. A date in the file that is no real day becomes empty, which
  // the row check later reports.
  return {
    lookupFirstName: entry?.EnName || licence?.LueName || row.givenName,
    lookupLastName: entry?.EnFirstName || licence?.LueFamilyName || row.familyName,
    lookupSex: entry ? entry.EnSex : licence ? licence.LueSex : sex,
    resolvedBirthDate: dayOf(licence?.LueCtrlCode ?? '') ?? (isRealDay(row.birthDate) ? row.birthDate : ''),
    resolvedSubClassCode: licence?.LueSubClass || row.subClassCode,
    resolvedClubCode: licence?.LueCountry || row.clubCode || (clubCodes.get(normalizeSearchText(row.clubName)) ?? ''),
    resolvedClubName: row.clubName,
    usingFileIdentity: !licence && !entry && Boolean(row.familyName && row.givenName),
  }
}

/** The archer's registration in that session which the row is about: the one of its category, if he has several. */
function registrationFor(book: RegistrationBook, row: ParticipantImportRow, session: number) {
  const own = registrationsOf(book, row.licenseNumber).filter(({ QuSession }) => QuSession === session)
  // Without a match in category the first registration of that session is taken, so a row with
  // another division or class reads as a change of it and not as a second start.
  return own.find((registration) => isOfCategory(registration, row)) ?? own[0]
}

const isOfCategory = (
  { EnDivision, EnClass }: Registration,
  { divisionCode, classCode }: Pick<ParticipantImportRow, 'divisionCode' | 'classCode'>,
) => isSameCode(EnDivision, divisionCode) && isSameCode(EnClass, classCode)

/** The flags that the row gives, as numbers. */
function readFlags(row: ParticipantImportRow, { say }: Findings) {
  // Empty and invalid cells leave their flag out instead of setting it to 1. isChanged relies on
  // this to keep the present value; the default of 1 is filled in only for the normalized values.
  const flags: Partial<Record<ParticipationFlag, number>> = {}
  for (const field of FLAG_FIELDS) {
    if (row[field] === '') say('default_flag_applied', { field })
    else if (row[field] === '0' || row[field] === '1') flags[field] = Number(row[field])
    else say('invalid_boolean_flag', { field })
  }
  return flags
}

/** The place that a label such as 12A names; nothing for one that the session lacks. */
function readPlace(label: string, session: SessionPlaces | undefined, { say }: Findings) {
  // A null number means that no place is asked for: isChanged then leaves the present place alone,
  // and the search for clashes is passed over.
  const none = { targetNo: null, targetLetter: '' }
  if (!label) return none
  // "12A" gives 12 and A, "12" gives 12 and an empty letter, and "A12" gives no number. Only
  // capitals match, so the caller must turn the label into upper case first.
  const [, number, given = ''] = /^(\d+)([A-Z]?)$/.exec(label) ?? []
  if (!number) {
    say('invalid_target_format')
    return none
  }
  const targetNo = Number(number)
  // With one archer per target the letter can be left out: "12" then means 12A. In other sessions
  // it stays empty and is reported below.
  const targetLetter = given || (session?.SesAth4Target === 1 ? 'A' : '')
  // Without a known session there is nothing to measure the place against; the missing session is
  // reported by the row check.
  if (session) {
    // The letter A stands in here so that only the number is tested. Target 0 is refused before
    // that.
    if (!targetNo || !isPlaceIn(session, targetNo, 'A')) say('target_out_of_range')
    // The letter is tested with the session's target count set to 0, apart from the test of the
    // number above.
    if (!targetLetter) say('target_position_required')
    else if (!isPlaceIn({ ...session, SesTar4Session: 0 }, targetNo, targetLetter)) say('target_position_out_of_range')
  }
  // A place outside the session is returned too; the error in the findings is what marks the row.
  return { targetNo, targetLetter }
}

export const availableSessions = ({ sessions }: RegistrationBook) =>
  sessions.map(({ SesOrder, SesName, SesTar4Session, SesAth4Target }) => ({
    sessionOrder: SesOrder,
    name: SesName,
    targetsCount: SesTar4Session,
    archersPerTarget: SesAth4Target || 1,
  }))

/** Checks the archers of a file against a competition and against each other, in their order. */
export async function validateImportRows(context: ImportContext, rows: readonly ParticipantImportRow[]) {
  const { book, tournamentDate, existingMode, normalizes } = context
  const sessions = availableSessions(book)
  const clubCodes = readClubCodes(book, rows)
  // Keys of the registrations that earlier rows were about, to notice a second row for the same
  // one.
  const known = new Set<string>()
  /** Who has asked for a place last. */
  const asked = new Map<string, string>()

  const others = findOthers(rows)
  const sessionsNamed = groupBy(rows, ({ licenseNumber }) => folded(licenseNumber))

  /** Whether anything of a registration is another once the row is imported. */
  function isChanged(
    existing: Registration,
    row: ParticipantImportRow,
    { targetNo, targetLetter }: ReturnType<typeof readPlace>,
    flags: Partial<Record<ParticipationFlag, number>>,
  ) {
    const now = getParticipationFlags(existing)
    // Counts from 1. The position is found by identity, so a copy of the registration would give
    // 0.
    const shoot = shootsOf(book, existing).indexOf(existing) + 1
    // When normalizing, the place among his shoots alone decides and the row's flags are ignored.
    // Otherwise they are laid over the present ones: with indQual 1 now and an empty cell, it
    // stays 1.
    const next = normalizes ? expectedParticipationFlagsForShoot(shoot) : { ...now, ...flags }
    // An empty subclass or target is no wish to clear it and so no change. Name, club and birth
    // date are not compared.
    return (
      !isOfCategory(existing, row) ||
      (row.subClassCode !== '' && !isSameCode(row.subClassCode, existing.EnSubClass)) ||
      (targetNo !== null && placeLabel(existing) !== writePlace(targetNo, targetLetter)) ||
      FLAG_FIELDS.some((flag) => next[flag] !== now[flag])
    )
  }

  /** The sessions in which an archer stands by now, and for which the file has no row of his. */
  function sessionsElsewhere({ licenseNumber }: ParticipantImportRow) {
    // The lookup cannot fail, since the groups were built from these same rows with the same
    // folded key.
    const named = sessionsNamed.get(folded(licenseNumber))!.map(({ sessionOrder }) => Number(sessionOrder))
    // Somebody registered in sessions 1 and 2, with rows for 2 and 3, gets only session 1 here:
    // the file speaks of 2 itself.
    return registrationsOf(book, licenseNumber)
      .filter((one) => !isWithoutSession(book.sessions, one) && !named.includes(one.QuSession))
      .map(({ QuSession }) => QuSession)
  }

  // Must run once per row and in file order, because it adds to known and asked.
  function validateImportRow(row: ParticipantImportRow) {
    const findings = createFindings()
    const { say } = findings
    const code = folded(row.licenseNumber)
    const licence = code ? book.licences.get(code) : undefined
    // Any registration of the archer will do to tell who he is, whatever its session; the one that
    // the row would change is looked up separately below.
    const [entry] = code ? registrationsOf(book, row.licenseNumber) : []
    const identity = identify(row, clubCodes, licence, entry)
    // Text that is no number, and an empty cell, become 0; "2.7" becomes 2.
    const sessionOrder = Math.trunc(Number(row.sessionOrder)) || 0
    const existing = code ? registrationFor(book, row, sessionOrder) : undefined
    if (!code) say('license_required')
    else if (!licence && !entry) {
      // With both names in the file this is only a warning and the archer can be created; without
      // them it is an error.
      say(identity.usingFileIdentity ? 'license_not_found_using_file_identity' : 'license_not_found')
    }

    const other = others.get(row)
    const name = {
      familyName: identity.lookupLastName,
      givenName: identity.lookupFirstName,
      sex: String(identity.lookupSex ?? ''),
    }
    // Two people under one licence within the file is an error and takes the place of the milder
    // warning about the name on record.
    if (other) say('license_of_several', { params: { row: String(other.rowIndex), name: nameIn(other) } })
    else if (code && !isSamePerson(row, name)) say('license_of_another', { params: { name: nameIn(name) } })

    // Club and birth date are checked only where this session has no registration of his yet. The
    // club message is also left out if one of his other registrations has a club.
    if (!existing) {
      const isMember = registrationsOf(book, row.licenseNumber).some(({ EnCountry }) => EnCountry)
      if (row.clubName && !identity.resolvedClubCode && !isMember)
        say('club_unknown_without_code', { params: { name: row.clubName } })
      if (row.birthDate && !identity.resolvedBirthDate) say('invalid_birth_date')
    }

    const session = book.sessions.find(({ SesOrder }) => SesOrder === sessionOrder)
    const division = divisionFor(book, row.divisionCode)
    const archerClass = classFor(book, row.classCode)
    // Set only for archers in the licence base, and its presence sets how strict the check is: a
    // class outside it is an error, while one that merely does not fit the file's sex or birth
    // date is a warning.
    const open = licence && getOpenClasses(book.classes, licence.LueSex, licence.LueCtrlCode ?? '', tournamentDate)
    const fitting = open ?? getOpenClasses(book.classes, identity.lookupSex, identity.resolvedBirthDate, tournamentDate)
    const openDivisions = getAllowedDivisionsForSelection(book.divisions, book.classes, '', archerClass?.ClId ?? '')
    // What somebody is registered in stays, even if the desk has made an exception for him.
    if (!existing || !isOfCategory(existing, row)) {
      if (!division) say('division_not_found')
      if (!archerClass) say('class_not_found')
      if (open && !(archerClass && open.has(archerClass))) say('class_not_allowed_for_archer')
      if (!open && archerClass && !fitting.has(archerClass)) say('class_not_for_archer')
      if (open && !(division && openDivisions.includes(division))) say('division_not_allowed_for_archer')
    }

    const flags = readFlags(row, findings)
    const targetLabel = row.targetLabel.toUpperCase()
    const place = readPlace(targetLabel, session, findings)
    if (!targetLabel && !existing) say('registration_without_target')

    // An undefined place or flag in the row counts as unchanged, so a row with just licence,
    // session and category can end up here.
    const isUnchanged = existing !== undefined && !isChanged(existing, row, place, flags)
    // Whoever has lost his session stands in an exported list, too, and goes on waiting for another one.
    const isWaiting = isUnchanged && isWithoutSession(book.sessions, existing)
    if (!session && !isWaiting) say('session_not_found')
    if (isUnchanged) say('existing_registration_unchanged')
    else if (existing) {
      say(existingMode === 'upsert' ? 'existing_registration_will_be_updated' : 'existing_registration_skipped')
    }
    const elsewhere = existing || !code ? [] : sessionsElsewhere(row)
    if (elsewhere.length) say('already_in_session', { params: { sessions: elsewhere.join(', ') } })
    // Two new rows for one archer and session share a key such as "012345a|1" even if their
    // categories differ, if folding gives that code. Existing registrations are told apart by
    // EnId, so two categories in one session are no duplicates.
    const registrationKey = existing ? String(existing.EnId) : `${code}|${sessionOrder}`
    if (code && !other && known.has(registrationKey)) say('duplicate_row_same_archer_same_session')
    known.add(registrationKey)

    // Clashes are looked for only with a complete place in a known session; a number without its
    // letter is passed over.
    if (place.targetNo && place.targetLetter && session) {
      const placed = { QuSession: sessionOrder, QuTarget: place.targetNo, QuLetter: place.targetLetter }
      const others = occupantsOf(book, { ...placed, EnId: existing?.EnId ?? 0 } as Registration)
      // Compared by licence, so another registration of the same archer on that place does not
      // count as a clash.
      if (others.some(({ EnCode }) => folded(EnCode) !== code)) say('target_already_occupied')
      const placeKey = Object.values(placed).join('|')
      // The first to ask is compared with himself and passes. If archers X, Y and X ask for 1|12|A
      // in turn, the second and third rows are warned, the first is not.
      if ((asked.get(placeKey) ?? code) !== code) say('target_requested_multiple_times')
      asked.set(placeKey, code)
    }

    // A result is built for rows with errors too, so the disposition tells only what would happen
    // to the registration. An unchanged registration that waits for a session is 'skipped' even in
    // upsert mode. The normalized flags fall back to 1, while those in change hold only what the
    // row gave.
    return {
      rowIndex: row.rowIndex,
      ...findings.result(),
      raw: Object.fromEntries(ROW_FIELDS.map((field) => [field, row[field]])) as Omit<ParticipantImportRow, 'rowIndex'>,
      normalized: {
        licenseNumber: row.licenseNumber,
        sessionOrder,
        divisionCode: division?.DivId ?? row.divisionCode,
        classCode: archerClass?.ClId ?? row.classCode,
        targetLabel,
        ...place,
        ...Object.fromEntries(FLAG_FIELDS.map((field) => [field, flags[field] ?? 1])),
      },
      resolution: {
        existingQualificationId: existing?.EnId ?? 0,
        existingEntryId: existing?.EnId ?? 0,
        disposition: existing ? (existingMode === 'upsert' && !isWaiting ? 'updated' : 'skipped') : 'created',
        ...identity,
        allowedClasses: book.classes
          .filter((rule) => open?.has(rule))
          .map(({ ClId, ClDescription }) => ({ value: ClId, label: ClDescription })),
        allowedDivisions: (open ? openDivisions : []).map(({ DivId, DivDescription }) => ({
          value: DivId,
          label: DivDescription,
        })),
        availableSessions: sessions,
      },
      /** For the import alone: the one registration that rows of this key are about, and what the row says of it. */
      change: { registrationKey, flags, ageClassCode: archerClass && open?.get(archerClass)?.ClId },
    } as const
  }
  return inTurns(rows, validateImportRow)
}
export type CheckedRow = Awaited<ReturnType<typeof validateImportRows>>[number]
