/*
 * Reads and changes the rows of scoring devices and the parameters that steer them for one
 * competition, and offers both as a single store object. For a read, readStates and readMonitor
 * gather plain rows, and buildMonitor turns them into the answer that monitor, listDevices and
 * getTargetDetail share. A change that depends on the present row of a device runs in db.exclusive
 * under settingsLock, while a change to parameters goes through changeDeviceParams, whose callback
 * returns the values to store and the answer to give. Where devices have to learn of a change,
 * SETUP_GONE is written to their rows.
 */
import { groupBy } from '../../collections'
import type { Database } from '../../db/database'
import { noneWhereMissing } from '../../db/missing'
import type { IskDevicesRow } from '../../db/schema'
import { type RowValues, updateRows } from '../../db/statements'
import { badRequest, notFound } from '../../errors'
import type { Fields } from '../../records'
import { DISTANCES } from '../ranking/distances'
import { readShotDistances } from '../ranking/distances.store'
import type { ParameterValues } from '../settings/parameters'
import {
  type Competition,
  changeDeviceParams,
  deviceParams,
  lockedIn,
  lockKey,
  sequenceOf,
  settingsLock,
} from './device-params'
import { createDeviceScoresStore } from './device-scores.store'
import { deviceSetupView, normalizeDeviceSetup } from './device-setup'
import { groupIndex, groupLetter } from './device-target'
import { buildMonitor, type MonitorRows } from './monitor'

/** What devices are told when they start, where that was ever set. */
function setupIn({ map }: ParameterValues) {
  const setup = map('QRCode-Setup')
  // An empty map counts as never set, so callers can tell "no options yet" from stored ones by
  // undefined alone.
  return Object.keys(setup).length ? setup : undefined
}

const DEVICE_GONE = 'Device not found for this tournament'

/** A device asks for its set-up again once these are empty. */
const SETUP_GONE = { IskDvSetup: '', IskDvSetupConfirmed: 0 }

