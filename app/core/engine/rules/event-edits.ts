import type { Database } from '../../db/database'
import { rowOf } from '../../db/rows'
import type { ClassesRow, EventClassRow, EventsRow } from '../../db/schema'
import { EventClass, Events } from '../../db/schema/events'
import { alignRows } from '../../db/statements'
import { fitRows } from '../../db/table-columns'
import { codedError } from '../../errors'
import { notNegative } from '../../numbers'
import type { Fields } from '../../records'
import { isLevel, windowOf } from '../finals/bracket'
import { followCut } from '../finals/groups/finals-groups'
import { requireKnownMatches } from '../operations/known-matches'
import { requireSeen } from '../operations/seen'
import { REOPENED } from '../ranking/reranking'
import type { TournamentDetails } from '../tournaments/tournament-details'
import { classificationEvents, descendantsOf } from './classification-events'
import { codesIn, isSameCode, listOf } from './codes'
import { FORMAT, formatLike, linksOf, MATCHES, pick } from './event-format'
import { changeLinks, codesOf, type EventMembers, STANDARD_TEAM, teamSizeOf } from './event-links'
import { clearEvent, countShotMatches, undraw } from './event-rows'
import { firstPlaceOf, forLosers, getRankingPlacesForMode, inferRankingModeFromGraph } from './ranking-modes'
import { keyOf, type RuleRequest, requireCode, requireStanding, stampOf, valuesIn } from './rule-edit'

const KEPT = ['EvCode', 'EvTeamEvent', 'EvTournament', 'EvFinalLastUpdate', 'EvTimestamp']
/** The columns that a request may set. */
const SETTABLE = Object.keys(Events).filter((column) => !KEPT.includes(column))

/** What an event's edit reads of the competition's rules. */
interface EventRules {
  events: EventsRow[]
  links: EventClassRow[]
  divisions: { DivId: string }[]
  classes: Pick<ClassesRow, 'ClId' | 'ClSex'>[]
  subClasses: { ScId: string }[]
}

const readEventRules = async (db: Database, tournamentId: number): Promise<EventRules> => ({
  events: await db.query('SELECT * FROM Events WHERE EvTournament = ? ORDER BY EvTeamEvent, EvCode', [tournamentId]),
  links: await db.query('SELECT * FROM EventClass WHERE EcTournament = ?', [tournamentId]),
  divisions: await db.query('SELECT DivId FROM Divisions WHERE DivTournament = ?', [tournamentId]),
  classes: await db.query('SELECT ClId, ClSex FROM Classes WHERE ClTournament = ?', [tournamentId]),
  subClasses: await db.query('SELECT ScId FROM SubClass WHERE ScTournament = ?', [tournamentId]),
})

/** An event with all that an edit may change of it. */
interface EventEdit {
  tournament: TournamentDetails
  fields: Fields
  rules: EventRules
  code: string
  isTeam: boolean
  /** Its row, which a new event lacks, and its links. */
  stored?: EventsRow
  links: EventClassRow[]
  /** Its classification events. */
  below: EventsRow[]
  members: EventMembers
}

/** The fields that list an event's members. */
const LISTS = { MarwenDivisions: 'divisions', MarwenClasses: 'classes', MarwenSubClasses: 'subClasses' } as const

/** What the fields say of the event's members, in the codes as the competition has them. */
function membersIn(fields: Fields, rules: EventRules): EventMembers {
  const known = {
    divisions: rules.divisions.map(({ DivId }) => DivId),
    classes: rules.classes.map(({ ClId }) => ClId),
    subClasses: rules.subClasses.map(({ ScId }) => ScId),
  }
  const lists = Object.entries(LISTS)
    .filter(([field]) => field in fields)
    .map(([field, list]) => [
      list,
      codesIn(fields[field]).map((code) => known[list].find((other) => isSameCode(other, code)) ?? code),
    ])
  const teamSize = notNegative(fields.MarwenTeamSize)
  return { ...Object.fromEntries(lists), ...(teamSize !== undefined && { teamSize }) }
}

const modeOf = ({ stored, below }: EventEdit) =>
  inferRankingModeFromGraph(stored?.EvNumQualified ?? 0, forLosers(stored, below))

