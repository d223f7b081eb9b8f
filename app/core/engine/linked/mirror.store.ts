import { addColumns } from '../../db/added-columns'
import type { Database } from '../../db/database'
import type { MwSyncTournamentRow } from '../../db/schema'
import { deleteRows, insertRow, placeholders, type RowValues, updateRows } from '../../db/statements'
import { codedError } from '../../errors'
import { type Fields, isRecord, recordOf } from '../../records'
import { SETTINGS_MODULE_NAME } from '../settings/settings-place'
import { codeOf, holderOf } from '../tournaments/tournament-code'
import { ownedByEntry } from '../tournaments/tournament-references'
import { addMissingRows, readTournamentState, replaceTournament, type Tables } from '../tournaments/tournament-state'
import { askAgain, type Clocks, noteAgain, withoutTrace } from './asked-again'
import { createLinksStore } from './links.store'
import { pairPeople } from './paired-people'
import { renewProvisional } from './provisional-ids'
import { subjectOf, withPhoto } from './read-subject'
import { createRefusalsStore } from './refusals.store'

/** A competition as its web edition hands it out. */
export interface Snapshot {
  serverTime: string
  /** What its clocks showed, each as the tables have its times; an older web edition does not say. */
  clocks?: Clocks
  tournament: { id: number; code: string }
  data: Fields
  /** What is left out, and stays here as it is. */
  without: { tables: string[]; modules: string[] }
}

export interface Origin {
  baseUrl: string
  /** Names the database there. */
  source: string
  /** By which the web knows the snapshot again. */
  tag: string
}

export interface Mirrored {
  code: string
  toId: number
  /** Whether a competition here has got another id: pages that are open know it by the former one. */
  isMoved: boolean
}

/** The rows of a section, each with the columns of all: some leave out what is empty. */
function rowsIn(section: unknown): RowValues[] {
  const rows = Object.values(recordOf(section)).filter(isRecord) as RowValues[]
  const empty = Object.fromEntries(rows.flatMap((row) => Object.keys(row)).map((name) => [name, null]))
  return rows.map((row) => ({ ...empty, ...row }))
}

/** The rows of a snapshot by table. */
export function tablesOf({ data }: Pick<Snapshot, 'data'>): Tables {
  const { Tournament, ...others } = data
  const tables = Object.fromEntries(Object.entries(others).map(([table, rows]) => [table, rowsIn(rows)]))
  return { Tournament: [recordOf(Tournament) as RowValues], ...tables }
}

/** Rows that all competitions share, by table: those that stand here stay. */
const SHARED: Readonly<Record<string, (row: RowValues) => boolean>> = {
  RecAreas: () => true,
  TargetFaces: ({ TfTournament }) => Number(TfTournament) === 0,
}

/**
 * What the snapshot lacks, from the copy that stands here: of people who are still there, under their ids of now. An older
 * web does not know all tables.
 */
function leftOut(here: Tables, web: Tables, modules: readonly string[], pairs: ReadonlyMap<number, number>) {
  const present = new Set(web.Entries?.map(({ EnId }) => Number(EnId)))
  const lacking = Object.entries(here).filter(([table]) => !(table in web))
  const own = lacking.map(([table, rows]): [string, RowValues[]] => {
    const owner = ownedByEntry[table]
    const renewed = renewProvisional(rows, pairs)
    return [table, owner ? renewed.filter((row) => present.has(Number(row[owner]))) : renewed]
  })
  const parameters = here.ModulesParameters?.filter(({ MpModule }) => modules.includes(String(MpModule))) ?? []
  return { ...Object.fromEntries(own), ModulesParameters: [...(web.ModulesParameters ?? []), ...parameters] }
}

async function followSelection(db: Database, moves: ReadonlyMap<number, number>) {
  const key = { MpModule: SETTINGS_MODULE_NAME, MpTournament: 0, MpParameter: 'selectedTournamentId' }
  const [selected] = await db.query<{ MpValue: string }>(
    'SELECT MpValue FROM ModulesParameters WHERE MpModule = ? AND MpTournament = ? AND MpParameter = ?',
    Object.values(key),
  )
  const moved = moves.get(Number(selected?.MpValue))
  if (moved) await db.transaction([updateRows('ModulesParameters', { MpValue: String(moved) }, key)])
}

/** Refuses to touch a competition that waits to send something: its changes name the ids that it has now. */
async function requireSent(db: Database, ids: readonly number[]) {
  const sql = `SELECT 1 FROM MwSyncJournal WHERE RemoteToId IN (${placeholders(ids)}) LIMIT 1`
  if ((await db.query(sql, ids)).length) throw pendingChanges()
}

