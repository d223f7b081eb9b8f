import type { SetDefinition } from './definition'
import { BEURSAULT } from './faces'
import { FROM_U18 } from './french'

/** Forty single arrows. The golds are the arrows in the black, worth 4: a Bouquet has 3 here. */
export const beursault: SetDefinition = {
  file: 'SetFrBeursault.json',
  label: 'Tir Beursault',
  toType: 50,
  toSubRule: 1,
  subRule: 'SetFrBeursault',
  category: 16,
  ends: 40,
  arrows: 1,
  arrowValue: 4,
  golds: ['4', 'E'],
  xNines: ['3', 'D'],
  session: { targets: 12, athletes: 4 },
  rounds: [
    { bow: 'CL', ages: ['U11', 'U13', 'U15'], stages: [{ metres: 30, faces: [BEURSAULT] }] },
    { bow: 'CL', ages: FROM_U18, stages: [{ metres: 50, faces: [BEURSAULT] }] },
    { bow: 'CO', ages: FROM_U18, stages: [{ metres: 50, faces: [BEURSAULT] }] },
    { bow: 'BB', ages: FROM_U18, stages: [{ metres: 50, faces: [BEURSAULT] }] },
  ],
}
