import { dayOf, isRealDay } from '../../days'
import { textFor, ZERO_DATE } from '../../db/schema/columns'
import { Tournament, type TournamentRow } from '../../db/schema/competition'
import type { RowValues } from '../../db/statements'
import { badRequest } from '../../errors'
import type { Fields } from '../../records'
import { type Change, requireSeen } from '../operations/seen'
import { codeOf } from './tournament-code'

/** What may be changed of a competition's own row, by the names that forms and the API use for it. */
const FIELDS = {
  code: 'ToCode',
  name: 'ToName',
  name_short: 'ToNameShort',
  online: 'ToOnlineId',
  location: 'ToWhere',
  venue: 'ToVenue',
  country: 'ToCountry',
  ioc_code: 'ToIocCode',
  timezone: 'ToTimeZone',
  start_date: 'ToWhenFrom',
  end_date: 'ToWhenTo',
  organizer_code: 'ToCommitee',
  organizer_descr: 'ToComDescr',
  sessions: 'ToNumSession',
  local_rule: 'ToLocRule',
  rule_type: 'ToTypeName',
  rule_sub: 'ToTypeSubRule',
  rule_num: 'ToType',
  distance: 'ToNumDist',
  ends: 'ToNumEnds',
  maxScoreDist: 'ToMaxDistScore',
  maxScoreInd: 'ToMaxFinIndScore',
  maxScoreTeam: 'ToMaxFinTeamScore',
  category: 'ToCategory',
  Ftie_name: 'ToGolds',
  Ftie_arrows: 'ToGoldsChars',
  Stie_name: 'ToXNine',
  Stie_arrows: 'ToXNineChars',
  international: 'ToIntEvent',
  is_oris: 'ToIsORIS',
  use_hht: 'ToUseHHT',
  currency: 'ToCurrency',
  print_lang: 'ToPrintLang',
  print_chars: 'ToPrintChars',
  print_paper: 'ToPrintPaper',
} as const satisfies Record<string, keyof typeof Tournament>

type Field = keyof typeof FIELDS
export type TournamentFields = Partial<Record<Field | (typeof FIELDS)[Field], string | number | boolean | null>>
export type TournamentChange = Change<TournamentFields>

function valueFor(column: (typeof FIELDS)[Field], given: unknown) {
  const { sqlite, mysql } = Tournament[column]
  if (column === 'ToCode') return codeOf(given)
  if (sqlite === 'INTEGER') return Number(given) || 0
  const text = textFor(Tournament[column], given)
  return mysql === 'DATE' ? (dayOf(text) ?? ZERO_DATE) : text
}

/** The columns that the fields name, each with the field. One that is given by its own name wins over the field's. */
const columnsIn = (fields: Fields) =>
  Object.entries(FIELDS).flatMap(([field, column]) => {
    const name = [column, field].find((name) => name in fields)
    return name ? [[column, name] as const] : []
  })

/** Refuses a date that no calendar has, or that is written in another way: it would take the place of a sound one. */
function requireDay(given: unknown) {
  const text = String(given ?? '').trim()
  if (text && !text.startsWith(ZERO_DATE) && !isRealDay(dayOf(text) ?? '')) throw badRequest(`Invalid date: ${text}`)
}

/** The columns that the fields set. */
export function normalizePayload(fields: Fields): RowValues {
  const columns = columnsIn(fields)
  for (const [column, name] of columns) if (Tournament[column].mysql === 'DATE') requireDay(fields[name])
  return Object.fromEntries(columns.map(([column, name]) => [column, valueFor(column, fields[name])]))
}

/** The columns that a change concerns, with what stood there before. */
export const columnsConcerned = ({ was, ...fields }: TournamentChange) =>
  columnsIn({ ...was, ...fields }).map(([column]) => column)

const columnOf = (name: string) =>
  Object.hasOwn(FIELDS, name) ? FIELDS[name as Field] : Object.values(FIELDS).find((column) => column === name)

/** What `read` answers of each field that stands for a column. */
const readFields = (fields: Fields, read: (column: (typeof FIELDS)[Field], given: unknown) => unknown) =>
  Object.fromEntries(
    Object.entries(fields).flatMap(([name, given]) => {
      const column = columnOf(name)
      return column ? [[name, read(column, given)]] : []
    }),
  )

/** Refuses to overwrite what whoever sends the change has not seen. */
export function requireSeenTournament(stored: TournamentRow, { was = {}, ...fields }: TournamentChange) {
  const change = { ...readFields(fields, valueFor), was: readFields(was, valueFor) }
  requireSeen(
    // Ianseo keeps blanks where there is nothing.
    readFields(was, (column) => valueFor(column, stored[column])),
    change,
  )
}
