import type { Database } from '../../db/database'
import type { RowValues } from '../../db/statements'
import { isCoded } from '../../errors'
import { recordOf } from '../../records'
import { loadState } from '../finals/bracket-state'
import type { MatchEntry } from '../finals/match-entry'
import { handedOver } from '../finals/shown-brackets'
import type { Api } from '../operations/domains'
import { stores } from '../operations/stores'
import { subOf, teamOf } from '../ranking/team-key'
import { isOfData, isOfMatch, isTold } from './answers'
import { type Call, operationOf } from './journal'
import { createLinksStore } from './links.store'
import { archersNamed, teamNamed } from './named'
import { pairsFor } from './pairs.store'
import { subjectOf } from './read-subject'
import { createRefusalsStore } from './refusals.store'
import { type RefusedChange, refusalOf, type Seen } from './refused-changes'
import { registeredAnew } from './registered-anew'
import type { Subject } from './subject'

/** What the clocks of the web showed when it handed out its copy; an older one does not say. */
export type Clocks = Partial<Record<NonNullable<Subject['stamp']>['clock'], string>>

type Functions = Record<string, (...args: readonly unknown[]) => Promise<unknown>>

/** Does something in a database, and takes it back. */
export async function withoutTrace<Result>(db: Database, work: (db: Database) => Promise<Result>): Promise<Result> {
  const done: Result[] = []
  const taken = new Error('Taken back')
  await db
    .exclusive(async (db) => {
      done.push(await work(db))
      throw taken
    })
    .catch((error) => {
      if (error !== taken) throw error
    })
  return done.at(-1)!
}

/** Makes a change in a database. */
const make = (db: Database, { domain, name, args }: Call) =>
  (stores[domain as keyof Api](db) as unknown as Functions)[name]!(...args)

/**
 * Makes the facts here anew that wait for an update of the web: its copy, which has taken the place of the one here, lacks
 * them.
 */
export async function noteAgain(db: Database, tournamentId: number) {
  for (const call of await createLinksStore(db).facts(tournamentId)) {
    const { was, ...fact } = recordOf(call.args.at(-1))
    // Whoever it is about may be gone.
    await db.exclusive((db) => make(db, { ...call, args: [...call.args.slice(0, -1), fact] })).catch(() => {})
  }
}

/** Why a change would fail in a database; nothing where it would pass. */
const failureOf = (db: Database, call: Call): Promise<unknown> =>
  withoutTrace(db, (db) => make(db, call)).then(
    () => undefined,
    (error) => error,
  )

const millisecondsOf = (time = '') => Date.parse(`${time.replace(' ', 'T')}Z`)

/** When something was stored on the web, as this computer's clock had it then. */
function momentOf(stamp: Subject['stamp'], clocks: Clocks): string | undefined {
  const age = stamp ? millisecondsOf(clocks[stamp.clock]) - millisecondsOf(stamp.time) : Number.NaN
  return age >= 0 ? new Date(Date.now() - age).toISOString() : undefined
}

const PLACE = ['QuSession', 'QuTarget', 'QuLetter']

/**
 * Whether a score is all that differs of an archer: whoever was moved, or has shot another distance since, has a newer
 * stamp, too.
 */
function isScoreAlone(here: RowValues = {}, there: RowValues = {}) {
  const distances = Object.keys(there).filter((column) => /^QuD\d(Score|Arrowstring)$/.test(column))
  const differing = [...PLACE, ...distances].filter((column) => here[column] !== there[column])
  return (
    new Set(differing.map((column) => column.slice(0, 4))).size <= 1 && !differing.some((one) => PLACE.includes(one))
  )
}

/** Who would take over which later matches of the web if a result of this computer came into its bracket. */
async function handOvers(db: Database, call: Call): Promise<string[]> {
  if (!isOfMatch(call)) return []
  const [tournamentId, code, matchNo, entry] = call.args as [number, string, number, MatchEntry]
  const isTeam = call.domain === 'teamBrackets'
  const { state } = await loadState(db, tournamentId, isTeam, code)
  const named = async (id: number) =>
    (isTeam ? await teamNamed(db, teamOf(id), subOf(id)) : await archersNamed(db, [id])).join()
  const texts = new Set<string>()
  for (const { leaves, comes } of handedOver(state, matchNo, entry)) {
    texts.add(`${await named(leaves)} → ${(await named(comes)) || '—'}`)
  }
  return [...texts]
}

/** What the web says by now to a change that it has refused, as far as its copy in this database can tell. */
async function askOne(db: Database, change: RefusedChange, clocks: Clocks): Promise<Seen> {
  const { here } = change
  const { unknown } = await pairsFor(db, change.args)
  const { who, values, stamp, archer } = await subjectOf(db, change)
  const [own] = here.archer?.Qualifications ?? []
  const at = !own || isScoreAlone(own, archer?.Qualifications?.[0]) ? momentOf(stamp, clocks) : undefined
  const gone = here.archer && !archer && !unknown.length ? Number(here.archer.Entries![0]!.EnId) : undefined
  const start = gone ? await registeredAnew(db, here.archer!) : undefined
  const canTell = isOfData(change.refusal) && !unknown.length && operationOf(change) !== undefined
  const error = canTell ? await failureOf(db, change) : undefined
  // A lock says nothing of what would come behind it.
  const refusal = error && !isCoded(error, 'LOCKED') ? refusalOf(error) : change.refusal
  const later = canTell && isTold({ ...change, refusal }) ? await handOvers(db, change) : []
  const shown = start ? { QuScore: start.QuScore } : values
  return { web: { who, values: shown, at, later }, gone, anew: start?.QuId, refusal, isFree: canTell && !error }
}

/** Asks the web's copy about each change that the web has refused. Call it in the transaction that holds the copy. */
export async function askAgain(db: Database, tournamentId: number, clocks: Clocks): Promise<ReadonlyMap<string, Seen>> {
  const seen = new Map<string, Seen>()
  for (const change of await createRefusalsStore(db).list(tournamentId)) {
    seen.set(change.key, await askOne(db, change, clocks))
  }
  return seen
}
