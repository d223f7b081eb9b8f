import { codedError } from '../../errors'

/** How a competition's stored sessions, known by their numbers, become those of a new list. */
export interface SessionMoves {
  /** The stored session behind each one of the list; none behind a new one. */
  sources: (number | undefined)[]
  moves: { from: number; to: number }[]
  removed: number[]
}

interface Wanted {
  originalOrder?: number | null
}

/** Refuses what names a session that is gone: it would take the archers of others, or leave places without one. */
export const sessionsChanged = () => codedError('SESSIONS_CHANGED', 'sessions.errors.changed', { status: 409 })

/**
 * Finds the stored session that each one of the list was. A list whose sessions do not say what they were takes the
 * stored ones in their order.
 */
export function matchSessions(stored: readonly number[], list: readonly Wanted[]): SessionMoves {
  const remaining = new Set(stored)
  const take = ({ originalOrder }: Wanted) => {
    const number = Number(originalOrder)
    if (!number) return undefined
    if (!remaining.delete(number)) throw sessionsChanged()
    return number
  }
  const isByPlace = list.every(({ originalOrder }) => originalOrder === undefined)
  const sources = isByPlace ? list.map((_, index) => stored[index]) : list.map(take)

  return {
    sources,
    moves: sources.flatMap((from, index) => (from && from !== index + 1 ? [{ from, to: index + 1 }] : [])),
    removed: stored.filter((number) => !sources.includes(number)),
  }
}
