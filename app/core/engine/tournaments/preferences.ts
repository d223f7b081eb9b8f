import type { ModulesParametersRow } from '../../db/schema'

/** Where stands what an organiser prefers for a competition and Ianseo's tables have no place for. */
export const PREFERENCES_MODULE = 'Marwen.TournamentCockpit'

/** The preferences among a competition's parameters, by name. */
export const preferencesIn = (rows: readonly ModulesParametersRow[]): Record<string, string> =>
  Object.fromEntries(
    rows.filter(({ MpModule }) => MpModule === PREFERENCES_MODULE).map((row) => [row.MpParameter, row.MpValue]),
  )
