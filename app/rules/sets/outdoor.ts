/*
 * Builds the outdoor sets, each of two stages of 36 arrows worth up to 360 points, 720 in all. at
 * writes the same distance and face down twice, and outdoorSet adds the type, scoring and session
 * that these competitions share. INTERNATIONAL, at and outdoorSet are used by other sets as well,
 * so a change here carries over to them.
 */
import type { Round, SetDefinition, Stage } from '../definition'
import { type Face, OUTDOOR_80, OUTDOOR_122, REDUCED_80 } from '../faces'
import { FROM_U18, FROM_U21, SCRATCH } from '../french'
import { BEST_4, BEST_8 } from '../matches'
import { teamsAndPairs } from '../teams'

/** Both halves of the 72 arrows at one distance. */
export const at = (metres: number, face: Face): Stage[] => [
  { metres, faces: [face] },
  { metres, faces: [face] },
]

/** Six ends of six arrows, twice. */
export const outdoorSet = (
  set: Pick<SetDefinition, 'file' | 'label' | 'toSubRule' | 'subRule' | 'rounds' | 'individual' | 'teams'>,
): SetDefinition => ({
  toType: 3,
  category: 1,
  ends: 6,
  arrows: 6,
  arrowValue: 10,
  golds: ['10+X', 'KL'],
  xNines: ['X', 'K'],
  session: { targets: 20, athletes: 4 },
  ...set,
})

/**
 * S3 archers share the 60 m round with U18 instead of shooting 70 m like S1 and S2. Lists of team
 * ages elsewhere rely on this split.
 */
export const INTERNATIONAL: Round[] = [
  { bow: 'CL', ages: ['U11'], stages: at(20, OUTDOOR_80) },
  { bow: 'CL', ages: ['U13'], stages: at(30, OUTDOOR_80) },
  { bow: 'CL', ages: ['U15'], stages: at(40, OUTDOOR_80) },
  { bow: 'CL', ages: ['U18', 'S3'], stages: at(60, OUTDOOR_122) },
  { bow: 'CL', ages: ['U21', 'S1', 'S2'], stages: at(70, OUTDOOR_122) },
  { bow: 'CO', ages: FROM_U18, stages: at(50, REDUCED_80) },
  { bow: 'BB', ages: ['U18'], stages: at(40, OUTDOOR_122) },
  { bow: 'BB', ages: FROM_U21, stages: at(50, OUTDOOR_122), together: SCRATCH },
]

/**
 * The classical team takes just the ages that shoot 70 m; adding U18 or S3 would mix two distances
 * in one team.
 */
export const outdoorInternational = outdoorSet({
  file: 'SetFRTAE-Valides.json',
  label: 'TAE distances internationales',
  toSubRule: 1,
  subRule: 'SetFRTAE-Valides',
  rounds: INTERNATIONAL,
  individual: BEST_8,
  teams: teamsAndPairs(
    [
      { bow: 'CL', ages: ['U21', 'S1', 'S2'] },
      { bow: 'CO', ages: FROM_U18 },
    ],
    BEST_4,
  ),
})

/**
 * With one distance and face for each bow from U18 on, teams can be open to all those ages.
 * Compounds shoot the 122 face here, not the reduced 80 of the international set.
 */
export const outdoorNational = outdoorSet({
  file: 'SetFRTAE.json',
  label: 'TAE distances nationales',
  toSubRule: 2,
  subRule: 'SetFRTAE',
  rounds: [
    { bow: 'CL', ages: ['U11', 'U13'], stages: at(20, OUTDOOR_80) },
    { bow: 'CL', ages: ['U15'], stages: at(30, OUTDOOR_80) },
    { bow: 'CL', ages: FROM_U18, stages: at(50, OUTDOOR_122) },
    { bow: 'CO', ages: FROM_U18, stages: at(50, OUTDOOR_122) },
    { bow: 'BB', ages: ['U18'], stages: at(30, OUTDOOR_122) },
    { bow: 'BB', ages: FROM_U21, stages: at(50, OUTDOOR_122), together: SCRATCH },
  ],
  individual: BEST_8,
  teams: teamsAndPairs(
    [
      { bow: 'CL', ages: FROM_U18 },
      { bow: 'CO', ages: FROM_U18 },
    ],
    BEST_4,
  ),
})
