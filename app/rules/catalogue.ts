/*
 * Gathers the rule sets into one ordered list and derives from it the catalogue that organisers
 * choose from. The catalogue has two parts, competition types and sets, which are joined by
 * `toType`: several sets may share a type, and a set is then told apart by its `toSubRule`.
 */
import type { SetsCatalog } from '../core/services/rule-sets'
import type { SetDefinition } from './definition'
import { beursault, bouquet } from './sets/beursault'
import { championshipJunior, championshipJunior18, championshipSenior, frenchCup } from './sets/championships'
import { fieldChampionship, fieldSunday, threeDChampionship, threeDSunday } from './sets/courses'
import { firstDivision2023, firstDivision2026, regionalDivisionsFinal, secondDivisionFinal } from './sets/divisions'
import { indoor18, indoor25, indoor25And18 } from './sets/indoor'
import { outdoorInternational, outdoorNational } from './sets/outdoor'
import { indoorPara18, indoorPara25, indoorPara25And18, outdoorPara } from './sets/para'
import { runArchery } from './sets/run-archery'
import { youthTeams, youthTournament } from './sets/youth'

/** In the order in which organisers are offered them. */
export const sets: SetDefinition[] = [
  outdoorInternational,
  outdoorNational,
  outdoorPara,
  championshipSenior,
  championshipJunior,
  frenchCup,
  youthTournament,
  youthTeams,
  secondDivisionFinal,
  regionalDivisionsFinal,
  firstDivision2023,
  firstDivision2026,
  indoor18,
  indoorPara18,
  championshipJunior18,
  indoor25,
  indoorPara25,
  indoor25And18,
  indoorPara25And18,
  fieldSunday,
  fieldChampionship,
  threeDSunday,
  threeDChampionship,
  beursault,
  bouquet,
  runArchery,
]

/**
 * The order here is the order in the catalogue, not that of the numbers: 50 stands before 48.
 * Nothing checks these against `sets`, so a set with a new `toType` needs an entry here as well,
 * or the catalogue lists it under a type that it doesn't describe.
 */
const types = [
  { toType: 3, id: 'tae', label: 'Outdoor target archery', description: '72 arrows at 20 to 70 m' },
  { toType: 6, id: 'indoor18', label: 'Indoor 18 m', description: '60 arrows at 18 m' },
  { toType: 7, id: 'indoor25', label: 'Indoor 25 m', description: '60 arrows at 25 m' },
  { toType: 8, id: 'indoor2518', label: 'Indoor 25 m + 18 m', description: '60 arrows at 25 m, then 60 at 18 m' },
  { toType: 9, id: 'field', label: 'Field archery', description: '24 targets along a course, 3 arrows at each' },
  { toType: 10, id: 'field2424', label: 'Field archery 24 + 24', description: 'Two courses of 24 targets' },
  { toType: 11, id: '3d', label: '3D archery', description: '24 animals along a course, 2 arrows at each' },
  { toType: 13, id: '3d2424', label: '3D archery 24 + 24', description: 'Two courses of 24 animals' },
  { toType: 50, id: 'beursault', label: 'Beursault', description: '40 arrows at a traditional card, at 50 m' },
  { toType: 48, id: 'run', label: 'Run Archery', description: 'Running laps with shooting in between' },
]

/**
 * Translation keys are built from the id, so `tae` gives `competition.type.tae` and
 * `competition.type.tae.description`; renaming an id changes both keys. The plain label and
 * description stay beside them. Of a set just four fields are passed on, which keeps rounds and
 * teams out of the catalogue.
 */
export const catalog: SetsCatalog = {
  toTypes: types.map((type) => ({
    ...type,
    labelKey: `competition.type.${type.id}`,
    descriptionKey: `competition.type.${type.id}.description`,
  })),
  sets: sets.map(({ file, label, toType, toSubRule }) => ({ file, label, toType, toSubRule })),
}
