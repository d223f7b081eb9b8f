import { likePattern } from '../../db/like'
import type { EntriesRow, TournamentDistancesRow } from '../../db/schema'
import type { Distance } from '../ranking/distances'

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

/** One of them in metres; nothing where it has no length, as on a field course. */
export const metresOf = <Number extends Distance>(
  rule: Pick<TournamentDistancesRow, `Td${Number}` | `TdDist${Number}`>,
  distance: Number,
): number | undefined => rule[`TdDist${distance}`] || Number.parseInt(rule[`Td${distance}`], 10) || undefined

/** A category whose distance has this name does not shoot it. */
export const NOT_SHOT = '-'

/** Names the distances of a category as the competition's rules do: "70m-1". Those of another type are left over. */
export function createDistanceNamer(rules: readonly TournamentDistancesRow[], type: number) {
  const ofType = rules.filter(({ TdType }) => !type || TdType === type)
  const names = new Map<string, string[]>()
  return ({ EnDivision, EnClass }: Pick<EntriesRow, 'EnDivision' | 'EnClass'>, distance: number): string => {
    const category = `${EnDivision} ${EnClass}`
    let found = names.get(category)
    if (!found) {
      const { Td1, Td2, Td3, Td4, Td5, Td6, Td7, Td8 } = distancesFor(ofType, EnDivision, EnClass) ?? {}
      found = [Td1, Td2, Td3, Td4, Td5, Td6, Td7, Td8].map((name) => name?.trim() ?? '')
      names.set(category, found)
    }
    return found[distance - 1] ?? ''
  }
}
