/*
 * Turns the raw monitor data into what the devices screen shows, without keeping state or reading
 * the clock: callers pass the moment in. First currentSessionOf settles which session is being
 * shot, then watchDevices uses that number to give devices a status and warnings. The watched
 * devices then feed the field cards, the filtered list and the diagnostic report. Warnings compare
 * devices with one another, so watchDevices needs the full set; filtering belongs after it.
 */
import { groupBy, sum } from '../../core/collections'
import type { DevicesStore } from '../../core/engine/devices/devices.store'
import type { Device } from '../../core/engine/devices/monitor'
import { writePlace } from '../../core/engine/names'
import { normalizeSearchText, searchFor } from '../../core/search'

export type Monitor = Awaited<ReturnType<DevicesStore['monitor']>>
type Session = Monitor['sessions'][number]

const MINUTE = 60_000
/**
 * Both limits are exceeded only by a longer silence: exactly 2 minutes is still active, exactly 10
 * minutes still stale.
 */
export const DEVICE_ACTIVE_THRESHOLD_MS = 2 * MINUTE
export const DEVICE_INACTIVE_THRESHOLD_MS = 10 * MINUTE

/** In the order in which they need somebody. */
export const STATUSES = ['error', 'warning', 'inactive', 'stale', 'unknown', 'active'] as const
export type DeviceStatus = (typeof STATUSES)[number]

export type Warning =
  | 'malformed_data'
  | 'missing_target'
  | 'missing_session'
  | 'incomplete_data'
  | 'duplicated_target'
  | 'out_of_sync'
  | 'unexpected_session'
  | 'late'

/**
 * Replaces the status and warning reasons that come with a device by those worked out here.
 */
export interface WatchedDevice extends Omit<Device, 'status' | 'warningReasons'> {
  lastActivityAt: string | null
  status: DeviceStatus
  warnings: Warning[]
  progressPercent: number | null
}

/**
 * A missing time becomes 0, which loses to a real time in Math.max and is falsy, so 0 can stand
 * for "never heard of".
 */
const momentOf = (time: string | null) => (time ? Date.parse(time) : 0)

/**
 * Null means that no share can be given: nothing known as received, or an expected count that is
 * null or 0 and would divide by zero. Otherwise it is held within 0 to 100, so 80 of 72 arrows
 * gives 100 and not 111.
 */
const percentOf = (received: number | null, expected: number | null) =>
  received === null || !expected ? null : Math.min(100, Math.max(0, Math.round((100 * received) / expected)))

/** Sessions are planned by the clock on the wall, whatever zone their times come with. */
const localMoment = (time: string | null) => (time ? Date.parse(time.replace(/Z$/, '')) : Number.NaN)

/** The session that is shot now: the chosen one, by the plan, or by what the devices do. */
export function currentSessionOf({ sessions, devices }: Monitor, now: number, chosen = 0): Session | undefined {
  // A number that is not in the plan still gets a session, without name or times, so devices can
  // point to one that nobody planned.
  const byNumber = (session: number) =>
    sessions.find((known) => known.session === session) ?? { session, name: null, startAt: null, endAt: null }
  if (chosen) return byNumber(chosen)
  // Both ends count as inside. A session without a start or end gives NaN, with which comparisons
  // are false, so it is passed over. Where sessions overlap, the first in the list wins.
  const planned = sessions.find(({ startAt, endAt }) => localMoment(startAt) <= now && now <= localMoment(endAt))
  if (planned) return planned
  // Without a planned session, the device heard from last decides. The start value of -1 lets even
  // a device with moment 0 win over it, and on a tie the earlier device stays.
  const latest = devices
    .filter(({ session }) => session)
    .map(({ session, lastSeenAt, lastScoredAt }) => ({
      session: session!,
      moment: Math.max(momentOf(lastSeenAt), momentOf(lastScoredAt)),
    }))
    .reduce((best, one) => (one.moment > best.moment ? one : best), { session: 0, moment: -1 })
  // Session 0 is left only if no device names a session; then the first planned one serves, or
  // undefined when there is none.
  return latest.session ? byNumber(latest.session) : sessions[0]
}

