import type { Round, TeamContest } from '../definition'
import { OUTDOOR_122, REDUCED_80 } from '../faces'
import { FROM_U18 } from '../french'
import { BEST_16, SCORE_DECIDES } from '../matches'
import { at, outdoorSet } from './outdoor'

/** All ages shoot the same, since they make up one team. */
const ROUNDS: Round[] = [
  { bow: 'CL', ages: FROM_U18, stages: at(70, OUTDOOR_122) },
  { bow: 'CO', ages: FROM_U18, stages: at(50, REDUCED_80) },
]

const league = (sex: 'F' | 'H', bow: 'CL' | 'CO'): TeamContest => ({
  code: sex + bow,
  name: `${sex === 'F' ? 'Femmes' : 'Hommes'} ${bow === 'CL' ? 'arc classique' : 'arc à poulies'}`,
  groups: [{ bows: [bow], ages: FROM_U18, sex }],
  each: 3,
  start: SCORE_DECIDES,
})
const WOMEN_COMPOUND = league('F', 'CO')
const OTHERS = [league('F', 'CL'), league('H', 'CL'), league('H', 'CO')]

/** Sixteen clubs, of whom everyone gets a place of his own. */
const secondDivision = (set: { file: string; label: string; toSubRule: number; subRule: string }) =>
  outdoorSet({
    ...set,
    rounds: ROUNDS,
    individual: SCORE_DECIDES,
    teams: [...OTHERS, WOMEN_COMPOUND].map((event) => ({ ...event, start: BEST_16, everyPlace: true })),
  })

export const secondDivisionFinal = secondDivision({
  file: 'SetFRFinalsD2.json',
  label: 'Finale de Division 2',
  toSubRule: 9,
  subRule: 'SetFRFinalsD2',
})
export const regionalDivisionsFinal = secondDivision({
  file: 'SetFRFinDRD2.json',
  label: 'Finale des Divisions régionales',
  toSubRule: 10,
  subRule: 'SetFRFinDRD2',
})

const inPool = (event: TeamContest, clubs: number, levels: number, firstPlace = 1) => ({
  ...event,
  pool: { clubs, levels, firstPlace },
})

/** Three days on which every club meets every other; the women with compound bows are eight clubs, the others sixteen. */
export const firstDivision2023 = outdoorSet({
  file: 'SetFRD12023.json',
  label: 'Division 1 (format 2023)',
  toSubRule: 11,
  subRule: 'SetFRD12023',
  rounds: ROUNDS,
  teams: [...OTHERS.map((event) => inPool(event, 16, 2)), inPool(WOMEN_COMPOUND, 8, 4)],
})

/** On the third day the sixteen clubs go on in an upper and a lower half, as events of their own. */
const halves = (event: TeamContest) => [
  inPool({ ...event, code: `${event.code}A`, name: `${event.name}, places 1-8` }, 8, 1),
  inPool({ ...event, code: `${event.code}B`, name: `${event.name}, places 9-16` }, 8, 1, 9),
]

export const firstDivision2026 = outdoorSet({
  file: 'SetFRD12026.json',
  label: 'Division 1 (format 2026)',
  toSubRule: 12,
  subRule: 'SetFRD12026',
  rounds: ROUNDS,
  teams: [...OTHERS.map((event) => inPool(event, 16, 1)), inPool(WOMEN_COMPOUND, 8, 3), ...OTHERS.flatMap(halves)],
})
