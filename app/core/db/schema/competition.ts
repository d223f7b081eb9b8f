/*
 * Defines the tables around a competition: the tournament itself, its staff, sessions, distances,
 * schedule and targets, and its pictures and flags. Each constant describes the columns for both
 * databases, and the Row type beside it is derived from it, so the two cannot drift apart. Most
 * tables refer to their tournament by a number in a column of their own; no foreign key is
 * declared, so nothing here removes those rows along with the tournament.
 */
import {
  autoIncrement,
  blob,
  DISTANCES,
  date,
  dateTime,
  each,
  i16,
  i32,
  key,
  type Row,
  text,
  time,
  timestamp,
  u8,
  u16,
  u32,
  varchar,
  ZERO_DATE,
  ZERO_DATE_TIME,
} from './columns'

/**
 * ToId is numbered by the database and every other column has a default or may be null, so an
 * insert can leave out whatever it does not know. ToCurrency is the one column that answers null;
 * the other texts are '' when unset, and unset days are the zero date.
 */
export const Tournament = {
  ToId: key(autoIncrement(u32())),
  ToOnlineId: i32(0),
  ToImpFin: i32(0),
  ToIndFinVxA: i32(0),
  ToTeamFinVxA: i32(0),
  ToIntEvent: u8(0),
  ToUseHHT: u8(0),
  ToCurrent: u8(0),
  ToBlock: u32(0),
  ToType: u8(0),
  ToCode: varchar(8, ''),
  ToIocCode: varchar(5, ''),
  ToTimeZone: varchar(10, ''),
  ToName: varchar(255, ''),
  ToNameShort: varchar(60, ''),
  ToCommitee: varchar(10, ''),
  ToComDescr: varchar(255, ''),
  ToWhere: varchar(255, ''),
  ToVenue: varchar(255, ''),
  ToCountry: varchar(50, ''),
  ToWhenFrom: date(ZERO_DATE),
  ToWhenTo: date(ZERO_DATE),
  ToCurrency: varchar(10, null),
  ToPrintLang: varchar(5, ''),
  ToPrintChars: u8(0),
  ToPrintPaper: u8(0),
  ToImgL: blob(),
  ToImgR: blob(),
  ToImgB: blob(),
  ToImgB2: blob(),
  ToNumSession: u8(0),
  ToDbVersion: dateTime(ZERO_DATE_TIME),
  ToLocRule: varchar(16, ''),
  ToTypeName: varchar(50, ''),
  ToTypeSubRule: varchar(50, ''),
  ToNumDist: u8(0),
  ToNumEnds: u16(0),
  ToMaxDistScore: u16(0),
  ToMaxFinIndScore: u16(0),
  ToMaxFinTeamScore: u16(0),
  ToCategory: u8(0),
  ToElabTeam: u8(0),
  ToElimination: u8(0),
  ToDouble: u8(0),
  ToGolds: varchar(16, ''),
  ToXNine: varchar(16, ''),
  ToTieBreaker3: varchar(16, ''),
  ToGoldsChars: varchar(16, ''),
  ToXNineChars: varchar(16, ''),
  ToTieBreaker3Chars: varchar(16, ''),
  ToCollation: varchar(20, ''),
  ToIsORIS: varchar(1, ''),
  ToOptions: text(''),
  ToRecCode: varchar(25, ''),
}
export type TournamentRow = Row<typeof Tournament>

/**
 * The patterns yield Td1 to Td8 and TdDist1 to TdDist8. None of them has a default, so a row for
 * four distances must still give values for the other four.
 */
export const TournamentDistances = {
  TdClasses: key(varchar(20)),
  TdType: key(u8()),
  TdTournament: key(u32()),
  ...each(DISTANCES, 'Td#', varchar(10)),
  TdTourRules: varchar(100),
  ...each(DISTANCES, 'TdDist#', u16()),
}
export type TournamentDistancesRow = Row<typeof TournamentDistances>

export const TournamentInvolved = {
  TiId: key(autoIncrement(u32())),
  TiTournament: u32(),
  TiType: u16(0),
  TiCode: varchar(25, ''),
  TiCodeLocal: varchar(25, ''),
  TiName: varchar(64, ''),
  TiGivenName: varchar(64, ''),
  TiCountry: u32(0),
  TiGender: u8(0),
  TiTimeStamp: dateTime(ZERO_DATE_TIME),
}
export type TournamentInvolvedRow = Row<typeof TournamentInvolved>

