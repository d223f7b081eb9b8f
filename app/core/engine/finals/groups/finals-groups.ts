import { groupBy } from '../../../collections'
import type { EventClassRow, EventsRow } from '../../../db/schema'
import { notNegative, positive } from '../../../numbers'
import { type Fields, isRecord } from '../../../records'
import { largestPowerOfTwoIn } from '../../rules/classification-events'
import { isSameCode } from '../../rules/codes'
import { isLevel, windowOf } from '../bracket'
import { decodeAthTarget, encodeAthTarget, numQualifiedByPhase, phaseLadder, selectableStartPhases } from '../phases'
import { GROUP_TYPES, type GroupType } from './group-types'

// A finals group is an event whose archers may come from several others, with levels: brackets of their own for the
// places right after its cut.

/** A bracket for the places after the cut. */
export interface GroupLevel {
  code: string
  label: string
  firstQualified: number
  numQualified: number
  startPhase: number
  generated: boolean
}

export interface FinalsGroup {
  code: string
  label: string
  type: GroupType
  /** The events whose categories feed it. */
  sourceCodes: string[]
  startPhase: number
  numQualified: number
  firstQualified: number
  /** How many archers share a target, by phase. */
  athTarget: Record<number, 1 | 2>
  children: GroupLevel[]
  generated: boolean
  multiTeam: boolean
  /** The most teams of a club; 0 for any number. */
  multiTeamNo: number
}

export interface SourceEvent {
  code: string
  label: string
  type: GroupType
  /** How many archers its categories have. */
  entryCount: number
}

/** What a request says of a group; what is left out of a new one takes its default. */
export interface GroupFields {
  code?: string
  label?: string
  type?: string
  sourceCodes?: readonly string[]
  startPhase?: number
  numQualified?: number
  firstQualified?: number
  athTarget?: Readonly<Record<number, number>>
  /** How many places each level decides, in their order. */
  classificationLevels?: readonly { count: number }[]
  multiTeam?: boolean
  multiTeamNo?: number
}

export function typeOf({ EvTeamEvent, EvMixedTeam }: Pick<EventsRow, 'EvTeamEvent' | 'EvMixedTeam'>): GroupType {
  if (EvMixedTeam === 1) return 'mixed_team'
  return EvTeamEvent ? 'team' : 'individual'
}

const CODE_WIDTH = 10

/** A code that any database and address takes. */
export const sanitizeEventCode = (code: string) =>
  code
    .trim()
    .toUpperCase()
    .replace(/[^A-Z0-9_-]/g, '')
    .slice(0, CODE_WIDTH)

const LEVEL_PHASES = [64, 32, 16, 8, 4, 2]

/** The levels with a size that a bracket can have, or that one of those that stand has. */
export const normalizeClassificationLevels = (levels: unknown, standing: readonly EventsRow[] = []) =>
  (Array.isArray(levels) ? levels : []).filter(isRecord).flatMap(({ count }: Fields, index) => {
    const places = positive(count)
    const known = [standing[index], ...standing].find((event) => event?.EvNumQualified === places)
    const startPhase = known?.EvFinalFirstPhase || LEVEL_PHASES.find((phase) => 2 * phase === places)
    return places && startPhase ? [{ count: places, startPhase }] : []
  })

/** How many archers share a target in a round, unless somebody says otherwise. */
export const defaultAthTargetForPhase = (phase: number) => (phase >= 4 ? 2 : 1)

/** More archers than any event has: whoever is placed is looked for down to there. */
const MOST_PLACES = 10_000

/** The columns that a group's fields give its event. */
export function groupColumns(fields: GroupFields) {
  const type = GROUP_TYPES.find((type) => type === fields.type?.trim().toLowerCase()) ?? 'individual'
  const isTeam = type !== 'individual'
  const startPhase = selectableStartPhases().find((phase) => phase === fields.startPhase) ?? 4
  const most = numQualifiedByPhase(startPhase)
  const ladder = phaseLadder(startPhase)
  const athTarget = ladder.map((phase) => [phase, fields.athTarget?.[phase] ?? defaultAthTargetForPhase(phase)])
  return {
    EvEventName: fields.label?.trim() ?? '',
    EvFinalPrintHead: fields.label?.trim() ?? '',
    EvTeamEvent: isTeam ? 1 : 0,
    EvMixedTeam: type === 'mixed_team' ? 1 : 0,
    EvMultiTeam: isTeam && fields.multiTeam ? 1 : 0,
    EvMultiTeamNo: isTeam ? (notNegative(fields.multiTeamNo) ?? 0) : 0,
    EvFinalFirstPhase: startPhase,
    EvNumQualified: Math.min(most, positive(fields.numQualified) ?? most),
    EvFirstQualified: Math.min(MOST_PLACES, positive(fields.firstQualified) ?? 1),
    EvFinalAthTarget: encodeAthTarget(Object.fromEntries(athTarget)),
  } satisfies Partial<EventsRow>
}

type Level = Pick<EventsRow, 'EvEventName' | 'EvFirstQualified' | 'EvNumQualified'>

const placesText = (first: number, count: number) => ` (${first}e-${first + count - 1}e)`

/** Which places after a group's cut an event decides, and what it is called, unless somebody has named it. */
function placesAfterCut(group: Pick<EventsRow, 'EvEventName'>, first: number, count: number, standing?: Level) {
  const isNamed =
    standing?.EvEventName &&
    !standing.EvEventName.endsWith(placesText(standing.EvFirstQualified, standing.EvNumQualified))
  const label = group.EvEventName + placesText(first, count)
  return {
    ...(!isNamed && { EvEventName: label, EvFinalPrintHead: label }),
    // Nobody finishes better than the first place that a level decides.
    EvFirstQualified: first,
    EvWinnerFinalRank: first,
  }
}

