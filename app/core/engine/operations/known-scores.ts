import { codedError } from '../../errors'
import { whole } from './fields'

/** What an operation `takes` whose user is asked before distances get shorter, or fewer, than archers have shot. */
export const SHOT = whole({
  description:
    'How many archers are known to have shot there already. Where there are more: 409 `ALREADY_SHOT`, with `stored.shot`',
})

/** What such an operation is sent, beside the change itself. */
export interface KnownScores {
  shot?: number
}

/** Refuses to shorten what more archers have shot than whoever asks has heard of; who says nothing is not asked. */
export function requireKnownScores(shot: number, known: number | undefined) {
  if (known === undefined || shot <= known) return
  throw codedError('ALREADY_SHOT', 'errors.ALREADY_SHOT', { status: 409, stored: { shot } })
}