/**
 * SesType is part of the key, so sessions of different types may have the same SesOrder in one
 * tournament. From SesStatus on the columns have no default: an insert must give them, even where
 * there is nothing to say.
 */
export const Session = {
  SesTournament: key(u32()),
  SesOrder: key(u8()),
  SesType: key(varchar(1)),
  SesName: varchar(100, ''),
  SesTar4Session: u16(0),
  SesAth4Target: u8(0),
  SesFirstTarget: u16(1),
  SesFollow: u8(0),
  SesStatus: u8(),
  SesDtStart: dateTime(),
  SesDtEnd: dateTime(),
  SesOdfCode: varchar(50),
  SesOdfPeriod: varchar(50),
  SesOdfVenue: varchar(50),
  SesOdfLocation: varchar(50),
  SesLocation: varchar(255),
  SesEvents: text(),
}
export type SessionRow = Row<typeof Session>

/**
 * DiShift alone may be null, which keeps "no shift" apart from a shift of 0. The day, the times
 * and the other columns without a default must be given.
 */
export const DistanceInformation = {
  DiTournament: key(u32()),
  DiSession: key(u8()),
  DiDistance: key(u8()),
  DiType: key(varchar(1)),
  DiEnds: u16(0),
  DiArrows: u16(0),
  DiMaxpoints: u16(),
  DiOptions: varchar(255),
  DiDay: date(),
  DiWarmStart: time(),
  DiStart: time(),
  DiWarmDuration: u16(),
  DiDuration: u16(),
  DiShift: i16(null),
  DiTargets: text(),
  DiTourRules: varchar(100),
  DiScoringEnds: u16(),
  DiScoringOffset: u16(),
}
export type DistanceInformationRow = Row<typeof DistanceInformation>

/**
 * Day and start are part of the key, so moving an item changes its identity: an update has to find
 * it by the old values. SchOrder lets several items start at the same time. SchUID is neither a
 * key nor unique here.
 */
export const Scheduler = {
  SchTournament: key(u32()),
  SchDay: key(date()),
  SchStart: key(time()),
  SchOrder: key(u16()),
  SchDateStart: dateTime(ZERO_DATE_TIME),
  SchDateEnd: dateTime(ZERO_DATE_TIME),
  SchSesOrder: u8(0),
  SchSesType: varchar(1, ''),
  SchDescr: varchar(255, ''),
  SchTitle: varchar(255, ''),
  SchSubTitle: varchar(255, ''),
  SchText: varchar(255, ''),
  SchDuration: u16(0),
  SchShift: i16(null),
  SchTargets: varchar(255, ''),
  SchLink: varchar(255, ''),
  SchLocation: varchar(255, ''),
  SchTimestamp: dateTime(ZERO_DATE_TIME),
  SchUID: varchar(64, ''),
}
export type SchedulerRow = Row<typeof Scheduler>

/**
 * The key holds the target as one text, while session, target and letter also stand in columns of
 * their own; whoever writes a row has to keep both in step.
 */
export const AvailableTarget = {
  AtTournament: key(u32()),
  AtTargetNo: key(varchar(9)),
  AtSession: u8(0),
  AtTarget: u16(0),
  AtLetter: varchar(1, ''),
}
export type AvailableTargetRow = Row<typeof AvailableTarget>

export const BackNumber = {
  BnTournament: u32(),
  BnBackground: blob(),
}
export type BackNumberRow = Row<typeof BackNumber>

/**
 * The database fills FlEntered on insert if it is left out. A row built in memory by rowOf has ''
 * there instead, so such a row should not be inserted whole without a time.
 */
export const Flags = {
  FlTournament: key(u32()),
  FlCode: key(varchar(10)),
  FlIocCode: varchar(5, ''),
  FlSVG: blob(),
  FlJPG: blob(),
  FlEntered: timestamp(),
  FlChecked: varchar(1, ''),
  FlContAssoc: varchar(10, ''),
}
export type FlagsRow = Row<typeof Flags>

/**
 * No key is declared, so the definition does not keep a tournament from having several rows.
 */
export const Images = {
  ImTournament: u32(),
  ImContent: blob(),
  ImgLastUpdate: timestamp(),
}
export type ImagesRow = Row<typeof Images>

export const DocumentVersions = {
  DvTournament: u32(),
}
export type DocumentVersionsRow = Row<typeof DocumentVersions>

export const Emails = {
  EmTournament: u32(),
}
export type EmailsRow = Row<typeof Emails>
