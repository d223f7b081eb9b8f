/*
 * Declares the run-archery set as plain data: bow BB shoots one stage, at 12 metres in the younger
 * ages and at 18 from U18, and the races divide the ages at the same point.
 */
import type { Round, SetDefinition, Stage } from '../definition'
import { SPOTS } from '../faces'
import { type Age, FROM_U18 } from '../french'

const YOUNG: Age[] = ['U11', 'U13', 'U15']

/**
 * With a single face in the list, no archer has a second one to ask for.
 */
const at = (metres: number): Stage[] => [{ metres, faces: [SPOTS] }]

const ROUNDS: Round[] = [
  { bow: 'BB', ages: YOUNG, stages: at(12) },
  { bow: 'BB', ages: FROM_U18, stages: at(18) },
]

/** Runners have no qualification by score: their times rank them. */
export const runArchery: SetDefinition = {
  file: 'SetFRRunArchery.json',
  label: 'Run-archery',
  toType: 48,
  toSubRule: 1,
  subRule: 'SetFRRunArchery',
  category: 0,
  ends: 2,
  arrows: 4,
  arrowValue: 1,
  golds: ['', ''],
  xNines: ['', ''],
  session: { targets: 10, athletes: 1 },
  rounds: ROUNDS,
  races: [
    { code: 'SP', name: 'Sprint', format: 'sprint', ages: FROM_U18 },
    { code: '4K', name: '4 km', format: '4k', ages: FROM_U18 },
    { code: 'JE', name: 'Jeunes', format: 'kids', ages: YOUNG },
    { code: 'RS', name: 'Relais sprint', format: 'teamSprint', ages: FROM_U18 },
    { code: 'RS', name: 'Relais sprint', format: 'mixedSprint', ages: FROM_U18 },
  ],
}
