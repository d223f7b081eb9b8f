import type { Database } from '../../core/db/database'

interface Hold {
  db: Database
  commit(): void
  rollback(reason?: Error): void
  /** Settles once the database has written or undone the transaction. */
  ended: Promise<void>
}

const SILENCE_MILLISECONDS = 10_000

/**
 * The transactions that one page holds open. Nobody else reaches the database meanwhile, so they are undone when the
 * page leaves or falls silent.
 */
export function createHolds(database: Database, gone: AbortSignal) {
  const holds = new Map<number, Hold>()
  let lastId = 0
  let timer: NodeJS.Timeout | undefined

  const undoAll = (reason: string) => {
    for (const { rollback } of holds.values()) rollback(new Error(reason))
    holds.clear()
  }
  const awaitNews = () => {
    clearTimeout(timer)
    if (holds.size) timer = setTimeout(undoAll, SILENCE_MILLISECONDS, 'The page fell silent within a transaction')
  }
  gone.addEventListener('abort', () => undoAll('The page has left'))

  function find(id: number) {
    const hold = holds.get(id)
    if (!hold) throw new Error('errors.undone')
    return hold
  }

  /** Runs a call within the transaction that it names, or on its own. */
  async function within<T>(id: number | undefined, call: (db: Database) => Promise<T>): Promise<T> {
    if (!id) return call(database)
    const { db } = find(id)
    clearTimeout(timer)
    return call(db).finally(awaitNews)
  }

  function begin(outer?: number) {
    return new Promise<number>((resolve, reject) => {
      const id = ++lastId
      const ended = within(outer, (db) =>
        db.exclusive(
          (inner) =>
            new Promise<void>((commit, rollback) => {
              if (gone.aborted) return rollback()
              holds.set(id, { db: inner, commit, rollback, ended })
              awaitNews()
              resolve(id)
            }),
        ),
      )
      ended.catch(reject)
    })
  }

  async function end(id: number, how: 'commit' | 'rollback') {
    const hold = find(id)
    holds.delete(id)
    hold[how]()
    awaitNews()
    await (how === 'commit' ? hold.ended : hold.ended.catch(() => {}))
  }

  return {
    within,
    begin,
    commit: (id: number) => end(id, 'commit'),
    rollback: (id: number) => end(id, 'rollback'),
  }
}
