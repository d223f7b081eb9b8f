import { groupBy } from '../../collections'
import type { Candidate } from './assignment-groups'
import type { AssignmentOptions } from './assignment-options'

/** The archers of one target, in the order in which they take its letters. */
export type FilledTarget = Candidate[]

const MOST_OF_A_CLUB = 2

/** Whether an archer may join a target: there is room, and not too many of his club. */
function fits(target: FilledTarget, archer: Candidate, { maxArchersPerTarget, clubConstraint }: AssignmentOptions) {
  if (target.length >= maxArchersPerTarget) return false
  const { club } = archer
  if (!club || clubConstraint === 'relaxed') return true
  return target.filter((other) => other.club === club).length < MOST_OF_A_CLUB
}

/** How many targets so many archers take. */
function countTargets(archers: readonly Candidate[], options: AssignmentOptions): number {
  const { maxArchersPerTarget, clubConstraint, targetDensity, totalTargets, isSpread } = options
  const clubs = groupBy(archers, ({ club }) => club)
  // All of these targets are used then, so that archers without a club must not count as one.
  if (isSpread) clubs.delete('')
  const largestClub = Math.max(0, ...Array.from(clubs.values(), ({ length }) => length))
  const fewest = Math.max(
    Math.ceil(archers.length / maxArchersPerTarget),
    clubConstraint === 'strict' ? Math.ceil(largestClub / MOST_OF_A_CLUB) : 0,
  )
  const inPairs = Math.ceil(archers.length / 2)
  return targetDensity === 'minimize' ? fewest : Math.max(fewest, Math.min(inPairs, totalTargets || inPairs))
}

/** Of the targets that take somebody, the fullest, or the emptiest; of equal ones, the first. */
function chooseTarget(targets: readonly FilledTarget[], isSpread: boolean, takes: (target: FilledTarget) => boolean) {
  let chosen: FilledTarget | undefined
  for (const target of targets) {
    const isBetter = !chosen || (isSpread ? target.length < chosen.length : target.length > chosen.length)
    if (isBetter && takes(target)) chosen = target
  }
  return chosen
}

/** Nobody shoots alone where another target can take him, or spare somebody. */
function joinLoneArchers(targets: readonly FilledTarget[], options: AssignmentOptions) {
  for (const target of targets) {
    const [archer] = target
    if (target.length !== 1 || !archer) continue
    const others = targets.filter((other) => other !== target && other.length)
    const receiver = others.find((other) => fits(other, archer, options))
    if (receiver) {
      receiver.push(archer)
      target.pop()
      continue
    }
    const donor = others.find(({ length }) => length > 2)
    const position = donor?.findIndex((other) => fits(target, other, options)) ?? -1
    if (position >= 0) target.push(...donor!.splice(position, 1))
  }
}

/**
 * Gives archers who are left the places that are still free, beside those whom they may join at best. Answers who finds
 * none.
 */
export function joinFreePlaces(
  targets: readonly FilledTarget[],
  left: readonly Candidate[],
  options: AssignmentOptions,
  mayJoin: readonly ((one: Candidate, other: Candidate) => boolean)[],
): Candidate[] {
  return left.filter((archer) => {
    const rules = mayJoin.flatMap((mayJoin) =>
      [options, { ...options, clubConstraint: 'relaxed' as const }].map(
        (rule) => (target: FilledTarget) =>
          fits(target, archer, rule) && target.every((other) => mayJoin(archer, other)),
      ),
    )
    const takes = rules.find((rule) => targets.some(rule))
    if (!takes) return true
    chooseTarget(targets, true, takes)!.push(archer)
    return false
  })
}

interface Filling {
  /** Puts each archer on the emptiest target, not on the fullest. */
  isSpread?: boolean
  /** The rule by which archers join a target, where it is not that by which the targets are counted. */
  clubConstraint?: AssignmentOptions['clubConstraint']
}

/** Puts archers on as many targets as they take, one after the other in the order given. */
export function fillTargets(
  archers: readonly Candidate[],
  options: AssignmentOptions,
  { isSpread = options.isSpread, clubConstraint = options.clubConstraint }: Filling = {},
): FilledTarget[] {
  const rule = { ...options, clubConstraint }
  const targets = Array.from({ length: countTargets(archers, options) }, (): FilledTarget => [])
  for (const archer of archers) {
    const target =
      chooseTarget(targets, isSpread, (target) => fits(target, archer, rule)) ??
      chooseTarget(targets, isSpread, ({ length }) => length < options.maxArchersPerTarget)
    target!.push(archer)
  }
  const filled = targets.filter(({ length }) => length)
  joinLoneArchers(filled, rule)
  return filled.filter(({ length }) => length)
}
