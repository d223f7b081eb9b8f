/*
 * Reduces a competition to the fields that its live page needs, with texts trimmed. A blank name
 * becomes 'Tournament' and the id, a blank place falls back to the venue, and the dates pass
 * unchanged.
 */
import type { TournamentDetails } from '../tournaments/tournament-details'

/** The competition as the service of live results knows it. */
export const liveTournament = (
  tournament: Pick<
    TournamentDetails,
    'ToId' | 'ToCode' | 'ToName' | 'ToWhere' | 'ToVenue' | 'ToTimeZone' | 'ToWhenFrom' | 'ToWhenTo'
  >,
) => ({
  localTournamentId: tournament.ToId,
  code: tournament.ToCode.trim(),
  name: tournament.ToName.trim() || `Tournament ${tournament.ToId}`,
  location: tournament.ToWhere.trim() || tournament.ToVenue.trim(),
  timezone: tournament.ToTimeZone.trim(),
  startDate: tournament.ToWhenFrom,
  endDate: tournament.ToWhenTo,
})
export type LiveTournament = ReturnType<typeof liveTournament>
