import { groupBy, sum } from '../../collections'
import type { Database } from '../../db/database'
import { noneWhereMissing } from '../../db/missing'
import type { IskDataRow, IskDevicesRow, QualificationsRow } from '../../db/schema'
import { alignRows, type RowValues, updateRows } from '../../db/statements'
import { badRequest, notFound } from '../../errors'
import type { Fields } from '../../records'
import { LOCK_BITS } from '../locks/lock-bits'
import { assertUnlocked } from '../locks/locks.store'
import { DISTANCES, type Distance } from '../ranking/distances'
import { rankingLock, recomputeQualificationRanking } from '../ranking/qualification-ranking.store'
import { type Card, readCards } from '../results/card.store'
import { changeDistance } from '../results/score-card'
import type { DistanceLayout } from '../scoring/distance-rules'
import { type ParameterValues, parametersOf } from '../settings/parameters'
import { parseOfflinePayload } from './device-codes'
import { deviceSetupView, normalizeDeviceSetup } from './device-setup'
import { groupIndex, groupLetter, normalizeTarget } from './device-target'
import { buildMonitor, type DevicePlace, type MonitorRows } from './monitor'
import { anyRecalcWanted, CALC_PARAMS, normalizeCalcModes } from './recalculation'
import { countShot, isFullDistance, mergeDistanceArrows, mergeEndArrows } from './staged-arrows'

const parameters = (db: Database, tournamentId: number) => parametersOf(db, 'ISK-NG', tournamentId)

const lockedIn = ({ list }: ParameterValues) => list('LockedSessions').map(String)

/** What devices are told when they start, where that was ever set. */
function setupIn({ map }: ParameterValues) {
  const setup = map('QRCode-Setup')
  return Object.keys(setup).length ? setup : undefined
}

/** Held while a setting is read, changed and written whole. */
const settingsLock = (tournamentId: number) => `devices/${tournamentId}`

interface Competition {
  tournamentId: number
}

const DEVICE_GONE = 'Device not found for this tournament'

/** A device asks for its set-up again once these are empty. */
const SETUP_GONE = { IskDvSetup: '', IskDvSetupConfirmed: 0 }

type StagedRow = IskDataRow
const STAGED_KEY = [
  'IskDtTournament',
  'IskDtMatchNo',
  'IskDtEvent',
  'IskDtTeamInd',
  'IskDtType',
  'IskDtTargetNo',
  'IskDtDistance',
  'IskDtEndNo',
  'IskDtSession',
] as const

const DELETED_TOGETHER = 5000

/** Deletes ends as they were read: one that its device has corrected since then stays, be it by the case of a letter. */
function deleteStaged(db: Database, tournamentId: number, rows: readonly StagedRow[]) {
  const columns = [...STAGED_KEY, 'IskDtArrowstring'] as const
  const text = `${db.dialect === 'mysql' ? 'BINARY ' : ''}CONCAT_WS('/', ${columns.join(', ')})`
  const texts = rows.map((row) => columns.map((column) => row[column]).join('/'))
  return Array.from({ length: Math.ceil(texts.length / DELETED_TOGETHER) }, (_, index) => {
    const part = texts.slice(index * DELETED_TOGETHER, (index + 1) * DELETED_TOGETHER)
    return {
      sql: `DELETE FROM IskData WHERE IskDtTournament = ? AND ${text} IN (${part.map(() => '?').join(', ')})`,
      params: [tournamentId, ...part],
    }
  })
}

const distanceOfCard = ({ IskDtSession, IskDtTargetNo, IskDtDistance }: StagedRow) =>
  `${IskDtSession}/${IskDtTargetNo}/${IskDtDistance}`

/** Writes an end over the stored arrows; without a number it is a whole distance. */
function mergeStaged(stored: string, { IskDtEndNo: end, IskDtArrowstring }: StagedRow, shape: DistanceLayout) {
  const arrows = IskDtArrowstring.toUpperCase()
  if (!end) return mergeDistanceArrows(stored, arrows)
  const total = shape.ends * shape.arrows
  return mergeEndArrows(stored, arrows, { end, arrowsPerEnd: shape.arrows || arrows.length, total })
}

const isConfirmed = ({ QuConfirm }: QualificationsRow, distance: Distance) => (QuConfirm & (2 ** distance)) !== 0

const placeOf = (session: number, target: number, letter = '') => `${session}/${target}/${letter}`

