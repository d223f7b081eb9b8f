import { groupBy, inSlices } from '../../collections'
import { type Candidate, categoryOf, type Field, fieldsOf, shootingOf } from './assignment-groups'
import { type AssignmentMode, type AssignmentOptions, DEFAULT_OPTIONS, letterOrderOf } from './assignment-options'
import type { StoredPlace } from './moves'
import { compare } from './order'
import { type FilledTarget, fillTargets, joinFreePlaces } from './target-filling'

/** A number that looks drawn by chance, and is the same for the same text (FNV-1a of 32 bits). */
function hashOf(text: string): number {
  let hash = 2166136261
  for (let index = 0; index < text.length; index++) hash = Math.imul(hash ^ text.charCodeAt(index), 16777619)
  return hash >>> 0
}

function drawLots({ distance, face, archers }: Field, seed: string): Candidate[] {
  const lots = new Map(
    archers.map((archer) => [archer, hashOf(`${seed}|${distance}|${face}|${archer.EnCode || archer.QuId}`)]),
  )
  return archers.toSorted((one, other) => lots.get(one)! - lots.get(other)!)
}

const byCategory = ({ archers }: Field) =>
  [...groupBy(archers, categoryOf)].sort(([one], [other]) => compare(one, other)).map(([, archers]) => archers)

/** Targets side by side on which each club has one archer, always on the same letter. */
function teamBlock(clubs: readonly (readonly Candidate[])[]): FilledTarget[] {
  return clubs[0]!.map((_, target) => clubs.map((archers) => archers[target]!))
}

const TEAM_SIZES = [3, 4]

/** Clubs of three or four shoot as teams; all others fill the targets behind them. */
function placeTeams({ archers }: Field, options: AssignmentOptions): FilledTarget[] {
  const teams = [...groupBy(archers, ({ club }) => club)]
    .filter(([club, { length }]) => club && TEAM_SIZES.includes(length))
    .sort(([one], [other]) => compare(one, other))
    .map(([, archers]) => archers)
  const blocks = TEAM_SIZES.flatMap((size) => {
    const ofSize = teams.filter(({ length }) => length === size)
    return inSlices(ofSize, options.maxArchersPerTarget).flatMap(teamBlock)
  })
  const inTeams = new Set(teams.flat())
  const others = archers.filter((archer) => !inTeams.has(archer))
  return [...blocks, ...fillTargets(others, options, { clubConstraint: 'relaxed' })]
}

/** How each mode places those who may share targets. */
const STRATEGIES: Record<AssignmentMode, (field: Field, options: AssignmentOptions) => FilledTarget[]> = {
  random: (field, options) => fillTargets(drawLots(field, options.seed), options),
  grouped: (field, options) => byCategory(field).flatMap((archers) => fillTargets(archers, options)),
  density: ({ archers }, options) => fillTargets(archers, options, { isSpread: options.targetDensity === 'maximize' }),
  team: placeTeams,
}

const isSameField = (one: Candidate, other: Candidate) => shootingOf(one) === shootingOf(other)

/** The fullest first: where targets run out, the smallest groups join others. */
const bySize = (targets: readonly FilledTarget[]) => targets.toSorted((one, other) => other.length - one.length)

/**
 * Places archers anew, whatever stands where: whoever shoots at another distance or a face that cannot share a butt
 * gets another target. Where the targets run out, a place for everybody comes before the rules for clubs, and on a
 * course before those for pegs; who finds none is `left`.
 */
export function assignTargets(archers: readonly Candidate[], given: Partial<AssignmentOptions>) {
  const options = { ...DEFAULT_OPTIONS, ...given }
  const { mode, totalTargets, firstTarget, patrolGap, isSpread } = options
  const letters = letterOrderOf(options)
  const step = patrolGap ? 2 : 1
  const fill = (options: AssignmentOptions) =>
    fieldsOf(archers, options).flatMap((field) => STRATEGIES[mode](field, options))
  const room = totalTargets ? Math.ceil(totalTargets / step) : Number.POSITIVE_INFINITY
  const relaxed = { ...options, clubConstraint: 'relaxed' as const }
  let targets: FilledTarget[] = []
  for (const rules of [options, relaxed, { ...relaxed, isSpread: false }]) {
    targets = fill(rules)
    if (targets.length <= room) break
  }
  const dropped = new Set((isSpread ? bySize(targets) : targets).slice(room))
  const used = targets.filter((target) => !dropped.has(target))
  // On a course, everybody can shoot beside everybody.
  const mayJoin = isSpread ? [isSameField, () => true] : [isSameField]
  const left = joinFreePlaces(used, [...dropped].flat(), options, mayJoin)
  const placeOn = (target: FilledTarget, index: number) =>
    target.map(
      ({ QuId }, position): StoredPlace => ({
        QuId,
        QuTarget: firstTarget + index * step,
        QuLetter: letters[position]!,
      }),
    )
  return { places: used.flatMap(placeOn), left }
}
