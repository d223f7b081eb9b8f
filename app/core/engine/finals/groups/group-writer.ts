/*
 * Creates or changes a finals group. The checks that can refuse a request come first, then the
 * clean-up for levels and rounds that go, and last one transaction for the event rows and category
 * links. All of it works from the rules read at the start: stored is the group as it was, standing
 * its levels, while group and wanted are the rows to be. A new group takes the row of its first
 * source as its template.
 */
import type { Database } from '../../../db/database'
import { localSqlDateTime } from '../../../db/date-time'
import type { EventClassRow, EventsRow } from '../../../db/schema'
import { EventClass, Events } from '../../../db/schema/events'
import { alignRows } from '../../../db/statements'
import { fitRows } from '../../../db/table-columns'
import { badRequest, codedError } from '../../../errors'
import { type Change, requireSeen } from '../../operations/seen'
import { isSameCode } from '../../rules/codes'
import { linksOf } from '../../rules/event-format'
import { clearEvent, dropLostRounds } from '../../rules/event-rows'
import { keyOf } from '../../rules/rule-edit'
import { requireTournament } from '../../tournaments/tournament-details'
import { readPhases } from '../bracket-state'
import { encodeAthTarget, phaseLadder } from '../phases'
import { requireSize } from '../seeding'
import {
  fieldsOf,
  type GroupFields,
  groupColumns,
  levelEvents,
  normalizeClassificationLevels,
  sanitizeEventCode,
  sourcesOf,
} from './finals-groups'
import { below, describe, isOfTeams, type Kind, levelsOf, readRules } from './group-rules'

/** The categories of the sources, each once, as those of the group. */
function linksFrom(sources: readonly EventsRow[], group: EventsRow, links: readonly EventClassRow[]): EventClassRow[] {
  const copies = sources.flatMap((source) => linksOf(source, links)).map((link) => ({ ...link, EcCode: group.EvCode }))
  const idOf = (link: EventClassRow) =>
    keyOf(EventClass)
      .map((column) => link[column as keyof EventClassRow])
      .join('|')
  // A Map keeps the last value set for a key, so the copies go in backwards: where two sources
  // share a category, the row of the first one named is kept.
  return [...new Map(copies.toReversed().map((link) => [idOf(link), link])).values()].toReversed()
}

/** The levels that stay where a list has fewer: by their sizes, as far as these tell which ones somebody has taken away. */
function staying(standing: readonly EventsRow[], levels: readonly { count: number }[]): readonly EventsRow[] {
  // A copy, because splice below eats it up.
  const left = [...standing]
  // Each match also drops the levels before it, which keeps the order. With standing sizes 8, 4, 2
  // and wanted sizes 8, 2, the 8 is taken first, then the 2 together with the skipped 4, so the
  // level of 4 goes.
  const found = levels.flatMap(({ count }) => {
    const place = left.findIndex(({ EvNumQualified }) => EvNumQualified === count)
    return place < 0 ? [] : left.splice(0, place + 1).slice(-1)
  })
  // One size without a match makes the sizes useless as a guide: for 8, 3 against 8, 4, 2 the
  // first two levels stay, by position.
  return found.length === levels.length ? found : standing.slice(0, levels.length)
}

type GroupColumns = ReturnType<typeof groupColumns>

const SIZE = ['EvFinalFirstPhase', 'EvNumQualified', 'EvFirstQualified'] as const

const isSameList = (one: readonly unknown[], other: readonly unknown[]) =>
  one.length === other.length && one.every((item, index) => item === other[index])

/** What a group's fields cannot say of an event: a size that groups do not have, and the targets of the bronze match. */
function keptOf(
  { EvFinalFirstPhase, EvFinalAthTarget }: EventsRow,
  { startPhase }: GroupFields,
  columns: GroupColumns,
) {
  const ladder = phaseLadder(columns.EvFinalFirstPhase)
  // A value for each phase of the ladder yields the bits that the fields can speak of. Those are
  // taken from the new columns, and the stored bits outside them survive.
  const said = encodeAthTarget(Object.fromEntries(ladder.map((phase) => [phase, 2])))
  return {
    ...(startPhase === EvFinalFirstPhase && { EvFinalFirstPhase }),
    EvFinalAthTarget: (EvFinalAthTarget & ~said) | columns.EvFinalAthTarget,
  }
}

