import type { MatchRules } from '../core/engine/rules/match-formats'
import type { FORMATS } from '../core/engine/run-archery/formats'
import type { Face } from './faces'
import type { Age, Bow, Sex } from './french'

/** What is shot at one distance: the face that archers get, then those that they may ask for instead. */
export interface Stage {
  /** Left out on a course, where every target has its own. */
  metres?: number
  faces: readonly Face[]
}

/** Archers of one bow who all shoot the same, so that those of one event always do. */
export interface Round {
  bow: Bow
  ages: readonly Age[]
  /** One for each distance of the competition. */
  stages: readonly Stage[]
  /** Puts all ages into one event with this code and name. */
  together?: { code: string; name: string }
}

/** Archers of a club as one side. */
export interface TeamContest {
  code: string
  name: string
  /** A team has `each` archers of every group. */
  groups: readonly { bows: readonly Bow[]; ages: readonly Age[]; sex: Sex }[]
  each: number
  /** The first round of its bracket; 0 where the scores decide, or a pool. */
  start: number
  /** Whether those who lose play on for every place. */
  everyPlace?: true
  /** In place of a bracket, everybody meets everybody: once a level. */
  pool?: { clubs: number; levels: number; firstPlace: number }
}

/** A race of Run Archery; those for teams have relays. */
export interface Race {
  code: string
  name: string
  format: keyof typeof FORMATS
  ages: readonly Age[]
}

export interface SetDefinition {
  file: string
  /** The name that organisers choose the set by, and the first name of a competition made from it. */
  label: string
  /** The id in the table `TourTypes`. */
  toType: number
  /** Its number among the sets of its type. */
  toSubRule: number
  /** The set's name in Ianseo; with the type it finds the set again. */
  subRule: string
  /** The bit in `ToCategory`: 1 outdoors, 2 indoors, 4 field, 8 3D, 16 Beursault; Run Archery has none. */
  category: number
  /** What is shot at each distance. */
  ends: number
  arrows: number
  /** The most that an arrow scores. */
  arrowValue: number
  /** What decides between equal scores: its name and the letters of the arrows that count. */
  golds: [name: string, letters: string]
  xNines: [name: string, letters: string]
  session: { targets: number; athletes: number }
  /** What bows are called, where that is not as elsewhere. */
  bowNames?: Partial<Record<Bow, string>>
  rounds: readonly Round[]
  /** The round in which archers start their matches: 0 where the scores decide. None has an event where it is left out. */
  individual?: number
  teams?: readonly TeamContest[]
  /** How matches are shot, where that is not as on the target field. */
  matches?: MatchRules
  races?: readonly Race[]
}
