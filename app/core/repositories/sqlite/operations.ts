import type { Database } from '../../db/database'
import { assertUnlocked } from '../../engine/locks/locks.store'
import { readArguments, splitArguments } from '../../engine/operations/arguments'
import { locksOf, type Operation } from '../../engine/operations/declare'
import { type Api, operations } from '../../engine/operations/domains'
import { competitionsIn, namesCompetitions } from '../../engine/operations/subjects'
import { isCoded } from '../../errors'
import { once } from '../../once'
import { sendPageEvent } from '../../page-events'
import { recordOf } from '../../records'

function announceLock(error: unknown): never {
  if (isCoded(error, 'LOCKED')) sendPageEvent('mw:lock-refused', { bit: error.lockBit })
  throw error
}

/** Refuses a write on what is locked of the competitions that it names, as the web's server does. */
async function guardLocks(db: Database, operation: Operation, params: unknown, sent: unknown) {
  const bits = locksOf(operation, recordOf(sent))
  if (!bits || !namesCompetitions(operation)) return
  for (const tournamentId of await competitionsIn(db, params, sent)) {
    await assertUnlocked(db, tournamentId, bits).catch(announceLock)
  }
}

type Answer = (...args: unknown[]) => unknown

/** All but home's wait for no first screen. */
export const loadAllStores = () => import('../../engine/operations/stores')

/** The functions of a domain over the local database, checked as those of the web are. Its store opens when first asked. */
export function createStoreTwin<Domain extends keyof Api>(
  db: Database,
  domain: Domain,
  open: () => Promise<unknown> = async () => (await loadAllStores()).stores[domain](db),
): Api[Domain] {
  const openOnce = once(open as () => Promise<Record<string, Answer>>)
  const twins = Object.entries<Operation>(operations[domain]).map(([name, operation]) => [
    name,
    async (...args: unknown[]) => {
      const { params, sent } = splitArguments(operation, args)
      const read = readArguments(operation, params, sent)
      await guardLocks(db, operation, params, sent)
      return (await openOnce())[name]!(...read)
    },
  ])
  return Object.fromEntries(twins)
}
