/*
 * Turns the rounds of a set definition into rows for distances and for target faces. Both kinds of
 * row have to say which categories they hold for, and both name a whole bow where that is enough
 * and bow with age where it is not. Distances do so by a pattern with wildcards, faces by a
 * regular expression.
 */
import { groupBy } from '../core/collections'
import type { TargetFacesRow, TournamentDistancesRow } from '../core/db/schema'
import { DISTANCES } from '../core/engine/ranking/distances'
import type { RuleRow } from '../core/engine/rules/rule-set'
import type { Round, SetDefinition, Stage } from './definition'
import type { Face } from './faces'
import { inOrder } from './row-order'

/**
 * Order counts: 30 then 50 metres differs from 50 then 30. No rounds give a set of size 0, hence
 * false, so that `rounds[0]!` is not read below.
 */
const haveSameDistances = (rounds: readonly Round[]) =>
  new Set(rounds.map(({ stages }) => stages.map((stage) => stage.metres).join())).size === 1

/** Rounds under as few patterns of division and class as tell their distances apart; "_" is the sex. */
function distancePatterns(rounds: readonly Round[]): [pattern: string, round: Round][] {
  // Run-archery has BB at 12 and at 18 metres, so neither `%` nor `BB%` will do and it gets
  // `BBU11_`, `BBU13_` and so on.
  if (haveSameDistances(rounds)) return [['%', rounds[0]!]]
  return [...groupBy(rounds, (round) => round.bow)].flatMap(([bow, shot]): [string, Round][] =>
    haveSameDistances(shot)
      ? [[`${bow}%`, shot[0]!]]
      : shot.flatMap((round) => round.ages.map((age): [string, Round] => [`${bow}${age}_`, round])),
  )
}

/** What people call a distance; on a course it is the round that they walk. */
const labelOf = ({ metres }: Stage, number: number) => (metres ? `${metres}m-${number}` : `Parcours ${number}`)

function distanceColumns({ stages }: Round) {
  const columns: Record<string, string | number> = {}
  for (const number of DISTANCES) {
    // Distances count from 1, stages from 0.
    const stage = stages[number - 1]
    // One stage of 18 metres gives `18m-1` and 18; the distances after it get an empty label and
    // 0. A course stage has 0 metres too, but keeps its label.
    columns[`Td${number}`] = stage ? labelOf(stage, number) : ''
    columns[`TdDist${number}`] = stage?.metres ?? 0
  }
  return columns
}

export const distancesOf = ({ toType, rounds }: SetDefinition): RuleRow<TournamentDistancesRow>[] =>
  inOrder(
    distancePatterns(rounds).map(([pattern, round]) => ({
      TdClasses: pattern,
      TdType: toType,
      TdTournament: '{ToId}',
      ...distanceColumns(round),
    })),
    'TdClasses',
  )

/** The faces of all distances that archers get together, or may ask for together. */
interface FaceSet {
  faces: Face[]
  isChoice: boolean
  round: Round
}

/**
 * The first stage tells how many choices there are, so every other stage needs at least as many
 * faces, in matching order.
 */
const faceSetsOf = (round: Round): FaceSet[] =>
  round.stages[0]!.faces.map((_, choice) => ({
    faces: round.stages.map((stage) => stage.faces[choice]!),
    isChoice: choice > 0,
    round,
  }))

export function targetFacesOf({ rounds }: SetDefinition): RuleRow<TargetFacesRow>[] {
  const nameOf = ({ faces, isChoice }: FaceSet) =>
    [...new Set(faces.map((face) => face.name))].join(' + ') + (isChoice ? ' (au choix)' : '')
  const isOnlyOne = ({ bow }: Round) => rounds.filter((round) => round.bow === bow).length === 1
  // Sets with the same name share one row, which takes its faces from the first of them. The name
  // includes the choice, so they agree on `isChoice`.
  return [...groupBy(rounds.flatMap(faceSetsOf), nameOf)].map(([name, sets], index) => {
    // Both run-archery rounds use one face, so a single row lists `BBU11`, `BBU13`, `BBU15` and
    // the ages from U18.
    const categories = sets.flatMap(({ round }) =>
      isOnlyOne(round) ? [round.bow] : round.ages.map((age) => round.bow + age),
    )
    return {
      TfId: index + 1,
      TfTournament: '{ToId}',
      TfName: name,
      TfClasses: '',
      TfRegExp: `^(${categories.join('|')})`,
      TfDefault: sets[0]!.isChoice ? '0' : '1',
      ...Object.fromEntries(
        sets[0]!.faces.flatMap((face, distance) => [
          [`TfT${distance + 1}`, face.target],
          [`TfW${distance + 1}`, face.diameter],
        ]),
      ),
    }
  })
}
