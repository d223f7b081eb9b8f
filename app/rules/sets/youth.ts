/*
 * Builds two outdoor youth sets for the bow CL, one that gives each age the international round it
 * belongs to, and one that joins ages in pairs and states their distances itself.
 */
import { OUTDOOR_80, OUTDOOR_122 } from '../faces'
import { U13_TO_U21 } from '../french'
import { BEST_8, BEST_16, SCORE_DECIDES } from '../matches'
import { clubTeams, mixedPair } from '../teams'
import { at, INTERNATIONAL, outdoorSet } from './outdoor'

const RECURVE = INTERNATIONAL.filter(({ bow }) => bow === 'CL')

/**
 * Each age gets a copy of the first CL round that lists it, narrowed to that age. Every age must
 * be in such a round: `!` checks nothing at run time, and spreading undefined would leave a round
 * without stages.
 */
export const youthTournament = outdoorSet({
  file: 'SetFRChampsTNJ.json',
  label: 'Tournoi national jeunes',
  toSubRule: 7,
  subRule: 'SetFRChampsTNJ',
  rounds: U13_TO_U21.map((age) => ({ ...RECURVE.find(({ ages }) => ages.includes(age))!, ages: [age] })),
  individual: BEST_16,
  teams: (['U15', 'U18', 'U21'] as const).map((age) => mixedPair({ bow: 'CL', ages: [age], ageGroup: age }, BEST_8)),
})

/** Two ages make a team, so they shoot at one distance. */
export const youthTeams = outdoorSet({
  file: 'SetFRChampJunTeams.json',
  label: 'Championnat jeunes par équipes de clubs',
  toSubRule: 8,
  subRule: 'SetFRChampJunTeams',
  rounds: [
    { bow: 'CL', ages: ['U13', 'U15'], stages: at(30, OUTDOOR_80) },
    { bow: 'CL', ages: ['U18', 'U21'], stages: at(60, OUTDOOR_122) },
  ],
  individual: SCORE_DECIDES,
  teams: [
    ...clubTeams({ bow: 'CL', ages: ['U13', 'U15'], ageGroup: 'U15' }, BEST_8),
    ...clubTeams({ bow: 'CL', ages: ['U18', 'U21'], ageGroup: 'U21' }, BEST_8),
  ],
})
