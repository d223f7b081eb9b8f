/*
 * Builds the field and 3D sets from lists that say who shoots from which peg. courses turns each
 * peg into the face of a stage and repeats the stage for a second walk, so Sunday sets have one
 * stage and championships two. These stages have no metres, as the peg takes the place of a
 * distance. field and threeD add the scoring, and each exported set its names, type and contests.
 */
import { FIELD_MATCHES, THREE_D_MATCHES } from '../../core/engine/rules/match-formats'
import type { Round, SetDefinition } from '../definition'
import { type Face, FIELD_PEGS, THREE_D_PEGS } from '../faces'
import { type Age, type Bow, FROM_U21, SCRATCH } from '../french'
import { BEST_8, BEST_16, SCORE_DECIDES } from '../matches'
import { courseTeams } from '../teams'

/** Archers with the peg that they shoot from. */
type CourseArchers = Omit<Round, 'stages'> & { peg: Face }

/**
 * Gives one entry for each bow, all with the same peg and ages; togetherFrom also marks them with
 * SCRATCH.
 */
const from = (peg: Face, ages: readonly Age[], ...bows: Bow[]): CourseArchers[] =>
  bows.map((bow) => ({ bow, ages, peg }))
const togetherFrom = (...archers: Parameters<typeof from>) =>
  from(...archers).map((each) => ({ ...each, together: SCRATCH }))

/**
 * Bare bows shoot from the blue peg where CL and CO of the same ages have the red one, and U18 of
 * each bow stand one colour further on.
 */
const FIELD = [
  ...from(FIELD_PEGS.red, FROM_U21, 'CL', 'CO'),
  ...togetherFrom(FIELD_PEGS.blue, FROM_U21, 'BB'),
  ...from(FIELD_PEGS.blue, ['U18'], 'CL', 'CO'),
  ...from(FIELD_PEGS.white, ['U18'], 'BB'),
  ...from(FIELD_PEGS.white, ['U13', 'U15'], 'CL'),
]

const THREE_D = [
  ...togetherFrom(THREE_D_PEGS.red, FROM_U21, 'CO', 'TL'),
  ...togetherFrom(THREE_D_PEGS.blue, FROM_U21, 'BB', 'AD', 'AC'),
  ...from(THREE_D_PEGS.blue, ['U18'], 'CO', 'TL', 'BB', 'AD', 'AC'),
  ...from(THREE_D_PEGS.white, ['U13', 'U15'], 'TL', 'BB', 'AD', 'AC'),
]

/**
 * What an exported set has to supply itself. It is spread last, so it would win over the shared
 * values.
 */
type OwnFields = Pick<SetDefinition, 'file' | 'label' | 'toType' | 'subRule' | 'individual' | 'teams'>

/** A course of 24 targets, walked once or twice. */
const courses = (
  archers: readonly CourseArchers[],
  times: 1 | 2,
): Pick<SetDefinition, 'ends' | 'toSubRule' | 'session' | 'rounds'> => ({
  toSubRule: 1,
  ends: 24,
  session: { targets: 24, athletes: 4 },
  rounds: archers.map(({ peg, ...round }) => ({ ...round, stages: Array(times).fill({ faces: [peg] }) })),
})

/**
 * One walk is worth at most 24 × 3 × 6 = 432 points; with times at 2 that is the maximum of each
 * of the two stages.
 */
const field = (times: 1 | 2, set: OwnFields): SetDefinition => ({
  category: 4,
  arrows: 3,
  arrowValue: 6,
  golds: ['6', 'G'],
  xNines: ['5', 'F'],
  matches: FIELD_MATCHES,
  ...courses(FIELD, times),
  ...set,
})

/**
 * Here a walk gives at most 24 × 2 × 11 = 528 points.
 */
const threeD = (times: 1 | 2, set: OwnFields): SetDefinition => ({
  category: 8,
  arrows: 2,
  arrowValue: 11,
  golds: ['11', 'M'],
  xNines: ['10', 'L'],
  matches: THREE_D_MATCHES,
  // Compounds with a sight are among the free bows.
  bowNames: { CO: 'Arc à poulies nu' },
  ...courses(THREE_D, times),
  ...set,
})

export const fieldSunday = field(1, {
  file: 'SetFRFieldDominical.json',
  label: 'Tir en campagne',
  toType: 9,
  subRule: 'SetFRFieldDominical',
  individual: SCORE_DECIDES,
})

export const fieldChampionship = field(2, {
  file: 'SetFRFieldChampionship.json',
  label: 'Championnat de tir en campagne',
  toType: 10,
  subRule: 'SetFRFieldChampionship',
  individual: BEST_16,
  teams: courseTeams([['CL'], ['CO'], ['BB']], FROM_U21, BEST_8),
})

export const threeDSunday = threeD(1, {
  file: 'SetFR3DDominical.json',
  label: 'Tir 3D',
  toType: 11,
  subRule: 'SetFR3DDominical',
  individual: SCORE_DECIDES,
})

/**
 * CO and TL can form one team group because both shoot from the red peg at these ages, and
 * likewise AD and AC from the blue one. Moving one of these bows to another peg would break its
 * team.
 */
export const threeDChampionship = threeD(2, {
  file: 'SetFR3DChampionship.json',
  label: 'Championnat de tir 3D',
  toType: 13,
  subRule: 'SetFR3DChampionship',
  individual: BEST_16,
  teams: courseTeams([['CO', 'TL'], ['BB'], ['AD', 'AC']], FROM_U21, BEST_8),
})
