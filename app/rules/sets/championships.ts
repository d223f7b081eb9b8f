/*
 * Defines the championships and the cup as narrowed copies of the general outdoor and indoor
 * rounds. openTo cuts the ages of each round down to those allowed and drops rounds left with
 * none, without touching the shared lists. A change to INTERNATIONAL or INDOOR therefore reaches
 * these sets too.
 */
import type { Round } from '../definition'
import { type Age, FROM_U18, SENIORS, U13_TO_U21 } from '../french'
import { BEST_8, BEST_32 } from '../matches'
import { teamsAndPairs } from '../teams'
import { INDOOR, indoorSet } from './indoor'
import { INTERNATIONAL, outdoorSet } from './outdoor'

/** Only archers of these ages. */
const openTo = <Archers extends Pick<Round, 'ages'>>(ages: readonly Age[], archers: readonly Archers[]) =>
  archers
    .map((each) => ({ ...each, ages: each.ages.filter((age) => ages.includes(age)) }))
    .filter((each) => each.ages.length)

/**
 * Classical S3 archers get no team: INTERNATIONAL places them at 60 m, while S1 and S2 shoot 70 m,
 * and members of a team must shoot the same.
 */
export const championshipSenior = outdoorSet({
  file: 'SetFRChampionshipSen.json',
  label: 'Championnat seniors',
  toSubRule: 4,
  subRule: 'SetFRChampionshipSen',
  rounds: openTo(SENIORS, INTERNATIONAL),
  individual: BEST_32,
  teams: teamsAndPairs(
    [
      { bow: 'CL', ages: ['S1', 'S2'] },
      { bow: 'CO', ages: SENIORS },
    ],
    BEST_8,
  ),
})

/**
 * Classical archers shoot 40, 60 and 70 m as U15, U18 and U21, hence a team event for each age.
 * Compounds all shoot 50 m and can share one.
 */
export const championshipJunior = outdoorSet({
  file: 'SetFRChampionshipJun.json',
  label: 'Championnat jeunes',
  toSubRule: 5,
  subRule: 'SetFRChampionshipJun',
  rounds: openTo(U13_TO_U21, INTERNATIONAL),
  individual: BEST_32,
  teams: teamsAndPairs(
    [
      { bow: 'CL', ages: ['U15'], ageGroup: 'U15' },
      { bow: 'CL', ages: ['U18'], ageGroup: 'U18' },
      { bow: 'CL', ages: ['U21'], ageGroup: 'U21' },
      { bow: 'CO', ages: ['U18', 'U21'] },
    ],
    BEST_8,
  ),
})

/**
 * Indoors U18 and U21 have the same faces, so one classical team event is enough. The subRule
 * repeats that of the outdoor set, which works because the type differs.
 */
export const championshipJunior18 = indoorSet('18 m', openTo(U13_TO_U21, INDOOR), {
  file: 'SetFRChampionshipJun-Type6.json',
  label: 'Championnat jeunes en salle',
  toSubRule: 3,
  subRule: 'SetFRChampionshipJun',
  individual: BEST_32,
  teams: teamsAndPairs(
    [
      { bow: 'CL', ages: ['U18', 'U21'] },
      { bow: 'CO', ages: ['U18', 'U21'] },
    ],
    BEST_8,
  ),
})

export const frenchCup = outdoorSet({
  file: 'SetFRCoupeFrance.json',
  label: 'Coupe de France',
  toSubRule: 6,
  subRule: 'SetFRCoupeFrance',
  rounds: INTERNATIONAL,
  individual: BEST_32,
  teams: teamsAndPairs(
    [
      { bow: 'CL', ages: ['U21', 'S1', 'S2'] },
      { bow: 'CO', ages: FROM_U18 },
    ],
    BEST_8,
  ),
})
