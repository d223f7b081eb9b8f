/*
 * Defines the tables of users and their access; the row types follow from the constants, so a
 * changed column changes both.
 */
import { i8, key, type Row, text, u32, varchar } from './columns'

/**
 * The column has no default, so an insert must give it.
 */
export const ACL = {
  AclTournament: u32(),
}
export type ACLRow = Row<typeof ACL>

export const AclDetails = {
  AclDtTournament: u32(),
}
export type AclDetailsRow = Row<typeof AclDetails>

export const AclTemplates = {
  AclTeTournament: u32(),
}
export type AclTemplatesRow = Row<typeof AclTemplates>

/**
 * A user has one row for each pattern, since both form the key.
 */
export const AclUserFeatures = {
  AclUFUser: key(varchar(16)),
  AclUFPattern: key(varchar(150)),
  AclUFFeature: text(''),
}
export type AclUserFeaturesRow = Row<typeof AclUserFeatures>

export const AclUsers = {
  AclUsUser: key(varchar(16)),
  AclUsName: varchar(100, ''),
  AclUsPwd: varchar(64, ''),
  AclUsEnabled: i8(1),
  AclUsAuthAdmin: i8(0),
}
export type AclUsersRow = Row<typeof AclUsers>
