/*
 * Describes the individual finals: the matches with their scores, the rankings of archers, and the
 * times and targets of matches and warm-ups. Event code, match number and tournament connect a
 * match to its schedule, which also serves team events and therefore has one more key column.
 * Scores, ranks and times are stored values, and nothing in these definitions keeps one in step
 * with another.
 */
import {
  DISTANCES,
  date,
  dateTime,
  decimal,
  each,
  i16,
  i32,
  key,
  type Row,
  text,
  time,
  u8,
  u16,
  u32,
  varchar,
  ZERO_DATE,
  ZERO_DATE_TIME,
} from './columns'

/**
 * A row has one athlete, so opponents stand in separate rows with match numbers of their own.
 * `FinAthlete` starts at 0, which lets a row exist before its archer is known. `FinDateTime`
 * writes out its zero default with milliseconds instead of using `ZERO_DATE_TIME`.
 */
export const Finals = {
  FinEvent: key(varchar(10)),
  FinMatchNo: key(u8()),
  FinTournament: key(u32()),
  FinAthlete: u32(0),
  FinCoach: u32(0),
  FinScore: i16(0),
  FinSetScore: i16(0),
  FinSetPoints: varchar(36, ''),
  FinSetPointsByEnd: varchar(36, ''),
  FinWinnerSet: u8(0),
  FinTie: u8(0),
  FinWinLose: u8(0),
  FinTbClosest: u8(0),
  FinGolds: i16(0),
  FinXNines: i16(0),
  FinTieBreaker3: i16(0),
  FinArrowstring: varchar(255, ''),
  FinTiebreak: varchar(50, ''),
  FinTbDecoded: varchar(50, ''),
  FinArrowPosition: text(''),
  FinTiePosition: text(''),
  FinAverageMatch: decimal(8, 3, 0),
  FinAverageTie: decimal(8, 3, 0),
  FinSyncro: dateTime(ZERO_DATE_TIME),
  FinShootFirst: u8(0),
  FinStatus: u8(0),
  FinConfirmed: u8(0),
  FinSigned: u8(0),
  FinTarget: varchar(10, ''),
  FinNotes: varchar(255, ''),
  FinRecordBitmap: u32(0),
  FinIrmType: u8(0),
  FinDateTime: dateTime('0000-00-00 00:00:00.000'),
}
export type FinalsRow = Row<typeof Finals>

/**
 * An archer has one row for each event entered. `each` puts a rank column for every distance where
 * the spread stands, and that place matters, because the column test compares names in order.
 * `IndRank` and `IndRankFinal` are separate, as are the two `IndIrmType` columns, so a change to
 * one leaves the other as it was.
 */
export const Individuals = {
  IndId: key(u32()),
  IndEvent: key(varchar(10)),
  IndTournament: key(u32()),
  ...each(DISTANCES, 'IndD#Rank', u16(0)),
  IndRank: u16(0),
  IndRankFinal: u16(0),
  IndSO: i16(0),
  IndTieBreak: varchar(50, ''),
  IndTbDecoded: varchar(50, ''),
  IndTbClosest: u8(0),
  IndTieWeightDecoded: varchar(255, ''),
  IndFinTieWeightDecoded: varchar(255, ''),
  IndScore: i16(0),
  IndHits: i16(0),
  IndGold: i16(0),
  IndXnine: i16(0),
  IndBacknoPrinted: dateTime(ZERO_DATE_TIME),
  IndNotes: varchar(255, ''),
  IndRecordBitmap: u32(0),
  IndIrmType: u8(0),
  IndIrmTypeFinal: u8(0),
}
export type IndividualsRow = Row<typeof Individuals>

export const IndOldPositions = {
  IopTournament: u32(),
}
export type IndOldPositionsRow = Row<typeof IndOldPositions>

/**
 * `FSTeamEvent` is in the key because an individual and a team event may share a code and match
 * numbers. An unset date is `ZERO_DATE` but an unset time is null, so they need different tests.
 * The prefix changes from `FS` to `Fs` near the end.
 */
export const FinSchedule = {
  FSEvent: key(varchar(10)),
  FSTeamEvent: key(u8()),
  FSMatchNo: key(u8()),
  FSTournament: key(u32()),
  FSTarget: varchar(4, ''),
  FSLetter: varchar(5, ''),
  FSGroup: u8(0),
  FSScheduledDate: date(ZERO_DATE),
  FSScheduledTime: time(null),
  FSScheduledLen: u16(0),
  FSTimestamp: dateTime(ZERO_DATE_TIME),
  FsShift: i32(0),
  FsOdfMatchName: i32(0),
  FsLJudge: i32(0),
  FsTJudge: i32(0),
}
export type FinScheduleRow = Row<typeof FinSchedule>

/**
 * Both the time of the match and that of the warm-up are in the key, so one match time can have
 * several warm-ups, and moving a warm-up changes its key.
 */
export const FinWarmup = {
  FwTournament: key(u32()),
  FwEvent: key(varchar(10)),
  FwTeamEvent: key(u8()),
  FwDay: key(date()),
  FwMatchTime: key(time()),
  FwTime: key(time()),
  FwDuration: u16(0),
  FwTargets: varchar(50, ''),
  FwOptions: varchar(255, ''),
  FwTimestamp: dateTime(ZERO_DATE_TIME),
}
export type FinWarmupRow = Row<typeof FinWarmup>

export const FinOdfTiming = {
  FinOdfTournament: u32(),
}
export type FinOdfTimingRow = Row<typeof FinOdfTiming>
