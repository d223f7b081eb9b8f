/*
 * Reads one parameter of a competition and turns its text into settings with a value in each
 * field: `readAccess` fetches the text, and `normalizeAccess` parses it and fills the gaps.
 */
import type { Database } from '../../db/database'
import { isRecord, parseRecord } from '../../records'
import { parametersOf } from '../settings/parameters'

export const ZEDAZIRE_ACCESS_MODULE = 'marwen'
export const ZEDAZIRE_ACCESS_PARAMETER = 'ZEDAZIRE_ACCESS'

/** What an organiser has set for the phones of a competition; they show its message. */
export interface ZedazireAccess {
  module: string
  parameter: string
  enabled: boolean
  roles: string[]
  message: string
  rawValue: string
}

export function normalizeAccess(value = ''): ZedazireAccess {
  const rawValue = value.trim()
  const { enabled, roles, message } = parseRecord(rawValue)
  // Roles become texts, `[1, "a"]` giving `["1", "a"]`, and anything but a list gives none. A
  // message that is a record becomes empty, where `String` would write `[object Object]`.
  return {
    module: ZEDAZIRE_ACCESS_MODULE,
    parameter: ZEDAZIRE_ACCESS_PARAMETER,
    enabled: Boolean(enabled),
    roles: Array.isArray(roles) ? roles.map(String) : [],
    message: isRecord(message) ? '' : String(message ?? '').trim(),
    rawValue,
  }
}

export async function readAccess(db: Database, tournamentId: number): Promise<ZedazireAccess> {
  const { texts } = await parametersOf(db, ZEDAZIRE_ACCESS_MODULE, tournamentId).read()
  return normalizeAccess(texts[ZEDAZIRE_ACCESS_PARAMETER])
}
