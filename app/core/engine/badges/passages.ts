/** That somebody has passed a gate, 1 for entering and -1 for leaving. */
export interface Passage {
  gate: string
  direction: number
}

/**
 * Whether somebody is inside after all his passages in their order. They add up, since who leaves the field of play is
 * still in the hall.
 */
export function isInside(passages: readonly Passage[]): boolean {
  let depth = 0
  const lastAt = new Map<string, { direction: number; depth: number }>()
  for (const { gate, direction } of passages) {
    const last = lastAt.get(gate)
    // Read twice running at a gate, a badge has led to where it led the first time.
    depth = last?.direction === direction ? last.depth : Math.max(0, depth + direction)
    lastAt.set(gate, { direction, depth })
  }
  return depth > 0
}
