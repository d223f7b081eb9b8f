import { foldLetters } from '../../search'
import { isMan } from './sexes'

export interface PersonName {
  familyName: string
  givenName: string
  /** As lists name it; empty where nobody knows. */
  sex?: string
}

const wordsIn = (name: string) => foldLetters(name).match(/[\p{L}\p{N}]+/gu) ?? []

/** Whether a given name is short for the other one: "Jean", "J.-P." and "JP" for "Jean-Pierre". */
function isShortFor(short: readonly string[], long: readonly string[]) {
  const initials = long.map(([initial]) => initial).join('')
  return short.every((word) => long.some((other) => other.startsWith(word))) || short.join('') === initials
}

/**
 * Whether two names can be those of one person, however lists spell them. Nobody differs from a name that is left out, and
 * "Jean" is not short for his sister "Jeanne".
 */
export function isSamePerson(one: PersonName, other: PersonName): boolean {
  const families = [one, other].map(({ familyName }) => wordsIn(familyName).join(''))
  const [given, otherGiven] = [wordsIn(one.givenName), wordsIn(other.givenName)]
  const isOtherSex = one.sex && other.sex && isMan(one.sex) !== isMan(other.sex)
  return (
    (families.includes('') || families[0] === families[1]) &&
    (given.join('') === otherGiven.join('') ||
      (!isOtherSex && (isShortFor(given, otherGiven) || isShortFor(otherGiven, given))))
  )
}
