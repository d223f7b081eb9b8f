import type { Database, SqlValue } from '../../db/database'
import { noneWhereMissing } from '../../db/missing'
import { ianseoTables, type LookUpEntriesRow } from '../../db/schema'
import { MAX_PARAMS } from '../../db/statements'
import { foldLetters } from '../../search'

/** What archers are found by besides their name and licence. */
const FURTHER = [
  ...['LueIocCode', 'LueDivision', 'LueClass', 'LueSubClass'],
  ...['', '2', '3'].flatMap((club) => [`LueCountry${club}`, `LueCoDescr${club}`, `LueCoShort${club}`]),
] as (keyof LookUpEntriesRow)[]

type Searched = Partial<Record<keyof LookUpEntriesRow, SqlValue>>

/** The text of an archer that SQLite searches, and by which it sorts them. No typed word holds what parts its fields. */
export function wordsOf(archer: Searched): string {
  let text = `${archer.LueFamilyName} ${archer.LueName}\t${archer.LueCode}`
  for (const name of FURTHER) if (archer[name]) text += `\n${archer[name]}`
  return foldLetters(text)
}

/** Where each database has the text that is searched, and its order. MariaDB compares without accents by itself. */
const SEARCHED = {
  sqlite: { from: 'LookUpEntries INDEXED BY LookUpWords', words: 'LueWords', order: 'LueWords' },
  mysql: {
    from: 'LookUpEntries',
    words: `CONCAT(LueFamilyName, ' ', LueName, '\t', LueCode, '\n', CONCAT_WS('\n', ${FURTHER.join(', ')}))`,
    order: 'LueFamilyName, LueName, LueCode',
  },
}

const COLUMNS = Object.keys(ianseoTables.LookUpEntries!).join(', ')

/** The ways in which a typed word may be stored: whoever types "coeur" also looks for "cœur". */
function spellingsOf(word: string) {
  const folded = foldLetters(word)
  const bare = word.toLowerCase().normalize('NFD').replace(/\p{M}/gu, '')
  return [...new Set([folded, bare, folded.replaceAll('oe', 'œ').replaceAll('ae', 'æ')])]
}

/** A pattern in which typed signs stand for themselves. */
const literal = (text: string) => text.replace(/[!%_]/g, '!$&')

export interface ArcherQuery {
  /** Words that all occur in an archer's names, licence, clubs or category. */
  q?: string
  /** The country whose list is searched; all of them without one. */
  iocCode?: string
  /** Counted from 1. */
  page?: number
  limit?: number
}

/** The condition that archers meet in whom all words occur. */
function conditionOf(dialect: Database['dialect'], words: readonly string[], iocCode?: string) {
  const like = `${SEARCHED[dialect].words} LIKE ? ESCAPE '!'`
  const spellings = words.map(spellingsOf)
  const conditions = spellings.map((ways) => `(${ways.map(() => like).join(' OR ')})`)
  return {
    sql: [iocCode ? 'LueIocCode = ?' : '1 = 1', ...conditions].join(' AND '),
    params: [...(iocCode ? [iocCode] : []), ...spellings.flat().map((word) => `%${literal(word)}%`)],
  }
}

/** Puts first whose licence was typed, then whose names were, in either order. */
function rankOf(dialect: Database['dialect'], words: readonly string[]) {
  const typed = literal(foldLetters(words.join(' ')))
  const turned = words.slice(1).map((_, at) => [...words.slice(at + 1), ...words.slice(0, at + 1)].join(' '))
  const patterns = [`%\t${typed}\n%`, `${typed}\t%`, ...turned.map((name) => `${literal(foldLetters(name))}\t%`)]
  const cases = patterns.map((_, rank) => `WHEN ${SEARCHED[dialect].words} LIKE ? ESCAPE '!' THEN ${Math.min(rank, 2)}`)
  return { sql: `CASE ${cases.join(' ')} ELSE 3 END, `, params: patterns }
}

const wordsIn = (typed = '') => typed.split(/\s+/).filter(Boolean)

async function readPage(db: Database, { q, iocCode, page = 1, limit = 25 }: ArcherQuery) {
  const words = wordsIn(q)
  const { from, order } = SEARCHED[db.dialect]
  const condition = conditionOf(db.dialect, words, iocCode)
  const rank = words.length ? rankOf(db.dialect, words) : { sql: '', params: [] }
  return db
    .query<LookUpEntriesRow>(
      `SELECT ${COLUMNS} FROM ${from} WHERE ${condition.sql}
       ORDER BY ${rank.sql} LueDefault DESC, ${order} LIMIT ? OFFSET ?`,
      [...condition.params, ...rank.params, limit, (page - 1) * limit],
    )
    .catch(noneWhereMissing)
}

async function count(db: Database, { q, iocCode }: ArcherQuery): Promise<number> {
  const { sql, params } = conditionOf(db.dialect, wordsIn(q), iocCode)
  const [answer] = await db
    .query<{ total: number }>(`SELECT COUNT(*) AS total FROM ${SEARCHED[db.dialect].from} WHERE ${sql}`, params)
    .catch(noneWhereMissing)
  return answer?.total ?? 0
}

/** SQLite takes this many rows a statement, each with two values. */
const WRITTEN_AT_ONCE = MAX_PARAMS / 2

/** Makes the text that SQLite searches for all archers who lack it. */
export async function writeWords(db: Database) {
  if (db.dialect !== 'sqlite') return
  const lacking = 'FROM LookUpEntries WHERE LueWords IS NULL'
  const isLacking = async () => (await db.query(`SELECT 1 ${lacking} LIMIT 1`)).length > 0
  while (await isLacking()) {
    await db.exclusive(async (db) => {
      const archers = await db.query<LookUpEntriesRow & { id: number }>(
        `SELECT rowid AS id, ${COLUMNS} ${lacking} LIMIT ${WRITTEN_AT_ONCE}`,
      )
      if (!archers.length) return
      await db.execute(
        `UPDATE LookUpEntries SET LueWords = made.column2
         FROM (VALUES ${archers.map(() => '(?, ?)').join(', ')}) AS made WHERE rowid = made.column1`,
        archers.flatMap((archer) => [archer.id, wordsOf(archer)]),
      )
    })
  }
}

/** The likeliest of the archers in whom all words occur. */
export async function findArchers(db: Database, query: ArcherQuery): Promise<LookUpEntriesRow[]> {
  await writeWords(db)
  return readPage(db, query)
}

/** One page of them, and how many there are. */
export async function listArchers(db: Database, query: ArcherQuery) {
  await writeWords(db)
  const { page = 1, limit = 25 } = query
  const [items, total] = await Promise.all([readPage(db, query), count(db, query)])
  return { items, total, page, limit }
}
