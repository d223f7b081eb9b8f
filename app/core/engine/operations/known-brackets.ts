import { codedError } from '../../errors'
import { texts } from './fields'

/** What an operation `takes` whose user is asked before his change costs brackets that are drawn. */
export const TAKEN_BACK = texts({
  description:
    'The names of the drawn brackets that whoever asks gives up with this change. Where it takes others back: 409 `BRACKETS_TAKEN_BACK`, with all of them as `stored.takenBack`',
})

/** What such an operation is sent, beside the change itself. */
export interface KnownBrackets {
  takenBack?: readonly string[]
}

/** Refuses to take back other brackets than whoever asks has heard of; who says nothing is not asked. */
export function requireKnownBrackets(takenBack: readonly string[], known: readonly string[] | undefined) {
  if (!known || takenBack.every((name) => known.includes(name))) return
  throw codedError('BRACKETS_TAKEN_BACK', 'errors.BRACKETS_TAKEN_BACK', { status: 409, stored: { takenBack } })
}
