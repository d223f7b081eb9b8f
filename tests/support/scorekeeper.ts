import type { Database } from '../../app/core/db/database'
import { rowOf } from '../../app/core/db/rows'
import { IskData, IskDevices, type IskDevicesRow } from '../../app/core/db/schema/devices'
import { insertRows, type RowValues, updateRows, upsertRow } from '../../app/core/db/statements'
import { placeNumber } from '../../app/core/engine/sessions/session-places'
import { decodeModuleParam } from '../../app/core/engine/settings/module-params'

interface End {
  session: number
  target: number
  letter: string
  distance: number
  end: number
  arrows: string
  signed?: boolean
}

const STAGED_KEY = Object.keys(IskData).slice(0, 9)
const MODULE = 'ISK-NG'

const clock = () => new Date().toISOString().slice(0, 19).replace('T', ' ')
const placeOf = ({ session, target, letter }: End) => `${session}.${target}${letter}`

/**
 * Ianseo's scoring devices as far as they meet its database: each asks the server for its set-up, keeps the ends that
 * its archers enter, and sends them as soon as it has a network.
 */
export function createScorekeeper(db: Database, tournamentId: number) {
  async function readParam(name: string): Promise<Record<string, unknown>> {
    const [row] = await db.query<{ MpValue: string }>(
      'SELECT MpValue FROM ModulesParameters WHERE MpModule = ? AND MpParameter = ? AND MpTournament = ?',
      [MODULE, name, tournamentId],
    )
    return Object(decodeModuleParam(row?.MpValue))
  }

  function createDevice(id: string) {
    const entered = new Map<string, End>()
    const unsent = new Set<string>()
    const device = {
      id,
      isOnline: true,
      /** In per cent; below 0 while it charges. */
      battery: 100,

      /** Keeps an end that its archers entered or corrected. */
      enter(end: End) {
        const key = `${placeOf(end)}/${end.distance}/${end.end}`
        entered.set(key, end)
        unsent.add(key)
      },

      /** Asks the server for news and sends what waits. Answers how many ends the server did not take. */
      async poll() {
        if (!device.isOnline || device.battery === 0) return unsent.size
        const [row] = await db.query<IskDevicesRow>('SELECT * FROM IskDevices WHERE IskDvDevice = ?', [id])
        const news: RowValues = { IskDvBattery: device.battery, IskDvLastSeen: clock(), IskDvProConnected: 1 }
        if (row?.IskDvProActive && !row.IskDvSetup) {
          const { session } = Object((await readParam('Sequence'))[row.IskDvGroup ?? 0]) as { session?: number }
          Object.assign(news, {
            IskDvSetup: JSON.stringify({ target: row.IskDvTarget }),
            IskDvSetupConfirmed: 1,
            ...(session && { IskDvSchedKey: `Q${session}` }),
          })
        }
        const locked = Object.values(await readParam('LockedSessions'))
        const sent = [...unsent].filter((key) => {
          const { session, distance } = entered.get(key)!
          return !locked.includes(`Q|${session}|${distance}`)
        })
        await db.transaction([
          updateRows('IskDevices', news, { IskDvDevice: id }),
          ...sent.map((key) => upsertRow(db.dialect, 'IskData', stagedRow(entered.get(key)!), STAGED_KEY)),
        ])
        for (const key of sent) unsent.delete(key)
        return unsent.size
      },

      /** The text of the code that shows everything it has of a session. */
      codeText(session: number) {
        const ends = [...entered.values()].filter((end) => end.session === session)
        const archers = [...new Set(ends.map(placeOf))].map((refKey) => {
          const own = ends.filter((end) => placeOf(end) === refKey)
          const scoring = [...new Set(own.map(({ distance }) => distance))].map((distance) => {
            const shot = own.filter((end) => end.distance === distance).sort((a, b) => a.end - b.end)
            const arrowstring = shot.map(({ arrows }) => arrows).join('')
            return { distance, arrowstring, signed: Number(shot.every(({ signed }) => signed)) }
          })
          return { refKey, scoring }
        })
        return JSON.stringify({ action: 'sendall', device: id, type: 'Q', session, archers })
      },
    }

    const stagedRow = ({ session, target, letter, distance, end, arrows, signed }: End) =>
      rowOf(IskData, {
        IskDtTournament: tournamentId,
        IskDtType: 'Q',
        IskDtTargetNo: placeNumber(session, target, letter),
        IskDtDistance: distance,
        IskDtEndNo: end,
        IskDtSession: session,
        IskDtArrowstring: arrows,
        IskDtIsSigned: Number(signed ?? false),
        IskDtDevice: id,
        IskDtUpdate: clock(),
      }) as unknown as RowValues

    return device
  }

  return {
    /** A device that has connected to the server once, and stands on no target yet. */
    async register(code: string, values: Partial<IskDevicesRow> = {}) {
      const device = createDevice(`tablet-${code}`)
      const row = { IskDvDevice: device.id, IskDvCode: code, IskDvLastSeen: clock(), IskDvVersion: '3.1.0', ...values }
      await db.transaction(insertRows('IskDevices', [rowOf(IskDevices, row)]))
      return device
    },
  }
}
