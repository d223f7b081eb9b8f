import type { TeamContest } from './definition'
import { type Age, BOWS, type Bow, type Sex } from './french'

const KINDS = {
  F: { name: 'équipe femmes', sexes: ['F'], each: 3 },
  H: { name: 'équipe hommes', sexes: ['H'], each: 3 },
  X: { name: 'double mixte', sexes: ['F', 'H'], each: 1 },
} as const satisfies Record<string, { name: string; sexes: readonly Sex[]; each: number }>

interface Archers {
  bow: Bow
  ages: readonly Age[]
  /** Tells their teams from others with the same bow. */
  ageGroup?: string
}

const contest = (kind: keyof typeof KINDS, { bow, ages, ageGroup = '' }: Archers, start: number): TeamContest => {
  const { name, sexes, each } = KINDS[kind]
  const bowName = BOWS.find(({ code }) => code === bow)!.name
  return {
    code: bow + kind + ageGroup,
    name: [bowName, ageGroup, name].filter(Boolean).join(' '),
    groups: sexes.map((sex) => ({ bows: [bow], ages, sex })),
    each,
    start,
  }
}

/** A club's three best women, and its three best men. */
export const clubTeams = (archers: Archers, start: number) => [
  contest('F', archers, start),
  contest('H', archers, start),
]

/** A club's best woman and its best man. */
export const mixedPair = (archers: Archers, start: number) => contest('X', archers, start)

export const teamsAndPairs = (archers: readonly Archers[], start: number) =>
  archers.flatMap((each) => [...clubTeams(each, start), mixedPair(each, start)])

/** On a course a team has one archer of each kind of bow. */
export const courseTeams = (kinds: readonly (readonly Bow[])[], ages: readonly Age[], start: number): TeamContest[] =>
  (['F', 'H'] as const).map((sex) => ({
    code: `EQ${sex}`,
    name: sex === 'F' ? 'Équipe femmes' : 'Équipe hommes',
    groups: kinds.map((bows) => ({ bows, ages, sex })),
    each: 1,
    start,
  }))
