import { integer } from '../../numbers'
import type { Fields } from '../../records'

/** For each ranking, the parameter that says when an import brings it up to date. */
export const CALC_PARAMS = {
  clDivInd: 'CalcClDivInd',
  clDivTeam: 'CalcClDivTeam',
  finInd: 'CalcFinInd',
  finTeam: 'CalcFinTeam',
} as const
export type CalcModes = Record<keyof typeof CALC_PARAMS, number>

/** 0 after every import, 1 once a whole distance is in, 2 by hand alone. */
const modeIn = (given: unknown) => [1, 2].find((mode) => mode === integer(given)) ?? 0

export const normalizeCalcModes = (given: Fields = {}) =>
  Object.fromEntries(Object.keys(CALC_PARAMS).map((key) => [key, modeIn(given[key])])) as CalcModes

const recalcWanted = (mode: number, isComplete: boolean) => mode === 0 || (mode === 1 && isComplete)

export const anyRecalcWanted = (modes: Fields, isComplete: boolean) =>
  Object.values(normalizeCalcModes(modes)).some((mode) => recalcWanted(mode, isComplete))
