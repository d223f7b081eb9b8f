import { type Day, dayOf } from '../../days'
import type { Database } from '../../db/database'
import { noneWhereMissing } from '../../db/missing'
import { type LookUpEntriesRow, type TournamentRow, ZERO_TIME } from '../../db/schema'
import { quoteName, type RowValues, updateRows } from '../../db/statements'
import { badRequest, codedError, notFound } from '../../errors'
import { followNewCode } from '../display/channels'
import { createLocksStore } from '../locks/locks.store'
import { type CreationFields, createTournament } from './creation'
import { noteCodeChange } from './former-codes'
import { createLogosStore } from './logos.store'
import { createOfficialsStore } from './officials.store'
import { createProgrammeStore } from './programme.store'
import { readBundleLists, readRuleTables, readSomeLists } from './tournament-bundle'
import { CODES_LOCK, codeOf, holderOf, requireFreeCode, tournamentCode } from './tournament-code'
import { clearTournament } from './tournament-deletion'
import { readTournament, requireTournament, selectTournaments } from './tournament-details'
import { columnsConcerned, normalizePayload, requireSeenTournament, type TournamentChange } from './tournament-fields'
import { refreshIanseoTournamentOptions } from './tournament-options'

const SUMMARY = [
  'ToId',
  'ToCode',
  'ToName',
  'ToNameShort',
  'ToWhere',
  'ToVenue',
  'ToCountry',
  'ToWhenFrom',
  'ToWhenTo',
  'ToType',
  'ToTypeName',
  'ToTypeSubRule',
  'ToCurrent',
  'ToOnlineId',
] as const
export type TournamentSummary = Pick<TournamentRow, (typeof SUMMARY)[number]>
const isSummary = (column: string) => SUMMARY.some((name) => name === column)

/** Sessions that are shot where the competition takes place move with it; others keep a place of their own. */
const placesThatFollow = ({ ToId, ToWhere }: TournamentRow, columns: RowValues) =>
  ToWhere && columns.ToWhere
    ? [updateRows('Session', { SesLocation: columns.ToWhere }, { SesTournament: ToId, SesLocation: ToWhere })]
    : []

/** Sessions as a new competition has them, on its first day and without times, stay on its first day. */
function daysThatFollow({ ToId, ToWhenFrom }: TournamentRow, columns: RowValues) {
  if (!columns.ToWhenFrom) return []
  const [from, to] = [dayOf(ToWhenFrom), dayOf(String(columns.ToWhenFrom))]
  if (!from || !to) return []
  const untimed = (day: Day) => ({ SesDtStart: `${day} ${ZERO_TIME}`, SesDtEnd: `${day} ${ZERO_TIME}` })
  return [
    updateRows('Session', untimed(to), { SesTournament: ToId, ...untimed(from) }),
    updateRows(
      'DistanceInformation',
      { DiDay: to },
      { DiTournament: ToId, DiDay: from, DiStart: ZERO_TIME, DiDuration: 0 },
    ),
  ]
}

type OrganizerHint = Pick<LookUpEntriesRow, 'LueCountry' | 'LueCoDescr' | 'LueCoShort'>

/** Competitions as a whole: found, read, changed and deleted. */
export function createTournamentStore(db: Database) {
  const getTournamentById = (tournamentId: number) => readTournament(db, tournamentId)

  /** The competition's own row beside what else is read of it, all as it is at one moment. */
  const readWith = <Lists>(tournamentId: number, read: (db: Database, tournamentId: number) => Promise<Lists>) =>
    db.exclusive(async (db) => {
      const tournament = (await readTournament(db, tournamentId)) ?? null
      return { tournament, ...(await read(db, tournamentId)) }
    })

  return {
    ...createLocksStore(db),
    ...createOfficialsStore(db),
    ...createLogosStore(db),
    ...createProgrammeStore(db),

    /** The latest first. */
    listTournaments: () => selectTournaments<TournamentSummary>(db, isSummary, 'ORDER BY ToWhenFrom DESC, ToId DESC'),

    getTournamentById,

    /** The committees that the licence base knows, as suggestions for who organises. */
    listOrganizerHints: () =>
      db
        .query<OrganizerHint>(
          'SELECT DISTINCT LueCountry, LueCoDescr, LueCoShort FROM LookUpEntries ORDER BY LueCountry, LueCoDescr',
        )
        .catch(noneWhereMissing),

    async checkCode(asked: { code: string }) {
      const code = codeOf(asked.code)
      const id = await holderOf(db, code)
      return { code, available: !id, id: id ?? null }
    },

    getTournamentBundle: (tournamentId: number) => readWith(tournamentId, readBundleLists),

    /** The competition's own row with some of the bundle's lists, named one after the other: "sessions,scheduler". */
    getTournamentLists: (tournamentId: number, names: string) =>
      readWith(tournamentId, (db) => readSomeLists(db, tournamentId, names.split(','))),

    /** The rows that the competition's rule set made, by table. */
    getRuleTables: (tournamentId: number) =>
      db.exclusive(async (db) => {
        const { ToOptions, ...tournament } = await requireTournament(db, tournamentId)
        return { Tournament: tournament, ...(await readRuleTables(db, tournamentId)) }
      }),

    /** Creates a competition with the rules of a set. */
    async createFromRulePack(fields: CreationFields) {
      if (!fields.ruleTemplate) throw badRequest('Missing rule template')
      return (await getTournamentById(await createTournament(db, fields)))!
    },

    /** Changes the fields that are given, and answers the competition as it then is. */
    async updateTournament(tournamentId: number, fields: TournamentChange) {
      const columns = normalizePayload(fields)
      if (Object.keys(columns).length) {
        await db.exclusive(async (db) => {
          const read = ['ToId', ...columnsConcerned(fields)].map(quoteName)
          const [stored] = await db.query<TournamentRow>(`SELECT ${read.join(', ')} FROM Tournament WHERE ToId = ?`, [
            tournamentId,
          ])
          if (!stored) throw notFound(`Tournament ${tournamentId} was not found.`)
          requireSeenTournament(stored, fields)
          if ('ToCode' in columns) await requireFreeCode(db, String(columns.ToCode), tournamentId)
          await db.transaction([
            updateRows('Tournament', columns, { ToId: tournamentId }),
            ...placesThatFollow(stored, columns),
            ...daysThatFollow(stored, columns),
          ])
          if (columns.ToCode && columns.ToCode !== stored.ToCode) {
            const change = { from: stored.ToCode, to: String(columns.ToCode) }
            await followNewCode(db, change.from, change.to)
            await noteCodeChange(db, change)
          }
          await refreshIanseoTournamentOptions(db, tournamentId)
        }, CODES_LOCK)
      }
      return getTournamentById(tournamentId)
    },

    /** With a `code`, deletes no other competition, which may have got the id since the caller read it. */
    async deleteTournament(tournamentId: number, { code }: { code?: string } = {}) {
      await db.exclusive(async (db) => {
        const stored = await tournamentCode(db, tournamentId)
        if (code && stored && stored !== code) {
          throw codedError('TOURNAMENT_CHANGED', 'dashboard.errors.tournamentChanged', { status: 409 })
        }
        await clearTournament(db, tournamentId)
      })
      return { ok: true, id: tournamentId }
    },
  }
}
export type TournamentStore = ReturnType<typeof createTournamentStore>
export type TournamentBundle = Awaited<ReturnType<TournamentStore['getTournamentBundle']>>
