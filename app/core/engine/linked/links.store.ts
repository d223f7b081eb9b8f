import type { Database, SqlValue } from '../../db/database'
import { lastProvisionalId } from '../../db/ids'
import type { MwSyncConflictRow, MwSyncJournalRow } from '../../db/schema'
import { deleteRows, insertRow, insertRows, placeholders, updateRows } from '../../db/statements'
import { type Fields, parseRecord, recordOf } from '../../records'
import type { FieldChange, SessionField } from '../field/board'
import { movesOver } from '../field/moves'
import { overStored } from '../operations/changes'
import { provisionalIn, renewProvisional } from './provisional-ids'

/** A competition that was taken from a web edition, with what that does not have yet. */
export interface LinkedCompetition {
  id: number
  code: string
  /** Whether this computer is linked to that web edition now. */
  isLinked: boolean
  /** Changes that wait to be sent. */
  waiting: number
  /** Changes that the web has refused. */
  refused: number
  /** Whether a newer copy of the web may take its place: nobody here goes on from what the web does not have. */
  isRenewable: boolean
}

type Args = readonly unknown[]

/** A call of a declared operation. */
export interface Call {
  domain: string
  name: string
  args: Args
}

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

const now = () => new Date().toISOString()

/** What is left out stays left out: a null would take a typed value back. */
function textOf(args: Args) {
  const given = [...args]
  while (given.length && given.at(-1) === undefined) given.pop()
  return JSON.stringify(given)
}

const entryOf = ({ Id, Repository, Method, Args, UserName, CreatedAt, SentAt, Created }: MwSyncJournalRow) => ({
  id: Id,
  domain: Repository,
  name: Method,
  args: JSON.parse(Args) as Args,
  user: UserName,
  createdAt: CreatedAt,
  wasSent: SentAt !== null,
  created: parseRecord(Created) as Record<string, number>,
})

/** What people do next builds on these, such as the finals that are shot here. */
const BUILT_UPON = ['brackets', 'finals', 'roundRobin', 'runArchery', 'teamBrackets']

/** Refused changes that only wait for a decision: the web has another value, or no longer has whom they are about. */
const APART = `(json_extract(Data, '$.refusal.stored') IS NOT NULL OR json_extract(Data, '$.refusal.code') = 'NOT_FOUND')
  AND Repository NOT IN (${BUILT_UPON.map((domain) => `'${domain}'`)})`

const COMPETITIONS = `
  SELECT ToId AS id, Tournament.ToCode AS code,
    COALESCE(MwSyncTournament.BaseUrl = (SELECT BaseUrl FROM MwSyncRemote), 0) AS isLinked,
    (SELECT COUNT(*) FROM MwSyncJournal WHERE RemoteToId = ToId) AS changes,
    (SELECT COUNT(*) FROM MwSyncConflict JOIN MwSyncJournal ON Id = RowKey WHERE RemoteToId = ToId) AS refused,
    (SELECT COUNT(*) FROM MwSyncConflict JOIN MwSyncJournal ON Id = RowKey WHERE RemoteToId = ToId AND ${APART}) AS apart
  FROM MwSyncTournament JOIN Tournament ON ToId = RemoteToId`

type CountedCompetition = Pick<LinkedCompetition, 'id' | 'code' | 'refused'> &
  Record<'isLinked' | 'changes' | 'apart', number>

/**
 * What a computer keeps of the competitions that it has taken from a web edition: the changes that are not there yet, and
 * who has got which id in place of a provisional one.
 */
