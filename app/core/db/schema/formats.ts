/*
 * Declares six tables by their tournament column alone. They have no key, so a table created from
 * these definitions accepts several rows for one tournament, and the row types offer no other
 * column.
 */
import { type Row, u32 } from './columns'

export const ClubTeam = {
  CTTournament: u32(),
}
export type ClubTeamRow = Row<typeof ClubTeam>

export const ClubTeamScore = {
  CTSTournament: u32(),
}
export type ClubTeamScoreRow = Row<typeof ClubTeamScore>

export const CasScore = {
  CaSTournament: u32(),
}
export type CasScoreRow = Row<typeof CasScore>

export const CasTeam = {
  CaTournament: u32(),
}
export type CasTeamRow = Row<typeof CasTeam>

export const CasTeamFinal = {
  CTFTournament: u32(),
}
export type CasTeamFinalRow = Row<typeof CasTeamFinal>

export const CasTeamTarget = {
  CTTTournament: u32(),
}
export type CasTeamTargetRow = Row<typeof CasTeamTarget>
