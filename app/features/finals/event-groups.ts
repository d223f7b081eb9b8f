import { groupBy } from '../../core/collections'
import type { BracketStatus, BracketSummary } from '../../core/engine/finals/bracket-list'

/** What needs somebody comes first. */
const ORDER: readonly BracketStatus[] = ['shootoff', 'ready', 'running', 'waiting', 'done', 'off']

const isExpected = ({ entrants, registered }: BracketSummary) => entrants > 0 || registered > 0

/** The events by what they wait for, and apart from them those without archers. */
export function groupOverview(events: readonly BracketSummary[]) {
  const main = events.filter(({ parent }) => !parent)
  const byStatus = groupBy(main.filter(isExpected), ({ status }) => status)
  return {
    groups: ORDER.flatMap((status) => {
      const events = byStatus.get(status)
      return events ? { status, events } : []
    }),
    empty: main.filter((event) => !isExpected(event)),
  }
}

/** The event to begin with: whoever opens the screen sees what needs him most. */
export function mostUrgent(events: readonly BracketSummary[]): BracketSummary | undefined {
  const { groups, empty } = groupOverview(events)
  return groups[0]?.events[0] ?? empty[0]
}
