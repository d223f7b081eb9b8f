import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import Sqlite from 'better-sqlite3'
import { messageOf } from '../../../../core/errors'
import type { Databases } from '../../config/databases'
import { deviceTokenOf } from '../../lib/device-token'
import type { ApiRequest } from '../../lib/request'
import { sha256 } from '../auth/passwords'

type Serving = Pick<ApiRequest, 'databases' | 'log'>
type Asking = Serving & Pick<ApiRequest, 'headers'>

/** How many distances are remembered, over all phones. Those told longest ago go first. */
const MOST = 20_000

/**
 * Stands for all that a phone was told of a card which is no longer that one. Each arrow that it sends is news then, and
 * what it leaves blank is not.
 */
const OUTDATED = ''

/** The arrows that each phone was last told of a distance, as printed. Phones show their cards on while a server restarts. */
function openFile(folder: string) {
  mkdirSync(folder, { recursive: true })
  const handle = new Sqlite(join(folder, 'told-cards.sqlite'))
  handle.pragma('journal_mode = WAL')
  handle.exec('CREATE TABLE IF NOT EXISTS Told (Card TEXT PRIMARY KEY, Arrows TEXT NOT NULL)')
  // The phone's 64 characters once came first.
  handle.exec("UPDATE Told SET Card = substr(Card, 66) || ',' || substr(Card, 1, 64) WHERE instr(Card, ',') = 65")
  const outdate = handle.prepare(`UPDATE Told SET Arrows = '${OUTDATED}' WHERE Card GLOB ? AND Arrows <> '${OUTDATED}'`)
  return {
    find: handle.prepare<[string], { Arrows: string }>('SELECT Arrows FROM Told WHERE Card = ?'),
    write: handle.prepare('REPLACE INTO Told VALUES (?, ?)'),
    forget: handle.prepare(`DELETE FROM Told WHERE rowid <= last_insert_rowid() - ${MOST}`),
    outdate: handle.transaction((patterns: readonly string[]) => {
      for (const pattern of patterns) outdate.run(pattern)
    }),
  }
}
const opened = new WeakMap<Databases, ReturnType<typeof openFile>>()

/** Scores are stored without it, too, such as on a full disk. */
function inFile<T>({ databases, log }: Serving, work: (told: ReturnType<typeof openFile>) => T): T | undefined {
  try {
    const told = opened.get(databases) ?? openFile(databases.folder)
    opened.set(databases, told)
    return work(told)
  } catch (error) {
    log.error('companion', 'told cards not kept', { error: messageOf(error) })
    return undefined
  }
}

function keyOf({ headers }: Asking, card: number, distance: number) {
  const token = deviceTokenOf(headers)
  return token && [card, distance, sha256(token)].join()
}

/** What the phone that asks was last told of a distance of a card. */
export function toldOf(request: Asking, card: number, distance: number) {
  const key = keyOf(request, card, distance)
  return key === undefined ? undefined : inFile(request, ({ find }) => find.get(key)?.Arrows.split(','))
}

export function rememberTold(request: Asking, card: number, distance: number, arrows: readonly string[]) {
  const key = keyOf(request, card, distance)
  if (!key) return
  inFile(request, ({ write, forget }) => {
    write.run(key, arrows.join())
    forget.run()
  })
}

/**
 * Ends what phones were told, of all cards or of some, and there of all distances or of some. A phone that sends a card
 * back keeps what a colleague has corrected there, but where a card was cleared or taken back as a whole, all that it
 * sends is news.
 */
export function outdateTold(request: Serving, cards?: readonly number[], distances?: readonly number[]) {
  const patternsOf = (card: number) => distances?.map((distance) => `${card},${distance},*`) ?? [`${card},*`]
  const patterns = cards?.flatMap(patternsOf) ?? ['*']
  if (patterns.length) inFile(request, ({ outdate }) => outdate(patterns))
}
