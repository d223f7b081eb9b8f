import type { Database } from './database'
import { noneWhereMissing } from './missing'
import { upsertRow } from './statements'

/** Linked computers number people and clubs from here on, until the web gives them their ids. */
export const PROVISIONAL = 2_000_000_000

const ID_COLUMNS = { Tournament: 'ToId', Entries: 'EnId', Countries: 'CoId', TournamentInvolved: 'TiId' }
type Numbered = keyof typeof ID_COLUMNS

/** Keeps the highest id ever given in each table: a row that was deleted leaves no other trace. */
export const IDS_MODULE = 'MarwenIds'

/** Where competitions of the web lie beside others, the others leave it the ids that it gives next. */
const BESIDE_THE_WEB = 1_000_000_000

async function lowestOf(db: Database) {
  if (db.dialect === 'mysql') return 0
  return (await db.query('SELECT 1 FROM MwSyncTournament LIMIT 1').catch(noneWhereMissing)).length ? BESIDE_THE_WEB : 0
}

/** What MariaDB would give next counts also what Ianseo's own pages have deleted. */
const COUNTER = `SELECT AUTO_INCREMENT - 1 AS id FROM information_schema.tables
  WHERE table_schema = DATABASE() AND table_name = ?`

/** Whoever else takes ids waits here until this transaction ends, also while the row is still missing. */
const TAKE_TURN = `INSERT INTO ModulesParameters (MpModule, MpParameter, MpTournament, MpValue) VALUES (?, ?, 0, 0)
  ON DUPLICATE KEY UPDATE MpValue = MpValue`

async function readIdsInTurn(db: Database, table: Numbered) {
  if (db.dialect !== 'mysql') return readIds(db, table)
  await db.execute(TAKE_TURN, [IDS_MODULE, table])
  // A plain read would answer what stood when the transaction began to read.
  return readIds(db, table, 'FOR UPDATE')
}

async function readIds(db: Database, table: Numbered, latest = '') {
  const column = ID_COLUMNS[table]
  const [kept] = await db.query<{ MpValue: string }>(
    `SELECT MpValue FROM ModulesParameters WHERE MpModule = ? AND MpParameter = ? AND MpTournament = 0 ${latest}`,
    [IDS_MODULE, table],
  )
  const present = await db
    .query<{ id: number | null }>(`SELECT MAX(${column}) AS id FROM ${table} WHERE ${column} < ${PROVISIONAL}`)
    .catch(noneWhereMissing)
  const counted = db.dialect === 'mysql' ? await db.query<{ id: number | null }>(COUNTER, [table]) : []
  const remembered = Number(kept?.MpValue ?? 0)
  const given = [...present, ...counted].map(({ id }) => id ?? 0).filter((id) => id < PROVISIONAL)
  return { remembered, highest: Math.max(remembered, ...given) }
}

async function keep(db: Database, table: Numbered | typeof LAST_PROVISIONAL, id: number) {
  const row = { MpModule: IDS_MODULE, MpParameter: table, MpTournament: 0, MpValue: String(id) }
  const { sql, params } = upsertRow(db.dialect, 'ModulesParameters', row, ['MpModule', 'MpParameter', 'MpTournament'])
  await db.execute(sql, params)
}

const provisional = new WeakSet<Database>()

/** The database, where people and clubs get provisional ids: those of a competition to which the web gives them. */
export function numberedProvisionally(db: Database): Database {
  const marked: Database = {
    ...db,
    exclusive: (work, ...locks) => db.exclusive((inner) => work(numberedProvisionally(inner)), ...locks),
  }
  provisional.add(marked)
  return marked
}

/** The name under which the last provisional id is kept. No two rows get the same one, whatever their tables. */
const LAST_PROVISIONAL = 'Provisional'

async function takeProvisionalIds(db: Database, count: number): Promise<number> {
  const last = await lastProvisionalId(db)
  await keep(db, LAST_PROVISIONAL, last + count)
  return last + 1
}

/** The highest provisional id that was ever given here. */
export async function lastProvisionalId(db: Database): Promise<number> {
  const [kept] = await db.query<{ MpValue: string }>(
    'SELECT MpValue FROM ModulesParameters WHERE MpModule = ? AND MpParameter = ? AND MpTournament = 0',
    [IDS_MODULE, LAST_PROVISIONAL],
  )
  return Number(kept?.MpValue ?? PROVISIONAL)
}

/**
 * Answers the first of so many ids in a row that no row of the table has ever had: an open window may still save
 * something for one that was deleted. Call it in the transaction that inserts the rows.
 */
export async function takeIds(db: Database, table: Numbered, count = 1): Promise<number> {
  if (provisional.has(db) && table !== 'Tournament') return takeProvisionalIds(db, count)
  const { highest } = await readIdsInTurn(db, table)
  const last = Math.max(highest, await lowestOf(db))
  await keep(db, table, last + count)
  return last + 1
}

/** Call it before rows are deleted that may have got their ids elsewhere. */
export async function rememberIds(db: Database) {
  const isBehind = ({ remembered, highest }: Awaited<ReturnType<typeof readIds>>) => highest > remembered
  for (const table of Object.keys(ID_COLUMNS) as Numbered[]) {
    // Whoever takes ids would wait until all is deleted.
    if (!isBehind(await readIds(db, table))) continue
    const latest = await readIdsInTurn(db, table)
    if (isBehind(latest)) await keep(db, table, latest.highest)
  }
}
