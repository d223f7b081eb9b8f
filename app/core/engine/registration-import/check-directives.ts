/*
 * Checks the lines of an import file that set up sessions or add something to an archer, and gives
 * each one back as read, as it will be applied, and with its findings. It goes in two steps over
 * the same book: validateSessions comes first and puts the file's sessions into the book, and
 * validateDirectives then looks up sessions there. In the other order, a target line for a session
 * that the file itself sets up would be refused. Wrong input is told as message codes on its line,
 * so one bad line does not stop the others from being checked.
 */
import { folded } from '../../db/folded'
import { positive } from '../../numbers'
import { inTurns } from '../../turns'
import { numberedTargetFaces } from '../registrations/eligibility'
import type { RegistrationBook } from '../registrations/registration-book'
import { LAST_TARGET } from '../sessions/session-places'
import { MOST_SESSIONS } from '../sessions/session-references'
import { classFor, divisionFor } from './check-rows'
import type { Directive, ParsedImportFile, SimpleDirective } from './import-file'
import { createFindings, type Findings } from './import-messages'
import { SIMPLE_FACTS } from './simple-facts'

/** A whole number from 1 on, written in digits alone; else 0. */
const numberIn = (text: string) => (/^\d+$/.test(text) ? (positive(text) ?? 0) : 0)

/** Tells whether something has come before. */
function createMemory() {
  const known = new Set<string>()
  return (...parts: (string | number)[]) => {
    const key = folded(parts.join('|'))
    // Asking also remembers, so each line must ask just once: a second call for the same line
    // would report it as its own duplicate.
    const isKnown = known.has(key)
    known.add(key)
    return isKnown
  }
}

/** The fields of a line as they are applied: numbers where it has them. */
function withNumbers<Line extends { directiveIndex: number }, Name extends string = never>(
  directive: Line,
  numbers: Record<Name, number>,
) {
  // The index stays outside, raw keeps the text "2" and normalized gets the number 2 under the
  // same name.
  const { directiveIndex, ...raw } = directive
  const normalized = { ...raw, ...numbers } as Omit<typeof raw, Name> & Record<Name, number>
  return { directiveIndex, raw, normalized }
}

function validateSessionDirectives(
  { sessions }: RegistrationBook,
  directives: readonly Directive<'sessionDirectives'>[],
) {
  const isKnown = createMemory()
  return directives.map((directive) => {
    const findings = createFindings()
    const { say } = findings
    const [sessionOrder, targetsCount] = [numberIn(directive.sessionOrder), numberIn(directive.targetsCount)]
    if (!sessionOrder || sessionOrder > MOST_SESSIONS) say('session_directive_invalid_order')
    if (!directive.name) say('session_directive_name_required')
    if (!targetsCount || targetsCount > LAST_TARGET) say('session_directive_invalid_targets')
    // An unreadable order is 0 and is not remembered, so two such lines are not called duplicates
    // of each other.
    if (sessionOrder) {
      if (isKnown(sessionOrder)) say('session_directive_duplicate_order')
      if (sessions.some(({ SesOrder }) => SesOrder === sessionOrder)) say('session_directive_updates_existing')
    }
    return { ...withNumbers(directive, { sessionOrder, targetsCount }), ...findings.result() }
  })
}

/** Lets what follows find the sessions that the file sets up. */
function declareSessions(book: RegistrationBook, checked: ReturnType<typeof validateSessionDirectives>) {
  const sessions = new Map(book.sessions.map((session) => [session.SesOrder, session]))
  for (const { status, normalized } of checked) {
    // Lines with mere warnings go on, such as one that changes an existing session.
    if (status === 'error') continue
    const { sessionOrder: SesOrder, name: SesName, targetsCount: SesTar4Session } = normalized
    // A session that is already there keeps its archers per target and its first target, as a line
    // gives only a name and a number of targets. A new one gets 4 and 1.
    const { SesAth4Target = 4, SesFirstTarget = 1 } = sessions.get(SesOrder) ?? {}
    sessions.set(SesOrder, { SesOrder, SesName, SesTar4Session, SesAth4Target, SesFirstTarget })
  }
  // A map keeps the order of insertion, so session 2 added after 1 and 3 would come last without
  // sorting. The book gets a new array, and the old one stays as it was.
  book.sessions = [...sessions.values()].sort((a, b) => a.SesOrder - b.SesOrder)
}

/** Checks a licence, which must be that of a registered archer or of one in the file. */
type CheckArcher = (kind: 'team' | 'target' | 'address' | 'simple', licence: string, findings: Findings) => void

function archerCheck({ archers }: RegistrationBook, { rows }: ParsedImportFile): CheckArcher {
  // Rows of the file count as well, because their archers may not be in the book yet.
  const inFile = new Set(rows.map(({ licenseNumber }) => folded(licenseNumber)))
  return (kind, licence, { say }) => {
    // The kind becomes the start of the code, as in team_directive_archer_not_found. A missing
    // licence is told only as missing, not also as unknown.
    if (!licence) say(`${kind}_directive_license_required`)
    else if (!archers.has(folded(licence)) && !inFile.has(folded(licence))) say(`${kind}_directive_archer_not_found`)
  }
}