/** The archers of a competition by their places, with what is being written of their cards. */
function openCards(cards: readonly Card[]) {
  const stored = cards.map(({ row }) => row)
  const current = new Map(cards.map((card) => [card.row.QuId, { ...card, row: { ...card.row } }]))
  const letterOf = ({ QuLetter }: QualificationsRow) => QuLetter.trim().toUpperCase()
  const byPlace = groupBy([...current.values()], ({ row }) => placeOf(row.QuSession, row.QuTarget, letterOf(row)))
  const byTarget = groupBy([...current.values()], ({ row }) => placeOf(row.QuSession, row.QuTarget))
  return {
    /** Whom the place belongs to; without a letter, the only archer of the target. */
    find(session: number, target: number, letter?: string | null) {
      const found =
        (letter ? byPlace.get(placeOf(session, target, letter)) : byTarget.get(placeOf(session, target))) ?? []
      return found.length === 1 ? found[0] : undefined
    },
    /** Writes arrows as if somebody had typed them. A device that sends a signed card signs it. */
    write({ row, letters }: Card, distance: Distance, arrows: string, isSigned: boolean) {
      const QuSigned = isSigned ? row.QuSigned | (2 ** distance) : row.QuSigned
      Object.assign(row, changeDistance(row, distance, arrows, letters), { QuSigned })
    },
    statements: () =>
      alignRows(
        'Qualifications',
        ['QuId'],
        stored as unknown as RowValues[],
        [...current.values()].map(({ row }) => row as unknown as RowValues),
        { QuTimestamp: cards[0]?.now ?? '' },
      ),
  }
}

