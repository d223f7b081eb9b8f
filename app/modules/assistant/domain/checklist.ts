/*
 * Decides which tasks are done, and sums them up. Noted events and scanned figures tick items by
 * themselves through evaluateAutoCheck; evaluateChecklist then lets a person's own choice override
 * that, and its result goes to buildSummary and getItemsByPhase. The functions return new values
 * and leave what they are given unchanged, so the store can run them again after a change.
 */
import { countOf } from '../../../core/modules/competition-rows'
import { percentOf } from '../../../core/numbers'
import { ASSISTANT_ITEMS, ASSISTANT_PHASES, type AssistantItem, type Check, type PhaseId } from './catalog'
import type { AssistantMetrics } from './metrics'

export const STATUS = { todo: 'todo', done: 'done', na: 'na', auto: 'auto' } as const
export type Status = keyof typeof STATUS

/** What somebody has chosen himself, by the item's id. What is still to do has no entry. */
export type ManualStatuses = Readonly<Record<string, Status>>

export interface AssistantEvent {
  type: string
  /** ISO 8601. */
  occurredAt: string
}

export interface EvaluatedItem extends AssistantItem {
  status: Status
  /**
   * True for 'na' as well: a task that is not needed no longer remains to be done.
   */
  isDone: boolean
  isAutomatic: boolean
  /** Whatever somebody has chosen. */
  autoPassed: boolean
}

type Metrics = Partial<AssistantMetrics>

/**
 * An entryCount that comes to 0 gives way to the total.
 */
const entriesOf = ({ entryCount, totalEntryCount }: Metrics) => countOf(entryCount) || countOf(totalEntryCount)

const CHECKS: Record<Check, (metrics: Metrics) => boolean> = {
  hasTournamentIdentity: ({ tournamentName, tournamentCode }) => Boolean(tournamentName || tournamentCode),
  hasResponsibleJudge: ({ responsibleJudgeCount }) => countOf(responsibleJudgeCount) > 0,
  hasEntries: (metrics) => entriesOf(metrics) > 0,
  // Without entries the comparison alone would hold, as 0 >= 0, so there must be at least one. Two
  // entries with one assigned do not pass.
  allArchersAssigned: (metrics) => entriesOf(metrics) > 0 && countOf(metrics.assignedEntryCount) >= entriesOf(metrics),
  hasQualificationScores: ({ scoredEntryCount }) => countOf(scoredEntryCount) > 0,
  hasRankedScores: ({ rankedEntryCount }) => countOf(rankedEntryCount) > 0,
}

/** Tells whether an item is ticked without anybody's doing. */
export const evaluateAutoCheck = (
  { eventType, checkKey }: Pick<AssistantItem, 'eventType' | 'checkKey'>,
  metrics: Metrics,
  eventTypes: ReadonlySet<string>,
) => Boolean((eventType && eventTypes.has(eventType)) || (checkKey && CHECKS[checkKey]?.(metrics)))

/**
 * Each input may be left out; with none at all, the whole catalogue comes back as still to do.
 */
export function evaluateChecklist({
  items = ASSISTANT_ITEMS,
  statuses = {},
  metrics = {},
  events = [],
}: {
  items?: readonly AssistantItem[]
  statuses?: ManualStatuses
  metrics?: Metrics
  events?: readonly AssistantEvent[]
} = {}): EvaluatedItem[] {
  // As a set, the same event noted twice counts like one.
  const eventTypes = new Set(events.map(({ type }) => type))
  return items.map((item) => {
    const autoPassed = evaluateAutoCheck(item, metrics, eventTypes)
    // The choice comes first, and the check matters only without one. An item chosen as 'done'
    // whose check passes too is therefore not automatic, though its autoPassed is true.
    const status = statuses[item.id] || (autoPassed ? STATUS.auto : STATUS.todo)
    const isAutomatic = status === STATUS.auto
    return {
      ...item,
      status,
      isDone: isAutomatic || status === STATUS.done || status === STATUS.na,
      isAutomatic,
      autoPassed,
    }
  })
}

/**
 * Optional items count in total and done only. With 19 mandatory items of which 6 are done, 13
 * remain; without items these counts are all 0.
 */
export function buildSummary(items: readonly Pick<EvaluatedItem, 'priority' | 'isDone'>[] = []) {
  const mandatory = items.filter(({ priority }) => priority === 'mandatory')
  const done = items.filter(({ isDone }) => isDone).length
  const mandatoryDone = mandatory.filter(({ isDone }) => isDone).length
  return {
    total: items.length,
    done,
    mandatory: mandatory.length,
    mandatoryDone,
    percent: percentOf(done, items.length),
    mandatoryPercent: percentOf(mandatoryDone, mandatory.length),
    remainingMandatory: mandatory.length - mandatoryDone,
  }
}

/** The events with one more. */
export const applyDomainEvent = (
  events: readonly AssistantEvent[],
  { type, occurredAt = new Date().toISOString() }: Partial<AssistantEvent>,
): readonly AssistantEvent[] => (type ? [...events, { type, occurredAt }] : events)

/** Each phase with its items. */
export const getItemsByPhase = <Item extends { phase: PhaseId }>(items: readonly Item[]) =>
  ASSISTANT_PHASES.map((phase) => ({ ...phase, items: items.filter((item) => item.phase === phase.id) }))
