import { type LookUpEntriesRow, ZERO_DATE } from '../../db/schema'
import { NO_LICENCE } from '../names'

/** Whose list is meant where nobody says another. */
export const DEFAULT_COUNTRY = 'FRA'

/** An archer as people fill one in. */
export interface ArcherInput {
  code?: string
  iocCode?: string
  familyName?: string
  /** The given name. */
  name?: string
  gender?: 'M' | 'F'
  birthDate?: string
  clubCode?: string
  clubName?: string
  clubShortName?: string
}

export interface ArcherChange extends ArcherInput {
  originalCode?: string
  originalIocCode?: string
  was?: ArcherInput
}

/** The column of each field. */
export const ARCHER_COLUMNS = {
  code: 'LueCode',
  iocCode: 'LueIocCode',
  familyName: 'LueFamilyName',
  name: 'LueName',
  gender: 'LueSex',
  birthDate: 'LueCtrlCode',
  clubCode: 'LueCountry',
  clubName: 'LueCoDescr',
  clubShortName: 'LueCoShort',
} as const satisfies Record<keyof ArcherInput, keyof LookUpEntriesRow>

export const archerOf = (row: LookUpEntriesRow): Required<ArcherInput> => ({
  code: row.LueCode,
  iocCode: row.LueIocCode,
  familyName: row.LueFamilyName,
  name: row.LueName,
  gender: row.LueSex === 1 ? 'F' : 'M',
  birthDate: row.LueCtrlCode === ZERO_DATE ? '' : (row.LueCtrlCode ?? ''),
  clubCode: row.LueCountry,
  clubName: row.LueCoDescr,
  clubShortName: row.LueCoShort,
})

/** Stands for the licence of who has none. */
export function makeArcherCode() {
  const bytes = crypto.getRandomValues(new Uint8Array(6))
  return `${NO_LICENCE}${[...bytes].map((byte) => byte.toString(16).padStart(2, '0').toUpperCase()).join('')}`
}
