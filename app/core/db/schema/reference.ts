/*
 * Describes the fixed lists that other tables draw on, such as bracket places, phases and
 * tournament types. Most of them get their first rows from `referenceRows`.
 */
import { autoIncrement, i16, key, type Row, u8, u16, varchar } from './columns'

export const Grids = {
  GrMatchNo: key(u8()),
  GrPosition: u16(0),
  GrPosition2: u16(0),
  GrPhase: u8(0),
  GrBitPhase: u8(0),
}
export type GridsRow = Row<typeof Grids>

/**
 * `PhLevel` is signed since -1 means no byes. `PhIndTeam` is a bit mask: `Final` has 3 and serves
 * both kinds of event, `12Final` has 2 and serves teams alone.
 */
export const Phases = {
  PhId: key(u8()),
  PhDescr: varchar(50, ''),
  PhLevel: i16(0),
  PhIndTeam: u8(0),
  PhRuleSets: varchar(16, ''),
}
export type PhasesRow = Row<typeof Phases>

export const IrmTypes = {
  IrmId: key(u8()),
  IrmShowRank: u8(0),
}
export type IrmTypesRow = Row<typeof IrmTypes>

export const InvolvedType = {
  ItId: key(autoIncrement(u16())),
  ItDescription: varchar(50, ''),
  ItJudge: u8(0),
  ItDoS: u8(0),
}
export type InvolvedTypeRow = Row<typeof InvolvedType>

export const TourTypes = {
  TtId: key(u8()),
  TtType: varchar(50, ''),
  TtDistance: u8(0),
  TtOrderBy: u8(0),
  TtWaEquivalent: u8(0),
}
export type TourTypesRow = Row<typeof TourTypes>

export const AccOperationType = {
  AOTId: key(autoIncrement(u8())),
}
export type AccOperationTypeRow = Row<typeof AccOperationType>
