/** Ianseo's codes for who did not finish, did not start or was disqualified. */
export const IRM_CODES = [5, 10, 15, 20] as const