/** The scoring devices of Ianseo, through the tables that they share with it. */
export function createDevicesStore(db: Database) {
  /** Changes settings that are kept as one value, while nobody else does. */
  const changeParams = <Result>(
    tournamentId: number,
    change: (params: ParameterValues, db: Database) => Promise<{ values: Fields; answer: Result }>,
  ) =>
    db.exclusive(async (db) => {
      const { read, set } = parameters(db, tournamentId)
      const { values, answer } = await change(await read(), db)
      await db.transaction(Object.entries(values).map(([name, value]) => set(name, value)))
      return answer
    }, settingsLock(tournamentId))

  const calcModesIn = ({ value }: ParameterValues) =>
    normalizeCalcModes(Object.fromEntries(Object.entries(CALC_PARAMS).map(([key, name]) => [key, value(name)])))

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

  async function readMonitor(db: Database, tournamentId: number): Promise<MonitorRows | null> {
    const devices = await readDevices(db, tournamentId).catch((error) => {
      noneWhereMissing(error)
      return null
    })
    const read = <Row>(sql: string) => db.query<Row>(sql, [tournamentId]).catch(noneWhereMissing)
    const [tournament = null] = await read<NonNullable<MonitorRows['tournament']>>(
      'SELECT ToId, ToCode, ToName, ToWhenFrom, ToWhenTo FROM Tournament WHERE ToId = ?',
    )
    const places = await read<Omit<DevicePlace, 'shot'> & QualificationsRow>(
      `SELECT QuSession, QuTarget, QuLetter, EnName, EnFirstName, CoCode, CoName, CoNameComplete,
         ${DISTANCES.map((distance) => `QuD${distance}Arrowstring`).join(', ')}
       FROM Entries JOIN Qualifications ON QuId = EnId LEFT JOIN Countries ON CoId = EnCountry
       WHERE EnTournament = ?`,
    )
    const shotOf = (row: QualificationsRow) =>
      sum(DISTANCES.map((distance) => countShot(row[`QuD${distance}Arrowstring`])))
    return {
      tournament,
      devices: devices ?? [],
      sessions: await read(
        `SELECT SesOrder, SesName, SesDtStart, SesDtEnd FROM Session
         WHERE SesTournament = ? AND SesType = 'Q' ORDER BY SesOrder`,
      ),
      arrows: await read(
        `SELECT DiSession AS session, SUM(DiEnds * DiArrows) AS arrows FROM DistanceInformation
         WHERE DiTournament = ? AND DiType = 'Q' GROUP BY DiSession`,
      ),
      staged: await read('SELECT * FROM IskData WHERE IskDtTournament = ?'),
      places: places.map((row) => ({ ...row, shot: shotOf(row) })),
      ...(devices === null && { isMissing: true }),
    }
  }

  async function monitor({ tournamentId = 0 }: Partial<Competition> = {}) {
    const dataSource = db.dialect === 'mysql' ? 'api' : 'sqlite'
    const meta = { supported: true, dataSource, generatedAt: new Date().toISOString() }
    if (!tournamentId) return { tournament: null, sessions: [], devices: [], targetRoster: [], meta }
    const rows = (await db.exclusive((db) => readMonitor(db, tournamentId)))!
    const answer = buildMonitor(tournamentId, rows)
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
      const [device] = await db.query<IskDevicesRow>(
        'SELECT * FROM IskDevices WHERE IskDvDevice = ? AND IskDvTournament = ?',
        [deviceId, tournamentId],
      )
      if (!device) throw notFound(DEVICE_GONE)
      const { changes, answer } = change(device)
      await db.transaction([updateRows('IskDevices', changes as RowValues, { IskDvDevice: deviceId })])
      return answer
    }, settingsLock(tournamentId))

  /** Devices fetch their set-up again when they next ask. */
  const resendTo = (tournamentId: number, group: number) =>
    updateRows('IskDevices', SETUP_GONE, { IskDvTournament: tournamentId, IskDvGroup: group })

  const readStaged = (db: Database, tournamentId: number) =>
    db
      .query<StagedRow>(`SELECT * FROM IskData WHERE IskDtTournament = ? AND IskDtType = 'Q' ORDER BY IskDtEndNo`, [
        tournamentId,
      ])
      .catch(noneWhereMissing)

  async function importStatus({ tournamentId }: Competition) {
    const staged = await readStaged(db, tournamentId)
    return {
      pendingRows: staged.length,
      pendingArrows: sum(staged.map(({ IskDtArrowstring }) => countShot(IskDtArrowstring))),
      calcModes: calcModesIn(await parameters(db, tournamentId).read()),
    }
  }

  /** Writes scores that devices have sent, and ranks where the settings say so: all of it or nothing. */
  const takeScores = <Result>(
    tournamentId: number,
    take: (
      db: Database,
      context: {
        cards: ReturnType<typeof openCards>
        params: ParameterValues
        noteDistance: (isFull: boolean) => void
      },
    ) => Promise<Result>,
  ) =>
    db.exclusive(async (db) => {
      await assertUnlocked(db, tournamentId, LOCK_BITS.qualification)
      const params = await parameters(db, tournamentId).read()
      const modes = calcModesIn(params)
      const cards = openCards(await readCards(db, tournamentId))
      let ranked = false
      const noteDistance = (isFull: boolean) => {
        ranked ||= anyRecalcWanted(modes, isFull)
      }
      const result = await take(db, { cards, params, noteDistance })
      await db.transaction(cards.statements())
      if (ranked) await recomputeQualificationRanking(db, tournamentId)
      return { ...result, ranked }
    }, rankingLock(tournamentId))

  async function getProvisioning({ tournamentId }: Competition) {
    const params = await parameters(db, tournamentId).read()
    const [tournament] = await db.query<{ ToCode: string }>('SELECT ToCode FROM Tournament WHERE ToId = ?', [
      tournamentId,
    ])
    const setup = setupIn(params)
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

  const lockKey = (session: number, distance: number) => `Q|${session}|${distance}`

  async function readLocks(db: Database, tournamentId: number, params: ParameterValues) {
    const rows = await db
      .query<{ session: number; distance: number }>(
        `SELECT DISTINCT DiSession AS session, DiDistance AS distance FROM DistanceInformation
         WHERE DiTournament = ? AND DiType = 'Q' AND DiSession > 0 AND DiDistance > 0 ORDER BY DiSession, DiDistance`,
        [tournamentId],
      )
      .catch(noneWhereMissing)
    const locked = lockedIn(params)
    return rows.map(({ session, distance }) => {
      const key = lockKey(session, distance)
      return { session, distance, key, locked: locked.includes(key) }
    })
  }

  return {
    monitor,

    async getTargetDetail(key: string, competition: Partial<Competition> = {}) {
      const answer = await monitor(competition)
      const isMeant = (text: string | null) => text?.toUpperCase() === key.trim().toUpperCase()
      return { ...answer, devices: answer.devices.filter(({ targetNo, id }) => isMeant(targetNo) || isMeant(id)) }
    },

    refreshConfig: (deviceId: string, { tournamentId }: Competition) =>
      changeDevice(tournamentId, deviceId, () => ({ changes: SETUP_GONE, answer: { id: deviceId, refreshed: true } })),

    toggleActive: (deviceId: string, { tournamentId }: Competition) =>
      changeDevice(tournamentId, deviceId, ({ IskDvProActive }) => ({
        changes: { IskDvProActive: Number(!IskDvProActive), IskDvSetupConfirmed: 0 },
        answer: { id: deviceId, active: !IskDvProActive },
      })),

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
        const code = deviceCode?.trim().toUpperCase()
        const [device] = code
          ? await db.query<IskDevicesRow>('SELECT * FROM IskDevices WHERE IskDvCode = ?', [code])
          : await db.query<IskDevicesRow>('SELECT * FROM IskDevices WHERE IskDvDevice = ? AND IskDvTournament = ?', [
              deviceId,
              tournamentId,
            ])
        if (!device) {
          throw notFound(
            code
              ? 'No device found for this code - it must have already completed its own server connection at least once.'
              : DEVICE_GONE,
          )
        }
        const index = groupIndex(group)
        const changes: RowValues = {
          ...SETUP_GONE,
          IskDvTournament: tournamentId,
          IskDvTarget: String(target),
          ...(index !== null && { IskDvGroup: index }),
        }
        await db.transaction([updateRows('IskDevices', changes, { IskDvDevice: device.IskDvDevice })])
        return { id: device.IskDvDevice, target, group: groupLetter(index) }
      }, settingsLock(tournamentId)),

    async listGroups({ tournamentId }: Competition) {
      const devices = await readDevices(db, tournamentId).catch(noneWhereMissing)
      const params = await parameters(db, tournamentId).read()
      const sequence = params.map('Sequence')
      const grouping = params.map('Grouping')
      const grouped = groupBy(devices, ({ IskDvGroup }) => IskDvGroup ?? -1)
      return [...grouped]
        .filter(([index]) => index >= 0)
        .sort(([a], [b]) => a - b)
        .map(([index, own]) => {
          const { session, distance } = Object(sequence[index]) as { session?: number; distance?: number }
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
      changeParams(tournamentId, async (params, db) => {
        if (session < 1) throw badRequest('Invalid session')
        const entry = { session, distance: distance || null }
        await db.transaction([resendTo(tournamentId, index)])
        return { values: { Sequence: { ...params.map('Sequence'), [index]: entry } }, answer: { index, ...entry } }
      }),

    setGroupGrouping: (index: number, { tournamentId, enabled = false }: Competition & { enabled?: boolean }) =>
      changeParams(tournamentId, async (params) => ({
        values: { Grouping: { ...params.map('Grouping'), [index]: enabled } },
        answer: { index, grouping: enabled },
      })),

    async resendGroupConfig(index: number, { tournamentId }: Competition) {
      await db.transaction([resendTo(tournamentId, index)])
      return { index, resent: true }
    },

    getProvisioning,

    async saveProvisioning(given: ProvisioningChange) {
      const { tournamentId, serverUrl = '', serverUrlPin = '', forceQrCodeScanning, usePersonalDevices, setup } = given
      await changeParams(tournamentId, async (params) => ({
        values: {
          ServerUrl: serverUrl.trim(),
          ServerUrlPin: serverUrlPin.trim(),
          ForceQRCodeScanning: forceQrCodeScanning ?? false,
          UsePersonalDevices: usePersonalDevices ?? false,
          ...(setup && { 'QRCode-Setup': normalizeDeviceSetup(setup, setupIn(params)) }),
        },
        answer: undefined,
      }))
      return getProvisioning({ tournamentId })
    },

    listLocks: async ({ tournamentId }: Competition) =>
      readLocks(db, tournamentId, await parameters(db, tournamentId).read()),

    toggleLock: ({ tournamentId, key = '' }: Competition & { key?: string }) =>
      changeParams(tournamentId, async (params) => {
        if (!key) throw badRequest('Missing lock key')
        const locked = lockedIn(params)
        const isLocked = locked.includes(key)
        const LockedSessions = isLocked ? locked.filter((other) => other !== key) : [...locked, key]
        return { values: { LockedSessions }, answer: { key, locked: !isLocked } }
      }),

    /** Locks or opens every distance of the qualification; what Ianseo has locked of other stages stays. */
    setAllLocks: ({ tournamentId, locked = false }: Competition & { locked?: boolean }) =>
      changeParams(tournamentId, async (params, db) => {
        const keys = (await readLocks(db, tournamentId, params)).map(({ key }) => key)
        const others = lockedIn(params).filter((key) => !key.startsWith('Q|'))
        const LockedSessions = [...others, ...(locked ? keys : [])]
        return { values: { LockedSessions }, answer: { locked: LockedSessions } }
      }),

    importStatus,

    /**
     * Writes the ends that devices have sent onto the archers' cards. Those that cannot be placed are left, and those of
     * a validated card are dropped.
     */
    importNow({ tournamentId }: Competition) {
      return takeScores(tournamentId, async (db, { cards, noteDistance }) => {
        const taken = { imported: 0, left: 0, dropped: 0 }
        const done: StagedRow[] = []
        for (const ends of groupBy(await readStaged(db, tournamentId), distanceOfCard).values()) {
          const { IskDtSession: session, IskDtDistance, IskDtTargetNo } = ends[0]!
          const distance = DISTANCES.find((known) => known === IskDtDistance)
          const { target, letter } = normalizeTarget(IskDtTargetNo, null, session)
          const card = session > 0 && distance && target ? cards.find(session, target, letter) : undefined
          if (!card || !distance) {
            taken.left += ends.length
            continue
          }
          done.push(...ends)
          if (isConfirmed(card.row, distance)) {
            taken.dropped += ends.length
            continue
          }
          const shape = card.layoutOf(distance)
          const isSigned = ends.some(({ IskDtIsSigned }) => IskDtIsSigned === 1)
          const arrows = ends.reduce(
            (stored, staged) => mergeStaged(stored, staged, shape),
            card.row[`QuD${distance}Arrowstring`],
          )
          cards.write(card, distance, arrows, isSigned)
          noteDistance(isFullDistance(arrows, shape))
          taken.imported += ends.length
        }
        await db.transaction(deleteStaged(db, tournamentId, done))
        return { ...taken, skipped: taken.left + taken.dropped }
      })
    },

    async discardPending({ tournamentId }: Competition) {
      await db
        .execute(`DELETE FROM IskData WHERE IskDtTournament = ? AND IskDtType = 'Q'`, [tournamentId])
        .catch(noneWhereMissing)
      return importStatus({ tournamentId })
    },

    async recalcNow({ tournamentId }: Competition) {
      await assertUnlocked(db, tournamentId, LOCK_BITS.qualification)
      await recomputeQualificationRanking(db, tournamentId)
      return { recalculated: true }
    },

    saveCalcModes: ({ tournamentId, ...modes }: Competition & Fields) =>
      changeParams(tournamentId, async (params, db) => {
        await assertUnlocked(db, tournamentId, LOCK_BITS.tournamentData)
        const calcModes = normalizeCalcModes({ ...calcModesIn(params), ...modes })
        const values = Object.entries(CALC_PARAMS).map(([key, name]) => [
          name,
          calcModes[key as keyof typeof calcModes],
        ])
        return { values: Object.fromEntries(values), answer: calcModes }
      }),

    /** Takes the card that a device without a network shows as a code. */
    async importOffline({ tournamentId, text = '', lastDevice }: Competition & { text?: string; lastDevice?: string }) {
      const payload = parseOfflinePayload(text, lastDevice)
      const nothing = { applied: 0, refused: [] as Refusal[] }
      if (payload.kind !== 'sendall') return { ...payload, ...nothing }
      const [tournament] = await db.query<{ ToCode: string }>('SELECT ToCode FROM Tournament WHERE ToId = ?', [
        tournamentId,
      ])
      const { toCode, device, rows } = payload
      if (toCode && tournament?.ToCode && toCode !== tournament.ToCode) {
        return { kind: 'otherTournament' as const, toCode, device, ...nothing }
      }
      const answer = await takeScores(tournamentId, async (_, { cards, params, noteDistance }) => {
        const locked = lockedIn(params)
        const refused: Refusal[] = []
        for (const { refKey, session, target, letter, distance, arrowString, signed } of rows) {
          const card = cards.find(session, target, letter)
          const refuse = (reason: Refusal['reason']) => refused.push({ refKey, distance, reason })
          if (!card) refuse('unknownTarget')
          else if (isConfirmed(card.row, distance as Distance)) refuse('validated')
          else if (locked.includes(lockKey(session, distance))) refuse('locked')
          else {
            const merged = mergeDistanceArrows(card.row[`QuD${distance as Distance}Arrowstring`], arrowString)
            cards.write(card, distance as Distance, merged, signed)
            noteDistance(isFullDistance(merged, card.layoutOf(distance as Distance)))
          }
        }
        return { applied: rows.length - refused.length, refused }
      })
      return { kind: 'sendall' as const, device, ...answer }
    },
  }
}
export type DevicesStore = ReturnType<typeof createDevicesStore>

interface Refusal {
  refKey: string
  distance: number
  reason: 'unknownTarget' | 'validated' | 'locked'
}

interface ProvisioningChange extends Competition {
  serverUrl?: string
  serverUrlPin?: string
  forceQrCodeScanning?: boolean
  usePersonalDevices?: boolean
  setup?: Fields
}
