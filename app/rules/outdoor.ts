/*
 * Defines an outdoor set in which bow and age decide the distance and the face. Each round has two
 * equal stages, and each stage has 6 ends of 6 arrows, which makes the 72 arrows and at most 720
 * points.
 */
import type { SetDefinition, Stage } from './definition'
import { type Face, OUTDOOR_80, OUTDOOR_122, REDUCED_80 } from './faces'
import { FROM_U18, FROM_U21, SCRATCH } from './french'

/** Both halves of the 72 arrows at one distance. */
const at = (metres: number, face: Face): Stage[] => [
  { metres, faces: [face] },
  { metres, faces: [face] },
]

/**
 * No bow and age may stand in two rounds, because the first match would win. A pair in no round,
 * such as CO with U15, can't compete.
 */
export const outdoor: SetDefinition = {
  file: 'SetFRTAE-Valides.json',
  label: 'TAE distances internationales',
  toType: 3,
  toSubRule: 1,
  subRule: 'SetFRTAE-Valides',
  category: 1,
  ends: 6,
  arrows: 6,
  arrowValue: 10,
  golds: ['10+X', 'KL'],
  xNines: ['X', 'K'],
  matchesFromAge: 13,
  session: { targets: 20, athletes: 4 },
  rounds: [
    { bow: 'CL', ages: ['U11'], stages: at(20, OUTDOOR_80) },
    { bow: 'CL', ages: ['U13'], stages: at(30, OUTDOOR_80) },
    { bow: 'CL', ages: ['U15'], stages: at(40, OUTDOOR_80) },
    { bow: 'CL', ages: ['U18', 'S3'], stages: at(60, OUTDOOR_122) },
    { bow: 'CL', ages: ['U21', 'S1', 'S2'], stages: at(70, OUTDOOR_122), teams: true },
    { bow: 'CO', ages: FROM_U18, stages: at(50, REDUCED_80), teams: true },
    { bow: 'BB', ages: ['U18'], stages: at(40, OUTDOOR_122) },
    { bow: 'BB', ages: FROM_U21, stages: at(50, OUTDOOR_122), together: SCRATCH },
  ],
}
