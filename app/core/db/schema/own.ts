import { i8, i32, key, type Row, text, u32 } from './columns'

export const QuTieBreakExtra = {
  QuId: key(u32()),
  QuTbClosest: i8(0),
}
export type QuTieBreakExtraRow = Row<typeof QuTieBreakExtra>

export const MwSchemaVersion = {
  Version: key(i32()),
  AppliedAt: text(),
}
export type MwSchemaVersionRow = Row<typeof MwSchemaVersion>

export const MwUpdateState = {
  CurrentVersion: text(),
  AvailableVersion: text(null),
  ChannelName: text(null),
  UpdatedAt: text(),
}
export type MwUpdateStateRow = Row<typeof MwUpdateState>
