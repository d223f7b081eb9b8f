import { ianseoTables } from '../../db/schema'
import type { RowValues } from '../../db/statements'
import { bytesOf, type Serialized, textOf, unserialize } from '../settings/serialized'

/** A tournament file as it was read: the competition's own row, and the rows of all other tables. */
export interface TournamentFile {
  tournament: RowValues
  tables: Record<string, RowValues[]>
  /** All that a recovery kit holds, where the competition comes from one. */
  inKit?: KitTournament[]
}

export interface KitTournament {
  id: number
  code: string
  name: string
  startDate: string
  endDate: string
}

type Value = Serialized<string | Uint8Array>

/** Whether a column holds bytes, as far as it is known. */
const holdsBytes = new Map(
  Object.values(ianseoTables).flatMap((table) =>
    Object.entries(table).map(([name, { sqlite }]) => [name, sqlite === 'BLOB'] as const),
  ),
)

/** Nothing in the file tells pictures from texts. In unknown columns a picture is what holds a zero byte and no text. */
function readString(binary: string, column: string | number): string | Uint8Array {
  const isKnown = holdsBytes.get(String(column))
  if (isKnown) return bytesOf(binary)
  const text = textOf(binary)
  const isPicture = isKnown === undefined && text === binary && binary.includes('\0') && /[\x80-\xff]/.test(binary)
  return isPicture ? bytesOf(binary) : text
}

const isMap = (value: Value | undefined): value is Record<string, Value> =>
  typeof value === 'object' && value !== null && !Array.isArray(value) && !(value instanceof Uint8Array)

/** Reads the content of a tournament file; fails on anything else. The values of its rows are as unchecked as it is. */
export function parseTournamentFile(binary: string): TournamentFile {
  const content: Value = unserialize(binary, readString)
  const own = isMap(content) ? content.Tournament : undefined
  if (!isMap(own)) throw new Error('This file holds no tournament')
  const { Tournament: _own, ...tables } = content as Record<string, Value>
  const rowsOf = (rows: Value) => Object.values(isMap(rows) || Array.isArray(rows) ? rows : []).filter(isMap)
  return {
    tournament: own as RowValues,
    tables: Object.fromEntries(Object.entries(tables).map(([table, rows]) => [table, rowsOf(rows) as RowValues[]])),
  }
}
