/*
 * Registers an archer in a session and category by changing records in the book in memory; nothing
 * here touches the database. `register` brings the codes into the spelling of the rules, checks
 * that enough is given, and then looks for a registration to reuse: by id, by session and
 * category, or one that has lost its session. A hit goes through `change`, which moves it and
 * writes flags, codes and face but leaves names, birth date and club alone. Otherwise `add` builds
 * a record from the input, the archer's other registrations and his licence. The choice about
 * publication comes last, as it concerns all his registrations.
 */
import { dayOf } from '../../days'
import { folded } from '../../db/folded'
import { rowOf } from '../../db/rows'
import { type LookUpEntriesRow, ZERO_DATE } from '../../db/schema'
import { Entries } from '../../db/schema/participants'
import { Qualifications } from '../../db/schema/qualification'
import { isSameCode } from '../rules/codes'
import { resolveTargetFaceId } from './eligibility'
import { PARTICIPATION_FLAG_FIELDS } from './participation-columns'
import {
  expectedParticipationFlagsForShoot,
  flagColumns,
  getParticipationFlags,
  normalizeFlag,
  type ParticipationFlags,
} from './participation-flags'
import { NO_PLACE } from './placing'
import { ENTRY_COLUMNS, PLACE_COLUMNS, type Registration, type RegistrationInput, SCORE_COLUMNS } from './registration'
import {
  addRegistration,
  findOrAddClub,
  nextId,
  type RegistrationBook,
  registrationError,
  registrationsOf,
  requireRegistration,
  requireSession,
  setPublicationOptOut,
} from './registration-book'
import { isWithoutSession } from './roster'
import { normalizeDisplayText } from './stored-texts'

/** Somebody's registration that has lost its session: his next one takes it up, or he would be registered twice. */
function lostOf(book: RegistrationBook, archerCode: string, division: string, archerClass: string) {
  const lost = registrationsOf(book, archerCode).filter((one) => one.EnAthlete && isWithoutSession(book.sessions, one))
  // One in the same category is preferred; failing that, the first lost one is taken, and `change`
  // then moves it into the wanted category.
  return lost.find((one) => isSameCode(one.EnDivision, division) && isSameCode(one.EnClass, archerClass)) ?? lost[0]
}

/** The one registration that an archer has in a session and a category. */
const shootOf = (book: RegistrationBook, archerCode: string, session: number, division: string, archerClass: string) =>
  registrationsOf(book, archerCode).find(
    ({ QuSession, EnDivision, EnClass }) =>
      QuSession === session && isSameCode(EnDivision, division) && isSameCode(EnClass, archerClass),
  )

/** Moves a registration to a session, where it has no place yet, or into another category. */
export function moveTo(
  book: RegistrationBook,
  registration: Registration,
  { session = registration.QuSession, division = registration.EnDivision, archerClass = registration.EnClass },
) {
  const { EnCode, QuSession, EnDivision, EnClass } = registration
  // Compared letter by letter, so a code that merely changes its spelling still gets written
  // below.
  if (QuSession === session && EnDivision === division && EnClass === archerClass) return
  const known = shootOf(book, EnCode, session, division, archerClass)
  // The search can find the registration itself, when its codes change in spelling alone; that is
  // no clash. Both checks come before the first assignment, so a refused move leaves the record as
  // it was.
  if (known && known !== registration) throw registrationError('alreadyRegistered')
  if (QuSession !== session) {
    requireSession(book, session)
    // The place goes with the session, because its number is built from session, target and letter
    // and would still name the old session.
    Object.assign(registration, NO_PLACE, { QuSession: session })
  }
  Object.assign(registration, { EnDivision: division, EnClass: archerClass })
}

/** The given flags over those that stand. */
function flagsWith(given: Partial<ParticipationFlags>, standing: ParticipationFlags) {
  // An undefined, null or empty flag keeps the standing value, while an explicit 0 clears it:
  // given 0 over 1 yields 0, given nothing over 1 yields 1.
  const flags = PARTICIPATION_FLAG_FIELDS.map((flag) => [flag, normalizeFlag(given[flag], standing[flag])])
  return flagColumns(Object.fromEntries(flags))
}

/** The club of somebody's other registrations, else that of the licence, else the given one. */
function clubOf(book: RegistrationBook, input: RegistrationInput, first?: Registration, licence?: LookUpEntriesRow) {
  // Without another registration the id is undefined and matches no club, so the licence is asked
  // next.
  if (book.clubs.some(({ CoId }) => CoId === first?.EnCountry)) return first!.EnCountry
  const iocCode = licence?.LueIocCode ?? first?.EnIocCode
  if (licence?.LueCountry.trim()) {
    const { LueCountry, LueCoDescr: name, LueCoShort: shortName } = licence
    return findOrAddClub(book, LueCountry, { name, shortName, iocCode })
  }
  const { clubCode, clubName: name, clubShortName: shortName = name } = input
  // 0 stands for no club.
  return clubCode?.trim() ? findOrAddClub(book, clubCode, { name, shortName, iocCode }) : 0
}

const EMPTY = { ...rowOf(Entries, {}), ...rowOf(Qualifications, {}) }
/**
 * Cut down to the columns that a registration is read with, so that a new record has the same
 * shape as a stored one.
 */
const NEW = Object.fromEntries(
  [...ENTRY_COLUMNS, ...PLACE_COLUMNS, ...SCORE_COLUMNS].map((column) => [column, EMPTY[column]]),
) as Registration

