/*
 * Describes the qualification round: scores for each distance with their totals, and the places in
 * elimination phases. Five more tables are known by one column each. The wide score table repeats
 * its columns for every distance, and `each` builds their names by filling in the `#`.
 */
import {
  DISTANCES,
  dateTime,
  each,
  i8,
  i16,
  i32,
  key,
  type Row,
  u8,
  u16,
  u32,
  varchar,
  ZERO_DATE_TIME,
} from './columns'

/**
 * `QuId` is the whole key and no column names the tournament, so selecting one tournament takes a
 * join. Totals such as `QuScore` are stored beside the distances, and whoever changes a distance
 * must bring them up to date. The columns are grouped by kind, all scores before all hits, and the
 * column test holds them to that order. An unset `QuTimestamp` is null, not a zero date.
 */
export const Qualifications = {
  QuId: key(u32()),
  QuSession: u8(0),
  QuTarget: i32(0),
  QuLetter: varchar(1, ''),
  QuTargetNo: varchar(9, ''),
  QuBacknoPrinted: dateTime(ZERO_DATE_TIME),
  ...each(DISTANCES, 'QuD#Score', i16(0)),
  ...each(DISTANCES, 'QuD#Hits', i16(0)),
  ...each(DISTANCES, 'QuD#Gold', i16(0)),
  ...each(DISTANCES, 'QuD#Xnine', i16(0)),
  ...each(DISTANCES, 'QuD#TieBreaker3', i32(0)),
  ...each(DISTANCES, 'QuD#Rank', i16(0)),
  ...each(DISTANCES, 'QuD#Status', u8(0)),
  ...each(DISTANCES, 'QuD#Arrowstring', varchar(255, '')),
  QuScore: i16(0),
  QuHits: i16(0),
  QuGold: i16(0),
  QuXnine: i16(0),
  QuTieBreaker3: i32(0),
  QuConfirm: i32(0),
  QuSigned: i32(0),
  QuArrow: i8(0),
  QuClRank: i16(0),
  QuSubClassRank: i16(0),
  QuStatus: u8(0),
  QuTie: u8(0),
  QuIrmType: u8(0),
  QuTieWeight: varchar(255, ''),
  QuTieWeightDrops: varchar(255, ''),
  QuTieWeightDecoded: varchar(255, ''),
  QuTieBreak: varchar(50, ''),
  QuNotes: varchar(50, ''),
  QuTimestamp: dateTime(null),
}
export type QualificationsRow = Row<typeof Qualifications>

export const QualOldPositions = {
  QopId: u32(),
}
export type QualOldPositionsRow = Row<typeof QualOldPositions>

export const ElabQualifications = {
  EqId: u32(),
}
export type ElabQualificationsRow = Row<typeof ElabQualifications>

/**
 * The key is a place, made of phase, event, tournament and rank. `ElId` is outside it and starts
 * at 0, so a place can exist before somebody has it.
 */
export const Eliminations = {
  ElElimPhase: key(u8()),
  ElEventCode: key(varchar(10)),
  ElTournament: key(u32()),
  ElQualRank: key(u16()),
  ElId: u32(0),
  ElDateTime: dateTime(),
}
export type EliminationsRow = Row<typeof Eliminations>

export const Rankings = {
  RankTournament: u32(),
}
export type RankingsRow = Row<typeof Rankings>

export const Vegas = {
  VeId: u32(),
}
export type VegasRow = Row<typeof Vegas>

export const VegasAwards = {
  VaTournament: u32(),
}
export type VegasAwardsRow = Row<typeof VegasAwards>
