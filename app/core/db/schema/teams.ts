/*
 * Describes teams from qualification to the finals: their results, their members, their matches
 * and the changes made to a line-up. A team is identified by a number and a subteam, which return
 * in the keys of the member tables and as ordinary columns in the matches. Members in
 * qualification and in finals are stored apart, so changing one list does not change the other.
 */
import {
  dateTime,
  decimal,
  i16,
  i32,
  key,
  type Row,
  text,
  timestamp,
  u8,
  u16,
  u32,
  varchar,
  ZERO_DATE_TIME,
} from './columns'

/**
 * `TeFinEvent` is in the key, so the same team can have two rows for one event code, and a query
 * that leaves it out may count a team twice. Ranks, tie-breaks and `TeIrmType` have separate
 * columns for the final result where the name ends in `Final`.
 */
export const Teams = {
  TeCoId: key(u32()),
  TeSubTeam: key(u8()),
  TeEvent: key(varchar(10)),
  TeTournament: key(u32()),
  TeFinEvent: key(u8()),
  TeScore: i32(0),
  TeHits: i32(0),
  TeGold: i32(0),
  TeXnine: i32(0),
  TeTieBreaker3: i32(0),
  TeHitsCalcOld: i32(0),
  TeTie: u8(0),
  TeTbClosest: u8(0),
  TeFinal: u8(0),
  TeIsValidTeam: u8(0),
  TeTieBreak: varchar(50, ''),
  TeTbDecoded: varchar(50, ''),
  TeTbShootingArchers: text(''),
  TeRank: u16(0),
  TeRankFinal: u16(0),
  TeSO: i16(0),
  TeTimeStamp: dateTime(ZERO_DATE_TIME),
  TeTimeStampFinal: dateTime(ZERO_DATE_TIME),
  TeBacknoPrinted: dateTime(ZERO_DATE_TIME),
  TeNotes: varchar(255, ''),
  TeRecordBitmap: u32(0),
  TeIrmType: u8(0),
  TeIrmTypeFinal: u8(0),
  TeTieWeight: varchar(255, ''),
  TeTieWeightDrops: varchar(255, ''),
  TeTieWeightDecoded: varchar(255, ''),
}
export type TeamsRow = Row<typeof Teams>

/**
 * The first columns repeat the key of `Teams`, though in another order, and `TcId` adds the
 * member. `TcOrder` is outside the key, so the table accepts two members with the same order.
 */
export const TeamComponent = {
  TcCoId: key(u32()),
  TcSubTeam: key(u8()),
  TcTournament: key(u32()),
  TcEvent: key(varchar(10)),
  TcId: key(u32()),
  TcFinEvent: key(u8()),
  TcOrder: u8(0),
  TcIrmType: u8(0),
}
export type TeamComponentRow = Row<typeof TeamComponent>

/**
 * Built like `Finals`, but the competitor takes two columns: `TfTeam` and `TfSubTeam` must be read
 * and written together, or two teams of one club become confused. Both start at 0, so a match can
 * exist before its teams are known.
 */
export const TeamFinals = {
  TfEvent: key(varchar(10)),
  TfMatchNo: key(u8()),
  TfTournament: key(u32()),
  TfTeam: u32(0),
  TfSubTeam: u8(0),
  TfCoach: u32(0),
  TfScore: i16(0),
  TfSetScore: i16(0),
  TfSetPoints: varchar(36, ''),
  TfSetPointsByEnd: varchar(36, ''),
  TfWinnerSet: u8(0),
  TfTie: u8(0),
  TfWinLose: u8(0),
  TfTbClosest: u8(0),
  TfGolds: i16(0),
  TfXNines: i16(0),
  TfTieBreaker3: i16(0),
  TfArrowstring: varchar(255, ''),
  TfTiebreak: varchar(50, ''),
  TfTbDecoded: varchar(50, ''),
  TfArrowPosition: text(''),
  TfTiePosition: text(''),
  TfAverageMatch: decimal(8, 3, 0),
  TfAverageTie: decimal(8, 3, 0),
  TfScheduledtime: dateTime(ZERO_DATE_TIME),
  TfSyncro: dateTime(ZERO_DATE_TIME),
  TfShootFirst: u8(0),
  TfStatus: u8(0),
  TfConfirmed: u8(0),
  TfSigned: u8(0),
  TfShootingArchers: text(''),
  TfTarget: varchar(10, ''),
  TfNotes: varchar(255, ''),
  TfRecordBitmap: u32(0),
  TfIrmType: u8(0),
  TfDateTime: dateTime(ZERO_DATE_TIME),
}
export type TeamFinalsRow = Row<typeof TeamFinals>

/**
 * Unlike `TeamComponent` it has no column for `FinEvent`, so a copy from there must choose one
 * value of `TcFinEvent` first, or the same member may arrive twice and break the key.
 */
export const TeamFinComponent = {
  TfcCoId: key(u32()),
  TfcSubTeam: key(u8()),
  TfcTournament: key(u32()),
  TfcEvent: key(varchar(10)),
  TfcId: key(u32()),
  TfcOrder: u8(0),
  TfcIrmType: u8(0),
  TfcTimeStamp: dateTime(ZERO_DATE_TIME),
}
export type TeamFinComponentRow = Row<typeof TeamFinComponent>

/**
 * A row records one change at one position, from `TfclIdPrev` to `TfclIdNext`. The time is in the
 * key and keeps successive changes apart; two at the same position with an equal time would
 * collide. The position is in the key here, whereas in `TeamFinComponent` the member is.
 */
export const TeamFinComponentLog = {
  TfclCoId: key(u32()),
  TfclSubTeam: key(u8()),
  TfclTournament: key(u32()),
  TfclEvent: key(varchar(10)),
  TfclOrder: key(u8()),
  TfclTimeStamp: key(dateTime()),
  TfclIdPrev: u32(0),
  TfclIdNext: u32(0),
}
export type TeamFinComponentLogRow = Row<typeof TeamFinComponentLog>

export const TeamFinComponentStats = {
  TfcStatTournament: u32(),
}
export type TeamFinComponentStatsRow = Row<typeof TeamFinComponentStats>

export const TeamDavis = {
  TeDaTournament: u32(),
}
export type TeamDavisRow = Row<typeof TeamDavis>

export const TeamEligibleComponent = {
  TecTournament: u32(),
}
export type TeamEligibleComponentRow = Row<typeof TeamEligibleComponent>

/**
 * Two columns are declared and neither is a key, so these definitions give no way to address a
 * single row.
 */
export const TeamQualificationDistances = {
  TqdTournament: u32(),
  TqdTimeStamp: timestamp(),
}
export type TeamQualificationDistancesRow = Row<typeof TeamQualificationDistances>
