import type { EntriesRow } from '../../db/schema'

/** What a registration counts for, by the names under which screens and files know it, with Ianseo's columns. */
export const PARTICIPATION_COLUMNS = {
  indQual: 'EnIndClEvent',
  indFinEvent: 'EnIndFEvent',
  teamQual: 'EnTeamClEvent',
  teamFinEvent: 'EnTeamFEvent',
  mixedTeamFinEvent: 'EnTeamMixEvent',
} as const satisfies Record<string, keyof EntriesRow>
export type ParticipationFlag = keyof typeof PARTICIPATION_COLUMNS
export const PARTICIPATION_FLAG_FIELDS = Object.keys(PARTICIPATION_COLUMNS) as ParticipationFlag[]