/**
 * The places that the levels among the events below a group get when it is resized, by their codes: one behind the other
 * after its cut. One that the group has grown over keeps its own where it can take those who lose there.
 */
export function followCut(
  group: Level,
  before: Level,
  below: readonly (Level & Pick<EventsRow, 'EvCode' | 'EvCodeParent'>)[],
) {
  const moved = new Map<string, ReturnType<typeof placesAfterCut>>()
  // Without finals, there is no cut.
  if (!group.EvNumQualified) return moved
  const isOfLosers = (event: (typeof below)[number]) =>
    below.some((above) => isSameCode(above.EvCode, event.EvCodeParent) && !isLevel(event, above))
  let { last } = windowOf(group)
  for (const event of below.toSorted((one, other) => one.EvFirstQualified - other.EvFirstQualified)) {
    const { EvCode, EvFirstQualified, EvNumQualified } = event
    if (isOfLosers(event)) continue
    const isBehind = isLevel(event, group)
    const fits = EvNumQualified === largestPowerOfTwoIn(EvFirstQualified - 1)
    if (!isLevel(event, before) || (!isBehind && fits)) {
      if (isBehind) last = Math.max(last, windowOf(event).last)
      continue
    }
    if (EvFirstQualified !== last + 1) moved.set(EvCode, placesAfterCut(group, last + 1, EvNumQualified, event))
    last += EvNumQualified
  }
  return moved
}

/**
 * The events of a group's levels. Those that stand keep their codes, and their places unless the group is resized; a new one
 * takes the next code that is free.
 */
export function levelEvents(
  group: EventsRow,
  levels: ReturnType<typeof normalizeClassificationLevels>,
  standing: readonly EventsRow[],
  codesInUse: Iterable<string>,
  isResized: boolean,
): EventsRow[] {
  const inUse = new Set([...codesInUse].map((code) => code.toUpperCase()))
  function freeCode() {
    for (let suffix = 2; ; suffix++) {
      const code = sanitizeEventCode(group.EvCode.slice(0, CODE_WIDTH - String(suffix).length) + suffix)
      if (inUse.has(code)) continue
      inUse.add(code)
      return code
    }
  }
  let first = windowOf(group).last + 1
  return levels.map(({ count, startPhase }, index) => {
    const from = (!isResized && standing[index]?.EvFirstQualified) || first
    first = from + count
    return {
      ...(standing[index] ?? { ...group, EvCode: freeCode(), EvShootOff: 0, EvFinalAthTarget: 0, EvMedals: 0 }),
      ...placesAfterCut(group, from, count, standing[index]),
      EvFinalFirstPhase: startPhase,
      EvNumQualified: count,
      EvCodeParent: group.EvCode,
      EvCodeParentWinnerBranch: 0,
    }
  })
}

const describeLevel = (event: EventsRow): GroupLevel => ({
  code: event.EvCode,
  label: event.EvEventName,
  firstQualified: event.EvFirstQualified,
  numQualified: event.EvNumQualified,
  startPhase: event.EvFinalFirstPhase,
  generated: event.EvShootOff === 1,
})

export const describeGroup = (event: EventsRow, levels: readonly EventsRow[], sourceCodes: string[]): FinalsGroup => ({
  code: event.EvCode,
  label: event.EvEventName,
  type: typeOf(event),
  sourceCodes,
  startPhase: event.EvFinalFirstPhase,
  numQualified: event.EvNumQualified,
  firstQualified: event.EvFirstQualified || 1,
  athTarget: decodeAthTarget(event.EvFinalAthTarget, phaseLadder(event.EvFinalFirstPhase)),
  children: levels.map(describeLevel),
  generated: event.EvShootOff === 1,
  multiTeam: event.EvMultiTeam === 1,
  multiTeamNo: event.EvMultiTeamNo,
})

/** What a request would say of a group as it is. */
export const fieldsOf = ({ children, generated, ...fields }: FinalsGroup): Required<GroupFields> => ({
  ...fields,
  classificationLevels: children.map(({ numQualified }) => ({ count: numQualified })),
})

const categoryOf = ({ EcDivision, EcClass }: EventClassRow) => `${EcDivision}|${EcClass}`

/** The main events whose categories a group has taken in; the group itself where there are none. */
export function sourcesOf(event: EventsRow, events: readonly EventsRow[], links: readonly EventClassRow[]): string[] {
  const isOfKind = ({ EcTeamEvent }: EventClassRow) => EcTeamEvent > 0 === event.EvTeamEvent > 0
  const byEvent = groupBy(links.filter(isOfKind), ({ EcCode }) => EcCode)
  const categories = new Set(byEvent.get(event.EvCode)?.map(categoryOf))
  const main = new Set(
    events.filter((each) => !each.EvCodeParent && each.EvTeamEvent === event.EvTeamEvent).map(({ EvCode }) => EvCode),
  )
  // Another group that has taken in this event is none of its sources.
  const codes = [...byEvent].flatMap(([code, own]) =>
    code !== event.EvCode && main.has(code) && own.every((link) => categories.has(categoryOf(link))) ? code : [],
  )
  return codes.length ? codes : [event.EvCode]
}
