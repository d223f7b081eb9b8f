import type { Database } from '../db/database'
import { LOCK_BITS } from '../engine/locks/locks'
import { assertUnlocked } from '../engine/locks/locks.store'
import { isCoded } from '../errors'
import { sendPageEvent } from '../page-events'
import type { Repositories } from './contracts'

/** What a guarded write takes first: its competition's id, or a record that holds it. */
type Subject = number | { tournamentId: number }

type Write = (subject: Subject, ...rest: unknown[]) => unknown

const { tournamentData } = LOCK_BITS

/** The bits that each write of the desktop needs open; the web has such a table of its requests. */
export const LOCKED_METHODS: Partial<Record<string, Record<string, number>>> = {
  session: {
    replaceTournamentSessions: tournamentData,
    saveSessionLayout: tournamentData,
    saveSessionFop: tournamentData,
  },
  tournament: {
    updateTournament: tournamentData,
    deleteTournament: tournamentData,
  },
} satisfies { [Name in keyof Repositories]?: { [Method in keyof Repositories[Name]]?: number } }

const tournamentOf = (subject: Subject) => (typeof subject === 'object' ? subject.tournamentId : subject)

function announceLock(error: unknown): never {
  if (isCoded(error, 'LOCKED')) sendPageEvent('mw:lock-refused', { bit: error.lockBit })
  throw error
}

/** The repository, refusing its writes on what is locked of a competition. */
export function guardRepository<Name extends keyof Repositories>(
  name: Name,
  repository: Repositories[Name],
  db: Database,
): Repositories[Name] {
  const guarded = Object.entries(LOCKED_METHODS[name] ?? {}).map(([method, bits]) => {
    const write = repository[method as keyof Repositories[Name]] as Write
    return [
      method,
      async (subject: Subject, ...rest: unknown[]) => {
        await assertUnlocked(db, tournamentOf(subject), bits).catch(announceLock)
        return write(subject, ...rest)
      },
    ]
  })
  return { ...repository, ...Object.fromEntries(guarded) }
}
