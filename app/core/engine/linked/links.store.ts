import type { Database, SqlValue } from '../../db/database'
import type { MwSyncJournalRow } from '../../db/schema'
import { deleteRows, insertRow, placeholders, updateRows } from '../../db/statements'
import { recordOf } from '../../records'
import { type Args, type Call, entryOf, type JournalEntry, now, removal, textOf } from './journal'
import { pairing, pairsFor } from './pairs.store'
import { renewProvisional } from './provisional-ids'
import { ASIDE } from './refusals.store'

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
  /** How many questions these come to. */
  questions: number
  /** Whether a newer copy of the web may take its place: nobody here goes on from what the web does not have. */
  isRenewable: boolean
}

/** What people do next builds on these, such as the finals that are shot here. */
const BUILT_UPON = ['brackets', 'finals', 'roundRobin', 'runArchery', 'teamBrackets']

/** Refused changes that only wait for a decision: the web has something else there, or no longer has whom they are about. */
const APART = `(
    COALESCE(json_extract(Data, '$.refusal.stored'), json_extract(Data, '$.refusal.field'), json_extract(Data, '$.gone'))
      IS NOT NULL
    OR json_extract(Data, '$.refusal.code') = 'NOT_FOUND'
  ) AND Repository NOT IN (${BUILT_UPON.map((domain) => `'${domain}'`)})`

const REFUSED = `FROM MwSyncConflict JOIN MwSyncJournal ON Id = RowKey WHERE RemoteToId = ToId AND ${ASIDE}`

const COMPETITIONS = `
  SELECT ToId AS id, Tournament.ToCode AS code,
    COALESCE(MwSyncTournament.BaseUrl = (SELECT BaseUrl FROM MwSyncRemote), 0) AS isLinked,
    (SELECT COUNT(*) FROM MwSyncJournal WHERE RemoteToId = ToId) AS changes,
    (SELECT COUNT(*) ${REFUSED}) AS refused,
    (SELECT COUNT(DISTINCT COALESCE(json_extract(Data, '$.gone'), RowKey)) ${REFUSED}) AS questions,
    (SELECT COUNT(*) ${REFUSED} AND ${APART}) AS apart,
    (SELECT COUNT(*) FROM MwSyncJournal WHERE RemoteToId = ToId AND SentAt = '') AS facts
  FROM MwSyncTournament JOIN Tournament ON ToId = RemoteToId`

type CountedCompetition = Pick<LinkedCompetition, 'id' | 'code' | 'refused' | 'questions'> &
  Record<'isLinked' | 'changes' | 'apart' | 'facts', number>

/**
 * What a computer keeps of the competitions that it has taken from a web edition: the changes that are not there yet, and
 * who has got which id in place of a provisional one.
 */
export function createLinksStore(db: Database) {
  const read = async (condition: string, params: readonly SqlValue[]): Promise<LinkedCompetition[]> => {
    const found = await db.query<CountedCompetition>(COMPETITIONS + condition, params)
    return found.map(({ isLinked, changes, refused, apart, facts, ...own }) => ({
      ...own,
      isLinked: Boolean(isLinked),
      waiting: changes - refused,
      refused,
      isRenewable: Boolean(isLinked) && changes === apart + facts,
    }))
  }

  return {
    /** Those of the competitions that were taken from a web edition. */
    among: async (ids: readonly number[]) => (ids.length ? read(` WHERE ToId IN (${placeholders(ids)})`, ids) : []),
    all: () => read(' ORDER BY ToId', []),

    /**
     * Keeps a change for the web, with the ids that it gave here. Call it in the transaction that made the change. What is
     * left `of` another one, which the web has, keeps its time, and its place if that is free.
     */
    async add(
      { id, code }: Pick<LinkedCompetition, 'id' | 'code'>,
      call: Call,
      created: JournalEntry['created'],
      user: string,
      { wasSent = false, of }: { wasSent?: boolean; of?: JournalEntry } = {},
    ): Promise<JournalEntry> {
      const [found] = await db.query<{ last: number; isTaken: number }>(
        'SELECT COALESCE(MAX(Id), 0) AS last, COALESCE(MAX(Id = ?), 0) AS isTaken FROM MwSyncJournal',
        [of?.id ?? 0],
      )
      const { last, isTaken } = found!
      const createdAt = of?.createdAt ?? now()
      // A number that was free again could stand for another change in an open dialog.
      const own = of && !isTaken ? of.id : Math.max(last + 1, Date.parse(createdAt))
      await db.transaction([
        insertRow('MwSyncJournal', {
          Id: own,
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
      return { ...call, id: own, created, user, createdAt, wasSent }
    },

    /** Notes that the competition was written to here, so that nothing older takes its place. */
    noteWrite: (tournamentId: number) =>
      db.execute('UPDATE MwSyncTournament SET Writes = Writes + 1 WHERE RemoteToId = ?', [tournamentId]),

    /** The next change to send, behind the one with that number; it counts as sent from then on. */
    async takeNext(tournamentId: number, last = 0): Promise<JournalEntry | undefined> {
      const [row] = await db.query<MwSyncJournalRow>(
        `SELECT * FROM MwSyncJournal
         WHERE RemoteToId = ? AND Id > ? AND Id NOT IN (SELECT RowKey + 0 FROM MwSyncConflict WHERE ${ASIDE})
         ORDER BY Id LIMIT 1`,
        [tournamentId, last],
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

    /** Lets a fact wait for an update of the web, while all else goes on. */
    setApart: ({ id }: JournalEntry) => db.transaction([updateRows('MwSyncJournal', { SentAt: '' }, { Id: id })]),

    /** Those facts, with the ids that whoever they are about has by now. */
    async facts(tournamentId: number): Promise<Call[]> {
      const rows = await db.query<MwSyncJournalRow>(
        "SELECT * FROM MwSyncJournal WHERE RemoteToId = ? AND SentAt = '' ORDER BY Id",
        [tournamentId],
      )
      const facts = rows.map(entryOf)
      const { pairs } = await pairsFor(
        db,
        facts.map(({ args }) => args),
      )
      return facts.map((fact) => ({ ...fact, args: renewProvisional(fact.args, pairs) }))
    },

    /** Forgets a change that the web has, with the ids that it has given there. */
    async confirm({ id }: JournalEntry, pairs: ReadonlyMap<number, number>) {
      await db.transaction([...removal(id), ...pairing(pairs)])
    },

    pairsFor: (value: unknown) => pairsFor(db, value),

    async pair(pairs: ReadonlyMap<number, number>) {
      if (pairs.size) await db.transaction(pairing(pairs))
    },

    /** A call as it can be made here: somebody whom it names by a provisional id may have got his own meanwhile. */
    async renewed<Given extends Args>(args: Given): Promise<Given> {
      const { pairs } = await pairsFor(db, args)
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