/** The scoring devices of Ianseo, through the tables that they share with it. */
export function createDevicesStore(db: Database) {
  // Sorted here and not in SQL because the target is text: parsed as a number, '9' comes before
  // '10', and text without a leading number counts as 0 and comes first. On the same target the
  // device seen last leads; if that is equal too, the comparison yields a zero and the code
  // decides. The db parameter hides the outer one on purpose, so that a caller inside an exclusive
  // section reads through its own handle.
  const readDevices = (db: Database, tournamentId: number) =>
    db
      .query<IskDevicesRow>('SELECT * FROM IskDevices WHERE IskDvTournament = ?', [tournamentId])
      .then((rows) =>
        rows.sort(
          (a, b) =>
            (Number.parseInt(a.IskDvTarget, 10) || 0) - (Number.parseInt(b.IskDvTarget, 10) || 0) ||
            (a.IskDvLastSeen < b.IskDvLastSeen ? 1 : -Number(a.IskDvLastSeen > b.IskDvLastSeen)) ||
            (a.IskDvCode < b.IskDvCode ? -1 : Number(a.IskDvCode > b.IskDvCode)),
        ),
      )

  // Binds the handle and the competition, so that a caller passes just the SQL. The statement must
  // hold exactly one placeholder, the one for the tournament.
  const reading =
    (db: Database, tournamentId: number) =>
    <Row>(sql: string) =>
      db.query<Row>(sql, [tournamentId]).catch(noneWhereMissing)

  /** What the devices say of themselves, and what each group of them scores. */
  async function readStates(db: Database, tournamentId: number) {
    // The result of noneWhereMissing is dropped: what it throws passes on, and otherwise null
    // records that the table is absent. An empty list could not say that, as a competition without
    // devices gives one too.
    const devices = await readDevices(db, tournamentId).catch((error) => {
      noneWhereMissing(error)
      return null
    })
    const read = reading(db, tournamentId)
    // Spreading false adds no key, so isMissing is there only when the table is absent. The
    // monitor tests for the key and not for its value.
    return {
      devices: devices ?? [],
      sequences: (await deviceParams(db, tournamentId).read()).map('Sequence'),
      staged: await read<MonitorRows['staged'][number]>('SELECT * FROM IskData WHERE IskDtTournament = ?'),
      ...(devices === null && { isMissing: true }),
    }
  }

  async function readMonitor(db: Database, tournamentId: number): Promise<MonitorRows> {
    const states = await readStates(db, tournamentId)
    const read = reading(db, tournamentId)
    // The default turns "no such row" into null, the form in which buildMonitor is given a missing
    // tournament.
    const [tournament = null] = await read<NonNullable<MonitorRows['tournament']>>(
      'SELECT ToId, ToCode, ToName, ToWhenFrom, ToWhenTo FROM Tournament WHERE ToId = ?',
    )
    // The inner join leaves out entries without a qualification row, while the left join keeps
    // archers without a country. One arrow string column is selected for each entry of DISTANCES,
    // so a change of that list changes this query as well.
    return {
      ...states,
      tournament,
      sessions: await read(
        `SELECT SesOrder, SesName, SesDtStart, SesDtEnd FROM Session
         WHERE SesTournament = ? AND SesType = 'Q' ORDER BY SesOrder`,
      ),
      layouts: await read(
        'SELECT DiSession, DiDistance, DiType, DiEnds, DiArrows FROM DistanceInformation WHERE DiTournament = ?',
      ),
      places: await read(
        `SELECT QuSession, QuTarget, QuLetter, EnName, EnFirstName, CoCode, CoName, CoNameComplete,
           ${DISTANCES.map((distance) => `QuD${distance}Arrowstring`).join(', ')}
         FROM Entries JOIN Qualifications ON QuId = EnId LEFT JOIN Countries ON CoId = EnCountry
         WHERE EnTournament = ?`,
      ),
    }
  }

  async function monitor({ tournamentId = 0 }: Partial<Competition> = {}) {
    const dataSource = db.dialect === 'mysql' ? 'api' : 'sqlite'
    const meta = { supported: true, dataSource, generatedAt: new Date().toISOString() }
    // Without a competition the answer has the same shape but empty lists, and the database is not
    // asked at all.
    if (!tournamentId) return { tournament: null, groups: [], sessions: [], devices: [], targetRoster: [], meta }
    // The rows of one answer are read inside one exclusive call and through the handle it passes
    // in; the inner db must not be swapped for the outer one.
    const rows = await db.exclusive((db) => readMonitor(db, tournamentId))
    const answer = buildMonitor(tournamentId, rows)
    // Without the devices table the tournament is still named, but sessions and roster are emptied
    // and meta says why, so that a client can tell this from a competition that has no devices.
    if (!('isMissing' in rows)) return { ...answer, meta }
    const reason = 'IskDevices table not found'
    return { ...answer, sessions: [], targetRoster: [], meta: { ...meta, supported: false, reason } }
  }

  /** Changes a device of the competition by what it is now. */
  const changeDevice = <Result>(
    tournamentId: number,
    deviceId: string,
    change: (device: IskDevicesRow) => { changes: Partial<IskDevicesRow>; answer: Result },
  ) =>
    db.exclusive(async (db) => {
      // The row is read under the lock, so two toggles in the same competition follow one another
      // and the second flips what the first has stored. Asking for the tournament too makes a
      // device of another competition count as not found.
      const [device] = await db.query<IskDevicesRow>(
        'SELECT * FROM IskDevices WHERE IskDvDevice = ? AND IskDvTournament = ?',
        [deviceId, tournamentId],
      )
      if (!device) throw notFound(DEVICE_GONE)
      const { changes, answer } = change(device)
      // The device id alone is enough here, since the read above has already checked that the
      // device belongs to the competition.
      await db.transaction([updateRows('IskDevices', changes as RowValues, { IskDvDevice: deviceId })])
      return answer
    }, settingsLock(tournamentId))

  /** Devices fetch their set-up again when they next ask. */
  const resendTo = (tournamentId: number, group: number) =>
    updateRows('IskDevices', SETUP_GONE, { IskDvTournament: tournamentId, IskDvGroup: group })

  async function getProvisioning({ tournamentId }: Competition) {
    const params = await deviceParams(db, tournamentId).read()
    const [tournament] = await db.query<{ ToCode: string }>('SELECT ToCode FROM Tournament WHERE ToId = ?', [
      tournamentId,
    ])
    const setup = setupIn(params)
    // The view under setup is filled with defaults even where nothing is stored, whereas
    // setupPayload is the stored map itself, or null. An unknown tournament and a blank code both
    // give a null tournamentCode.
    return {
      serverUrl: params.text('ServerUrl'),
      serverUrlPin: params.text('ServerUrlPin'),
      forceQrCodeScanning: params.isOn('ForceQRCodeScanning'),
      usePersonalDevices: params.isOn('UsePersonalDevices'),
      tournamentCode: tournament?.ToCode.trim() || null,
      setup: deviceSetupView(setup),
      setupPayload: setup ?? null,
    }
  }

  // Lists the distances that readShotDistances gives, each with its lock state. The parameters are
  // handed in, so that setAllLocks can work from those it was given under its own change. A key
  // such as 'Q|1|2' stands for session 1, distance 2; stored locks that match no listed distance
  // do not show up.
  async function readLocks(db: Database, tournamentId: number, params: ParameterValues) {
    const locked = lockedIn(params)
    return (await readShotDistances(db, tournamentId)).map(({ DiSession: session, DiDistance: distance }) => {
      const key = lockKey(session, distance)
      return { session, distance, key, locked: locked.includes(key) }
    })
  }

  return {
    ...createDeviceScoresStore(db),
    monitor,

    /** The devices by what they say of themselves, without who stands where they are. */
    async listDevices({ tournamentId }: Competition) {
      // The empty lists stand in for what readMonitor would have fetched, so buildMonitor can be
      // used as it is. If the devices table is absent, the result is just an empty list.
      const around = { tournament: null, sessions: [], layouts: [], places: [] }
      return buildMonitor(tournamentId, { ...around, ...(await readStates(db, tournamentId)) }).devices
    },

    async getTargetDetail(key: string, competition: Partial<Competition> = {}) {
      const answer = await monitor(competition)
      // The key may be a target or a device id, in any case and with spaces around it. A device
      // without a target never matches by target, as undefined equals no string. No match leaves
      // devices empty and raises no error.
      const isMeant = (text: string | null) => text?.toUpperCase() === key.trim().toUpperCase()
      return { ...answer, devices: answer.devices.filter(({ targetNo, id }) => isMeant(targetNo) || isMeant(id)) }
    },

    refreshConfig: (deviceId: string, { tournamentId }: Competition) =>
      changeDevice(tournamentId, deviceId, () => ({ changes: SETUP_GONE, answer: { id: deviceId, refreshed: true } })),

    // A stored 0 becomes 1 and any other number becomes 0; the answer negates the same old value,
    // so no second read is needed. The confirmation is reset but IskDvSetup stays, unlike in
    // refreshConfig.
    toggleActive: (deviceId: string, { tournamentId }: Competition) =>
      changeDevice(tournamentId, deviceId, ({ IskDvProActive }) => ({
        changes: { IskDvProActive: Number(!IskDvProActive), IskDvSetupConfirmed: 0 },
        answer: { id: deviceId, active: !IskDvProActive },
      })),

    // Touches neither the set-up nor its confirmation.
    togglePersonal: (deviceId: string, { tournamentId }: Competition) =>
      changeDevice(tournamentId, deviceId, ({ IskDvPersonal }) => ({
        changes: { IskDvPersonal: Number(!IskDvPersonal) },
        answer: { id: deviceId, personal: !IskDvPersonal },
      })),

    /** Frees the device for any competition. */
    toggleLink: (deviceId: string, { tournamentId }: Competition) =>
      changeDevice(tournamentId, deviceId, () => ({
        changes: { ...SETUP_GONE, IskDvTournament: 0, IskDvTarget: '0', IskDvProActive: 0 },
        answer: { id: deviceId, linked: false },
      })),

    /** Puts a device on a target: the given one, or whichever has the code, wherever it was. */
    assign: (
      deviceId: string,
      {
        tournamentId,
        target,
        group,
        deviceCode,
      }: Competition & { target?: number; group?: string; deviceCode?: string },
    ) =>
      db.exclusive(async (db) => {
        if (!target || target < 1) throw badRequest('Invalid target')
        // A code of nothing but spaces becomes empty and is treated as not given, so the search
        // falls back to the device id.
        const code = deviceCode?.trim().toUpperCase()
        // A code is looked up across competitions, which is how a device is fetched from
        // elsewhere; the id is looked up within this competition alone. With a code, deviceId
        // plays no part.
        const [device] = code
          ? await db.query<IskDevicesRow>('SELECT * FROM IskDevices WHERE IskDvCode = ?', [code])
          : await db.query<IskDevicesRow>('SELECT * FROM IskDevices WHERE IskDvDevice = ? AND IskDvTournament = ?', [
              deviceId,
              tournamentId,
            ])
        if (!device) {
          throw code
            ? notFound(
                'No device found for this code - it must have already completed its own server connection at least once.',
                'unknownDevice',
              )
            : notFound(DEVICE_GONE)
        }
        // Where this is null, IskDvGroup is left out of the changes and the device keeps the group
        // it had, while the answer reports what groupLetter makes of null.
        const index = groupIndex(group)
        const changes: RowValues = {
          ...SETUP_GONE,
          IskDvTournament: tournamentId,
          IskDvTarget: String(target),
          ...(index !== null && { IskDvGroup: index }),
        }
        // Uses the id of the row that was found, since with a code it may differ from the deviceId
        // that was passed in.
        await db.transaction([updateRows('IskDevices', changes, { IskDvDevice: device.IskDvDevice })])
        return { id: device.IskDvDevice, target, group: groupLetter(index) }
      }, settingsLock(tournamentId)),

    async listGroups({ tournamentId }: Competition) {
      const devices = await readDevices(db, tournamentId).catch(noneWhereMissing)
      const params = await deviceParams(db, tournamentId).read()
      const sequences = params.map('Sequence')
      const grouping = params.map('Grouping')
      // Devices without a group are gathered under -1 and filtered out below. A group is listed
      // only if a device is in it, even if a sequence is stored for it.
      const grouped = groupBy(devices, ({ IskDvGroup }) => IskDvGroup ?? -1)
      return [...grouped]
        .filter(([index]) => index >= 0)
        .sort(([a], [b]) => a - b)
        .map(([index, own]) => {
          // Number comes before Boolean for the grouping flag because a stored '0' would be truthy
          // as text. A group without a stored entry counts as not grouping.
          const { session, distance } = sequenceOf(sequences, index)
          return {
            index,
            letter: groupLetter(index)!,
            deviceCount: own.length,
            session: session ?? null,
            distance: distance ?? null,
            grouping: Boolean(Number(grouping[index] ?? 0)),
          }
        })
    },

    setGroupSequence: (
      index: number,
      { tournamentId, session = 0, distance }: Competition & { session?: number; distance?: number },
    ) =>
      changeDeviceParams(db, tournamentId, async (params, db) => {
        // The default of 0 makes a missing session fail here as well, before anything is written.
        if (session < 1) throw badRequest('Invalid session')
        const entry = { session, distance: distance || null }
        await db.transaction([resendTo(tournamentId, index)])
        // The stored map is spread first, so just this group's entry is replaced. The map must
        // come from the params of the callback: a copy read earlier could drop what another change
        // has stored meanwhile.
        return { values: { Sequence: { ...params.map('Sequence'), [index]: entry } }, answer: { index, ...entry } }
      }),

    // Keeps the entries of other groups in the same way, but does not make devices fetch their
    // set-up again.
    setGroupGrouping: (index: number, { tournamentId, enabled = false }: Competition & { enabled?: boolean }) =>
      changeDeviceParams(db, tournamentId, async (params) => ({
        values: { Grouping: { ...params.map('Grouping'), [index]: enabled } },
        answer: { index, grouping: enabled },
      })),

    async resendGroupConfig(index: number, { tournamentId }: Competition) {
      // A group without devices updates no row and gets the same answer.
      await db.transaction([resendTo(tournamentId, index)])
      return { index, resent: true }
    },

    getProvisioning,

    async saveProvisioning(given: ProvisioningChange) {
      // This is no partial update: an address or PIN left out is stored as empty text and a flag
      // left out as false. Only the device options are kept when they are not given; given ones
      // are combined with those stored.
      const { tournamentId, serverUrl = '', serverUrlPin = '', forceQrCodeScanning, usePersonalDevices, setup } = given
      await changeDeviceParams(db, tournamentId, async (params) => ({
        values: {
          ServerUrl: serverUrl.trim(),
          ServerUrlPin: serverUrlPin.trim(),
          ForceQRCodeScanning: forceQrCodeScanning ?? false,
          UsePersonalDevices: usePersonalDevices ?? false,
          ...(setup && { 'QRCode-Setup': normalizeDeviceSetup(setup, setupIn(params)) }),
        },
        answer: undefined,
      }))
      // Read again after the change, so the caller sees the trimmed and normalized values.
      return getProvisioning({ tournamentId })
    },

    listLocks: async ({ tournamentId }: Competition) =>
      readLocks(db, tournamentId, await deviceParams(db, tournamentId).read()),

    toggleLock: ({ tournamentId, key = '' }: Competition & { key?: string }) =>
      changeDeviceParams(db, tournamentId, async (params) => {
        if (!key) throw badRequest('Missing lock key')
        const locked = lockedIn(params)
        const isLocked = locked.includes(key)
        // The whole list is written back. Removing filters out every copy of the key, and adding
        // happens only if it was absent, so toggling creates no duplicates. The key is not
        // compared with the distances being shot, so keys of other stages can be toggled too.
        const LockedSessions = isLocked ? locked.filter((other) => other !== key) : [...locked, key]
        return { values: { LockedSessions }, answer: { key, locked: !isLocked } }
      }),

    /** Locks or opens every distance of the qualification; what Ianseo has locked of other stages stays. */
    setAllLocks: ({ tournamentId, locked = false }: Competition & { locked?: boolean }) =>
      changeDeviceParams(db, tournamentId, async (params, db) => {
        const keys = (await readLocks(db, tournamentId, params)).map(({ key }) => key)
        // Keys starting with 'Q|' are dropped and built anew from the distances shot now, which
        // also clears locks of distances no longer shot. With 'I|1|1' stored and two distances in
        // session 1, locking gives 'I|1|1', 'Q|1|1', 'Q|1|2', and opening gives 'I|1|1' again.
        const others = lockedIn(params).filter((key) => !key.startsWith('Q|'))
        const LockedSessions = [...others, ...(locked ? keys : [])]
        return { values: { LockedSessions }, answer: { locked: LockedSessions } }
      }),
  }
}
export type DevicesStore = ReturnType<typeof createDevicesStore>

interface ProvisioningChange extends Competition {
  serverUrl?: string
  serverUrlPin?: string
  forceQrCodeScanning?: boolean
  usePersonalDevices?: boolean
  setup?: Fields
}
