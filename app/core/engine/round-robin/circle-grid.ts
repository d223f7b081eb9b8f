/** One side of a pairing: 2m and 2m + 1 are the two sides of a round's match m. */
export interface GridRow {
  round: number
  /** A place in the group, from 1. */
  item: number
  matchno: number
}

const matchesPerRound = (groupSize: number) => Math.ceil(Math.max(2, groupSize) / 2)

export const roundsPerLeg = (groupSize: number) => 2 * matchesPerRound(groupSize) - 1

/**
 * Lets everybody of a group meet everybody, and a second time with the sides swapped where there are two legs. Item 1
 * stays in its place while the others move round a circle; in an odd group, whoever meets the item too many rests.
 */
export function circleGrid(groupSize: number, legs = 1): GridRow[] {
  const matches = matchesPerRound(groupSize)
  const rounds = roundsPerLeg(groupSize)
  const circle = Array.from({ length: rounds }, (_, index) => index + 2)
  const pairings = Array.from({ length: rounds }, (_, turn) => {
    const lineUp = [1, ...circle.slice(rounds - turn), ...circle.slice(0, rounds - turn)]
    return Array.from({ length: matches }, (_, match) => [lineUp[match]!, lineUp.at(-1 - match)!] as const)
  })
  const leg = (firstRound: number, isSwapped: boolean) =>
    pairings.flatMap((matches, index) =>
      matches.flatMap((sides, match) =>
        (isSwapped ? sides.toReversed() : sides).map((item, side) => ({
          round: firstRound + index,
          item,
          matchno: 2 * match + side,
        })),
      ),
    )
  return [...leg(1, false), ...(legs === 2 ? leg(1 + rounds, true) : [])]
}