/** Refuses to overwrite members and values that whoever sends the change has not seen. */
function requireSeenEvent(edit: EventEdit, was?: Fields) {
  const { stored, links, fields, members } = edit
  const given = Object.entries(LISTS).map(([field, list]) => [field, members[list] && listOf(members[list])])
  const shown = {
    ...stored,
    MarwenDivisions: codesOf(links, 'EcDivision').join(),
    MarwenClasses: codesOf(links, 'EcClass').join(),
    MarwenSubClasses: codesOf(links, 'EcSubClass').join(),
    MarwenTeamSize: teamSizeOf(links),
    MarwenRankingMode: modeOf(edit),
  }
  requireSeen(shown, { ...fields, ...Object.fromEntries(given), was })
}

const PENALTY = 120

/** The event's row with what the fields set of it. */
function rowFor({ tournament, fields, rules, code, isTeam, stored, links, members }: EventEdit): EventsRow {
  const teamSize = members.teamSize ?? (links.length ? teamSizeOf(links) : STANDARD_TEAM)
  const format = formatLike(rules, {
    divisions: members.divisions ?? codesOf(links, 'EcDivision'),
    size: isTeam ? teamSize : 1,
    category: tournament.ToCategory,
  })
  const key = { EvCode: code, EvTeamEvent: Number(isTeam), EvTournament: tournament.ToId }
  const row: EventsRow = {
    ...(stored ?? rowOf(Events, { ...format, ...key })),
    ...valuesIn(Events, SETTABLE, fields),
  }
  return {
    ...row,
    // One that had no matches until now does not say how they are shot.
    ...(row.EvFinalFirstPhase && !row.EvFinArrows && pick(format, MATCHES)),
    EvEventName: row.EvEventName || row.EvCode,
    EvArrowPenalty: row.EvArrowPenalty || PENALTY,
    EvLoopPenalty: row.EvLoopPenalty || PENALTY,
    ...stampOf(Events, row, tournament),
  }
}

const hasChanged = (row: EventsRow, stored: EventsRow, columns: readonly (keyof EventsRow)[]) =>
  columns.some((column) => row[column] !== stored[column])

const SIZE = ['EvFinalFirstPhase', 'EvNumQualified'] as const

/** Keeps what was shot, and takes the draw back where the bracket gets another size: answers what that changes. */
async function followBracket(db: Database, row: EventsRow, { stored, below }: EventEdit): Promise<Partial<EventsRow>> {
  if (!stored || !hasChanged(row, stored, [...SIZE, 'EvMatchMode'])) return {}
  if (await countShotMatches(db, row.EvTournament, row)) {
    throw codedError('BRACKET_DRAWN', 'tournaments.cockpit.rules.bracketDrawn', { status: 409 })
  }
  if (!hasChanged(row, stored, SIZE)) return {}
  await undraw(db, row, below)
  return REOPENED
}

/**
 * The classification events that the ranking asked for needs. Those that stand and begin at one of its places stay as
 * they are, and so do all of them where it asks for the places that they give. Levels stay behind the cut.
 */
function classificationOf(row: EventsRow, edit: EventEdit): EventsRow[] {
  const { stored, below, fields, rules } = edit
  const present = modeOf(edit)
  // All places of another size are others.
  const mode = String(fields.MarwenRankingMode ?? '').trim() || present
  const places = getRankingPlacesForMode(mode, row.EvNumQualified)
  const isKept = row.EvCodeParent || places === getRankingPlacesForMode(present, stored?.EvNumQualified ?? 0)

  const levels = below.filter((event) => stored && isLevel(event, stored))
  const isResized = stored && windowOf(row).last !== windowOf(stored).last
  const moved = isResized ? followCut(row, stored, isKept ? below : levels) : new Map()
  const follow = (event: EventsRow): EventsRow => ({ ...event, ...moved.get(event.EvCode) })
  if (isKept) return below.map(follow)

  const staying = levels.map(follow).filter((level) => isLevel(level, row))
  const others = below.filter(({ EvCode }) => !staying.some((level) => level.EvCode === EvCode))
  const standing = new Map(others.map((event) => [firstPlaceOf(event), event]))
  const codes = rules.events.filter((event) => event.EvTeamEvent === row.EvTeamEvent).map(({ EvCode }) => EvCode)
  const kept = new Map([...standing].map(([place, { EvCode }]) => [place, EvCode]))
  const classification = classificationEvents(row, places, [...codes, row.EvCode], kept).map((event) => {
    const stands = standing.get(event.EvFirstQualified)
    // A place may take the losers of another round in a bracket of another size.
    return stands?.EvNumQualified === event.EvNumQualified ? stands : event
  })
  return [...classification, ...staying]
}

