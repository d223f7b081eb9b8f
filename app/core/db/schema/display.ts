/*
 * Describes what screens show: contents, page settings, colour rules, the sequence that joins them
 * and the state of each output. Rows refer to each other by plain numbers, and `createTableSql`
 * writes no foreign keys, so code that deletes a rule or a content must itself look after the rows
 * that name it.
 */
import { blob, dateTime, key, type Row, text, u8, u16, u32, varchar, ZERO_DATE_TIME } from './columns'

/**
 * The key joins id and tournament, so the same `TVCId` may occur in two tournaments and a lookup
 * needs both.
 */
export const TVContents = {
  TVCId: key(u32()),
  TVCTournament: key(u32()),
  TVCName: varchar(50, ''),
  TVCContent: blob(),
  TVCMimeType: varchar(50, ''),
  TVCTime: u16(0),
  TVCScroll: u16(0),
  TVCTimestamp: dateTime(ZERO_DATE_TIME),
}
export type TVContentsRow = Row<typeof TVContents>

/**
 * Outputs are kept by id and side, not by tournament: `TVOTourCode` is ordinary data, and a screen
 * can be pointed at another tournament without a new row.
 */
export const TVOut = {
  TVOId: key(u32()),
  TVOSide: key(u8()),
  TVOName: varchar(50, ''),
  TVOUrl: varchar(255, ''),
  TVOFile: varchar(255, ''),
  TVOMessage: text(''),
  TVORuleId: u32(0),
  TVOTourCode: varchar(8, ''),
  TVORuleType: u8(0),
  TVOHeight: varchar(10, ''),
  TVOLastUpdate: dateTime(ZERO_DATE_TIME),
}
export type TVOutRow = Row<typeof TVOut>

/**
 * Column names go into the SQL as they are spelled here, so `TVMaxPage` must stay without the P
 * that its neighbours have. Colours may take seven characters, while those in `Targets` have room
 * for six.
 */
export const TVParams = {
  TVPId: key(u32()),
  TVPTournament: key(u32()),
  TVPPage: varchar(10, ''),
  TVPTimeStop: u16(0),
  TVPTimeScroll: u16(0),
  TVPNumRows: u16(0),
  TVMaxPage: u16(0),
  TVPSession: u16(0),
  TVPViewNationName: varchar(1, ''),
  TVPNameComplete: varchar(1, ''),
  TVPViewTeamComponents: varchar(1, ''),
  TVPViewPartials: varchar(1, ''),
  TVPViewDetails: varchar(1, ''),
  TVPDefault: varchar(1, ''),
  TVPEventInd: text(''),
  TVPEventTeam: text(''),
  TVPPhasesInd: text(''),
  TVPPhasesTeam: text(''),
  TVPColumns: varchar(50, ''),
  TVPViewIdCard: varchar(50, ''),
  TVPSettings: text(''),
  TVP_TR_BGColor: varchar(7, ''),
  TVP_TRNext_BGColor: varchar(7, ''),
  TVP_TR_Color: varchar(7, ''),
  TVP_TRNext_Color: varchar(7, ''),
  TVP_Content_BGColor: varchar(7, ''),
  TVP_Page_BGColor: varchar(7, ''),
  TVP_TH_BGColor: varchar(7, ''),
  TVP_TH_Color: varchar(7, ''),
  TVP_THTitle_BGColor: varchar(7, ''),
  TVP_THTitle_Color: varchar(7, ''),
  TVP_Carattere: u8(0),
}
export type TVParamsRow = Row<typeof TVParams>

/**
 * The colours repeat those of `TVParams` under the prefix `TV_` instead of `TVP_`; copying between
 * the two needs the names mapped.
 */
export const TVRules = {
  TVRId: key(u32()),
  TVRTournament: key(u32()),
  TVRName: varchar(50, ''),
  TV_TR_BGColor: varchar(7, ''),
  TV_TRNext_BGColor: varchar(7, ''),
  TV_TR_Color: varchar(7, ''),
  TV_TRNext_Color: varchar(7, ''),
  TV_Content_BGColor: varchar(7, ''),
  TV_Page_BGColor: varchar(7, ''),
  TV_TH_BGColor: varchar(7, ''),
  TV_TH_Color: varchar(7, ''),
  TV_THTitle_BGColor: varchar(7, ''),
  TV_THTitle_Color: varchar(7, ''),
  TV_Carattere: u8(0),
  TVRSettings: text(''),
}
export type TVRulesRow = Row<typeof TVRules>

/**
 * `TVSOrder` is outside the key, so two steps of a sequence may have the same order, and a query
 * that needs a fixed result must sort by `TVSId` as well.
 */
export const TVSequence = {
  TVSId: key(u32()),
  TVSTournament: key(u32()),
  TVSRule: u32(0),
  TVSContent: u32(0),
  TVSCntSameTour: u8(0),
  TVSTime: u16(0),
  TVSScroll: u16(0),
  TVSOrder: u16(0),
  TVSTable: varchar(5, ''),
  TVSFullScreen: varchar(1, ''),
}
export type TVSequenceRow = Row<typeof TVSequence>

export const BoinxSchedule = {
  BsTournament: u32(),
}
export type BoinxScheduleRow = Row<typeof BoinxSchedule>
