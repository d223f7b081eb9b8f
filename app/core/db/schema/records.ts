/*
 * Describes records in archery: the areas they belong to, those that apply in a tournament, how
 * they are presented and which were broken. The tables share the record's code and the columns
 * that tell one kind of record from another, so joins between them need several columns together.
 */
import { date, dateTime, key, type Row, text, u8, u16, u32, varchar, ZERO_DATE, ZERO_DATE_TIME } from './columns'

export const RecAreas = {
  ReArCode: key(varchar(20)),
  ReArName: varchar(50, ''),
  ReArBitLevel: u8(0),
  ReArMaCode: varchar(25, ''),
  ReArOdfCode: varchar(25, ''),
  ReArOdfHeader: varchar(25, ''),
  ReArOdfParaCode: varchar(25, ''),
  ReArOdfParaHeader: varchar(25, ''),
  ReArWaMaintenance: u8(0),
}
export type RecAreasRow = Row<typeof RecAreas>

/**
 * The key has the nine columns that identify a record in `RecTournament`, and adds athlete, team,
 * subteam, event and match number. The same record can thus be broken by several people or in
 * several matches. `RecBroRecDate` is outside the key, so a second breaking with all those values
 * equal needs the first row updated.
 */
export const RecBroken = {
  RecBroTournament: key(u32()),
  RecBroAthlete: key(u32()),
  RecBroTeam: key(u32()),
  RecBroSubTeam: key(u8()),
  RecBroRecCode: key(varchar(20)),
  RecBroRecCategory: key(varchar(8)),
  RecBroRecPara: key(u8()),
  RecBroRecTeam: key(u8()),
  RecBroRecPhase: key(u8()),
  RecBroRecSubPhase: key(u8()),
  RecBroRecDouble: key(u8()),
  RecBroRecMeters: key(u16()),
  RecBroRecEvent: key(varchar(10)),
  RecBroRecMatchno: key(u8()),
  RecBroRecDate: dateTime(ZERO_DATE_TIME),
}
export type RecBrokenRow = Row<typeof RecBroken>

/**
 * All nine key columns are needed to find one record; leaving out `RtRecMeters`, for example, may
 * return several distances. The spelling is `RtRecSubphase` here but `RecBroRecSubPhase` in
 * `RecBroken`.
 */
export const RecTournament = {
  RtTournament: key(u32()),
  RtRecCode: key(varchar(20)),
  RtRecTeam: key(u8()),
  RtRecCategory: key(varchar(8)),
  RtRecPhase: key(u8()),
  RtRecSubphase: key(u8()),
  RtRecDouble: key(u8()),
  RtRecPara: key(u8()),
  RtRecMeters: key(u16()),
  RtRecLocalCategory: varchar(4, ''),
  RtRecCategoryName: varchar(50, ''),
  RtRecDistance: varchar(50, ''),
  RtRecCatEquivalents: varchar(25, ''),
  RtRecLocalEquivalents: varchar(25, ''),
  RtRecDivision: varchar(2, ''),
  RtRecTotal: u16(0),
  RtRecXNine: u16(0),
  RtRecMaxScore: u16(0),
  RtRecDate: date(ZERO_DATE),
  RtRecExtra: text(''),
  RtRecLastUpdated: dateTime(ZERO_DATE_TIME),
  RtRecTargetCode: varchar(5, ''),
  RtRecTarget: varchar(5, ''),
  RtRecComponents: u8(1),
}
export type RecTournamentRow = Row<typeof RecTournament>

/**
 * Its four key columns are a part of those in `RecTournament`, so one row here applies to many
 * records, and a join repeats it for each.
 */
export const TourRecords = {
  TrTournament: key(u32()),
  TrRecCode: key(varchar(20)),
  TrRecTeam: key(u8()),
  TrRecPara: key(u8()),
  TrColor: varchar(6, ''),
  TrFlags: varchar(255, ''),
  TrFontFile: varchar(255, ''),
  TrHeaderCode: varchar(2, ''),
  TrHeader: varchar(25, ''),
  TrDownload: dateTime(ZERO_DATE_TIME),
  TrUpdated: dateTime(ZERO_DATE_TIME),
}
export type TourRecordsRow = Row<typeof TourRecords>
