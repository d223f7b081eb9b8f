import { dayOf } from '../../days'
import { ZERO_DATE } from '../../db/schema/columns'
import { Tournament } from '../../db/schema/competition'
import type { RowValues } from '../../db/statements'
import type { Fields } from '../../records'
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

function valueFor(column: (typeof FIELDS)[Field], given: unknown) {
  const { sqlite, mysql } = Tournament[column]
  if (column === 'ToCode') return codeOf(given)
  if (sqlite === 'INTEGER') return Number(given) || 0
  const text = String(given ?? '').trim()
  return mysql === 'DATE' ? (dayOf(text) ?? ZERO_DATE) : text
}

/** The columns that the fields set. A column that is given by its own name wins over the field's. */
export function normalizePayload(fields: Fields): RowValues {
  const columns: RowValues = {}
  for (const [field, column] of Object.entries(FIELDS)) {
    const name = [column, field].find((name) => name in fields)
    if (name) columns[column] = valueFor(column, fields[name])
  }
  return columns
}
