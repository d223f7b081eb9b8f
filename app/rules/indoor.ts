/*
 * Builds three indoor sets from one table that gives each group of archers its faces at 18 m and
 * at 25 m. A shared function fills in what the sets have in common and picks the faces for the
 * distances it is given, so a change to the table reaches all three sets.
 */
import type { Round, SetDefinition } from './definition'
import {
  COMPOUND_TRISPOT_40,
  COMPOUND_TRISPOT_60,
  type Face,
  INDOOR_40,
  INDOOR_60,
  INDOOR_80,
  TRISPOT_40,
  TRISPOT_60,
} from './faces'
import { FROM_U18, FROM_U21, SCRATCH } from './french'

/**
 * These are the keys of the faces in the table, so another distance needs faces in every group.
 */
type Metres = 18 | 25

/** The faces at each distance, the usual one first. */
const GROUPS: (Omit<Round, 'stages'> & { faces: Record<Metres, Face[]> })[] = [
  { bow: 'CL', ages: ['U11'], faces: { 18: [INDOOR_80], 25: [INDOOR_80] } },
  { bow: 'CL', ages: ['U13', 'U15'], faces: { 18: [INDOOR_60], 25: [INDOOR_80] } },
  { bow: 'CL', ages: FROM_U18, faces: { 18: [TRISPOT_40, INDOOR_40], 25: [TRISPOT_60, INDOOR_60] }, teams: true },
  { bow: 'CO', ages: FROM_U18, faces: { 18: [COMPOUND_TRISPOT_40], 25: [COMPOUND_TRISPOT_60] }, teams: true },
  { bow: 'BB', ages: ['U18'], faces: { 18: [INDOOR_60], 25: [INDOOR_80] } },
  { bow: 'BB', ages: FROM_U21, faces: { 18: [INDOOR_40], 25: [INDOOR_60] }, together: SCRATCH },
]

/**
 * Each entry in `distances` becomes a stage of 10 ends of 3 arrows, and a repeated distance is a
 * further stage: two entries make 60 arrows, four make 120.
 */
const indoor = (
  set: Pick<SetDefinition, 'file' | 'label' | 'toType' | 'matchesFromAge'>,
  distances: Metres[],
): SetDefinition => ({
  ...set,
  toSubRule: 1,
  subRule: 'SetFrSelectif',
  category: 2,
  ends: 10,
  arrows: 3,
  arrowValue: 10,
  golds: ['10', 'KL'],
  xNines: ['9', 'J'],
  session: { targets: 16, athletes: 4 },
  rounds: GROUPS.map(({ faces, ...archers }) => ({
    ...archers,
    stages: distances.map((metres) => ({ metres, faces: faces[metres] })),
  })),
})

export const indoor18 = indoor(
  { file: 'SetFrSelectif.json', label: 'Sélectif salle 18 m', toType: 6, matchesFromAge: 13 },
  [18, 18],
)
export const indoor25 = indoor({ file: 'SetFrSelectif-Type7.json', label: 'Sélectif salle 25 m', toType: 7 }, [25, 25])
/**
 * The order matters, since an event takes its distance and face from the first stage: here 25 m.
 */
export const indoor25And18 = indoor(
  { file: 'SetFrSelectif-Type8.json', label: 'Sélectif salle 25 m + 18 m', toType: 8 },
  [25, 25, 18, 18],
)
