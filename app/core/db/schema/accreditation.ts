/*
 * Defines the tables for accreditation: colours and prices by class, the log of entries and gates,
 * and the cards with their elements. The Row types are derived from the constants, so a default
 * turned into null also makes the field nullable for its readers.
 */
import {
  autoIncrement,
  blob,
  dateTime,
  decimal,
  each,
  i8,
  key,
  type Row,
  text,
  u8,
  u16,
  u32,
  unique,
  varchar,
  ZERO_DATE_TIME,
} from './columns'

/**
 * The pattern yields eight columns, AcArea0 to AcArea7; AcAreaStar stands apart because its name
 * ends in no digit.
 */
export const AccColors = {
  AcTournament: key(u32()),
  AcDivClass: key(varchar(10)),
  AcColor: varchar(6, ''),
  AcIsAthlete: u8(0),
  AcTitleReverse: u8(0),
  ...each('01234567', 'AcArea#', u8(0)),
  AcAreaStar: u8(0),
  AcTransport: u8(0),
  AcAccomodation: u8(0),
  AcMeal: u8(0),
}
export type AccColorsRow = Row<typeof AccColors>

export const AccEntries = {
  AEId: key(u32()),
  AEOperation: key(u8()),
  AETournament: key(u32()),
  AEWhen: dateTime(ZERO_DATE_TIME),
  AEFromIp: u32(0),
  AERapp: u8(0),
}
export type AccEntriesRow = Row<typeof AccEntries>

/**
 * APTournament and APDivClass are unique as a pair, but SQLite does not enforce that: there a
 * second price for the same pair is taken.
 */
export const AccPrice = {
  APId: key(autoIncrement(u32())),
  APTournament: unique(u32()),
  APDivClass: unique(varchar(10)),
  APPrice: decimal(15, 2, 0),
}
export type AccPriceRow = Row<typeof AccPrice>

export const IdCards = {
  IcTournament: key(u32()),
  IcType: key(varchar(1)),
  IcNumber: key(u8()),
  IcName: varchar(50, ''),
  IcBackground: blob(),
  IcSettings: text(''),
  IcPage: u8(0),
}
export type IdCardsRow = Row<typeof IdCards>

/**
 * No key is declared, so the definition itself keeps no two elements from sharing an IceOrder on
 * one card.
 */
export const IdCardElements = {
  IceTournament: u32(),
  IceCardType: varchar(1),
  IceCardNumber: u8(),
  IceOrder: u16(),
  IceNewOrder: u16(0),
  IceType: varchar(50, ''),
  IceContent: blob(),
  IceMimeType: varchar(50, ''),
  IceOptions: text(''),
  IceCardPage: u8(0),
}
export type IdCardElementsRow = Row<typeof IdCardElements>

export const GateLog = {
  GLEntry: u32(0),
  GLDateTime: dateTime(ZERO_DATE_TIME),
  GLIP: varchar(15, ''),
  GLDirection: i8(0),
  GLTournament: u32(0),
  GLStatus: u8(0),
}
export type GateLogRow = Row<typeof GateLog>
