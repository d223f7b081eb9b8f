import { numQualifiedByPhase } from './phases'

/** A round with which brackets may start, and how many archers or teams that takes. */
export interface BracketSize {
  phase: number
  qualified: number
}

type Kind = 'individual' | 'team' | 'french'

/** Whom each size is for; some are those of the French federation's rules alone. */
const SIZES: readonly [phase: number, ...kinds: Kind[]][] = [
  [0, 'individual', 'team'],
  [1, 'individual', 'team'],
  [2, 'individual', 'team'],
  [4, 'individual', 'team'],
  [7, 'french'],
  [8, 'individual', 'team'],
  [12, 'team'],
  [14, 'french'],
  [16, 'individual', 'team'],
  [24, 'individual'],
  [32, 'individual'],
  [48, 'individual'],
  [64, 'individual'],
]

/** In these, nobody skips a round unless archers are missing. */
const PLAIN = [1, 2, 4, 8, 16, 32, 64]

/** The sizes that an event can choose from, no bracket among them. */
export function bracketSizes(locRule: string, team: boolean): BracketSize[] {
  const offered: Kind[] = team
    ? ['team']
    : ['individual', ...(locRule.toUpperCase() === 'FR' ? ['french' as const] : [])]
  return SIZES.filter(([, ...kinds]) => kinds.some((kind) => offered.includes(kind))).map(([phase]) => ({
    phase,
    qualified: numQualifiedByPhase(phase),
  }))
}

/** The smallest bracket that takes all who are ranked, else the largest there is; nothing below two. */
export function suggestedSize(ranked: number, team: boolean): BracketSize | undefined {
  if (ranked < 2) return undefined
  const sizes = bracketSizes('', team).filter(({ phase }) => PLAIN.includes(phase))
  return sizes.find(({ qualified }) => qualified >= ranked) ?? sizes.at(-1)
}
