import type { Database } from '../../db/database'
import type { MwSyncConflictRow, MwSyncJournalRow } from '../../db/schema'
import { deleteRows, insertRow, updateRows } from '../../db/statements'
import { type Fields, joinFields } from '../../records'
import type { FieldChange, SessionField } from '../field/board'
import { movesOver } from '../field/moves'
import { concernSame, joinChanges, overStored, takeOver } from '../operations/changes'
import type { Operation } from '../operations/declare'
import { type Args, type Call, entryOf, type JournalEntry, operationOf, removal, textOf } from './journal'
import { pairsFor } from './pairs.store'
import { renewProvisional } from './provisional-ids'

export type Choice = 'web' | 'local'

/** Why the web has refused a change. */
export interface Refusal {
  code: string
  message: string
  reason?: string
  /** What stands there instead. */
  stored?: Fields
  /** Who stands where, for a change of places. */
  field?: SessionField
  /** Its ids mean others on the web by now: it can only be typed anew. */
  isOutdated?: boolean
}

/** A change that the web has refused, until somebody decides what is to become of it. */
export interface RefusedChange extends Call {
  /** Its number in the journal, as a text. */
  key: string
  /** Whom or what it is about. */
  label: string
  user: string
  createdAt: string
  refusal: Refusal
  choice: Choice | null
}

/** Whether a later change stands for all that was typed. A second list of payments or archers replaces no other one. */
const isTypedAnew = ({ method, kept, keys }: Operation) => method !== 'POST' || kept === true || Boolean(keys?.length)

/** The same change, made in sight of what the web has told. */
function insisting(args: Args, { stored, field }: Refusal): Args {
  if (field) return [...args.slice(0, -1), movesOver(args.at(-1) as FieldChange, field)]
  return stored ? overStored(args, stored) : args
}

/** The changes that the web has refused, and what people decide about them. */
export function createRefusalsStore(db: Database) {
  const rowsOf = (tournamentId: number) =>
    db.query<MwSyncConflictRow & MwSyncJournalRow>(
      `SELECT * FROM MwSyncConflict JOIN MwSyncJournal ON Id = RowKey WHERE RemoteToId = ? ORDER BY Id`,
      [tournamentId],
    )

  async function list(tournamentId: number): Promise<RefusedChange[]> {
    return (await rowsOf(tournamentId)).map((row) => {
      const { id, domain, name, args, user, createdAt } = entryOf(row)
      const data = JSON.parse(row.Data) as { label: string; refusal: Refusal }
      return { key: String(id), domain, name, args, user, createdAt, ...data, choice: row.Choice as Choice | null }
    })
  }

  /** Those that concern the same as a later change, which stands for what was typed in them. */
  async function formerOf(tournamentId: number, later: Call): Promise<RefusedChange[]> {
    const operation = operationOf(later)
    if (!operation || !isTypedAnew(operation)) return []
    const own = (await list(tournamentId)).filter(
      (one) => one.domain === later.domain && one.name === later.name && !one.refusal.isOutdated,
    )
    if (!own.length) return []
    // Whoever was added here may have got his own id since.
    const { pairs } = await pairsFor(db, [...own.map(({ args }) => args), later.args])
    const meant = renewProvisional(later.args, pairs)
    return own.filter(({ args }) => concernSame(operation, renewProvisional(args, pairs), meant))
  }

  return {
    list,

    /**
     * Lets a later change replace what was refused, in the fields that it has, and answers what it says then: what stood
     * there before both.
     */
    async supersede(tournamentId: number, later: Call & Partial<Pick<JournalEntry, 'id'>>): Promise<Args> {
      let { args } = later
      const statements = (await formerOf(tournamentId, later)).flatMap(({ key, args: former }) => {
        const rest = takeOver(operationOf(later)!, former, args)
        args = rest.later
        const Id = Number(key)
        return rest.refused ? [updateRows('MwSyncJournal', { Args: textOf(rest.refused) }, { Id })] : removal(Id)
      })
      if (!statements.length) return args
      const kept = later.id === undefined ? [] : [updateRows('MwSyncJournal', { Args: textOf(args) }, { Id: later.id })]
      await db.transaction([...statements, ...kept])
      return args
    },

    /** Sets a change aside that the web has refused, with what is left of those before it: somebody decides once. */
    async refuse(tournamentId: number, code: string, entry: JournalEntry, data: { label: string; refusal: Refusal }) {
      const [former] = await formerOf(tournamentId, entry)
      const { refusal } = data
      const stored = former?.refusal.stored ? joinFields(former.refusal.stored, refusal.stored ?? {}) : refusal.stored
      const joined = former && textOf(joinChanges(former.args, entry.args))
      await db.transaction([
        ...(joined
          ? [...removal(Number(former.key)), updateRows('MwSyncJournal', { Args: joined }, { Id: entry.id })]
          : []),
        insertRow('MwSyncConflict', {
          ToCode: code,
          TableName: entry.domain,
          RowKey: String(entry.id),
          Data: JSON.stringify({ ...data, refusal: { ...refusal, stored } }),
          Choice: null,
        }),
      ])
    },

    /** Keeps what is to become of a refused change, or of all. */
    async choose(tournamentId: number, choice: Choice | null, key?: string) {
      const rows = (await rowsOf(tournamentId)).filter(({ RowKey }) => key === undefined || RowKey === key)
      await db.transaction(rows.map(({ RowKey }) => updateRows('MwSyncConflict', { Choice: choice }, { RowKey })))
    },

    /**
     * Carries the choices out: gives changes up, or has them sent again over what stands there, by who has chosen. Answers
     * how many were decided.
     */
    async settle(tournamentId: number, user: string): Promise<number> {
      const chosen = (await rowsOf(tournamentId)).filter(({ Choice }) => Choice)
      await db.transaction(
        chosen.flatMap((row) => {
          const { refusal } = JSON.parse(row.Data) as { refusal: Refusal }
          if (row.Choice === 'web' || refusal.isOutdated) return removal(row.Id)
          const Args = textOf(insisting(entryOf(row).args, refusal))
          return [
            updateRows('MwSyncJournal', { Args, UserName: user, SentAt: null }, { Id: row.Id }),
            deleteRows('MwSyncConflict', { RowKey: row.RowKey }),
          ]
        }),
      )
      return chosen.length
    },
  }
}
export type RefusalsStore = ReturnType<typeof createRefusalsStore>
