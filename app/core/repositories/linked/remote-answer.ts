import { codedError } from '../../errors'
import type { RemoteAnswer } from '../../platform/desktop-api'

/** What the host answered, out of the envelope in which a refusal keeps all that is said of it. */
export async function dataOf<Data>(asked: Promise<RemoteAnswer<Data>>): Promise<Data> {
  const answer = await asked
  if (answer.ok) return answer.data
  const { ok, code, message, ...fields } = answer
  throw codedError(code, message || 'Marwen web error.', fields)
}
