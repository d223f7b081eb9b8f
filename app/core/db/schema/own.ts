import { dateTime, i8, i32, key, type Row, u8, u32, varchar } from './columns'

// Both editions make these tables wherever they are missing.

export const QuTieBreakExtra = {
  QuId: key(u32()),
  QuTbClosest: i8(0),
}
export type QuTieBreakExtraRow = Row<typeof QuTieBreakExtra>

/** The ends that scoring devices have sent, as each came last from its place. */
export const MwDeviceEnds = {
  DeTournament: key(u32()),
  DeSession: key(u8()),
  DeTarget: key(i32()),
  DeLetter: key(varchar(1)),
  DeDistance: key(u8()),
  DeEnd: key(u8()),
  DeArrows: varchar(255, ''),
  /** The archer who got it. */
  DeArcher: u32(0),
  /** Somebody has decided that nobody gets it. */
  DeIsDropped: u8(0),
}
export type MwDeviceEndsRow = Row<typeof MwDeviceEnds>

/** Which gates people have passed: `GateLog` has network addresses, which all gates of a hall may share. */
export const MwGates = {
  GaTournament: key(u32()),
  GaEntry: key(u32()),
  GaDateTime: key(dateTime()),
  GaDirection: key(i8()),
  /** Where the gate led; below 0 it was the venue's own. */
  GaZone: i8(),
}
