/*
 * Turns the stored rows of one competition into the data of a monitor: its devices, sessions,
 * groups and roster of targets. The rows are grouped once by device, by place and by target, and
 * each device is then described from these groups. Its session has to be known first, since
 * target, archers and arrow counts are looked up by it. Ends that wait to be imported are laid
 * over the cards for counting alone; the rows that were passed in stay as they are.
 */
import { groupBy, sum } from '../../collections'
import type { IskDataRow, IskDevicesRow, QualificationsRow, SessionRow, TournamentRow } from '../../db/schema'
import { type Fields, recordOf } from '../../records'
import { archerName, storedName, writePlace } from '../names'
import { DISTANCES, type Distance } from '../ranking/distances'
import { distanceLayout, type LayoutRow } from '../scoring/distance-rules'
import { sequenceOf } from './device-params'
import { groupLetter, normalizeTarget } from './device-target'
import { countShot, endsOf, writeEnd } from './staged-arrows'

interface DevicePlace
  extends Pick<QualificationsRow, 'QuSession' | 'QuTarget' | 'QuLetter' | `QuD${Distance}Arrowstring`> {
  EnName: string
  EnFirstName: string
  CoCode: string | null
  CoName: string | null
  CoNameComplete: string | null
}

type Staged = Pick<
  IskDataRow,
  | 'IskDtDevice'
  | 'IskDtType'
  | 'IskDtTargetNo'
  | 'IskDtSession'
  | 'IskDtDistance'
  | 'IskDtEndNo'
  | 'IskDtArrowstring'
  | 'IskDtUpdate'
>

/** What a monitor shows of a competition, as it is stored. */
export interface MonitorRows {
  tournament: Pick<TournamentRow, 'ToId' | 'ToCode' | 'ToName' | 'ToWhenFrom' | 'ToWhenTo'> | null
  sessions: Pick<SessionRow, 'SesOrder' | 'SesName' | 'SesDtStart' | 'SesDtEnd'>[]
  layouts: LayoutRow[]
  /** What each group of devices scores. */
  sequences: Fields
  devices: IskDevicesRow[]
  staged: Staged[]
  places: DevicePlace[]
}

/** Stored times have no zone of their own. */
const timeOf = (stored: string) =>
  !stored || stored.startsWith('0000') ? null : `${stored.slice(0, 19).replace(' ', 'T')}.000Z`

/**
 * Blank text and null both become null, so that callers can go on to another value with `??`.
 */
const orNull = (text: string | null) => text?.trim() || null
const nameOf = ({ EnFirstName, EnName }: DevicePlace) => storedName(EnFirstName, EnName) || null
const clubOf = ({ CoNameComplete, CoName, CoCode }: DevicePlace) => orNull(CoNameComplete ?? CoName ?? CoCode)

/**
 * An app version without an entry here is shown as null.
 */
const APP_TYPES: Record<number, string> = { 1: 'gate-live', 2: 'gate', 11: 'isk-lite', 12: 'isk-pro', 13: 'isk-live' }

/** What the ends say that wait to be imported. */
function activityOf(staged: readonly Staged[]) {
  // Undefined, not an empty summary, lets `describe` fall back to the ends of the place.
  if (!staged.length) return undefined
  // Takes the last value that says something: 0 and empty text are passed over, so sessions 1, 2,
  // 0 give 2.
  const last = <Value>(values: Value[]) => values.filter(Boolean).at(-1)
  // Times sort as text because `timeOf` writes them all in one form, with the empty ones in front.
  // A row of a whole distance has end 0, so `lastEnd` is null if there are no others.
  return {
    lastScoredAt:
      staged
        .map(({ IskDtUpdate }) => timeOf(IskDtUpdate) ?? '')
        .sort()
        .at(-1) || null,
    lastEnd: Math.max(...staged.map(({ IskDtEndNo }) => IskDtEndNo)) || null,
    session: last(staged.map(({ IskDtSession }) => IskDtSession)) ?? null,
    target: last(staged.map(({ IskDtTargetNo }) => IskDtTargetNo)) ?? '',
    arrows: sum(staged.map(({ IskDtArrowstring }) => countShot(IskDtArrowstring))),
  }
}

