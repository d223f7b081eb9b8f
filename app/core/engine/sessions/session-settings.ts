import type { Database } from '../../db/database'
import { noneWhereMissing } from '../../db/missing'
import type { IskDevicesRow } from '../../db/schema'
import { updateRows } from '../../db/statements'
import { FIELD_PLAN_MODULE } from '../field/field-settings'
import type { ParamValue } from '../settings/module-params'
import { parametersOf } from '../settings/parameters'

/** The new number of a session, or 0 when it was removed. */
type NewNumber = (session: number) => number

interface Setting {
  module: string
  parameter: string
  /** Where that isn't Ianseo's form. */
  encode?: (value: unknown) => string
  renumber(value: ParamValue, newNumber: NewNumber): unknown
}

const entriesOf = (value: ParamValue) => (typeof value === 'object' && value !== null ? Object.entries(value) : [])

/** The settings of a competition that name its shooting sessions. */
const SETTINGS: readonly Setting[] = [
  {
    // The reserved places, by session.
    module: FIELD_PLAN_MODULE,
    parameter: 'blocked',
    encode: JSON.stringify,
    renumber: (value, newNumber) =>
      Object.fromEntries(
        entriesOf(value).flatMap(([session, places]) => {
          const number = newNumber(Number(session))
          return number ? [[number, places]] : []
        }),
      ),
  },
  {
    // What each group of scoring devices scores.
    module: 'ISK-NG',
    parameter: 'Sequence',
    renumber: (value, newNumber) =>
      Object.fromEntries(
        entriesOf(value).flatMap(([group, scored]) => {
          const entry = Object.fromEntries(entriesOf(scored))
          const session = newNumber(Number(entry.session))
          return session ? [[group, { ...entry, session }]] : []
        }),
      ),
  },
  {
    // What takes no more scores from devices, such as Q|1|2; keys of other stages have other letters.
    module: 'ISK-NG',
    parameter: 'LockedSessions',
    renumber: (value, newNumber) =>
      entriesOf(value).flatMap(([, key]) => {
        const [stage, session, ...rest] = String(key).split('|')
        if (stage !== 'Q') return [key]
        const number = newNumber(Number(session))
        return number ? [[stage, number, ...rest].join('|')] : []
      }),
  },
]

/** Brings the settings that name sessions, and what the scoring devices were told, in line with new numbers. */
export async function renumberSettings(db: Database, tournamentId: number, newNumber: NewNumber) {
  for (const { module, parameter, encode, renumber } of SETTINGS) {
    const { read, set } = parametersOf(db, module, tournamentId, encode)
    const stored = (await read()).value(parameter)
    if (stored) await db.transaction([set(parameter, renumber(stored, newNumber))])
  }

  const devices = await db
    .query<IskDevicesRow>('SELECT IskDvDevice, IskDvSchedKey FROM IskDevices WHERE IskDvTournament = ?', [tournamentId])
    .catch(noneWhereMissing)
  await db.transaction(
    devices.map(({ IskDvDevice, IskDvSchedKey }) => {
      const key = IskDvSchedKey.replace(/^(Q\.?)(\d+)/i, (_, stage, session) => `${stage}${newNumber(Number(session))}`)
      // A device without a set-up fetches a fresh one; until then it would score under the old number.
      const fresh = { IskDvSchedKey: key, IskDvSetup: '', IskDvSetupConfirmed: 0 }
      return updateRows('IskDevices', fresh, { IskDvDevice })
    }),
  )
}