/** What an edit changes of how an event is shot; its classification events follow. */
const formatChanges = (row: EventsRow, { stored }: EventEdit): Partial<EventsRow> =>
  Object.fromEntries(
    FORMAT.filter((column) => stored && stored[column] !== row[column]).map((column) => [column, row[column]]),
  )

/** How many sides of matches have shot in an event and in those below it, which go when it is deleted. */
export async function countShotWithin(db: Database, tournamentId: number, code: string, isTeam: boolean) {
  const rules = await readEventRules(db, tournamentId)
  const events = rules.events.filter((event) => Boolean(event.EvTeamEvent) === isTeam)
  const event = events.find(({ EvCode }) => isSameCode(EvCode, code))
  let count = 0
  for (const each of event ? [event, ...descendantsOf(event, events)] : []) {
    count += await countShotMatches(db, tournamentId, each)
  }
  return count
}

/** Turns the event and its classification events into these; what is left of others goes with them. */
async function replace(
  db: Database,
  { stored, links, below, rules }: EventEdit,
  events: EventsRow[],
  wanted: EventClassRow[],
) {
  const before = stored ? [stored, ...below] : []
  const gone = before.filter(({ EvCode }) => !events.some((event) => event.EvCode === EvCode))
  for (const event of gone) await clearEvent(db, event)
  const linksOfGone = gone.filter((event) => event !== stored).flatMap((event) => linksOf(event, rules.links))
  await db.transaction([
    ...alignRows('Events', keyOf(Events), before, await fitRows(db, 'Events', events)),
    ...alignRows('EventClass', keyOf(EventClass), [...links, ...linksOfGone], wanted),
  ])
}

/** Writes or deletes an event with its links and its classification events. */
export async function editEvent(db: Database, tournament: TournamentDetails, request: RuleRequest) {
  const { action, kind, id, fields = {}, was } = request
  const isTeam = kind === 'team-event'
  const code = String(fields.EvCode ?? id ?? '')
    .trim()
    .toUpperCase()
  requireCode(Events.EvCode, 'Event code', code)

  const rules = await readEventRules(db, tournament.ToId)
  const events = rules.events.filter((event) => Boolean(event.EvTeamEvent) === isTeam)
  const stored = events.find(({ EvCode }) => isSameCode(EvCode, code))
  const edit: EventEdit = {
    tournament,
    fields,
    rules,
    code,
    isTeam,
    stored,
    links: stored ? linksOf(stored, rules.links) : [],
    below: stored ? descendantsOf(stored, events) : [],
    members: membersIn(fields, rules),
  }
  if (action === 'delete') {
    const known = Number(was?.shotMatches ?? Number.POSITIVE_INFINITY)
    requireKnownMatches(await countShotWithin(db, tournament.ToId, code, isTeam), known)
    return replace(db, edit, [], [])
  }

  requireStanding(stored, request)
  requireSeenEvent(edit, was)
  const asked = rowFor(edit)
  const hasMembers = Object.keys(edit.members).length > 0 && !asked.EvCodeParent
  const links = hasMembers ? changeLinks(asked, edit.links, edit.members, rules.classes) : edit.links
  const row = edit.isTeam && hasMembers ? { ...asked, EvMaxTeamPerson: teamSizeOf(links) } : asked
  const reopened = await followBracket(db, row, edit)
  const changes = { ...formatChanges(row, edit), ...reopened }
  const classification = classificationOf(row, edit).map((event) => ({ ...event, ...changes }))
  await replace(db, edit, [{ ...row, ...reopened }, ...classification], links)
}
