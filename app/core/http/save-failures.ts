import { codedError, isCoded } from '../errors'
import { recordOf } from '../records'
import { isUnanswered } from './http-client'

/** These refusals pass by themselves, and nothing was changed. */
const PASSING = ['AUTH_REQUIRED', 'BUSY']
const UNANSWERED = ['ANSWER_LOST', 'HOST_GONE']
/** What stands in front of a server answers these in its place. */
const GATEWAY = [502, 503, 504, 511]

export const isPassing = (error: unknown) => isCoded(error) && PASSING.includes(error.code)

/** Whether nobody can tell what became of a request. */
export function isLost(error: unknown): boolean {
  const { code, reason, status } = recordOf(error)
  if (isUnanswered(error) || reason === 'databaseLost') return true
  return UNANSWERED.includes(code as string) || (code === undefined && GATEWAY.includes(status as number))
}

export const answerLost = () => codedError('ANSWER_LOST', 'errors.answerLost')

/** What stands in the store, where a change was refused because of it. */
export const storedInstead = (error: unknown) => (isCoded(error) ? error.stored : undefined)