/** Writes a group's event, its categories and its levels; answers its code. */
export async function writeGroup(db: Database, tournamentId: number, code: string, fields: Change<GroupFields> & Kind) {
  const rules = await readRules(db, tournamentId)
  const columns = groupColumns(fields)
  // Individual and team events may share a code, so sources, levels and taken codes are looked up
  // within one kind only.
  const ofKind = rules.events.filter((event) => isOfTeams(event) === isOfTeams(columns))
  const stored = ofKind.find((event) => isSameCode(event.EvCode, code) && !event.EvCodeParent)
  const EvCode = stored?.EvCode ?? sanitizeEventCode(code)
  const asked = [...new Set(fields.sourceCodes ?? [])].filter(Boolean)
  if (!EvCode || !columns.EvEventName || !asked.length) {
    throw badRequest('code, label and at least one sourceCode are required')
  }
  // With no group found above, a match here is an event with a parent, whose code a new group must
  // not take over.
  if (!stored && ofKind.some((event) => isSameCode(event.EvCode, EvCode))) {
    throw codedError('CODE_TAKEN', `Another event already has the code ${EvCode}`, { status: 409 })
  }
  const sources = asked.flatMap(
    (source) => ofKind.find((event) => !event.EvCodeParent && isSameCode(event.EvCode, source)) ?? [],
  )
  const base = stored ?? sources[0]
  if (!base) throw badRequest(`Source event not found for ${EvCode}`)

  if (stored) requireSeen(fieldsOf(describe(stored, rules)), fields)

  // The order of the spreads matters: the new columns override the template, and what keptOf
  // returns overrides the columns. A new group resets EvShootOff and EvCodeParent, which would
  // otherwise come from its source.
  const group: EventsRow = {
    ...base,
    ...columns,
    EvCode,
    ...(stored ? keptOf(stored, fields, columns) : { EvShootOff: 0, EvCodeParent: '' }),
  }
  // For a new group stored is undefined, so its size is always checked; an existing one is checked
  // only when its first phase changes.
  if (group.EvFinalFirstPhase !== stored?.EvFinalFirstPhase) {
    requireSize(group, await readPhases(db, await requireTournament(db, tournamentId)))
  }
  const standing = stored ? levelsOf(stored, rules) : []
  const levels = normalizeClassificationLevels(fields.classificationLevels, standing)
  const isResized =
    stored !== undefined &&
    (SIZE.some((column) => stored[column] !== group[column]) ||
      !isSameList(
        standing.map(({ EvNumQualified }) => EvNumQualified),
        levels.map(({ count }) => count),
      ))
  if (isResized && stored?.EvShootOff === 1) {
    const message = 'The bracket is drawn: start it over before changing its size.'
    throw codedError('BRACKET_DRAWN', message, { status: 409 })
  }

  const codes = [...ofKind.map((event) => event.EvCode), EvCode]
  const kept = staying(standing, levels)
  const wanted = levelEvents(group, levels, kept, codes, isResized)
  // A level that goes takes its own descendants along.
  const gone = standing.filter((level) => !kept.includes(level)).flatMap((level) => [level, ...below(level, rules)])
  for (const event of gone) await clearEvent(db, event)
  if (isResized) await dropLostRounds(db, group)
  const links = stored ? linksOf(stored, rules.links) : []
  // Sorted copies are compared, so naming the same sources in another order leaves the category
  // links untouched.
  const isFedAnew = !stored || !isSameList([...asked].sort(), sourcesOf(stored, rules.events, rules.links).sort())
  await db.transaction([
    ...alignRows(
      'Events',
      keyOf(Events),
      [...(stored ? [stored] : []), ...standing, ...gone.filter((event) => !standing.includes(event))],
      await fitRows(db, 'Events', [group, ...wanted]),
      { EvFinalLastUpdate: localSqlDateTime() },
    ),
    ...(isFedAnew ? alignRows('EventClass', keyOf(EventClass), links, linksFrom(sources, group, rules.links)) : []),
  ])
  return group
}
