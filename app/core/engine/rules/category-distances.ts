import { likePattern } from '../../db/like'
import type { TournamentDistancesRow } from '../../db/schema'

/** What is written out of a pattern decides how closely it names a category. */
const closeness = (pattern: string) => pattern.replace(/[%_]/g, '').length

/** The distances that a competition's rules lay down for a category, from the pattern that names it most closely. */
export const distancesFor = <Rule extends Pick<TournamentDistancesRow, 'TdClasses'>>(
  rules: readonly Rule[],
  division: string,
  archerClass: string,
): Rule | undefined =>
  rules
    .filter(({ TdClasses }) => likePattern(TdClasses.trim()).test(division.trim() + archerClass.trim()))
    .sort((one, other) => closeness(other.TdClasses) - closeness(one.TdClasses))[0]

/** The first of them in metres; nothing where it has no length, as on a field course. */
export const firstDistance = ({ Td1, TdDist1 }: Pick<TournamentDistancesRow, 'Td1' | 'TdDist1'>): number | undefined =>
  TdDist1 || Number.parseInt(Td1, 10) || undefined
