import { inTime } from '../../../core/in-time'

const PATIENCE_MILLISECONDS = 60_000

/** Gives all areas of a TV one answer for as long as it is fresh. What failed is asked for again. */
export function shareFor<Answer>(milliseconds: number, read: (tournamentId: number) => Promise<Answer>) {
  const kept = new Map<number, { readAt: number; answer: Promise<Answer> }>()

  return (tournamentId: number): Promise<Answer> => {
    // By a clock that nobody sets.
    const now = performance.now()
    for (const [id, { readAt }] of kept) if (now - readAt >= milliseconds) kept.delete(id)
    const last = kept.get(tournamentId)
    if (last) return last.answer
    const answer = inTime(read(tournamentId), PATIENCE_MILLISECONDS, 'No answer')
    kept.set(tournamentId, { readAt: now, answer })
    answer.catch(() => kept.delete(tournamentId))
    return answer
  }
}
