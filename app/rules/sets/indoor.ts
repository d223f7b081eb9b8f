/*
 * Builds the indoor sets from a list of archers with their faces at 18 m and 25 m. indoorSet looks
 * up the distances of the chosen type and gives each archer a stage for each of them, with the
 * faces for that distance. The same builder and list also serve sets defined elsewhere, so its
 * shared values affect more than the three selective competitions here.
 */
import type { Round, SetDefinition } from '../definition'
import {
  COMPOUND_TRISPOT_40,
  COMPOUND_TRISPOT_60,
  type Face,
  INDOOR_40,
  INDOOR_60,
  INDOOR_80,
  TRISPOT_40,
  TRISPOT_60,
} from '../faces'
import { FROM_U18, FROM_U21, SCRATCH } from '../french'
import { BEST_4, BEST_8, SCORE_DECIDES } from '../matches'
import { teamsAndPairs } from '../teams'

/**
 * A further distance added here obliges every record of faces to cover it, which the type checker
 * enforces.
 */
type Metres = 18 | 25

/** Archers with their faces at each distance, the usual one first. */
export type IndoorArchers = Omit<Round, 'stages'> & { faces: Record<Metres, readonly Face[]> }

/**
 * Order matters within a list of faces: classical archers from U18 usually get the trispot and may
 * have the full face instead. Bare bows from U21 shoot a smaller face than U18, so the two need
 * separate entries.
 */
export const INDOOR: IndoorArchers[] = [
  { bow: 'CL', ages: ['U11'], faces: { 18: [INDOOR_80], 25: [INDOOR_80] } },
  { bow: 'CL', ages: ['U13', 'U15'], faces: { 18: [INDOOR_60], 25: [INDOOR_80] } },
  { bow: 'CL', ages: FROM_U18, faces: { 18: [TRISPOT_40, INDOOR_40], 25: [TRISPOT_60, INDOOR_60] } },
  { bow: 'CO', ages: FROM_U18, faces: { 18: [COMPOUND_TRISPOT_40], 25: [COMPOUND_TRISPOT_60] } },
  { bow: 'BB', ages: ['U18'], faces: { 18: [INDOOR_60], 25: [INDOOR_80] } },
  { bow: 'BB', ages: FROM_U21, faces: { 18: [INDOOR_40], 25: [INDOOR_60] }, together: SCRATCH },
]

/** Ianseo's types of indoor competitions. */
const TYPES = {
  '18 m': { toType: 6, distances: [18, 18] },
  '25 m': { toType: 7, distances: [25, 25] },
  '25 m + 18 m': { toType: 8, distances: [25, 25, 18, 18] },
} as const satisfies Record<string, { toType: number; distances: Metres[] }>

/**
 * The rounds are left out because indoorSet derives them from the archers and the type.
 */
type OwnFields = Pick<SetDefinition, 'file' | 'label' | 'toSubRule' | 'subRule' | 'individual' | 'teams'>

/** Ten ends of three arrows at each distance. */
export const indoorSet = (
  type: keyof typeof TYPES,
  archers: readonly IndoorArchers[],
  set: OwnFields,
): SetDefinition => ({
  toType: TYPES[type].toType,
  category: 2,
  ends: 10,
  arrows: 3,
  arrowValue: 10,
  golds: ['10', 'KL'],
  xNines: ['9', 'J'],
  session: { targets: 16, athletes: 4 },
  rounds: archers.map(({ faces, ...round }) => ({
    ...round,
    stages: TYPES[type].distances.map((metres) => ({ metres, faces: faces[metres] })),
  })),
  ...set,
})

/** Only at 18 m do matches follow. */
const selective = (type: keyof typeof TYPES, file: string) =>
  indoorSet(type, INDOOR, {
    file,
    label: `Sélectif salle ${type}`,
    toSubRule: 1,
    subRule: 'SetFrSelectif',
    individual: type === '18 m' ? BEST_8 : SCORE_DECIDES,
    teams: teamsAndPairs(
      [
        { bow: 'CL', ages: FROM_U18 },
        { bow: 'CO', ages: FROM_U18 },
      ],
      type === '18 m' ? BEST_4 : SCORE_DECIDES,
    ),
  })

/**
 * These three share toSubRule and subRule, so only the type and the file tell them apart.
 */
export const indoor18 = selective('18 m', 'SetFrSelectif.json')
export const indoor25 = selective('25 m', 'SetFrSelectif-Type7.json')
/**
 * Four stages of 300 points, 1200 in all, with both 25 m stages before those at 18 m.
 */
export const indoor25And18 = selective('25 m + 18 m', 'SetFrSelectif-Type8.json')
