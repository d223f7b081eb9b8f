import { isPhaseLocked, type LockDescription } from '../../engine/locks/locks'
import { sendPageEvent } from '../../page-events'
import type { Repositories } from '../../repositories/contracts'

// What this page knows of the locks of competitions: one read for all that shows them.

const STALE_MS = 15_000

type LocksReader = Pick<Repositories['tournament'], 'getLocks'>

/** By competition: its mask `ToBlock`, and when it was read. */
const known = new Map<number, { toBlock: number; readAt: number }>()
/** By competition: when somebody had last taken it back to a copy, as far as this page knows. */
const restores = new Map<number, string>()
const reads = new Map<number, Promise<number>>()
let reader: LocksReader | undefined

export function readLocksFrom(tournamentService: LocksReader) {
  reader = tournamentService
}

/** Takes over what a read or a change of the locks has answered, and tells the page what is new. */
export function rememberLocks(
  tournamentId: number,
  { toBlock, restored }: Pick<LockDescription, 'toBlock' | 'restored'>,
): number {
  const isNew = known.get(tournamentId)?.toBlock !== toBlock
  known.set(tournamentId, { toBlock, readAt: Date.now() })
  if (isNew) sendPageEvent('mw:locks-changed', { tournamentId, toBlock })
  noteRestored(tournamentId, restored)
  return toBlock
}

/** What was restored before the page knew the competition is no news. */
function noteRestored(tournamentId: number, restored?: LockDescription['restored']) {
  const before = restores.get(tournamentId)
  const { at = before ?? '', to = '' } = restored ?? {}
  restores.set(tournamentId, at)
  if (before !== undefined && before !== at) sendPageEvent('marwen:competition-restored', { tournamentId, to })
}

/** Whoever has restored competitions himself is not told so. */
export const forgetRestored = () => restores.clear()

async function read(tournamentId: number): Promise<number> {
  const before = known.get(tournamentId)
  try {
    const locks = await reader!.getLocks(tournamentId)
    // Somebody has switched a phase here meanwhile: that answer is the newer one.
    const now = known.get(tournamentId)
    return now === before ? rememberLocks(tournamentId, locks) : now!.toBlock
  } finally {
    reads.delete(tournamentId)
  }
}

/** Reads a competition's locks now. */
export function readLocks(tournamentId: number): Promise<number> {
  const reading = reads.get(tournamentId) ?? read(tournamentId)
  reads.set(tournamentId, reading)
  return reading
}

/** A competition's locks as they were a few seconds ago at most; null when they cannot be read. */
export async function loadLocks(tournamentId: number): Promise<number | null> {
  if (!tournamentId || !reader) return null
  const current = known.get(tournamentId)
  if (current && Date.now() - current.readAt < STALE_MS) return current.toBlock
  return readLocks(tournamentId).catch(() => null)
}

/** Reads again what the page shows. Without an answer, what was known is still the best. */
export const reloadLocks = () => Promise.allSettled([...known.keys()].map(readLocks))

/** The mask as it was last read. */
export const knownLocks = (tournamentId: number) => known.get(tournamentId)?.toBlock

/** Whether a phase is locked, as far as this page knows. */
export const lockedPhase = (tournamentId: number, phase: number) => isPhaseLocked(knownLocks(tournamentId) ?? 0, phase)
