import type { Database } from '../../db/database'
import { isGroup } from '../../records'
import type { RaceId } from '../run-archery/race-rows'
import type { Call } from './journal'

// What some changes come to depends on what stands there, and the web may hold something else by then. They go there
// with what they came to here: a score that is corrected on the web would seed a bracket otherwise that is shot already.

export type Settle = (db: Database, call: Call) => Promise<Call>

/** Some calls can do without anything behind their path. */
export const withSent = ({ args, ...call }: Call, sent: object): Call => ({
  ...call,
  args: isGroup(args.at(-1)) ? [...args.slice(0, -1), { ...(args.at(-1) as object), ...sent }] : [...args, sent],
})

/** By domain and name. */
export type Settling = Readonly<Record<string, Readonly<Record<string, Settle>>>>

export const foundIn = (settling: Settling, { domain, name }: Call) => settling[domain]?.[name]

export const raceOf = ({ args: [tournamentId, team, event, phase] }: Call): RaceId => ({
  ...{ tournamentId: Number(tournamentId), team: Number(team), event: String(event), phase: Number(phase) },
})