function validateTeamDirectives(directives: readonly Directive<'teamDirectives'>[], checkArcher: CheckArcher) {
  const isKnown = createMemory()
  return inTurns(directives, (directive) => {
    const findings = createFindings()
    const { say } = findings
    const { licenseNumber, teamCode, teamName } = directive
    const slot = numberIn(directive.slot)
    if (slot !== 2 && slot !== 3) say('team_directive_invalid_slot')
    checkArcher('team', licenseNumber, findings)
    if (!teamCode) say('team_directive_code_required')
    if (!teamName) say('team_directive_name_required')
    // The same licence may appear once for slot 2 and once for slot 3. Lines without a readable
    // slot or a licence are not compared.
    if (slot && licenseNumber && isKnown(licenseNumber, slot)) {
      say('team_directive_duplicate_slot', { params: { slot: directive.slot } })
    }
    return { ...withNumbers(directive, { slot }), ...findings.result() }
  })
}

function validateTargetDirectives(
  book: RegistrationBook,
  directives: readonly Directive<'targetDirectives'>[],
  checkArcher: CheckArcher,
) {
  const isKnown = createMemory()
  return inTurns(directives, (directive) => {
    const findings = createFindings()
    const { say } = findings
    const { licenseNumber, divisionCode, classCode } = directive
    // Here 0 is a valid index, the first face, so numberIn would not do: it gives 0 for bad text
    // too. The test of the digits below tells "0" from "x".
    const [index, sessionOrder] = [Number(directive.index) || 0, numberIn(directive.sessionOrder)]
    checkArcher('target', licenseNumber, findings)
    if (!divisionFor(book, divisionCode)) say('target_directive_division_not_found')
    if (!classFor(book, classCode)) say('target_directive_class_not_found')
    if (!/^\d+$/.test(directive.index)) say('target_directive_invalid_index')
    // A blank session is allowed and means all of them, while a written one that is not a number
    // from 1 on is an error.
    if (directive.sessionOrder && !sessionOrder) say('target_directive_invalid_session')
    else if (sessionOrder && !book.sessions.some(({ SesOrder }) => SesOrder === sessionOrder)) {
      say('target_directive_session_not_found')
    }
    // Faces are looked up only once the line has no error, or an unknown division would also be
    // told as having no face. With three faces, the indexes 0 to 2 are valid and 3 is out of
    // range.
    if (!findings.has('error')) {
      const faces = numberedTargetFaces(book.targetFaces, divisionCode, classCode)
      if (!faces.length) say('target_directive_no_matching_face')
      else if (index >= faces.length) say('target_directive_index_out_of_range')
    }
    // The session is part of the scope, so a line for all sessions and one for session 2 may stand
    // side by side. They are applied in the order of the file, and the later one wins where both
    // reach.
    if (isKnown(licenseNumber, divisionCode, classCode, sessionOrder)) say('target_directive_duplicate_scope')
    return { ...withNumbers(directive, { index, sessionOrder }), ...findings.result() }
  })
}

const validateAddressDirectives = (directives: readonly Directive<'addressDirectives'>[], checkArcher: CheckArcher) =>
  inTurns(directives, (directive) => {
    const findings = createFindings()
    const { licenseNumber, address, zip, city, province, country } = directive
    checkArcher('address', licenseNumber, findings)
    // Any one of the five parts is enough.
    if (!(address || zip || city || province || country)) findings.say('address_directive_empty')
    return { ...withNumbers(directive, {}), ...findings.result() }
  })

function validateSimpleDirectives(
  { clubs }: RegistrationBook,
  directives: readonly SimpleDirective[],
  checkArcher: CheckArcher,
) {
  const clubCodes = new Set(clubs.map(({ CoCode }) => folded(CoCode)))
  return inTurns(directives, (directive) => {
    const findings = createFindings()
    const { kind, licenseNumber, value } = directive
    const { isOptional, refusal } = SIMPLE_FACTS[kind]
    checkArcher('simple', licenseNumber, findings)
    if (!value && !isOptional) findings.say('simple_directive_value_required')
    // An empty value is not put to the refusal, so an optional fact can be left blank. Otherwise
    // the refusal answers with the code to tell, or with nothing if the value will do.
    const refused = value && refusal?.(value, clubCodes)
    if (refused) findings.say(refused)
    return { kind, ...withNumbers(directive, {}), ...findings.result() }
  })
}

/** Checks the sessions that a file sets up, which its archers and other lines then find in the book. */
export function validateSessions(book: RegistrationBook, { sessionDirectives }: ParsedImportFile) {
  // The check must see the book before the file's own sessions are added, or each valid line would
  // seem to update an existing session.
  const checked = validateSessionDirectives(book, sessionDirectives)
  declareSessions(book, checked)
  return checked
}

/** Checks the lines about archers, who may be registered by the same file. */
export async function validateDirectives(book: RegistrationBook, file: ParsedImportFile) {
  // One check serves all four kinds, so the set of licences in the file is built only once.
  const checkArcher = archerCheck(book, file)
  return {
    teamDirectives: await validateTeamDirectives(file.teamDirectives, checkArcher),
    targetDirectives: await validateTargetDirectives(book, file.targetDirectives, checkArcher),
    addressDirectives: await validateAddressDirectives(file.addressDirectives, checkArcher),
    simpleDirectives: await validateSimpleDirectives(book, file.simpleDirectives, checkArcher),
  }
}
