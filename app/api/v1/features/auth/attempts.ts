import { codedError } from '../../../../core/errors'

const SECOND = 1000
/** After this time without a failure, those before it are forgotten. */
const MEMORY = 15 * 60 * SECOND
/** How many attempts at one address may wait for each other, on one account and on all. Volunteers may share it. */
const QUEUES = { account: 20, address: 100 }

interface Limits {
  /** Failures that cost nothing: people mistype, and the phones of a hall share one address. */
  free: number
  longest: number
}
const ACCOUNT: Limits = { free: 5, longest: 10 * SECOND }
const ADDRESS: Limits = { free: 10, longest: 3 * SECOND }

/** The failures of each account or address, the one that has been quiet for longest first. */
function createFailures({ free, longest }: Limits) {
  const failures = new Map<string, { count: number; last: number }>()

  function countOf(key: string) {
    for (const [old, { last }] of failures) {
      if (last > Date.now() - MEMORY) break
      failures.delete(old)
    }
    return failures.get(key)?.count ?? 0
  }

  return {
    delay(key: string) {
      const count = countOf(key)
      return count < free ? 0 : Math.min(SECOND * 2 ** (count - free), longest)
    },
    add(key: string) {
      const count = countOf(key) + 1
      failures.delete(key)
      failures.set(key, { count, last: Date.now() })
    },
    forget: (key: string) => failures.delete(key),
  }
}

/** The IPv6 addresses of one site share their first half. */
const siteOf = (address: string) => address.split(':').slice(0, 4).join(':')

const wait = (milliseconds: number) => new Promise((resolve) => setTimeout(resolve, milliseconds))

/** Slows down whoever guesses passwords, and locks nobody out. */
export function createAttempts() {
  const byAccount = createFailures(ACCOUNT)
  const byAddress = createFailures(ADDRESS)
  const queues = new Map<string, { length: number; last: Promise<unknown> }>()

  /** Guesses sent together take their turns. */
  async function inTurn<T>(key: string, longest: number, work: () => Promise<T>): Promise<T> {
    const queue = queues.get(key) ?? { length: 0, last: Promise.resolve() }
    if (queue.length === longest) {
      throw codedError('TOO_MANY_ATTEMPTS', 'Too many attempts at once. Try again in a moment.', { status: 429 })
    }
    queues.set(key, queue)
    queue.length++
    const turn = queue.last.then(work)
    queue.last = turn.catch(() => {})
    try {
      return await turn
    } finally {
      if (--queue.length === 0) queues.delete(key)
    }
  }

  /** Runs a check that answers nothing when it fails, after the delay that earlier failures have earned. */
  return <T>(account: string, address: string, check: () => Promise<T | undefined>) => {
    const site = siteOf(address)
    return inTurn(JSON.stringify([account, site]), QUEUES.account, async () => {
      await wait(Math.max(byAccount.delay(account), byAddress.delay(site)))
      // Each check keeps a processor busy, which others need meanwhile.
      const result = await inTurn(site, QUEUES.address, check)
      if (result === undefined) {
        byAccount.add(account)
        byAddress.add(site)
      } else byAccount.forget(account)
      return result
    })
  }
}

/** One for the whole process: whoever guesses gains nothing by another route or another tenant. */
export const limitAttempts = createAttempts()
