import { groupBy } from '../../collections'
import { folded } from '../../db/folded'
import { messageOf } from '../../errors'
import { listedName } from '../names'
import { isSameCode } from '../rules/codes'
import { getAllowedDivisionsForSelection, getOpenClasses } from './eligibility'
import { STATUS_WITHDRAWN } from './licence-statuses'
import { place } from './placing'
import { register } from './registering'
import type { Registration } from './registration'
import {
  normalizeParticipationFlags,
  type RegistrationBook,
  registrationsOf,
  setPublicationOptOut,
} from './registration-book'
import { isWithoutSession } from './roster'
import { isSamePerson, type PersonName } from './same-person'

/** Somebody whom the online registration service has accepted for a session, in the competition's own codes. */
export interface OnlineRegistration {
  licenseNumber: string
  sessionOrder: number
  divisionCode: string
  classCode: string
  /** Who it is counts for archers alone who have no licence in the base. */
  familyName: string
  givenName: string
  /** F or M; nothing where nobody knows. */
  sex: string
  clubName: string
  /** The place that was published there, such as 12A. */
  targetLabel: string
  optedOutOfPublication: boolean
}

/** Somebody whose entry there does not hold any more. */
export type CancelledEntry = Pick<OnlineRegistration, 'licenseNumber' | 'sessionOrder'>

/** What the desk and the service may say differently of a registration. */
export interface OnlineState {
  session: number
  divisionCode: string
  classCode: string
  isOpposed: boolean
}

interface OnlineArcher {
  licenseNumber: string
  name: string
}

/** A registration that was changed here or there: the organiser decides. */
export interface OnlineConflict extends OnlineArcher {
  /** Names what stands here and there; who agrees to it agrees to nothing else. */
  id: string
  here: OnlineState
  online: OnlineState
}

/** Somebody who needs a look, such as who did not come in. */
export interface OnlineRefusal extends OnlineArcher {
  /** The key of a text, with what that names. */
  reason: string
  params?: Record<string, string>
}

export interface OnlineOutcome {
  created: number
  updated: number
  conflicts: OnlineConflict[]
  leftOut: OnlineRefusal[]
  unplaced: OnlineRefusal[]
  /** Who is registered, and may not be meant to be so. */
  doubtful: OnlineRefusal[]
}

const isSession = ({ QuSession }: Registration, { sessionOrder }: OnlineRegistration) => QuSession === sessionOrder
const isCategory = ({ EnDivision, EnClass }: Registration, { divisionCode, classCode }: OnlineRegistration) =>
  isSameCode(EnDivision, divisionCode) && isSameCode(EnClass, classCode)

/** How a registration is known again, the surest sign first. The desk may have changed its category, or its session. */
const SIGNS: ((registration: Registration, row: OnlineRegistration) => boolean)[] = [
  (registration, row) => isSession(registration, row) && isCategory(registration, row),
  isSession,
  // Whoever has shot there comes to shoot once more.
  (registration, row) => isCategory(registration, row) && !registration.QuScore && !registration.QuHits,
]

const standingOf = (book: RegistrationBook, licence: string) =>
  registrationsOf(book, licence).filter((one) => !isWithoutSession(book.sessions, one))

/** What each row has become here. No registration stands for two rows. */
function findRegistrations(book: RegistrationBook, rows: readonly OnlineRegistration[]) {
  const found = new Map<OnlineRegistration, Registration>()
  const taken = new Set<Registration>()
  for (const isMeant of SIGNS) {
    for (const row of rows) {
      if (found.has(row)) continue
      const own = standingOf(book, row.licenseNumber)
      const registration = own.find((each) => !taken.has(each) && isMeant(each, row))
      if (!registration) continue
      found.set(row, registration)
      taken.add(registration)
    }
  }
  return found
}

const refusal = (code: string) => new Error(`inscriptionsSync.skipped.${code}`)

/** The category as it is registered; one that is not open to the archer is refused. */
function categoryFor({ classes, divisions, licences }: RegistrationBook, row: OnlineRegistration, day: string) {
  const { divisionCode, classCode } = row
  const licence = licences.get(folded(row.licenseNumber))
  const archerClass = classes.find(({ ClId }) => isSameCode(ClId, classCode))
  const open = licence && getOpenClasses(classes, licence.LueSex, licence.LueCtrlCode ?? '', day)
  const ageClass = archerClass && (open ? open.get(archerClass) : archerClass)
  if (!ageClass) throw refusal('closedClass')
  const openDivisions = getAllowedDivisionsForSelection(divisions, classes, ageClass.ClId, classCode)
  if (!openDivisions.some(({ DivId }) => isSameCode(DivId, divisionCode))) {
    throw refusal('closedDivision')
  }
  return { divisionCode, classCode, ageClassCode: ageClass.ClId }
}

