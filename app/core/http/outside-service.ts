import { codedError } from '../errors'
import { recordOf } from '../records'

/** The answer of a service on the internet: nothing where it is no JSON, as from a network that wants a sign-in. */
interface OutsideAnswer {
  ok: boolean
  status: number
  body: unknown
}

interface Asked {
  method?: string
  headers?: Record<string, string>
  sent?: object
  /** How long its user waits for the answer. */
  milliseconds?: number
  /** What he is told when nobody answers. */
  unreachable: string
}

function jsonIn(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return null
  }
}

/** Asks a service outside this installation. A code in its address or headers reaches no message. */
export async function askOutside(address: string, { headers, sent, milliseconds, unreachable, ...asked }: Asked) {
  const posted = sent && { method: 'POST', body: JSON.stringify(sent) }
  const response = await fetch(address, {
    ...posted,
    ...asked,
    headers: { Accept: 'application/json', ...headers, ...(sent && { 'Content-Type': 'application/json' }) },
    ...(milliseconds && { signal: AbortSignal.timeout(milliseconds) }),
  }).catch(() => {
    throw codedError('unreachable', unreachable)
  })
  const text = await response.text().catch(() => '')
  const body = jsonIn(text)
  // Another page in the service's place, such as that sign-in, has taken up no change.
  const isChange = sent !== undefined || asked.method !== undefined
  if (response.ok && isChange && text.trim() && body === null) throw codedError('unreachable', unreachable)
  return { ok: response.ok && recordOf(body).ok !== false, status: response.status, body } satisfies OutsideAnswer
}