function extraSession(extra: string): number {
  try {
    const { enforceQR } = recordOf(JSON.parse(extra))
    return Number(String(enforceQR ?? '').match(/^Q\.(\d+)\./)?.[1] ?? 0)
  } catch {
    // Text that is no JSON counts as no session, and `sessionOf` tries its next source.
    return 0
  }
}

/** The session that a device works in: by its schedule, its set-up, what it has sent, or what its group is to score. */
function sessionOf(
  { IskDvSchedKey, IskDvExtra, IskDvGroup, IskDvSetup }: IskDevicesRow,
  sequences: Fields,
  staged?: number | null,
) {
  const ofGroup = sequenceOf(sequences, IskDvGroup).session
  // Until it has fetched its new set-up, the others are of where it was.
  if (!IskDvSetup && ofGroup) return ofGroup
  // Both "Q1" and "Q.1" give session 1, in either case; any other key gives 0.
  const scheduled = Number(IskDvSchedKey.trim().match(/^Q\.?(\d+)/i)?.[1] ?? 0)
  // 0 means unknown here, hence `||` and not `??`. With no schedule and no set-up, a device that
  // has sent ends of session 2 is in 2, even if its group is to score 1.
  return scheduled || extraSession(IskDvExtra) || staged || ofGroup || null
}

/**
 * A null session gives a key that no stored row has, so looking it up finds nothing.
 */
const keyOf = (session: number | null, text: string | null) => `${session}/${text}`

