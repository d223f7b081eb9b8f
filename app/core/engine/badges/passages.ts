import type { GateLogRow } from '../../db/schema'

/** That somebody has passed a gate, which is told by its address. */
export type Passage = Pick<GateLogRow, 'GLEntry' | 'GLDateTime' | 'GLIP' | 'GLDirection'>

/**
 * Whether somebody is inside after all his passages in their order. They add up, since who leaves the field of play is
 * still in the hall.
 */
export function isInside(passages: readonly Pick<Passage, 'GLIP' | 'GLDirection'>[]): boolean {
  let depth = 0
  const lastAt = new Map<string, { direction: number; depth: number }>()
  for (const { GLIP, GLDirection: direction } of passages) {
    const last = lastAt.get(GLIP)
    // Read twice running at a gate, a badge has led to where it led the first time.
    depth = last?.direction === direction ? last.depth : Math.max(0, depth + direction)
    lastAt.set(GLIP, { direction, depth })
  }
  return depth > 0
}
