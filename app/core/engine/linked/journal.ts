import type { MwSyncJournalRow } from '../../db/schema'
import { deleteRows } from '../../db/statements'
import { parseRecord } from '../../records'
import type { Operation } from '../operations/declare'
import { type Api, operations } from '../operations/domains'

export type Args = readonly unknown[]

/** A call of a declared operation. */
export interface Call {
  domain: string
  name: string
  args: Args
}

type ArgsOf<Domain extends keyof Api, Name extends keyof Api[Domain]> = Api[Domain][Name] extends (
  ...args: infer Args
) => unknown
  ? Args
  : never

/** A call as the operation takes it. */
export const callOf = <Domain extends keyof Api, Name extends keyof Api[Domain] & string>(
  domain: Domain,
  name: Name,
  ...args: ArgsOf<Domain, Name>
) => ({ domain, name, args })

export const isCallOf = <Domain extends keyof Api>(call: Call, domain: Domain, name: keyof Api[Domain] & string) =>
  call.domain === domain && call.name === name

/** Nothing where another version has made the call, and this one cannot. */
export const operationOf = ({ domain, name }: Pick<Call, 'domain' | 'name'>): Operation | undefined =>
  (operations as Readonly<Record<string, Readonly<Record<string, Operation>>>>)[domain]?.[name]

/** A change that waits to be sent to the web. */
export interface JournalEntry extends Call {
  id: number
  /** The login of who made the change; empty where nobody was signed in. */
  user: string
  createdAt: string
  /** The web may have it already. */
  wasSent: boolean
  /** The provisional ids that it gave here, by their place in its answer. */
  created: Record<string, number>
}

export const now = () => new Date().toISOString()

/** What is left out stays left out: a null would take a typed value back. */
export function textOf(args: Args) {
  const given = [...args]
  while (given.length && given.at(-1) === undefined) given.pop()
  return JSON.stringify(given)
}

export const entryOf = ({ Id, Repository, Method, Args, UserName, CreatedAt, SentAt, Created }: MwSyncJournalRow) => ({
  id: Id,
  domain: Repository,
  name: Method,
  args: JSON.parse(Args) as Args,
  user: UserName,
  createdAt: CreatedAt,
  wasSent: Boolean(SentAt),
  created: parseRecord(Created) as Record<string, number>,
})

/** Forgets a change, and what was to be decided about it. */
export const removal = (id: number) => [
  deleteRows('MwSyncJournal', { Id: id }),
  deleteRows('MwSyncConflict', { RowKey: `${id}` }),
]
