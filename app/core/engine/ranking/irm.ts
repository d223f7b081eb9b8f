/** Ianseo's codes of invalid results, as result lists of all languages mark them. */
const IRM_MARKS: Readonly<Record<number, string>> = { 5: 'DNF', 7: 'DNF', 10: 'DNS', 15: 'DSQ', 20: 'DQB' }

/** Empty for a valid result. */
export const irmMark = (code: number) => IRM_MARKS[code] ?? ''

/** Who did not finish keeps his rank; who did not start or was disqualified has none. */
export const losesRank = (code: number) => code >= 10
