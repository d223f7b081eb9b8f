/*
 * Describes five tables, each by its single tournament column, and derives every row type from its
 * table's constant, so a column added to the constant reaches the type too.
 */
import { type Row, u32 } from './columns'

export const OdfDocuments = {
  OdfDocTournament: u32(),
}
export type OdfDocumentsRow = Row<typeof OdfDocuments>

export const OdfMessageStatus = {
  OmsTournament: u32(),
}
export type OdfMessageStatusRow = Row<typeof OdfMessageStatus>

export const OdfTranslations = {
  OdfTrTournament: u32(),
}
export type OdfTranslationsRow = Row<typeof OdfTranslations>

export const Logs = {
  LogTournament: u32(),
}
export type LogsRow = Row<typeof Logs>

export const Reviews = {
  RevTournament: u32(),
}
export type ReviewsRow = Row<typeof Reviews>