/** Who somebody is, where neither the licence base nor another registration tells. */
function identityFor(book: RegistrationBook, row: OnlineRegistration) {
  const { licenseNumber, familyName, givenName, sex, clubName } = row
  if (book.licences.has(folded(licenseNumber)) || registrationsOf(book, licenseNumber).length) return {}
  if (!familyName || !givenName) throw refusal('unknownLicence')
  const isNamed = (name: string) => folded(name) === folded(clubName)
  const club = book.clubs.find(({ CoName, CoNameComplete }) => isNamed(CoNameComplete) || isNamed(CoName))
  return { lastName: familyName, firstName: givenName, sex: sex ? Number(sex === 'F') : null, clubCode: club?.CoCode }
}

/** Whom a licence belongs to: the desk knows best, then the licence base. */
function ownerOf(
  book: RegistrationBook,
  {
    licenseNumber,
    familyName = '',
    givenName = '',
    sex = '',
  }: Partial<PersonName> & Pick<OnlineRegistration, 'licenseNumber'>,
): PersonName {
  const [entry] = registrationsOf(book, licenseNumber)
  const licence = book.licences.get(folded(licenseNumber))
  return {
    sex: String(entry?.EnSex ?? licence?.LueSex ?? sex),
    familyName: entry?.EnFirstName || licence?.LueFamilyName || familyName,
    givenName: entry?.EnName || licence?.LueName || givenName,
  }
}

const nameIn = ({ familyName, givenName }: PersonName) => listedName(familyName, givenName)

/**
 * One licence is one person: where several people have given the same one, only its owner's rows are taken. Whoever is
 * alone with it may have married.
 */
function takeOwners(book: RegistrationBook, rows: readonly OnlineRegistration[], outcome: OnlineOutcome) {
  const strangers = new Set<OnlineRegistration>()
  for (const own of groupBy(rows, ({ licenseNumber }) => folded(licenseNumber)).values()) {
    const owner = ownerOf(book, own[0]!)
    const others = own.filter((row) => !isSamePerson(row, owner))
    const isAlone = own.every((row) => isSamePerson(row, others[0] ?? row))
    const [refusals, reason] = isAlone
      ? [outcome.doubtful, 'inscriptionsSync.doubtful.otherName']
      : [outcome.leftOut, 'inscriptionsSync.skipped.otherPerson']
    for (const [name, { licenseNumber }] of new Map(others.map((row) => [nameIn(row), row]))) {
      refusals.push({ licenseNumber, name, reason, params: { name: nameIn(owner) } })
    }
    if (!isAlone) for (const row of others) strangers.add(row)
  }
  return rows.filter((row) => !strangers.has(row))
}

/** What the rules refuse is told of that archer alone; what else fails is no refusal. */
function unlessRefused<Result>(refusals: OnlineRefusal[], archer: OnlineArcher, work: () => Result) {
  try {
    return work()
  } catch (error) {
    const reason = messageOf(error)
    if (!/^(?:registrations|inscriptionsSync)\./.test(reason)) throw error
    refusals.push({ ...archer, reason })
  }
}

function placeAt(book: RegistrationBook, registration: Registration, label: string) {
  const [, target, QuLetter] = /^(\d+)([A-Z]?)$/.exec(label) ?? []
  place(book, registration, { QuSession: registration.QuSession, QuTarget: Number(target), QuLetter })
}

interface Comparison {
  row: OnlineRegistration
  archer: OnlineArcher
  online: OnlineState
  /** What stands here, where the archer is registered. */
  standing?: { registration: Registration; here: OnlineState }
}

/** Sets what the service says beside what stands here, before any of it changes. */
function compare(book: RegistrationBook, given: readonly OnlineRegistration[]): Comparison[] {
  // An archer may have entered two events of one session.
  const keyOf = (row: OnlineRegistration) =>
    folded([row.licenseNumber, row.sessionOrder, row.divisionCode, row.classCode].join('|'))
  const rows = [...new Map(given.map((row) => [keyOf(row), row])).values()]
  const opposed = new Set(
    given.filter((row) => row.optedOutOfPublication).map(({ licenseNumber }) => folded(licenseNumber)),
  )
  const found = findRegistrations(book, rows)
  return rows.map((row) => {
    const { licenseNumber, sessionOrder: session, divisionCode, classCode } = row
    const registration = found.get(row)
    return {
      row,
      archer: { licenseNumber, name: nameIn(ownerOf(book, row)) },
      online: { session, divisionCode, classCode, isOpposed: opposed.has(folded(licenseNumber)) },
      standing: registration && {
        registration,
        here: {
          session: registration.QuSession,
          divisionCode: registration.EnDivision,
          classCode: registration.EnClass,
          isOpposed: book.optedOut.has(registration.EnId),
        },
      },
    }
  })
}