export function buildMonitor(
  tournamentId: number,
  { devices, places, staged, sessions, layouts, sequences, tournament }: MonitorRows,
) {
  // Trimmed like the id in `describe`, or the ends would not be found again.
  const byDevice = groupBy(staged, ({ IskDtDevice }) => IskDtDevice.trim())
  // The target goes through `normalizeTarget` because the ends are looked up by the text that
  // `writePlace` makes.
  const byPlace = groupBy(staged, ({ IskDtSession, IskDtTargetNo }) =>
    keyOf(IskDtSession, normalizeTarget(IskDtTargetNo, null, IskDtSession).text),
  )
  // Archers without a session or a target are left out. The key has no letter, so that `archersOf`
  // can fall back to the whole target.
  const archersOn = groupBy(
    places.filter(({ QuSession, QuTarget }) => QuSession > 0 && QuTarget > 0),
    ({ QuSession, QuTarget }) => keyOf(QuSession, String(QuTarget)),
  )
  // What one archer shoots in a session: two distances of 12 ends with 6 arrows make 144. An
  // unknown session makes 0.
  const arrowsOf = (session: number | null) =>
    sum(
      layouts.map(({ DiSession, DiType, DiEnds, DiArrows }) =>
        DiSession === session && DiType === 'Q' ? DiEnds * DiArrows : 0,
      ),
    )

  /** The arrows of an archer: those on his card, with the ends over them that wait to be imported. */
  function countArrows(archer: DevicePlace) {
    const { QuSession: session, QuTarget, QuLetter } = archer
    const sent = (byPlace.get(keyOf(session, writePlace(QuTarget, QuLetter, 3))) ?? []).filter(
      ({ IskDtType }) => IskDtType === 'Q',
    )
    return sum(
      DISTANCES.map((distance) => {
        const stored = archer[`QuD${distance}Arrowstring`]
        const ends = sent.filter(({ IskDtDistance }) => IskDtDistance === distance)
        if (!ends.length) return countShot(stored)
        const shape = distanceLayout(layouts, session, distance)
        // An end that is on the card and waits as well counts once: LLK over a stored LLL makes 3
        // arrows, not 6. Later rows go over earlier ones, and blanks leave what is stored.
        return countShot(
          ends.flatMap((end) => endsOf(end, shape)).reduce((arrows, end) => writeEnd(arrows, end, shape), stored),
        )
      }),
    )
  }

  /** Who stands where a device is: on its letter, else on the whole target. */
  function archersOf(session: number | null, target: number | null, letter: string | null) {
    const all = archersOn.get(keyOf(session, String(target))) ?? []
    // A null letter equals none, so a device without one gets everybody on the target. Stored
    // letters are trimmed and put in upper case to match.
    const own = all.filter(({ QuLetter }) => QuLetter.trim().toUpperCase() === letter)
    return own.length ? own : all
  }

  // Describes one device by its own settings first and by its waiting ends where these say
  // nothing. Expected arrows grow with the archers: three on a target at 72 each make 216, and
  // nobody counts as one. The sign of the battery says whether it charges: -80 is level 80,
  // charging.
  function describe(device: IskDevicesRow) {
    const id = device.IskDvDevice.trim()
    const sent = activityOf(byDevice.get(id) ?? [])
    const session = sessionOf(device, sequences, sent?.session)
    const group = groupLetter(device.IskDvGroup)
    const own = normalizeTarget(device.IskDvTarget, group, session)
    const staged = normalizeTarget(sent?.target, null, session)
    // Target and letter fall back one by one, so a device set to a target alone can still get its
    // letter from what it sent.
    const target = own.target ?? staged.target
    const letter = own.letter ?? staged.letter
    const targetNo = writePlace(target, letter, 3) || (own.text ?? staged.text)
    // A device that has sent nothing itself shows the ends that wait for its place, whichever
    // device they are from.
    const activity = sent ?? activityOf(byPlace.get(keyOf(session, targetNo)) ?? [])
    const archers = archersOf(session, target, letter)
    const [archer] = archers
    const deviceCode = orNull(device.IskDvCode) ?? orNull(id)
    return {
      id: id || [tournamentId, session ?? 'unknown', targetNo ?? 'unassigned'].join('-'),
      tournamentId,
      session,
      targetNo,
      target,
      letter,
      deviceCode,
      label: targetNo ? `Target ${targetNo}` : (deviceCode ?? 'Unassigned device'),
      archerName: archers.length > 1 ? `${archers.length} archers` : archer ? nameOf(archer) : null,
      /** As screens write them. */
      listedNames: archers.map(archerName),
      clubName: archers.length === 1 ? clubOf(archer!) : null,
      lastSeenAt: timeOf(device.IskDvLastSeen),
      lastScoredAt: activity?.lastScoredAt ?? null,
      lastEnd: activity?.lastEnd ?? null,
      /** Of all archers on its place. */
      arrowsReceived: archers.length ? sum(archers.map(countArrows)) : (activity?.arrows ?? null),
      arrowsExpected: session ? arrowsOf(session) * Math.max(1, archers.length) : null,
      status: 'unknown' as const,
      warningReasons: [] as string[],
      active: device.IskDvProActive !== 0,
      connected: device.IskDvProConnected !== 0,
      battery:
        device.IskDvBattery === null
          ? null
          : { level: Math.abs(device.IskDvBattery), charging: device.IskDvBattery < 0 },
      ip: orNull(device.IskDvIpAddress),
      personal: device.IskDvPersonal !== 0,
      setupConfirmed: device.IskDvSetupConfirmed !== 0,
      version: orNull(device.IskDvVersion),
      appType: APP_TYPES[device.IskDvAppVersion] ?? null,
      group,
      groupIndex: device.IskDvGroup,
    }
  }

  // The roster goes by session, target and letter; a place without a letter comes before those
  // with one.
  return {
    tournament,
    /** The groups that are to score a session, be it without a device yet. */
    groups: Object.keys(sequences).flatMap((key) => {
      const [letter, { session }] = [groupLetter(Number(key)), sequenceOf(sequences, Number(key))]
      // A group without a letter or a session is left out.
      return letter && session ? [{ letter, session }] : []
    }),
    sessions: sessions
      .filter(({ SesOrder }) => SesOrder > 0)
      .map(({ SesOrder, SesName, SesDtStart, SesDtEnd }) => ({
        session: SesOrder,
        name: orNull(SesName),
        startAt: timeOf(SesDtStart),
        endAt: timeOf(SesDtEnd),
      })),
    devices: devices.map(describe),
    targetRoster: places
      .filter(({ QuSession, QuTarget }) => QuSession > 0 && QuTarget > 0)
      .map((place) => ({
        session: place.QuSession,
        target: place.QuTarget,
        letter: orNull(place.QuLetter.toUpperCase()),
        archerName: nameOf(place),
        listedName: archerName(place),
        clubName: clubOf(place),
      }))
      .sort(
        (a, b) =>
          a.session - b.session ||
          a.target - b.target ||
          Number((a.letter ?? '') > (b.letter ?? '')) - Number((a.letter ?? '') < (b.letter ?? '')),
      ),
  }
}
/**
 * Follows what `describe` returns, so a field changed there changes this type too.
 */
export type Device = ReturnType<typeof buildMonitor>['devices'][number]
