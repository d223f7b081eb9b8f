import type { Face } from './faces'
import type { Age, Bow } from './french'

/** What is shot at one distance: the face that archers get, then those that they may ask for instead. */
export interface Stage {
  metres: number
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
  /** Whether clubs also have teams of three and mixed pairs of these archers. */
  teams?: true
}

export interface SetDefinition {
  file: string
  /** The name that organisers choose the set by, and the first name of a competition made from it. */
  label: string
  /** The id in the table `TourTypes`. */
  toType: number
  toSubRule: number
  /** The set's name in Ianseo. */
  subRule: string
  /** The bit in `ToCategory`: 1 outdoors, 2 indoors, 16 Beursault. */
  category: number
  /** What is shot at each distance. */
  ends: number
  arrows: number
  /** The most that an arrow scores. */
  arrowValue: number
  /** What decides between equal scores: its name and the letters of the arrows that count. */
  golds: [name: string, letters: string]
  xNines: [name: string, letters: string]
  /** The age from which archers go on to matches; nobody does where it is left out. */
  matchesFromAge?: number
  session: { targets: number; athletes: number }
  rounds: readonly Round[]
}
