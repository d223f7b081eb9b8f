/*
 * Expands a set's rounds into one category per permitted bow, age and sex, in the order of those
 * three lists, which code that builds events relies on.
 */
import type { Round, SetDefinition } from './definition'
import { AGES, BOWS, SEXES } from './french'

export interface Category {
  bow: (typeof BOWS)[number]
  age: (typeof AGES)[number]
  sex: (typeof SEXES)[number]
  round: Round
}

/** Everybody whom the set lets compete, by bow, age and sex. */
export const categoriesOf = ({ rounds, bowNames = {} }: SetDefinition): Category[] =>
  BOWS.map((bow) => ({ ...bow, name: bowNames[bow.code] ?? bow.name })).flatMap((bow) =>
    AGES.flatMap((age) => {
      // The first round with this bow and age wins; without one, the age is left out.
      const round = rounds.find((round) => round.bow === bow.code && round.ages.includes(age.code))
      return round ? SEXES.map((sex) => ({ bow, age, sex, round })) : []
    }),
  )
