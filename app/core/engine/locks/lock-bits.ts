/** The bits of a competition's `ToBlock`, shared with Ianseo: each freezes one area against changes. */
export const LOCK_BITS = {
  participant: 0x1,
  qualification: 0x2,
  elimination: 0x4,
  individualFinals: 0x8,
  teamFinals: 0x10,
  finalReport: 0x20,
  tournamentData: 0x40,
  media: 0x80,
  accreditation: 0x100,
  publication: 0x200,
  flights: 0x400,
  roundRobin: 0x800,
} as const
export type LockKey = keyof typeof LOCK_BITS
