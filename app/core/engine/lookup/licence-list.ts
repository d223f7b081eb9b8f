/*
 * Turns a federation's list of archers into rows for the licence base, one for each code, in the
 * order in which the codes first appear. A single incomplete entry refuses the whole list.
 */
import { ZERO_DATE } from '../../db/schema'
import type { RowValues } from '../../db/statements'
import { type Fields, recordOf } from '../../records'

/**
 * A field that is missing or null becomes an empty text, not the word "null"; `numberIn` likewise
 * makes 0 of whatever is no number.
 */
const textIn = (archer: Fields, name: string) => String(archer[name] || '').trim()
const numberIn = (archer: Fields, name: string) => Number(archer[name]) || 0

/**
 * An 'm' in either case gives the sex 0; anything else, a missing field included, gives 1.
 */
function rowOf(archer: Fields, iocCode: string): RowValues {
  return {
    LueCode: textIn(archer, 'Id'),
    LueIocCode: iocCode,
    LueFamilyName: textIn(archer, 'FamilyName'),
    LueName: textIn(archer, 'GivenName'),
    LueSex: textIn(archer, 'Gender').toUpperCase() === 'M' ? 0 : 1,
    LueClassified: 0,
    LueCtrlCode: textIn(archer, 'BirthDate'),
    LueCountry: textIn(archer, 'CountryCode'),
    LueCoDescr: textIn(archer, 'CountryName'),
    LueCoShort: textIn(archer, 'ShortCountryName'),
    LueCountry2: '',
    LueCoDescr2: '',
    LueCoShort2: '',
    LueCountry3: '',
    LueCoDescr3: '',
    LueCoShort3: '',
    LueDivision: '',
    LueClass: '',
    LueSubClass: '',
    LueStatus: numberIn(archer, 'Status'),
    LueStatusValidUntil: ZERO_DATE,
    LueDefault: 1,
    LueNameOrder: numberIn(archer, 'NameOrder'),
  }
}

/** The rows of the licence base for a federation's list. Of an archer who is in it twice, the first one counts. */
export function licenceRows(list: readonly unknown[], iocCode: string): RowValues[] {
  const rows = new Map<unknown, RowValues>()
  for (const archer of list) {
    const row = rowOf(recordOf(archer), iocCode)
    // This comes before the check for duplicates, so an incomplete second entry of an archer is
    // refused too.
    if (!row.LueCode || !row.LueFamilyName || !row.LueName) {
      throw new Error('The FFTA file contains at least one incomplete row.')
    }
    if (!rows.has(row.LueCode)) rows.set(row.LueCode, row)
  }
  if (!rows.size) throw new Error('No archer entry was found in the provided file.')
  return [...rows.values()]
}
