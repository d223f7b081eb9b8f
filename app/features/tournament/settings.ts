import { addDays, type Day, dayOf, daysBetween } from '../../core/days'
import type { TournamentDetails } from '../../core/engine/tournaments/tournament-details'
import { guessOffset, normalizeTimezoneValue } from '../../core/timezone'

/** The columns that the settings dialog shows as texts. */
const TEXTS = [
  'ToCode',
  'ToName',
  'ToNameShort',
  'ToComDescr',
  'ToCommitee',
  'ToIocCode',
  'ToWhere',
  'ToVenue',
  'ToTimeZone',
  'ToCurrency',
  'ToPrintLang',
] as const

/** What the dialog changes of the competition's own row, by its columns. */
export type Settings = Record<
  (typeof TEXTS)[number] | 'ToWhenFrom' | 'ToWhenTo' | 'ToPrintPaper' | 'ToPrintChars',
  string
> & {
  ToIsORIS: boolean
}
type SettingName = keyof Settings

/** Ianseo writes "1", and others have written "0" for no. */
export const isOris = (value: unknown) => !['', '0'].includes(String(value ?? '').trim())

export const settingsOf = (tournament: TournamentDetails): Settings => ({
  ...(Object.fromEntries(TEXTS.map((name) => [name, (tournament[name] ?? '').trim()])) as Record<
    (typeof TEXTS)[number],
    string
  >),
  ToWhenFrom: dayOf(tournament.ToWhenFrom) ?? '',
  ToWhenTo: dayOf(tournament.ToWhenTo) ?? '',
  ToPrintPaper: String(tournament.ToPrintPaper),
  ToPrintChars: String(tournament.ToPrintChars),
  ToIsORIS: isOris(tournament.ToIsORIS),
})

/** The last day once the first one has changed: several days move whole, and a single one stays the last where it can. */
export function lastDayFrom(from: Day, { ToWhenFrom, ToWhenTo }: Pick<Settings, 'ToWhenFrom' | 'ToWhenTo'>): Day {
  if (ToWhenFrom < ToWhenTo) return addDays(from, daysBetween(ToWhenFrom, ToWhenTo))
  return from < ToWhenTo ? ToWhenTo : from
}

export const SHORT_NAME_LENGTH = 60

/** What a competition cannot do without once it has it. */
const NEEDED: readonly SettingName[] = ['ToName', 'ToWhere', 'ToWhenFrom', 'ToWhenTo', 'ToComDescr', 'ToCommitee']

const CODE = /^[A-Z0-9]{1,8}$/

/** What the user typed, as it is stored. */
function storedAs(name: SettingName, typed: Settings): string {
  const value = typed[name]
  if (typeof value === 'boolean') return value ? '1' : ''
  if (name === 'ToCode' || name === 'ToIocCode') return value.toUpperCase()
  if (name === 'ToTimeZone') return normalizeTimezoneValue(value, guessOffset)
  if (name === 'ToNameShort') return value || typed.ToName.slice(0, SHORT_NAME_LENGTH)
  return value
}

/** What differs from what the dialog showed at first. Nobody else's change is sent along, nor checked. */
export function changedSettings(shown: Settings, typed: Settings): Partial<Record<SettingName, string>> {
  const names = (Object.keys(shown) as SettingName[]).filter((name) => typed[name] !== shown[name])
  // A competition keeps its code when its field is emptied.
  return Object.fromEntries(
    names.filter((name) => name !== 'ToCode' || typed.ToCode).map((name) => [name, storedAs(name, typed)]),
  )
}

/** Which of the changes cannot be stored: a malformed code, or nothing in place of what is needed. */
export const refusedSettings = (changed: Partial<Record<SettingName, string>>) => ({
  code: changed.ToCode !== undefined && !CODE.test(changed.ToCode),
  missing: NEEDED.filter((name) => changed[name] === ''),
})
