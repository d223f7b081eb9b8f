import type { Database, Statement } from '../../db/database'
import type { MwSyncConflictRow, MwSyncJournalRow } from '../../db/schema'
import { deleteRows, insertRow, placeholders, updateRows } from '../../db/statements'
import { joinFields } from '../../records'
import { canJoin, concernSame, joinChanges, leaveStored, takeOver } from '../operations/changes'
import type { Operation } from '../operations/declare'
import { insisting } from './answers'
import { type Args, type Call, entryOf, type JournalEntry, now, operationOf, removal, textOf } from './journal'
import { settledBy } from './outcomes'
import { pairsFor } from './pairs.store'
import { renewProvisional } from './provisional-ids'
import type { Choice, Refusal, RefusedChange, Seen } from './refused-changes'
import type { Subject } from './subject'

/** What is kept of a refusal. */
type Kept = Pick<RefusedChange, 'refusal' | 'here' | 'sentFrom'> &
  Partial<Seen> & {
    /** What the change said before somebody has insisted on it. */
    made?: Args
    /** Whether it has gone to the web once more by itself. */
    isResumed?: boolean
    /** All that earlier versions have kept of its subject. */
    label?: string
  }

/** In place of a choice: the change is on its way to the web again. */
const SENT = 'sent'
/** Those that wait for a decision. */
export const ASIDE = `COALESCE(Choice, '') <> '${SENT}'`

/** Whether a later change stands for all that was typed. A second list of payments or archers replaces no other one. */
const isTypedAnew = ({ method, kept, keys }: Operation) => method !== 'POST' || kept === true || Boolean(keys?.length)

type Row = MwSyncConflictRow & MwSyncJournalRow

function changeOf(row: Row): RefusedChange {
  const { id, domain, name, args, user, createdAt, created } = entryOf(row)
  const { label = '', here = { who: label, values: {} }, made: _, isResumed: __, ...kept }: Kept = JSON.parse(row.Data)
  return {
    key: String(id),
    domain,
    name,
    args,
    user,
    createdAt,
    created,
    choice: row.Choice as Choice | null,
    here,
    ...kept,
  }
}

/** What still goes to the web once somebody has decided for what that has. */
function restOf({ refusal, gone, ...change }: RefusedChange): Args | undefined {
  const operation = operationOf(change)
  if (!operation || !refusal.stored || refusal.isOutdated || gone !== undefined) return
  return leaveStored(operation, change.args, refusal.stored)
}

/** What people decide by. */
const toldIn = ({ web, refusal, anew }: Kept) => JSON.stringify([web?.values, refusal, anew])