export function createLinksStore(db: Database) {
  const read = async (condition: string, params: readonly SqlValue[]): Promise<LinkedCompetition[]> => {
    const found = await db.query<CountedCompetition>(COMPETITIONS + condition, params)
    return found.map(({ isLinked, changes, refused, apart, ...own }) => ({
      ...own,
      isLinked: Boolean(isLinked),
      waiting: changes - refused,
      refused,
      isRenewable: Boolean(isLinked) && changes === apart,
    }))
  }

  const refusedRows = (tournamentId: number) =>
    db.query<MwSyncConflictRow & MwSyncJournalRow>(
      `SELECT * FROM MwSyncConflict JOIN MwSyncJournal ON Id = RowKey WHERE RemoteToId = ? ORDER BY Id`,
      [tournamentId],
    )

  /** The web's ids of those among the provisional ids in a value that have one, and the ids that have none yet. */
  async function pairsFor(value: unknown): Promise<{ pairs: Map<number, number>; unknown: number[] }> {
    const named = provisionalIn(value)
    if (!named.length) return { pairs: new Map(), unknown: [] }
    const rows = await db.query<{ Provisional: number; WebId: number }>(
      `SELECT * FROM MwSyncPair WHERE Provisional IN (${placeholders(named)})`,
      named,
    )
    const pairs = new Map(rows.map(({ Provisional, WebId }) => [Provisional, WebId]))
    const last = await lastProvisionalId(db)
    return { pairs, unknown: named.filter((id) => id <= last && !pairs.has(id)) }
  }

  const removal = (id: number) => [
    deleteRows('MwSyncJournal', { Id: id }),
    deleteRows('MwSyncConflict', { RowKey: `${id}` }),
  ]

  return {
    /** Those of the competitions that were taken from a web edition. */
    among: async (ids: readonly number[]) => (ids.length ? read(` WHERE ToId IN (${placeholders(ids)})`, ids) : []),
    all: () => read(' ORDER BY ToId', []),

    /** Keeps a change for the web, with the ids that it gave here. Call it in the transaction that made the change. */
    async add(
      { id, code }: Pick<LinkedCompetition, 'id' | 'code'>,
      call: Call,
      created: JournalEntry['created'],
      user: string,
      wasSent = false,
    ) {
      const [last] = await db.query<{ id: number }>('SELECT COALESCE(MAX(Id), 0) AS id FROM MwSyncJournal')
      const createdAt = now()
      await db.transaction([
        insertRow('MwSyncJournal', {
          // A number that was free again could stand for another change in an open dialog.
          Id: Math.max(last!.id + 1, Date.parse(createdAt)),
          ToCode: code,
          RemoteToId: id,
          CreatedAt: createdAt,
          Repository: call.domain,
          Method: call.name,
          Args: textOf(call.args),
          Created: JSON.stringify(created),
          UserName: user,
          SentAt: wasSent ? createdAt : null,
        }),
        { sql: 'UPDATE MwSyncTournament SET Writes = Writes + 1 WHERE RemoteToId = ?', params: [id] },
      ])
    },

    /** Notes that the competition was written to here, so that nothing older takes its place. */
    noteWrite: (tournamentId: number) =>
      db.execute('UPDATE MwSyncTournament SET Writes = Writes + 1 WHERE RemoteToId = ?', [tournamentId]),

    /** The next change to send, which counts as sent from then on. */
    async takeNext(tournamentId: number): Promise<JournalEntry | undefined> {
      const [row] = await db.query<MwSyncJournalRow>(
        `SELECT * FROM MwSyncJournal WHERE RemoteToId = ? AND Id NOT IN (SELECT RowKey + 0 FROM MwSyncConflict)
         ORDER BY Id LIMIT 1`,
        [tournamentId],
      )
      if (!row) return
      await db.transaction([updateRows('MwSyncJournal', { SentAt: now() }, { Id: row.Id })])
      return entryOf(row)
    },

    /** The changes that open phases, which may let those before them pass. */
    async unlocks(tournamentId: number): Promise<JournalEntry[]> {
      const rows = await db.query<MwSyncJournalRow>(
        `SELECT * FROM MwSyncJournal WHERE RemoteToId = ? AND Repository = 'tournament' AND Method = 'setLock'
         ORDER BY Id`,
        [tournamentId],
      )
      return rows.map(entryOf).filter(({ args }) => !recordOf(args.at(-1)).locked)
    },

    /** Lets a change wait again that has not reached the web. */
    async putBack({ id, wasSent }: JournalEntry) {
      if (!wasSent) await db.transaction([updateRows('MwSyncJournal', { SentAt: null }, { Id: id })])
    },

    /** Forgets a change that the web has, with the ids that it has given there. */
    async confirm({ id }: JournalEntry, pairs: ReadonlyMap<number, number>) {
      await db.transaction([...removal(id), ...pairing(pairs)])
    },

    /** Sets a change aside that the web has refused. It may hold a `former` one, which was refused before. */
    async refuse(
      { id, domain, args }: JournalEntry,
      code: string,
      data: { label: string; refusal: Refusal },
      former?: RefusedChange,
    ) {
      await db.transaction([
        ...(former
          ? [...removal(Number(former.key)), updateRows('MwSyncJournal', { Args: textOf(args) }, { Id: id })]
          : []),
        insertRow('MwSyncConflict', {
          ToCode: code,
          TableName: domain,
          RowKey: String(id),
          Data: JSON.stringify(data),
          Choice: null,
        }),
      ])
    },

    async refusedChanges(tournamentId: number): Promise<RefusedChange[]> {
      return (await refusedRows(tournamentId)).map((row) => {
        const { id, domain, name, args, user, createdAt } = entryOf(row)
        const data = JSON.parse(row.Data) as { label: string; refusal: Refusal }
        return { key: String(id), domain, name, args, user, createdAt, ...data, choice: row.Choice as Choice | null }
      })
    },

    /** Keeps what is to become of a refused change, or of all. */
    async choose(tournamentId: number, choice: Choice | null, key?: string) {
      const rows = (await refusedRows(tournamentId)).filter(({ RowKey }) => key === undefined || RowKey === key)
      await db.transaction(rows.map(({ RowKey }) => updateRows('MwSyncConflict', { Choice: choice }, { RowKey })))
    },

    /** Carries the choices out: gives changes up, or has them sent again over what stands there, by who has chosen. */
    async settle(tournamentId: number, user: string) {
      const chosen = (await refusedRows(tournamentId)).filter(({ Choice }) => Choice)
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
    },

    pairsFor,

    async pair(pairs: ReadonlyMap<number, number>) {
      if (pairs.size) await db.transaction(pairing(pairs))
    },

    /** A call as it can be made here: somebody whom it names by a provisional id may have got his own meanwhile. */
    async renewed<Given extends Args>(args: Given): Promise<Given> {
      const { pairs } = await pairsFor(args)
      if (!pairs.size) return args
      const ids = [...pairs.keys()]
      const standing = await db.query<{ id: number }>(
        `SELECT EnId AS id FROM Entries WHERE EnId IN (${placeholders(ids)})
         UNION SELECT CoId FROM Countries WHERE CoId IN (${placeholders(ids)})
         UNION SELECT TiId FROM TournamentInvolved WHERE TiId IN (${placeholders(ids)})`,
        [...ids, ...ids, ...ids],
      )
      for (const { id } of standing) pairs.delete(id)
      return renewProvisional(args, pairs)
    },

    /** Forgets that a competition came from the web, and what it was to get from here. */
    async forget(tournamentId: number) {
      await db.transaction([
        {
          sql: 'DELETE FROM MwSyncConflict WHERE RowKey + 0 IN (SELECT Id FROM MwSyncJournal WHERE RemoteToId = ?)',
          params: [tournamentId],
        },
        deleteRows('MwSyncJournal', { RemoteToId: tournamentId }),
        deleteRows('MwSyncTournament', { RemoteToId: tournamentId }),
      ])
    },
  }
}
export type LinksStore = ReturnType<typeof createLinksStore>

/** The same change, made in sight of what the web has told. */
function insisting(args: Args, { stored, field }: Refusal): Args {
  if (field) return [...args.slice(0, -1), movesOver(args.at(-1) as FieldChange, field)]
  return stored ? overStored(args, stored) : args
}

const pairing = (pairs: ReadonlyMap<number, number>) =>
  insertRows(
    'MwSyncPair',
    [...pairs].map(([Provisional, WebId]) => ({ Provisional, WebId })),
  ).map(({ sql, params }) => ({ sql: sql.replace('INSERT', 'INSERT OR REPLACE'), params }))
