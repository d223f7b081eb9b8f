/*
 * Defines the two competitions at traditional cards, which differ in their card, arrow value and
 * counted zones. The shared builder puts that one card on every round: 30 m for the youngest
 * classical archers and 50 m for the rest. Each round has a single stage of 40 ends, and
 * individual places are decided by score.
 */
import type { SetDefinition } from '../definition'
import { BEURSAULT, BOUQUET, type Face } from '../faces'
import { FROM_U18 } from '../french'
import { SCORE_DECIDES } from '../matches'

/** Forty single arrows at a traditional card. The golds are the arrows in its highest zone, which tells the cards apart. */
const traditional = (
  card: Face,
  set: Pick<SetDefinition, 'file' | 'label' | 'toSubRule' | 'subRule' | 'arrowValue' | 'golds' | 'xNines'>,
): SetDefinition => ({
  toType: 50,
  category: 16,
  ends: 40,
  arrows: 1,
  session: { targets: 12, athletes: 4 },
  rounds: [
    { bow: 'CL', ages: ['U11', 'U13', 'U15'], stages: [{ metres: 30, faces: [card] }] },
    { bow: 'CL', ages: FROM_U18, stages: [{ metres: 50, faces: [card] }] },
    { bow: 'CO', ages: FROM_U18, stages: [{ metres: 50, faces: [card] }] },
    { bow: 'BB', ages: FROM_U18, stages: [{ metres: 50, faces: [card] }] },
  ],
  individual: SCORE_DECIDES,
  ...set,
})

/**
 * Forty arrows worth up to 4 points make 160 the highest score.
 */
export const beursault = traditional(BEURSAULT, {
  file: 'SetFrBeursault.json',
  label: 'Tir Beursault',
  toSubRule: 1,
  subRule: 'SetFrBeursault',
  arrowValue: 4,
  golds: ['4', 'E'],
  xNines: ['3', 'D'],
})

/**
 * Shares type 50 with the set above, so it needs its own toSubRule, subRule and file.
 */
export const bouquet = traditional(BOUQUET, {
  file: 'SetFrBouquet.json',
  label: 'Tir au bouquet',
  toSubRule: 2,
  subRule: 'SetFrBouquet',
  arrowValue: 3,
  golds: ['3', 'D'],
  xNines: ['2', 'C'],
})
