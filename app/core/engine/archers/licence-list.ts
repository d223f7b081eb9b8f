import type { RowValues } from '../../db/statements'
import { type Fields, isRecord, recordOf } from '../../records'

/** In what the editions differ for a federation's list; other programs count on either. */
export interface ListRules {
  /** Whether the archers may come as the members of an object. */
  takesObject: boolean
  /** Whether one incomplete archer keeps all others out. */
  refusesIncomplete: boolean
  refusals: Record<'notBase64' | 'noList', string>
}

export const desktopList: ListRules = {
  takesObject: false,
  refusesIncomplete: true,
  refusals: {
    notBase64: 'Unable to decode the provided FFTA file.',
    noList: 'Unable to decode the provided FFTA file.',
  },
}

export const webList: ListRules = {
  takesObject: true,
  refusesIncomplete: false,
  refusals: { notBase64: 'Unable to decode the provided file.', noList: 'Unsupported federation file format.' },
}

const textIn = (archer: Fields, name: string) => String(archer[name] || '').trim()
const numberIn = (archer: Fields, name: string) => Number(archer[name]) || 0

/** The row of an archer in the licence base; the database fills the columns that no list knows. */
const rowOf = (archer: Fields, iocCode: string) => ({
  LueCode: textIn(archer, 'Id'),
  LueIocCode: iocCode,
  LueDivision: '',
  LueClass: '',
  LueFamilyName: textIn(archer, 'FamilyName'),
  LueName: textIn(archer, 'GivenName'),
  LueSex: textIn(archer, 'Gender').toUpperCase() === 'M' ? 0 : 1,
  LueCtrlCode: textIn(archer, 'BirthDate') || null,
  LueCountry: textIn(archer, 'CountryCode'),
  LueCoDescr: textIn(archer, 'CountryName'),
  LueCoShort: textIn(archer, 'ShortCountryName'),
  LueStatus: numberIn(archer, 'Status'),
  LueDefault: 1,
  LueNameOrder: numberIn(archer, 'NameOrder'),
})

/** The archers of a list: its items or, where an object may stand in its place, the members of that. */
export function listIn(content: unknown, { takesObject }: ListRules): unknown[] | undefined {
  if (Array.isArray(content)) return content
  return takesObject && isRecord(content) ? Object.values(content) : undefined
}

/**
 * The rows of the licence base for a federation's list, and how many archers were incomplete. Of an archer who is in it
 * twice, the first one counts.
 */
export function licenceRows(list: readonly unknown[], iocCode: string, { refusesIncomplete }: ListRules) {
  const rows = new Map<string, RowValues>()
  let skipped = 0
  for (const archer of list) {
    const row = rowOf(recordOf(archer), iocCode)
    if (!row.LueCode || !row.LueFamilyName || !row.LueName) skipped++
    else if (!rows.has(row.LueCode)) rows.set(row.LueCode, row)
  }
  if (skipped && refusesIncomplete) throw new Error('The FFTA file contains at least one incomplete row.')
  if (!rows.size) throw new Error('No archer entry was found in the provided file.')
  return { rows: [...rows.values()], skipped }
}
