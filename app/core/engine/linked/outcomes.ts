import type { Database } from '../../db/database'
import { type Fields, isGroup, recordOf } from '../../records'
import { linkedChanges } from '../operations/linked'
import type { Args, Call } from './journal'
import type { Divided } from './linked-changes'

type Reading = (db: Database, ...args: Args) => Promise<Fields>

/** What is known of any change, without the types of its own arguments. */
interface Known {
  was?: Reading
  chosen?: Reading
  outcome?: Reading
  instead?(db: Database, ...args: Args): Promise<Call>
  settles?(...args: Args): Call
  divided?(sent: unknown, isKnown: (sent: unknown) => boolean): Divided<unknown>
  isOpenEnded?: true
}

const knownOf = ({ domain, name }: Call): Known =>
  (linkedChanges as Readonly<Record<string, Readonly<Record<string, Known>>>>)[domain]?.[name] ?? {}

/** Some calls can do without anything behind their path. */
function withSent<Given extends Call>(call: Given, sent: Fields): Given {
  if (!Object.keys(sent).length) return call
  const last = call.args.at(-1)
  return { ...call, args: isGroup(last) ? [...call.args.slice(0, -1), { ...last, ...sent }] : [...call.args, sent] }
}

/** The changes whose earlier values it settles: itself, and the same typed another way. */
export function settledBy(call: Call): Call[] {
  const other = knownOf(call).settles?.(...call.args)
  return other ? [call, other] : [call]
}

/** Whether nothing that an older web does has to wait for it. */
export const isApart = (call: Call) => knownOf(call).divided !== undefined

/** What an older web takes of a call by now, and what waits for its update. */
export function divide<Given extends Call>(call: Given, isKnown: (sent: unknown) => boolean): Divided<Given> {
  const sent = call.args.at(-1)
  const parts = knownOf(call).divided?.(sent, isKnown) ?? (isKnown(sent) ? {} : { overlooked: sent })
  if (!parts.overlooked) return { known: call }
  const withPart = (part: unknown) => (part ? { ...call, args: [...call.args.slice(0, -1), part] } : undefined)
  return { known: withPart(parts.known), overlooked: withPart(parts.overlooked) }
}

/** Whether it may come to something else on the web than here. */
export function isOpenEnded(call: Call): boolean {
  const { outcome, instead, isOpenEnded = false } = knownOf(call)
  return Boolean(outcome ?? instead) || isOpenEnded
}

/** The call with what stands there before it is made, and with what it would choose by itself. */
export async function settleBefore<Given extends Call>(db: Database, call: Given): Promise<Given> {
  const { was, chosen } = knownOf(call)
  const isSeen = Boolean(recordOf(call.args.at(-1)).was)
  return withSent(call, {
    ...(was && !isSeen && { was: await was(db, ...call.args) }),
    ...(await chosen?.(db, ...call.args)),
  })
}

/** The call as the web gets it, once it is made here. */
export async function settleAfter(db: Database, call: Call): Promise<Call> {
  const { outcome, instead } = knownOf(call)
  return instead ? instead(db, ...call.args) : withSent(call, (await outcome?.(db, ...call.args)) ?? {})
}