/**
 * Two devices share a place only if session, target and letter agree: session 1, target 1, letter
 * A gives "1|1|A". Without a session or a target there is no place, so such devices are not taken
 * for duplicates of each other.
 */
const placeOf = ({ session, target, targetNo, letter }: Device) =>
  session && (target || targetNo) ? `${session}|${target ?? targetNo}|${letter ?? ''}` : undefined

/** Each device with how it is doing, at a moment. */
export function watchDevices(
  devices: readonly Device[],
  { session, now }: { session?: number; now: number },
): WatchedDevice[] {
  const onPlace = groupBy(devices, placeOf)
  // One arrow from one device is enough to say that shooting has begun. Without a session number,
  // devices of whatever session count.
  const hasBegun = devices.some(
    (device) => (!session || device.session === session) && (device.arrowsReceived ?? 0) > 0,
  )

  function warningsOf(device: Device): Warning[] {
    const place = placeOf(device)
    const others = place ? onPlace.get(place)! : []
    // Devices on one place should report the same last end and arrow count. The set holds one
    // entry while they agree, and "1/6" beside "2/6" makes two, which puts all devices of that
    // place out of sync.
    const reports = new Set(others.map(({ lastEnd, arrowsReceived }) => `${lastEnd}/${arrowsReceived}`))
    const { id, target, targetNo, lastSeenAt, lastScoredAt, arrowsReceived, arrowsExpected } = device
    // False when no session is given, so then no device can be late.
    const isHere = Boolean(session) && device.session === session
    // The order of the pairs is the order in which the warnings are returned and shown.
    const found: [Warning, boolean][] = [
      ['malformed_data', !id],
      ['missing_target', !target && !targetNo],
      ['missing_session', !device.session],
      ['incomplete_data', !lastSeenAt && !lastScoredAt],
      ['duplicated_target', others.length > 1],
      ['out_of_sync', reports.size > 1 || (arrowsExpected !== null && (arrowsReceived ?? 0) > arrowsExpected)],
      ['unexpected_session', Boolean(session && device.session) && !isHere],
      ['late', isHere && hasBegun && !arrowsReceived],
    ]
    return found.flatMap(([warning, isTrue]) => (isTrue ? warning : []))
  }

  return devices.map((device) => {
    const moment = Math.max(momentOf(device.lastSeenAt), momentOf(device.lastScoredAt))
    // A time ahead of now, as from a clock that runs fast, counts as just seen instead of giving a
    // negative age.
    const age = Math.max(0, now - moment)
    const warnings = warningsOf(device)
    // The first matching case wins, so silence hides warnings in the status: a device silent for
    // 12 minutes that is also late is inactive, and its warnings still list late. A device never
    // heard of has incomplete_data and so ends as warning. A time that cannot be parsed gives NaN,
    // which is falsy too, and without other warnings leads to unknown.
    const status: DeviceStatus = warnings.includes('malformed_data')
      ? 'error'
      : moment && age > DEVICE_INACTIVE_THRESHOLD_MS
        ? 'inactive'
        : moment && age > DEVICE_ACTIVE_THRESHOLD_MS
          ? 'stale'
          : warnings.length
            ? 'warning'
            : moment
              ? 'active'
              : 'unknown'
    return {
      ...device,
      lastActivityAt: moment ? new Date(moment).toISOString() : null,
      status,
      warnings,
      progressPercent: percentOf(device.arrowsReceived, device.arrowsExpected),
    }
  })
}

/**
 * A device switched off counts whatever its status; a stale one does not count yet.
 */
export const needsSomebody = ({ status, active }: WatchedDevice) =>
  !active || ['error', 'warning', 'inactive'].includes(status)

/**
 * Session 0 and an empty status or search mean that the filter is not set.
 */
export interface Filters {
  session: number
  status: DeviceStatus | ''
  search: string
  warningsOnly: boolean
}

