/*
 * Turns metrics and noted events into achievements with their progress, and sums these up. An
 * achievement takes its number either from a metric or from how many events have its type;
 * reaching the target unlocks it. Nothing is stored here: the results are reckoned anew from what
 * is passed in, and adding an event returns a new list.
 */
import { groupBy } from '../../../core/collections'
import { countOf } from '../../../core/modules/competition-rows'
import { percentOf } from '../../../core/numbers'
import type { Fields } from '../../../core/records'
import { ACHIEVEMENT_CATALOG, type Achievement } from './catalog'
import type { Metrics } from './metrics'

export interface AchievementEvent {
  id: string
  type: string
  payload: Fields
  /** ISO 8601. */
  occurredAt: string
}

export interface EvaluatedAchievement extends Achievement {
  current: number
  /** In whole percent. */
  progress: number
  unlocked: boolean
  /**
   * Null while it is locked, or when no time is known.
   */
  unlockedAt: string | null
}

export function evaluateAchievements({
  metrics = {},
  events = [],
  catalog = ACHIEVEMENT_CATALOG,
}: {
  metrics?: Partial<Metrics>
  events?: readonly AchievementEvent[]
  catalog?: readonly Achievement[]
}): EvaluatedAchievement[] {
  const byType = groupBy(events, ({ type }) => type)
  return catalog.map((achievement) => {
    const { metric, eventType = '' } = achievement
    const own = byType.get(eventType) ?? []
    // A metric goes before events; without one, the number of events of the type counts.
    const current = metric ? countOf(metrics[metric]) : own.length
    // At least 1, so that a count of 0 unlocks nothing and the percentage has no zero to divide
    // by.
    const target = Math.max(1, achievement.target)
    const unlocked = current >= target
    // For a metric this is the time of the last count, not of first reaching the target, so it
    // moves with each count. For events it is the first in the list, which relies on the oldest
    // coming first.
    const since = metric ? metrics.scannedAt : own[0]?.occurredAt
    return {
      ...achievement,
      current,
      target,
      unlocked,
      progress: Math.min(100, percentOf(current, target)),
      unlockedAt: (unlocked && since) || null,
    }
  })
}

export function buildSummary(achievements: readonly Pick<EvaluatedAchievement, 'unlocked'>[] = []) {
  const total = achievements.length
  const unlocked = achievements.filter((achievement) => achievement.unlocked).length
  return { total, unlocked, percent: percentOf(unlocked, total) }
}

/** In the order in which the catalogue names them. */
export const getCategories = (catalog: readonly Achievement[] = ACHIEVEMENT_CATALOG) => [
  ...new Set(catalog.map(({ category }) => category)),
]

/**
 * Up to eight hexadecimal digits, which keep ids apart when two events of a type fall into the
 * same millisecond.
 */
const randomDigits = () => crypto.getRandomValues(new Uint32Array(1))[0]!.toString(16)

/** The events with one more. */
export function applyDomainEvent(
  events: readonly AchievementEvent[],
  { type, ...given }: Partial<AchievementEvent>,
): AchievementEvent[] {
  if (!type) throw new Error('Achievement event type is required.')
  const now = new Date()
  const id = `${type}:${now.getTime()}:${randomDigits()}`
  // What is given replaces the id, payload and time made here, as it is spread after them; the
  // type comes last and is kept as text.
  return [...events, { id, payload: {}, occurredAt: now.toISOString(), ...given, type: String(type) }]
}
