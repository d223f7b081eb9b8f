/*
 * Describes tables of scoring devices: the arrows they send, the devices themselves and four more
 * tables known by one column each. The index spreads these exports into `ianseoTables`, so the
 * name of a constant is the name of its table in the database. The row types are derived from the
 * constants and follow every change to them.
 */
import { dateTime, i16, key, type Row, text, u8, u16, u32, varchar, ZERO_DATE_TIME } from './columns'

/**
 * All columns down to `IskDtSession` form the primary key. `IskDtDevice` is outside it, so two
 * devices that send the same end share one row.
 */
export const IskData = {
  IskDtTournament: key(u32()),
  IskDtMatchNo: key(u16()),
  IskDtEvent: key(varchar(10)),
  IskDtTeamInd: key(u8()),
  IskDtType: key(varchar(2)),
  IskDtTargetNo: key(varchar(9)),
  IskDtDistance: key(u8()),
  IskDtEndNo: key(u8()),
  IskDtSession: key(u8()),
  IskDtArrowstring: varchar(255, ''),
  IskDtIsSigned: u8(0),
  IskDtDevice: varchar(36, ''),
  IskDtUpdate: dateTime(ZERO_DATE_TIME),
}
export type IskDataRow = Row<typeof IskData>

/**
 * The device alone is the key, so it has one row and one tournament at a time.
 */
export const IskDevices = {
  IskDvDevice: key(varchar(36)),
  IskDvTournament: u32(0),
  IskDvGroup: i16(null),
  IskDvCode: varchar(4, ''),
  IskDvTarget: varchar(4, ''),
  IskDvSchedKey: varchar(25, ''),
  IskDvSetup: text(''),
  IskDvExtra: text(''),
  IskDvSetupConfirmed: u8(0),
  IskDvProActive: u8(0),
  IskDvProConnected: u8(0),
  IskDvPersonal: u8(0),
  IskDvBattery: i16(0),
  IskDvIpAddress: varchar(45, ''),
  IskDvVersion: varchar(20, ''),
  IskDvAppVersion: u16(0),
  IskDvLastSeen: dateTime(ZERO_DATE_TIME),
}
export type IskDevicesRow = Row<typeof IskDevices>

export const HhtData = {
  HdTournament: u32(),
}
export type HhtDataRow = Row<typeof HhtData>

export const HhtEvents = {
  HeTournament: u32(),
}
export type HhtEventsRow = Row<typeof HhtEvents>

export const HhtSetup = {
  HsTournament: u32(),
}
export type HhtSetupRow = Row<typeof HhtSetup>

export const HeartBeat = {
  HbTournament: u32(),
}
export type HeartBeatRow = Row<typeof HeartBeat>
