/** How the teams of an event come about, as `EvTeamCreationMode` has it. */
export const TEAM_MODES = [0, 1, 2, 3] as const
export type TeamMode = (typeof TEAM_MODES)[number]