function add(book: RegistrationBook, { row, online }: Comparison, day: string): Registration {
  const added = register(book, {
    tournamentId: book.tournamentId,
    session: row.sessionOrder,
    archerCode: row.licenseNumber,
    subClassCode: book.licences.get(folded(row.licenseNumber))?.LueSubClass,
    ...identityFor(book, row),
    ...categoryFor(book, row, day),
    // The desk may know more.
    publicationOptOut: online.isOpposed || undefined,
  })
  normalizeParticipationFlags(book, added)
  return added
}

/** Moves a registration to the session and the category that the service names. */
function follow(book: RegistrationBook, { row, online }: Comparison, registration: Registration, day: string) {
  if (!isSession(registration, row) || !isCategory(registration, row)) {
    register(book, {
      tournamentId: book.tournamentId,
      session: row.sessionOrder,
      archerCode: row.licenseNumber,
      qualificationId: registration.EnId,
      ...categoryFor(book, row, day),
    })
    normalizeParticipationFlags(book, registration)
  }
  setPublicationOptOut(book, row.licenseNumber, online.isOpposed)
}

interface Agreement {
  /** The competition's first day. */
  day: string
  cancelled?: readonly CancelledEntry[]
  /** The ids of the conflicts in which the service is right. */
  agreed?: readonly string[]
}

/**
 * Brings those whom the online registration service has accepted into the book. One archer's problem holds up nobody
 * else, and nobody who stands on the field loses the place. Where the desk has changed something, it stays so unless the
 * organiser agrees.
 */
export function takeOverOnline(
  book: RegistrationBook,
  rows: readonly OnlineRegistration[],
  { day, cancelled = [], agreed = [] }: Agreement,
): OnlineOutcome {
  const outcome: OnlineOutcome = { created: 0, updated: 0, conflicts: [], leftOut: [], unplaced: [], doubtful: [] }
  const comparisons = compare(book, takeOwners(book, rows, outcome))
  /** Those that the service knows of. */
  const known = new Set(comparisons.flatMap(({ standing }) => standing?.registration ?? []))
  const unknownOf = (licence: string) => standingOf(book, licence).filter((one) => !known.has(one))
  const doubt = (archer: OnlineArcher, reason: string, sessions: readonly Registration[] = []) =>
    outcome.doubtful.push({
      ...archer,
      reason: `inscriptionsSync.doubtful.${reason}`,
      params: { sessions: sessions.map(({ QuSession }) => QuSession).join(', ') },
    })

  for (const { licenseNumber, sessionOrder } of cancelled) {
    const left = unknownOf(licenseNumber).filter(({ EnStatus }) => EnStatus !== STATUS_WITHDRAWN)
    const registration = left.find(({ QuSession }) => QuSession === sessionOrder) ?? left[0]
    if (!registration) continue
    known.add(registration)
    doubt({ licenseNumber, name: nameIn(ownerOf(book, { licenseNumber })) }, 'cancelled', [registration])
  }

  for (const comparison of comparisons) {
    const { row, archer, online, standing } = comparison
    if (!standing) {
      const elsewhere = unknownOf(row.licenseNumber)
      const added = unlessRefused(outcome.leftOut, archer, () => add(book, comparison, day))
      if (!added) continue
      known.add(added)
      outcome.created++
      if (elsewhere.length) doubt(archer, 'secondStart', elsewhere)
      if (row.targetLabel) unlessRefused(outcome.unplaced, archer, () => placeAt(book, added, row.targetLabel))
      continue
    }

    const { registration, here } = standing
    if (registration.EnStatus === STATUS_WITHDRAWN) doubt(archer, 'withdrawn')
    // Whoever opposes publication in one place is heard in both.
    let isUpdated = online.isOpposed && !here.isOpposed
    if (isUpdated) setPublicationOptOut(book, row.licenseNumber, true)
    const isSame = isSession(registration, row) && isCategory(registration, row)
    if (!isSame || (here.isOpposed && !online.isOpposed)) {
      const id = JSON.stringify([registration.EnId, here, online])
      if (!agreed.includes(id)) outcome.conflicts.push({ ...archer, id, here, online })
      else {
        unlessRefused(outcome.leftOut, archer, () => {
          follow(book, comparison, registration, day)
          isUpdated = true
        })
      }
    }
    if (isUpdated) outcome.updated++
  }
  return outcome
}
