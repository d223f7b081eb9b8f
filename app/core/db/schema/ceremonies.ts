/*
 * Defines the tables for awards and for the questions and answers of the final report, with row
 * types derived from them.
 */
import { i8, key, type Row, text, u8, u16, u32, varchar } from './columns'

export const Awards = {
  AwTournament: key(u32()),
  AwEvent: key(varchar(10)),
  AwFinEvent: key(u8()),
  AwTeam: key(u8()),
  AwUnrewarded: u8(0),
  AwPositions: varchar(50, ''),
  AwDescription: text(''),
  AwAwarders: text(''),
  AwAwarderGrouping: text(''),
  AwGroup: u8(0),
  AwOrder: u16(0),
  AwEventTrans: varchar(255, ''),
}
export type AwardsRow = Row<typeof Awards>

export const Awarded = {
  AwTournament: u32(),
}
export type AwardedRow = Row<typeof Awarded>

/**
 * An answer is kept once for each question and tournament.
 */
export const FinalReportA = {
  FraQuestion: key(varchar(5)),
  FraTournament: key(u32()),
  FraAnswer: text(''),
}
export type FinalReportARow = Row<typeof FinalReportA>

/**
 * FrqId alone is the key and no column names a tournament, so the questions are common to all of
 * them.
 */
export const FinalReportQ = {
  FrqId: key(varchar(5)),
  FrqStatus: u8(0),
  FrqQuestion: text(''),
  FrqTip: text(''),
  FrqType: i8(0),
  FrqOptions: varchar(200, ''),
}
export type FinalReportQRow = Row<typeof FinalReportQ>