/** The targets of the field, each with the archers and the devices there. */
export function targetCards(
  { targetRoster }: Monitor,
  devices: readonly WatchedDevice[],
  { session, search }: Filters,
) {
  // Only session and search narrow the cards; status and warningsOnly are for filterDevices.
  const isMeant = searchFor(search)
  const keyOf = (session: number | null, target: number | null) => `${session}/${target}`
  const placed = devices.filter(({ session, target }) => session && target)
  const archers = groupBy(targetRoster, ({ session, target }) => keyOf(session, target))
  const onTarget = groupBy(placed, ({ session, target }) => keyOf(session, target))
  // Joins both sets of keys, so a target appears once whether it has archers, devices or both.
  return [...new Set([...archers.keys(), ...onTarget.keys()])]
    .map((key) => {
      const [session, target] = key.split('/').map(Number) as [number, number]
      const own = onTarget.get(key) ?? []
      // The share is taken over the whole target: two devices with 18 and 36 of 72 arrows each
      // give 54 of 144, so 38 percent.
      const received = sum(own.map(({ arrowsReceived }) => arrowsReceived ?? 0))
      const expected = sum(own.map(({ arrowsExpected }) => arrowsExpected ?? 0))
      return {
        session,
        target,
        archers: archers.get(key) ?? [],
        devices: own,
        hasAlert: own.some(needsSomebody),
        progressPercent: received ? percentOf(received, expected) : null,
      }
    })
    .filter((card) => {
      // A card is found by its target number, by names and clubs of its archers, or by the codes
      // of its devices.
      const texts = [
        card.target,
        ...card.archers.flatMap(({ listedName, clubName }) => [listedName, clubName]),
        ...card.devices.map(({ deviceCode }) => deviceCode),
      ]
      return (!session || card.session === session) && isMeant(normalizeSearchText(texts.join(' ')))
    })
    .sort((a, b) => a.session - b.session || a.target - b.target)
}
export type TargetCard = ReturnType<typeof targetCards>[number]

type Placed = Pick<Device, 'target' | 'letter' | 'targetNo'>

/** Where a device stands, as its archers' places are written. */
export const devicePlace = ({ target, letter, targetNo }: Placed) => writePlace(target, letter) || targetNo

/** Who shoots beside a device, or else where it stands. */
export const deviceName = (device: Placed & Pick<Device, 'listedNames'>) =>
  device.listedNames.join(', ') || devicePlace(device)

export function filterDevices(devices: readonly WatchedDevice[], { session, status, search, warningsOnly }: Filters) {
  const isMeant = searchFor(search)
  // A device must pass all filters. The search runs over one normalized text, in which deviceName
  // gives the archers or, without them, the place.
  return devices.filter(
    (device) =>
      (!session || device.session === session) &&
      (!status || device.status === status) &&
      (!warningsOnly || device.warnings.length > 0) &&
      isMeant(normalizeSearchText([deviceName(device), device.targetNo, device.deviceCode, device.clubName].join(' '))),
  )
}

/** What somebody sends along who asks for help. */
export function diagnosticsReport(
  monitor: Monitor,
  devices: readonly WatchedDevice[],
  { session, now }: { session?: number; now: number },
) {
  // Counts warnings, not devices: one with two warnings adds to both counts.
  const warnings = groupBy(
    devices.flatMap(({ warnings }) => warnings),
    (warning) => warning,
  )
  const { meta, tournament } = monitor
  return [
    'Marwen devices diagnostic report',
    `Generated at: ${new Date(now).toISOString()}`,
    `Tournament id: ${tournament?.ToId ?? 'none'}`,
    `Current session: ${session ?? 'none'}`,
    `Device count: ${devices.length}`,
    `Warnings: ${[...warnings].map(([warning, found]) => `${warning}: ${found.length}`).join(', ') || 'none'}`,
    `Last refresh: ${meta.generatedAt}`,
    `Data source: ${meta.dataSource}`,
    `Supported: ${meta.supported ? 'yes' : 'no'}`,
  ].join('\n')
}
