/*
 * Builds the para sets, one outdoors and three indoors, from a single table of classifications.
 * Each row holds the ages, the outdoor distance and face, and the indoor faces; the outdoor set
 * reads the first four columns and the indoor sets skip the two in the middle. Every round is
 * marked with ALL_AGES, and no set has teams.
 */
import type { Round } from '../definition'
import {
  COMPOUND_TRISPOT_40,
  COMPOUND_TRISPOT_60,
  type Face,
  INDOOR_40,
  INDOOR_60,
  INDOOR_80,
  OUTDOOR_80,
  OUTDOOR_122,
  REDUCED_80,
  TRISPOT_40,
  TRISPOT_60,
} from '../faces'
import { AGES, type Age, ALL_AGES, type Bow, SENIORS } from '../french'
import { BEST_8, SCORE_DECIDES } from '../matches'
import { type IndoorArchers, indoorSet } from './indoor'
import { at, outdoorSet } from './outdoor'

const EVERYBODY = AGES.map((age) => age.code)
/**
 * Defined as whatever SENIORS leaves over, so that a pair of rows such as OPCL and OJCL covers
 * each age once, with 70 m for the one and 60 m for the other.
 */
const YOUNG = EVERYBODY.filter((age) => !SENIORS.includes(age))

/**
 * Borrowed from the indoor archers, so each set of faces below must cover both 18 m and 25 m.
 */
type IndoorFaces = IndoorArchers['faces']
/**
 * Only the trispot is offered, without the full face that INDOOR allows as a second choice.
 */
const TRISPOT: IndoorFaces = { 18: [TRISPOT_40], 25: [TRISPOT_60] }
const COMPOUND_TRISPOT: IndoorFaces = { 18: [COMPOUND_TRISPOT_40], 25: [COMPOUND_TRISPOT_60] }
const SMALL: IndoorFaces = { 18: [INDOOR_40], 25: [INDOOR_60] }
const MEDIUM: IndoorFaces = { 18: [INDOOR_60], 25: [INDOOR_80] }
/**
 * The same face serves both distances, whereas the sets above change to a larger one at 25 m.
 */
const LARGE: IndoorFaces = { 18: [INDOOR_80], 25: [INDOOR_80] }

/** What each classification shoots: outdoors, then indoors. */
const CLASSIFICATIONS: [bow: Bow, ages: readonly Age[], metres: number, face: Face, indoor: IndoorFaces][] = [
  ['OPCL', SENIORS, 70, OUTDOOR_122, TRISPOT],
  ['OPCO', SENIORS, 50, REDUCED_80, COMPOUND_TRISPOT],
  ['OJCL', YOUNG, 60, OUTDOOR_122, SMALL],
  ['OJCO', YOUNG, 50, REDUCED_80, COMPOUND_TRISPOT],
  ['W1', EVERYBODY, 50, OUTDOOR_80, COMPOUND_TRISPOT],
  ['FECL', SENIORS, 50, OUTDOOR_122, SMALL],
  ['FECO', SENIORS, 50, OUTDOOR_122, SMALL],
  ['FJCL', YOUNG, 30, OUTDOOR_122, MEDIUM],
  ['FJCO', YOUNG, 30, OUTDOOR_122, MEDIUM],
  ['CHCL', EVERYBODY, 30, OUTDOOR_122, MEDIUM],
  ['CHCO', EVERYBODY, 30, OUTDOOR_122, MEDIUM],
  ['CRCL', EVERYBODY, 20, OUTDOOR_122, LARGE],
  ['CRCO', EVERYBODY, 20, OUTDOOR_122, LARGE],
  ['HV1', EVERYBODY, 30, OUTDOOR_80, MEDIUM],
  ['HV2', EVERYBODY, 30, OUTDOOR_80, MEDIUM],
  ['HLCL', EVERYBODY, 30, OUTDOOR_80, MEDIUM],
  ['HLCO', EVERYBODY, 30, OUTDOOR_80, MEDIUM],
  ['SU1', EVERYBODY, 20, OUTDOOR_80, LARGE],
  ['SU2', EVERYBODY, 20, OUTDOOR_80, LARGE],
]

/**
 * A classification's one distance is shot twice through at, so 70 m means two stages of 36 arrows
 * at 70 m.
 */
export const outdoorPara = outdoorSet({
  file: 'SetFRTAE-Para.json',
  label: 'TAE para-tir à l’arc',
  toSubRule: 3,
  subRule: 'SetFRTAE-Para',
  rounds: CLASSIFICATIONS.map(
    ([bow, ages, metres, face]): Round => ({
      bow,
      ages,
      stages: at(metres, face),
      together: ALL_AGES,
    }),
  ),
  individual: BEST_8,
})

/**
 * The empty places in the pattern pass over the outdoor distance and face. toSubRule is 2 because
 * the selective sets of the same types already use 1.
 */
const selective = (type: Parameters<typeof indoorSet>[0], file: string) =>
  indoorSet(
    type,
    CLASSIFICATIONS.map(([bow, ages, , , faces]) => ({ bow, ages, faces, together: ALL_AGES })),
    {
      file,
      label: `Sélectif para salle ${type}`,
      toSubRule: 2,
      subRule: 'SetFrSelectifPara',
      individual: type === '18 m' ? BEST_8 : SCORE_DECIDES,
    },
  )

/**
 * The only one of the three with matches after qualification; the other two are decided by score.
 */
export const indoorPara18 = selective('18 m', 'SetFrSelectifPara.json')
export const indoorPara25 = selective('25 m', 'SetFrSelectifPara-Type7.json')
export const indoorPara25And18 = selective('25 m + 18 m', 'SetFrSelectifPara-Type8.json')
