/*
 * Describes the people and clubs of a tournament, with their photos and extra facts, and the
 * licence base from which people can be looked up. Entries and countries belong to one tournament
 * and get their numbers from the database, while the licence base has no tournament and is keyed
 * by codes. Widths and types differ between the two sides, so values copied across may need
 * converting.
 */
import {
  autoIncrement,
  blob,
  date,
  dateTime,
  key,
  type Row,
  text,
  timestamp,
  u8,
  u16,
  u32,
  unique,
  varchar,
  ZERO_DATE,
  ZERO_DATE_TIME,
} from './columns'

/** `EnFirstName` is the family name and `EnName` the given name. */
export const Entries = {
  EnId: key(autoIncrement(u32())),
  EnTournament: u32(),
  EnCode: varchar(25, ''),
  EnFirstName: varchar(30, ''),
  EnName: varchar(30, ''),
  EnDivision: varchar(4, ''),
  EnClass: varchar(6, ''),
  EnAgeClass: varchar(6, ''),
  EnSubClass: varchar(2, ''),
  EnSex: u8(0),
  EnDob: date(ZERO_DATE),
  EnCtrlCode: varchar(16, ''),
  EnIocCode: varchar(5, ''),
  EnCountry: u32(0),
  EnCountry2: u32(0),
  EnCountry3: u32(0),
  EnSubTeam: u8(0),
  EnTargetFace: u32(0),
  EnAthlete: u8(1),
  EnIndClEvent: u8(1),
  EnTeamClEvent: u8(1),
  EnIndFEvent: u8(1),
  EnTeamFEvent: u8(1),
  EnTeamMixEvent: u8(1),
  EnWChair: u8(0),
  EnDoubleSpace: u8(0),
  EnPays: u8(1),
  EnStatus: u8(0),
  EnClassified: u16(0),
  EnLueFieldChanged: u16(0),
  EnNameOrder: u16(0),
  EnOdfShortname: varchar(40, ''),
  EnTvGivenName: varchar(30, ''),
  EnTvFamilyName: varchar(30, ''),
  EnTvInitials: varchar(8, ''),
  EnTimestamp: dateTime(ZERO_DATE_TIME),
  EnLueTimeStamp: dateTime(ZERO_DATE_TIME),
  EnBadgePrinted: dateTime(ZERO_DATE_TIME),
  EnMainInfoUpdate: dateTime(),
}
export type EntriesRow = Row<typeof Entries>

/**
 * Tournament and code together form one unique key, so a code may return in another tournament.
 * `createTableSql` writes that constraint for MySQL alone; on SQLite the table statement has just
 * the primary key.
 */
export const Countries = {
  CoId: key(autoIncrement(u32())),
  CoTournament: unique(u32()),
  CoCode: unique(varchar(10)),
  CoName: varchar(30, ''),
  CoNameComplete: varchar(80, ''),
  CoIocCode: varchar(5, ''),
  CoSubCountry: varchar(10, ''),
  CoMaCode: varchar(10, ''),
  CoCaCode: varchar(10, ''),
  CoParent1: u32(0),
  CoParent2: u32(0),
  CoOnlineId: u32(0),
  CoLevelBitmap: u8(4),
}
export type CountriesRow = Row<typeof Countries>

/**
 * The one-letter `EdType` is part of the key, so an id can have several facts for the same event,
 * one of each type. Another type adds a row, not a column, which leaves the table's shape as the
 * column test wants it.
 */
export const ExtraData = {
  EdId: key(u32()),
  EdType: key(varchar(1)),
  EdEvent: key(varchar(10)),
  EdEmail: varchar(100, ''),
  EdExtra: text(''),
}
export type ExtraDataRow = Row<typeof ExtraData>

export const ExtraDataCountries = {
  EdcId: u32(),
}
export type ExtraDataCountriesRow = Row<typeof ExtraDataCountries>

/**
 * `PhEnId` is the whole key, so a new photo has to replace the old one.
 */
export const Photos = {
  PhEnId: key(u32()),
  PhPhoto: blob(),
  PhPhotoEntered: timestamp(),
  PhToRetake: u8(0),
}
export type PhotosRow = Row<typeof Photos>

/**
 * One `LueCode` can have several rows, because the IOC code, division and class are in the key
 * too; a search by code alone must expect more than one. `LueCtrlCode` is a date, whereas
 * `EnCtrlCode` is text. `LueFamilyName` holds 60 characters but `EnFirstName` 30, so a name of 40
 * does not fit when copied. The column `LueWords` is kept in `ownColumns`, since adding it here
 * would fail the column test.
 */
export const LookUpEntries = {
  LueCode: key(varchar(25)),
  LueIocCode: key(varchar(5)),
  LueDivision: key(varchar(4)),
  LueClass: key(varchar(6)),
  LueSubClass: varchar(2, ''),
  LueFamilyName: varchar(60, ''),
  LueName: varchar(30, ''),
  LueSex: u8(0),
  LueClassified: u8(0),
  LueCtrlCode: date(null),
  LueCountry: varchar(10, ''),
  LueCoDescr: varchar(80, ''),
  LueCoShort: varchar(30, ''),
  LueCountry2: varchar(10, ''),
  LueCountry3: varchar(10, ''),
  LueCoDescr2: varchar(80, ''),
  LueCoDescr3: varchar(80, ''),
  LueCoShort2: varchar(30, ''),
  LueCoShort3: varchar(30, ''),
  LueStatus: u8(0),
  LueDefault: u8(0),
  LueNameOrder: u8(0),
  LueStatusValidUntil: date(ZERO_DATE),
}
export type LookUpEntriesRow = Row<typeof LookUpEntries>

/**
 * There is no key, so the table itself does not stop the same path from being entered twice.
 */
export const LookUpPaths = {
  LupFlagsPath: varchar(255, ''),
}
export type LookUpPathsRow = Row<typeof LookUpPaths>

export const OnLineIds = {
  OliTournament: u32(),
}
export type OnLineIdsRow = Row<typeof OnLineIds>
