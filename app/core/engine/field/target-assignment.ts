import { groupBy, inSlices } from '../../collections'
import { hashOf } from '../../hash'
import { type Candidate, categoryOf, type Field, fieldsOf, shootingOf } from './assignment-groups'
import { type AssignmentMode, type AssignmentOptions, DEFAULT_OPTIONS, letterOrderOf } from './assignment-options'
import type { StoredPlace } from './moves'
import { compare } from './order'
import { type FilledTarget, fillTargets, joinFreePlaces } from './target-filling'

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

/** The targets that there are, and whoever finds no place on them. */
interface Fitted {
  used: FilledTarget[]
  left: Candidate[]
}
type Fill = (options: AssignmentOptions) => FilledTarget[]

function fitOnButts(fill: Fill, options: AssignmentOptions, room: number): Fitted {
  const targets = fill(options)
  return { used: targets.slice(0, room), left: targets.slice(room).flat() }
}

/**
 * On a course, a place for everybody comes before the parting of clubs, and before targets for each peg alone: the
 * smallest groups join others.
 */
function fitOnCourse(fill: Fill, options: AssignmentOptions, room: number): Fitted {
  const relaxed = { ...options, clubConstraint: 'relaxed' as const }
  let targets: FilledTarget[] = []
  for (const rules of [options, relaxed, { ...relaxed, isSpread: false }]) {
    targets = fill(rules)
    if (targets.length <= room) return { used: targets, left: [] }
  }
  const parted = new Set(targets.toSorted((one, other) => other.length - one.length).slice(room))
  const used = targets.filter((target) => !parted.has(target))
  const isAlike = (one: Candidate, other: Candidate) => shootingOf(one) === shootingOf(other)
  return { used, left: joinFreePlaces(used, [...parted].flat(), options, [isAlike, () => true]) }
}

/**
 * Places archers anew, whatever stands where: whoever shoots at another distance or a face that cannot share a butt
 * gets another target. Where the targets run out, the rest is `left` without a place.
 */
export function assignTargets(archers: readonly Candidate[], given: Partial<AssignmentOptions>) {
  const options = { ...DEFAULT_OPTIONS, ...given }
  const { mode, totalTargets, firstTarget, patrolGap, isSpread } = options
  const letters = letterOrderOf(options)
  const step = patrolGap ? 2 : 1
  const fill: Fill = (options) => fieldsOf(archers, options).flatMap((field) => STRATEGIES[mode](field, options))
  const room = totalTargets ? Math.ceil(totalTargets / step) : Number.POSITIVE_INFINITY
  const { used, left } = (isSpread ? fitOnCourse : fitOnButts)(fill, options, room)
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
