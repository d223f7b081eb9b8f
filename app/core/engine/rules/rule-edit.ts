import type { Column, Table } from '../../db/schema'
import { widthOf } from '../../db/schema/columns'
import type { RowValues } from '../../db/statements'
import { badRequest, codedError } from '../../errors'
import type { Fields } from '../../records'
import type { KnownBrackets } from '../operations/known-brackets'
import type { KnownScores } from '../operations/known-scores'
import { buildTourRulesValue } from '../tournaments/creation-rows'
import type { TournamentDetails } from '../tournaments/tournament-details'

/** A change of one item of a competition's rules. */
export interface RuleRequest extends KnownBrackets, KnownScores {
  /** "delete" removes the item; anything else writes it, whether it is new or not. */
  action?: string
  /** One of `RULE_KINDS`. */
  kind: string
  /** The item's code, where the fields do not have it. */
  id?: string
  /** The values by their columns; those that are left out stay as they are. */
  fields?: Fields
  /** What stood there before, by the same names. */
  was?: Fields
}

const RANGES: Record<string, [least: number, most: number]> = {
  TINYINT: [-128, 127],
  'TINYINT UNSIGNED': [0, 255],
  SMALLINT: [-32_768, 32_767],
  'SMALLINT UNSIGNED': [0, 65_535],
}

/** The value as both databases take it: MariaDB alone would cut it by itself. What is no number becomes the default. */
function valueFor(column: Column, given: unknown): string | number {
  if (column.sqlite !== 'INTEGER')
    return String(given ?? '')
      .trim()
      .slice(0, widthOf(column))
  const number = given === '' || given === null ? Number.NaN : Math.trunc(Number(given))
  if (!Number.isFinite(number)) return Number(column.default ?? 0)
  const [least, most] = RANGES[column.mysql] ?? [0, 0xffff_ffff]
  return Math.min(most, Math.max(least, number))
}

/** The values that the fields give those columns that a request may set. */
export const valuesIn = (columns: Table, settable: readonly string[], fields: Fields): RowValues =>
  Object.fromEntries(
    settable.filter((name) => name in fields).map((name) => [name, valueFor(columns[name]!, fields[name])]),
  )

/** Refuses a code that no row can have; cut short, it could be another one's. */
export function requireCode(column: Column, name: string, code: string) {
  if (!code) throw badRequest(`${name} is required`)
  if (code.length > widthOf(column)) throw badRequest(`${name} has at most ${widthOf(column)} characters`)
}

/** Refuses to make an item anew that whoever changes it has seen, and somebody has deleted since. */
export function requireStanding(stored: object | undefined, { was = {} }: RuleRequest) {
  if (!stored && Object.keys(was).length) {
    throw codedError('NOT_FOUND', 'This item is not in the rules any more', { status: 404, reason: 'ruleGone' })
  }
}

export const keyOf = (columns: Table) => Object.keys(columns).filter((name) => columns[name]!.key)

/** Where the row came from: the competition's rule set, unless it says so itself. */
export function stampOf(columns: Table, row: RowValues, tournament: TournamentDetails): RowValues {
  const stamp = Object.keys(columns).find((name) => name.endsWith('TourRules'))
  return stamp ? { [stamp]: row[stamp] || buildTourRulesValue(tournament) } : {}
}