/** What is not said of a new registration comes from the archer's others, else from the licence. */
function add(book: RegistrationBook, input: RegistrationInput): Registration {
  const { archerCode, session, divisionCode = '', classCode = '', ageClassCode = classCode, subClassCode = '' } = input
  const others = registrationsOf(book, archerCode)
  const first = others[0]
  const licence = book.licences.get(folded(archerCode))
  // An empty text falls through to the next source here, as `||` is used; `EnFirstName` holds the
  // family name and `EnName` the given one.
  const familyName = normalizeDisplayText(input.lastName || first?.EnFirstName || licence?.LueFamilyName)
  const givenName = normalizeDisplayText(input.firstName || first?.EnName || licence?.LueName)
  const birthDates = [input.birthDate, first?.EnDob, first?.EnCtrlCode, licence?.LueCtrlCode]
  // The first date that `dayOf` can make something of wins, so an unusable one does not hide a
  // later source.
  const birthDate = birthDates.map((date) => dayOf(date ?? '')).find(Boolean)

  // The id is provisional: after a last stored id of 57 it is 1e12, for the next new one 1e12 + 1,
  // and the writer replaces it. All flags start at 1, since the shoot index defaults to 0; earlier
  // shoots in the category are not considered here.
  const registration: Registration = {
    ...NEW,
    EnId: nextId(book.registrations.at(-1)?.EnId),
    EnCode: archerCode,
    EnFirstName: familyName,
    EnName: givenName,
    EnSex: input.sex ?? first?.EnSex ?? licence?.LueSex ?? 0,
    EnDob: birthDate ?? ZERO_DATE,
    EnCtrlCode: birthDate ?? '',
    EnIocCode: licence?.LueIocCode ?? first?.EnIocCode ?? 'FRA',
    EnClassified: licence?.LueClassified ?? first?.EnClassified ?? 0,
    EnDivision: divisionCode,
    EnAgeClass: ageClassCode,
    EnClass: classCode,
    EnSubClass: subClassCode,
    EnTargetFace: resolveTargetFaceId(book.targetFaces, divisionCode, classCode, input.targetFaceId),
    EnCountry: clubOf(book, input, first, licence),
    ...flagsWith(input, expectedParticipationFlagsForShoot()),
    QuSession: session,
  }
  addRegistration(book, registration)
  // `others` still lacks the new registration, because `addRegistration` stores a new array rather
  // than extending this one.
  if (others.some(({ EnId }) => book.optedOut.has(EnId))) book.optedOut.add(registration.EnId)
  return registration
}

/** Writes what is given. The face stays while it fits the category. */
function change(book: RegistrationBook, registration: Registration, input: RegistrationInput) {
  // Read before `moveTo` overwrites division and class: the comparison below needs the former
  // ones.
  const { EnDivision, EnClass, EnAgeClass, EnSubClass, EnTargetFace } = registration
  moveTo(book, registration, { session: input.session, division: input.divisionCode, archerClass: input.classCode })
  Object.assign(registration, flagsWith(input, getParticipationFlags(registration)), {
    EnAgeClass: input.ageClassCode ?? EnAgeClass,
    EnSubClass: input.subClassCode ?? EnSubClass,
  })
  const { EnDivision: division, EnClass: archerClass } = registration
  if (division === EnDivision && archerClass === EnClass && input.targetFaceId === undefined) return
  const wanted = input.targetFaceId ?? EnTargetFace
  registration.EnTargetFace = resolveTargetFaceId(book.targetFaces, division, archerClass, wanted)
}

/** The input with the category's codes as the rules write them: in other letters, SQLite would not find them there. */
function asRuled({ divisions, classes }: RegistrationBook, input: RegistrationInput): RegistrationInput {
  // A code that the rules do not have stays as it was given; no error is raised here.
  const codeIn = (codes: readonly string[], given?: string) => codes.find((code) => isSameCode(code, given)) ?? given
  const classCodes = classes.map(({ ClId }) => ClId)
  return {
    ...input,
    divisionCode: codeIn(
      divisions.map(({ DivId }) => DivId),
      input.divisionCode,
    ),
    classCode: codeIn(classCodes, input.classCode),
    ageClassCode: codeIn(classCodes, input.ageClassCode),
  }
}

/** Registers somebody in a session, or changes the registration that he has there. */
export function register(book: RegistrationBook, given: RegistrationInput): Registration {
  const input = asRuled(book, given)
  const { archerCode, session, qualificationId, divisionCode, classCode, ageClassCode } = input
  const isIncomplete = !qualificationId && !(archerCode && divisionCode && classCode)
  // With an id, codes may be left out and then stay as they are: id 7 with session 2 just moves
  // that registration. An empty code is refused even then, as it would wipe the stored one.
  if (!session || isIncomplete || [divisionCode, classCode, ageClassCode].includes('')) {
    throw registrationError('missingRequiredClassification')
  }
  // The order matters: a lost registration is taken up only if the archer has none in this session
  // and category, or two of his would end up there.
  const known = qualificationId
    ? requireRegistration(book, qualificationId)
    : (shootOf(book, archerCode, session, divisionCode!, classCode!) ??
      lostOf(book, archerCode, divisionCode!, classCode!))
  // `moveTo` checks the session itself when it changes; for somebody new it is checked here,
  // before `add` puts anything into the book.
  if (known) change(book, known, input)
  else requireSession(book, session)
  const registration = known ?? add(book, input)
  if (input.publicationOptOut !== undefined) {
    // Takes the code from the record, since with an id the input's archer code is not used to find
    // it. Runs after `add`, so that the new registration is covered too and an explicit choice
    // overrides the inherited one.
    setPublicationOptOut(book, registration.EnCode, input.publicationOptOut)
  }
  return registration
}
