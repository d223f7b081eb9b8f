import { badRequest, codedError } from '../../errors'
import { LOCK_BITS, type LockKey } from './lock-bits'

interface LockPhase {
  id: number
  key: LockKey
  /** The phase's own bit, which tells whether it is locked. */
  bit: number
  /** The bits that locking the phase sets: its own, and those of the phases before it. */
  sets: number
  /** The only bits that unlocking the phase keeps; this is not the inverse of `sets`. */
  keeps: number
}

const phase = (id: number, key: LockKey, sets: number, keeps: number): LockPhase => ({
  id,
  key,
  bit: LOCK_BITS[key],
  sets,
  keeps,
})

/** What the organiser locks and unlocks, in the order and with the effects of Ianseo's own setup page. */
export const LOCK_PHASES: readonly LockPhase[] = [
  phase(6, 'tournamentData', 0x40, 0x101),
  phase(0, 'participant', 0x41, 0x140),
  phase(8, 'accreditation', 0x141, 0x41),
  phase(1, 'qualification', 0x143, 0x141),
  phase(10, 'flights', 0x400, 0xfbff),
  phase(2, 'elimination', 0x147, 0x153),
  phase(3, 'individualFinals', 0x14f, 0x157),
  phase(4, 'teamFinals', 0x157, 0x14f),
  phase(11, 'roundRobin', 0x800, 0xf7ff),
  phase(7, 'media', 0x9df, 0xff5f),
  phase(9, 'publication', 0xbdf, 0xfdff),
  phase(5, 'finalReport', 0xfdff, 0xffdf),
]

/** The phases that have screens of their own here. */
export const MARWEN_PHASES: readonly number[] = [6, 0, 8, 1, 3, 4, 11, 9]

export const phaseById = (id: number) => LOCK_PHASES.find((phase) => phase.id === id)

/** The id of the phase that protects a screen's data, by its name. */
export const phaseNamed = (key: LockKey) => LOCK_PHASES.find((phase) => phase.key === key)!.id

export function requirePhase(id: number): LockPhase {
  const phase = phaseById(id)
  if (!phase) throw badRequest('locks.errors.unknownPhase')
  return phase
}

export const isBlocked = (toBlock: number, bits: number) => (toBlock & bits) !== 0

export const isPhaseLocked = (toBlock: number, phaseId: number) => isBlocked(toBlock, phaseById(phaseId)?.bit ?? 0)

export const lockPhase = (toBlock: number, phaseId: number) => (toBlock | requirePhase(phaseId).sets) >>> 0
export const unlockPhase = (toBlock: number, phaseId: number) => (toBlock & requirePhase(phaseId).keeps) >>> 0

/** The mask after switching a phase, and the other phases that this switches along with it. */
export function phaseChangeEffect(toBlock: number, phaseId: number, locked: boolean) {
  const next = locked ? lockPhase(toBlock, phaseId) : unlockPhase(toBlock, phaseId)
  const changed = LOCK_PHASES.filter(
    ({ id, bit }) => id !== phaseId && isBlocked(toBlock, bit) !== isBlocked(next, bit),
  )
  return { next, changed }
}

export const describeLocks = (toBlock: number) => ({
  toBlock,
  phases: LOCK_PHASES.map(({ id, key, bit }) => ({ id, key, bit, locked: isBlocked(toBlock, bit) })),
})

/** A return of a competition to a copy: when it was, and to the state of which moment. */
export interface Restored {
  at: string
  to: string
}

export interface LockDescription extends ReturnType<typeof describeLocks> {
  /** On the web, where others may have done that; all screens of a competition ask for its locks again and again. */
  restored?: Restored
}

/** Whether each phase is locked, by its name. */
export type LockedPhases = Partial<Record<LockKey, boolean>>
export const lockedPhases = (toBlock: number): LockedPhases =>
  Object.fromEntries(LOCK_PHASES.map(({ key, bit }) => [key, isBlocked(toBlock, bit)]))

/** The name of a single bit; what takes several bits counts as the competition's own data. */
export const bitKey = (bits: number): LockKey => LOCK_PHASES.find(({ bit }) => bit === bits)?.key ?? 'tournamentData'

/** The refusal of a write; it names the bits that the write needs open, not those that are set. */
export const lockedError = (bits: number) =>
  codedError('LOCKED', `locks.errors.${bitKey(bits)}`, { status: 423, lockBit: bits })
