export interface Face {
  name: string
  /** The id of its rings in the table `Targets`. */
  target: number
  /** In centimetres. */
  diameter: number
}

export const OUTDOOR_122: Face = { name: 'Blason 122 cm', target: 5, diameter: 122 }
export const OUTDOOR_80: Face = { name: 'Blason 80 cm', target: 5, diameter: 80 }
/** Without its outer four rings. */
export const REDUCED_80: Face = { name: 'Blason 80 cm réduit', target: 9, diameter: 80 }

export const INDOOR_80: Face = { name: 'Blason 80 cm', target: 1, diameter: 80 }
export const INDOOR_60: Face = { name: 'Blason 60 cm', target: 1, diameter: 60 }
export const INDOOR_40: Face = { name: 'Blason 40 cm', target: 1, diameter: 40 }
export const TRISPOT_60: Face = { name: 'Trispot 60 cm', target: 2, diameter: 60 }
export const TRISPOT_40: Face = { name: 'Trispot 40 cm', target: 2, diameter: 40 }
export const COMPOUND_TRISPOT_60: Face = { name: 'Trispot 60 cm poulies', target: 4, diameter: 60 }
export const COMPOUND_TRISPOT_40: Face = { name: 'Trispot 40 cm poulies', target: 4, diameter: 40 }

export const BEURSAULT: Face = { name: 'Carte Beursault', target: 50, diameter: 45 }
export const BOUQUET: Face = { name: 'Carte Bouquet', target: 51, diameter: 45 }

/** What falls over when it is hit. */
export const SPOTS: Face = { name: 'Cibles basculantes', target: 7, diameter: 16 }

/** On a course archers shoot from the peg of their colour; the federation's results file reads it from the name. */
const pegs = (target: number, diameter: number) => ({
  red: { name: 'Piquet rouge', target, diameter },
  blue: { name: 'Piquet bleu', target, diameter },
  white: { name: 'Piquet blanc', target, diameter },
})
export const FIELD_PEGS = pegs(6, 80)
/** An animal has no size of its own. */
export const THREE_D_PEGS = pegs(8, 0)
