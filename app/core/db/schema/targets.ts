/*
 * Describes the target faces: general ones with the size and colour of each zone, and those that a
 * tournament assigns to its distances.
 */
import { DISTANCES, each, key, type Row, u8, u16, u32, varchar } from './columns'

/**
 * Not exported on purpose of the index: whatever this module exports becomes an entry of
 * `ianseoTables`.
 */
const LETTERS = 'ABCDEFGHIJKLMNOPQRSTUVWXYZ'

/**
 * The prefix `Tf` is also that of `TeamFinals`. Both have `TfTournament`, `TfGolds` and
 * `TfTieBreaker3`, the last two with other types, so a query that joins them must put the table
 * before the column.
 */
export const TargetFaces = {
  TfId: key(u32()),
  TfTournament: key(u32()),
  TfName: varchar(50),
  TfClasses: varchar(20),
  TfRegExp: varchar(255),
  TfDefault: varchar(1),
  TfGolds: varchar(16),
  TfXNine: varchar(16),
  TfTieBreaker3: varchar(16),
  TfGoldsChars: varchar(16),
  TfXNineChars: varchar(16),
  TfTieBreaker3Chars: varchar(16),
  ...each(DISTANCES, 'TfT#', u8()),
  ...each(DISTANCES, 'TfW#', u16()),
  ...each(DISTANCES, 'TfGoldsChars#', varchar(16)),
  ...each(DISTANCES, 'TfXNineChars#', varchar(16)),
  ...each(DISTANCES, 'TfTieBreaker3Chars#', varchar(16)),
  TfWaTarget: u8(),
  TfTourRules: varchar(100),
}
export type TargetFacesRow = Row<typeof TargetFaces>

/** A letter's or digit's size is 0 where the face has no such zone. */
export const Targets = {
  TarId: key(u8()),
  TarDescr: varchar(50, ''),
  TarOrder: u16(0),
  TarFullSize: u16(0),
  TarStars: varchar(50, ''),
  ...each(LETTERS, '#_size', u16(0)),
  ...each(LETTERS, '#_color', varchar(6, '')),
  ...each('123456789', '#_size', u16(0)),
}
export type TargetsRow = Row<typeof Targets>

export const TargetGroups = {
  TgTournament: u32(),
}
export type TargetGroupsRow = Row<typeof TargetGroups>