/** The changes that the web has refused, and what people decide about them. */
export function createRefusalsStore(db: Database) {
  const rowsOf = (tournamentId: number) =>
    db.query<Row>(
      `SELECT * FROM MwSyncConflict JOIN MwSyncJournal ON Id = RowKey WHERE RemoteToId = ? AND ${ASIDE} ORDER BY Id`,
      [tournamentId],
    )

  /** In their order, and with the web's ids: whoever was added here may have got his own since. */
  async function list(tournamentId: number): Promise<RefusedChange[]> {
    const changes = (await rowsOf(tournamentId)).map(changeOf)
    const named = changes.map(({ args }) => args)
    const { pairs } = await pairsFor(db, named)
    return changes.map((change) => ({ ...change, args: renewProvisional(change.args, pairs) }))
  }

  /** Those that concern the same as a later change, which stands for what was typed in them. */
  async function formerOf(tournamentId: number, later: Call): Promise<RefusedChange[]> {
    const operation = operationOf(later)
    if (!operation || !isTypedAnew(operation)) return []
    const { pairs } = await pairsFor(db, later.args)
    const meant = renewProvisional(later.args, pairs)
    return (await list(tournamentId)).filter(
      ({ domain, name, args, refusal }) =>
        domain === later.domain &&
        name === later.name &&
        !refusal.isOutdated &&
        concernSame(operation, args, meant) &&
        canJoin(operation, args, meant),
    )
  }

  return {
    list,

    /**
     * Lets a later change replace what was refused, in the fields that it has, and answers what it says then: what stood
     * there before both.
     */
    async supersede(tournamentId: number, later: Call & Partial<Pick<JournalEntry, 'id'>>): Promise<Args> {
      let { args } = later
      const statements: Statement[] = []
      for (const call of settledBy(later)) {
        for (const { key, args: former } of await formerOf(tournamentId, call)) {
          const Id = Number(key)
          // Somebody may have decided about an earlier change first.
          if (later.id !== undefined && later.id < Id) continue
          const rest = takeOver(operationOf(call)!, former, call === later ? args : call.args)
          if (call === later) args = rest.later
          statements.push(
            ...(rest.refused ? [updateRows('MwSyncJournal', { Args: textOf(rest.refused) }, { Id })] : removal(Id)),
          )
        }
      }
      if (!statements.length) return args
      const kept = later.id === undefined ? [] : [updateRows('MwSyncJournal', { Args: textOf(args) }, { Id: later.id })]
      await db.transaction([...statements, ...kept])
      return args
    },

    /**
     * Sets a change aside that the web has refused, with what is left of those before it: somebody decides once. One that
     * went again says what it said at first, and keeps how its subject stood here then.
     */
    async refuse(
      { id, code }: { id: number; code: string },
      entry: JournalEntry,
      given: Refusal,
      here: () => Promise<Subject>,
      from = now(),
    ) {
      const [former] = await formerOf(id, entry)
      const stored = former?.refusal.stored ? joinFields(former.refusal.stored, given.stored ?? {}) : given.stored
      const RowKey = String(entry.id)
      const [again] = await db.query<MwSyncConflictRow>('SELECT * FROM MwSyncConflict WHERE RowKey = ?', [RowKey])
      const { made = entry.args, ...before }: Partial<Kept> = again
        ? JSON.parse(again.Data)
        : { here: await here(), sentFrom: former?.sentFrom ?? from }
      const Args = textOf(former ? joinChanges(former.args, made) : made)
      await db.transaction([
        ...(former ? removal(Number(former.key)) : []),
        updateRows('MwSyncJournal', { Args }, { Id: entry.id }),
        deleteRows('MwSyncConflict', { RowKey }),
        insertRow('MwSyncConflict', {
          ToCode: code,
          TableName: entry.domain,
          RowKey,
          Choice: null,
          Data: JSON.stringify({ ...before, refusal: { ...given, stored }, isFree: false }),
        }),
      ])
    },

    /**
     * Completes how the subjects stood here, before the web's copy takes their place. Earlier versions have not kept
     * that.
     */
    async keepPictures(tournamentId: number, complete: (call: Call, here?: Subject) => Promise<Subject>) {
      for (const row of await rowsOf(tournamentId)) {
        const kept: Partial<Kept> = JSON.parse(row.Data)
        const here = await complete(entryOf(row), kept.here)
        if (here === kept.here) continue
        const Data = JSON.stringify({ ...kept, here: { ...here, who: here.who || kept.label || '' } })
        await db.transaction([updateRows('MwSyncConflict', { Data }, { RowKey: row.RowKey })])
      }
    },

    /**
     * Takes over what the web's copy has told. Where that is something else than before, whoever has chosen chooses anew,
     * and what the web would take by now goes there again by itself, once.
     */
    async renew(tournamentId: number, told: ReadonlyMap<string, Seen>) {
      const statements = (await rowsOf(tournamentId)).flatMap(({ RowKey, Data }) => {
        const seen = told.get(RowKey)
        if (!seen) return []
        const kept: Kept = JSON.parse(Data)
        const next: Kept = { ...kept, ...seen }
        const isNews = toldIn(kept) !== toldIn(next)
        const isResumed = seen.isFree && (isNews || !kept.isResumed)
        if (!isNews && !isResumed) return []
        const Choice = isResumed ? { Choice: SENT } : isNews && { Choice: null }
        return [updateRows('MwSyncConflict', { Data: JSON.stringify({ ...next, isResumed }), ...Choice }, { RowKey })]
      })
      await db.transaction(statements)
    },

    /** Notes why a decision could not be carried out, and asks anew. */
    async refuseAgain(keys: readonly string[], refusal: Refusal) {
      const rows = await db.query<MwSyncConflictRow>(
        `SELECT * FROM MwSyncConflict WHERE RowKey IN (${placeholders(keys)})`,
        keys,
      )
      const kept = ({ Data }: MwSyncConflictRow) => JSON.stringify({ ...JSON.parse(Data), refusal })
      await db.transaction(
        rows.map((row) => updateRows('MwSyncConflict', { Data: kept(row), Choice: null }, { RowKey: row.RowKey })),
      )
    },

    /** Keeps what is to become of refused changes, by their numbers. Those that are on their way again stay so. */
    async choose(choices: ReadonlyMap<string, Choice | null>) {
      const sql = `UPDATE MwSyncConflict SET Choice = ? WHERE RowKey = ? AND ${ASIDE}`
      await db.transaction([...choices].map(([key, choice]) => ({ sql, params: [choice, key] })))
    },

    /**
     * Carries the choices out: gives changes up, or has them sent again over what stands there, by who has chosen. Answers
     * how many were decided.
     */
    async settle(tournamentId: number, user: string): Promise<number> {
      const chosen = (await list(tournamentId)).filter(({ choice }) => choice)
      await db.transaction(
        chosen.flatMap((change) => {
          const Id = Number(change.key)
          const rest = change.choice === 'web' && restOf(change)
          if (rest) {
            const Args = textOf(rest)
            return [
              updateRows('MwSyncJournal', { Args, SentAt: null }, { Id }),
              deleteRows('MwSyncConflict', { RowKey: change.key }),
            ]
          }
          if (change.choice === 'web' || change.refusal.isOutdated) return removal(Id)
          return [
            updateRows('MwSyncJournal', { Args: textOf(insisting(change)), UserName: user, SentAt: null }, { Id }),
            {
              sql: "UPDATE MwSyncConflict SET Choice = ?, Data = json_set(Data, '$.made', json(?)) WHERE RowKey = ?",
              params: [SENT, textOf(change.args), change.key],
            },
          ]
        }),
      )
      return chosen.length
    },
  }
}
export type RefusalsStore = ReturnType<typeof createRefusalsStore>