/** The ids of everybody in a competition. */
const peopleIn = ({ Entries = [], Countries = [], TournamentInvolved = [] }: Tables) => [
  ...Entries.map(({ EnId }) => EnId),
  ...Countries.map(({ CoId }) => CoId),
  ...TournamentInvolved.map(({ TiId }) => TiId),
]

export const pendingChanges = () =>
  codedError(
    'PENDING_CHANGES',
    'Des modifications locales de cette compétition n’ont pas encore été envoyées : envoyez-les d’abord.',
  )

/** Puts the web's copy in the place of the competition that has its code or was taken from there before. */
async function putInPlace(db: Database, snapshot: Snapshot, origin: Origin, isMeant: boolean): Promise<Mirrored> {
  const web = tablesOf(snapshot)
  const [own] = web.Tournament!
  const [code, toId] = [codeOf(own?.ToCode), Number(own?.ToId)]
  if (!code || !(toId > 0)) throw new Error('Invalid competition received from the web.')

  const [link] = await db.query<MwSyncTournamentRow>(
    'SELECT * FROM MwSyncTournament WHERE RemoteToId = ? AND BaseUrl = ?',
    [toId, origin.baseUrl],
  )
  const formerId = link ? toId : await holderOf(db, code)
  const here = link ? await readTournamentState(db, toId) : {}
  const links = createLinksStore(db)
  const [standing] = await links.among([toId])
  const known = await links.pairsFor(peopleIn(here))
  const pairs = new Map([...known.pairs, ...pairPeople(here, web, known.pairs)])

  const linking = [
    deleteRows('MwSyncTournament', { RemoteToId: toId }),
    deleteRows('MwSyncTournament', { ToCode: code }),
    insertRow('MwSyncTournament', {
      ToCode: code,
      RemoteToId: toId,
      BaseUrl: origin.baseUrl,
      PulledAt: new Date().toISOString(),
      ServerTime: snapshot.serverTime,
      Source: origin.source,
      Tag: origin.tag,
      Writes: 0,
    }),
  ]
  // Whoever has to move gets ids that the web will not give.
  await db.transaction(linking)
  await addColumns(db, web)
  const shared = Object.entries(SHARED).map(([table, isShared]) => [table, web[table]?.filter(isShared) ?? []] as const)
  for (const [table, isShared] of Object.entries(SHARED)) web[table] = web[table]?.filter((row) => !isShared(row)) ?? []
  const moves = await replaceTournament(
    db,
    { ...web, ...leftOut(here, web, snapshot.without.modules, pairs) },
    formerId,
  )
  for (const [table, rows] of shared) await addMissingRows(db, table, rows)

  if (isMeant) await requireSent(db, [...(standing?.isRenewable ? [] : [formerId ?? toId]), ...moves.keys()])
  // Their ids are no longer those of their web edition.
  for (const id of moves.keys()) await links.forget(id)
  await followSelection(db, moves)
  await links.pair(pairs)
  await db.transaction(linking)
  return { code, toId, isMoved: moves.size > 0 }
}

async function refusalsIn(db: Database, { tournament, data }: Snapshot) {
  const refusals = createRefusalsStore(db)
  const present = new Set(rowsIn(data.Entries).map(({ EnId }) => Number(EnId)))
  await refusals.keepPictures(tournament.id, async (call, here) => {
    const subject = here ?? (await subjectOf(db, call))
    const [entry] = subject.archer?.Entries ?? []
    // With the archer, his photo would go, and he may come back.
    return entry && !present.has(Number(entry.EnId)) ? withPhoto(db, subject) : subject
  })
  return refusals
}

const askCopy = (db: Database, toId: number, { clocks = {} }: Snapshot) => askAgain(db, toId, clocks)

/**
 * Takes the web's competition over, with what it says by now to the changes that it has refused. Call it within a
 * transaction.
 */
export async function mirrorTournament(db: Database, snapshot: Snapshot, origin: Origin): Promise<Mirrored> {
  const refusals = await refusalsIn(db, snapshot)
  const mirrored = await putInPlace(db, snapshot, origin, true)
  await refusals.renew(mirrored.toId, await askCopy(db, mirrored.toId, snapshot))
  await noteAgain(db, mirrored.toId)
  return mirrored
}

/** Takes over no more than what it says to these changes: the competition here stays, since people go on from it. */
export async function consultWeb(db: Database, snapshot: Snapshot, origin: Origin) {
  const refusals = await refusalsIn(db, snapshot)
  const { toId, told } = await withoutTrace(db, async (db) => {
    const { toId } = await putInPlace(db, snapshot, origin, false)
    return { toId, told: await askCopy(db, toId, snapshot) }
  })
  await refusals.renew(toId, told)
}
