export const SUB_TEAMS = 1000

/** A team as one number, club and sub-team together; 0 for nobody. It may pass 32 bits. */
export const teamKey = (club: number, subTeam: number) => (club ? club * SUB_TEAMS + subTeam : 0)
export const teamOf = (key: number) => Math.floor(key / SUB_TEAMS)
export const subOf = (key: number) => key % SUB_TEAMS
