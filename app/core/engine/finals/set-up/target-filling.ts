import { opposite, slotsOf } from '../bracket'

/** How the matches of a round stand on the targets. */
export interface TargetLayout {
  /** Whether both opponents shoot on one target. */
  twoPerTarget: boolean
  /** Whether two matches share a target, or a pair of targets. */
  twoMatches: boolean
  /** Then, the places that they take. */
  waves?: 'AB' | 'CD' | 'ABCD'
}

/** Where one side of a match shoots. */
export interface Placement {
  matchNo: number
  /** Four digits; empty for none. */
  target: string
  letter: string
}

const TARGET_PADDING = 4

/** A target as it is stored: "0012"; empty where there is none. */
export function padTarget(target: unknown): string {
  const text = String(target ?? '').trim()
  const number = /^\d+$/.test(text) ? Number(text) : 0
  return number > 0 && number < 10 ** TARGET_PADDING ? String(number).padStart(TARGET_PADDING, '0') : ''
}

type TargetInput =
  | { mode: 'clear' }
  | { mode: 'one' | 'skipByes'; start: number }
  /** `gap` targets stay free after every two. */
  | { mode: 'fill'; start: number; gap: number }

/** What was typed as a target: "12", "12+", "12*" or "12-"; nothing where it is none of these. */
export function parseTargetInput(text: string): TargetInput | undefined {
  const typed = text.trim()
  if (typed === '' || typed === '0') return { mode: 'clear' }
  const [, digits, sign] = /^(\d{1,3})\s*(\+|-|\*+)?$/.exec(typed) ?? []
  if (!digits) return undefined
  const start = Number(digits)
  if (!sign) return { mode: 'one', start }
  return sign === '-' ? { mode: 'skipByes', start } : { mode: 'fill', start, gap: sign === '+' ? 0 : sign.length }
}

/** How many targets after the first, and on which place, the box with this position in the filling shoots. */
function placeOf(position: number, gap: number, { twoPerTarget, twoMatches, waves = 'AB' }: TargetLayout) {
  if (twoPerTarget) {
    const letters = twoMatches ? waves : 'AB'
    const target = Math.floor(position / letters.length)
    return { offset: target + gap * Math.floor(target / 2), letter: letters[position % letters.length]! }
  }
  // The second of two matches shoots behind the first, on the same two targets.
  if (twoMatches && waves === 'ABCD') {
    const pair = Math.floor(position / 4)
    return { offset: pair * (2 + gap) + (position % 2), letter: position % 4 < 2 ? 'A' : 'C' }
  }
  return { offset: position + gap * Math.floor(position / 2), letter: twoMatches ? waves[0]! : '' }
}

interface Filling {
  phase: number
  /** The side whose box was typed in. */
  matchNo: number
  input: string
  layout: TargetLayout
  /** The empty sides of matches that are byes. */
  byes?: ReadonlySet<number>
}

/** Where the sides of a round shoot after something was typed for one of them; nothing where it is not understood. */
export function fillTargets({ phase, matchNo, input, layout, byes = new Set() }: Filling): Placement[] | undefined {
  const typed = parseTargetInput(input)
  if (!typed) return undefined
  const empty = (matchNo: number): Placement => ({ matchNo, target: '', letter: '' })
  if (typed.mode === 'clear') return [empty(matchNo)]

  const { start } = typed
  if (typed.mode === 'one') {
    // The box takes its own place of a match that begins on the target.
    const { letter } = placeOf(layout.twoPerTarget ? matchNo % 2 : 0, 0, layout)
    return [{ matchNo, target: padTarget(start), letter }]
  }

  const skipsByes = typed.mode === 'skipByes'
  const first = skipsByes ? matchNo - (matchNo % 2) : matchNo
  const gap = typed.mode === 'fill' ? typed.gap : 0
  let position = 0
  return slotsOf(phase)
    .filter((slot) => slot >= first)
    .map((slot) => {
      if (skipsByes && (byes.has(slot) || byes.has(opposite(slot)))) return empty(slot)
      const { offset, letter } = placeOf(position++, gap, layout)
      return { matchNo: slot, target: padTarget(start + offset), letter }
    })
}
