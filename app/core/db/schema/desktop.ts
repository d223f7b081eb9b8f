import { blob, i32, key, type Row, text, u32 } from './columns'

// Only SQLite files have these tables: desktops alone need them.

export const MwSchemaVersion = {
  Version: key(i32()),
  AppliedAt: text(),
}
export type MwSchemaVersionRow = Row<typeof MwSchemaVersion>

export const MwUpdateState = {
  CurrentVersion: text(),
  AvailableVersion: text(null),
  ChannelName: text(null),
  UpdatedAt: text(),
}
export type MwUpdateStateRow = Row<typeof MwUpdateState>

// A computer that is linked to a web edition keeps these. Times are ISO texts in UTC.

/** The web edition; one row with the id 1. */
export const MwSyncRemote = {
  Id: key(i32()),
  BaseUrl: text(),
  /** The account that made the link, and what it may do there. */
  UserName: text(),
  DisplayName: text(''),
  IsAdmin: i32(0),
  CanCreate: i32(0),
  TokenId: text(''),
  /** Sealed. */
  Token: blob(),
  TokenEncrypted: i32(1),
  DeviceLabel: text(''),
  LinkedAt: text(),
  LastSeenAt: text(null),
}
export type MwSyncRemoteRow = Row<typeof MwSyncRemote>

/** The competitions that were taken from a web edition. They have the ids that it gave them. */
export const MwSyncTournament = {
  ToCode: key(text()),
  RemoteToId: i32(),
  BaseUrl: text(),
  PulledAt: text(),
  ServerTime: text(''),
  /** Names the database there: in another one, the same ids mean others. */
  Source: text(''),
  /** By which the web knows that nothing has changed there. */
  Tag: text(''),
  /** How often it was written to here since. */
  Writes: i32(0),
}
export type MwSyncTournamentRow = Row<typeof MwSyncTournament>

/** Changes that the web does not have yet, in their order. */
export const MwSyncJournal = {
  Id: key(i32()),
  ToCode: text(),
  RemoteToId: i32(0),
  CreatedAt: text(),
  Repository: text(),
  Method: text(),
  Args: text(),
  /** The provisional ids in what the change answered, by their place there. */
  Created: text('{}'),
  UserName: text(''),
  /** When it went out last: the web may have it, even if no answer came. Empty for a fact that waits for its update. */
  SentAt: text(null),
}
export type MwSyncJournalRow = Row<typeof MwSyncJournal>

/** Of them, those that the web has refused: why, and what is to become of them. */
export const MwSyncConflict = {
  ToCode: key(text()),
  TableName: key(text()),
  /** The id in the journal. */
  RowKey: key(text()),
  Data: text(),
  Choice: text(null),
}
export type MwSyncConflictRow = Row<typeof MwSyncConflict>

/** Who has got which id from the web in place of a provisional one. */
export const MwSyncPair = {
  Provisional: key(u32()),
  WebId: u32(),
}
export type MwSyncPairRow = Row<typeof MwSyncPair>

/** Who has signed in on this computer while the web answered. */
export const MwSyncUser = {
  Login: key(text()),
  UserName: text(),
  DisplayName: text(''),
  PasswordHash: text(),
  Token: { ...blob(), nullable: true as const },
  TokenEncrypted: i32(1),
  TokenId: text(''),
  /** Who it is, and what that person may do, as the web said it last. */
  State: text('{}'),
  LastLoginAt: text(null),
  VerifiedAt: text(null),
}
export type MwSyncUserRow = Row<typeof MwSyncUser>
