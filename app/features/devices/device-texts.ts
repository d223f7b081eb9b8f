/*
 * Puts device states into words and colours for the screen, in the language of the translator that
 * is passed in. The functions take a device or a single value and keep nothing, so cards, rows and
 * pills can combine them freely. A device that is switched off takes precedence over its status in
 * both pill and tone, while the list of troubles names the two side by side.
 */
import { ownSessionName } from '../../core/engine/names'
import { languageOf } from '../../core/i18n/days'
import type { I18n, Translator } from '../../core/i18n/i18n'
import { html } from '../../core/ui/html'
import { printOf } from '../../core/ui/scores/face-keys'
import type { DeviceStatus, Warning, WatchedDevice } from './device-states'

/**
 * Looks up all the texts and picks one by status, so a new DeviceStatus needs an entry here.
 */
export const statusText = (status: DeviceStatus, { t }: Translator) =>
  ({
    active: t('devices.status.active', 'Active'),
    stale: t('devices.status.stale', 'Stale'),
    inactive: t('devices.status.inactive', 'Inactive'),
    warning: t('devices.status.warning', 'Warning'),
    error: t('devices.status.error', 'Error'),
    unknown: t('devices.status.unknown', 'Unknown'),
  })[status]

/**
 * Unknown has no tone, so toneOf gives undefined for it while the device is switched on.
 */
const TONES: Partial<Record<DeviceStatus, string>> = {
  active: 'success',
  stale: 'warning',
  warning: 'warning',
  inactive: 'danger',
  error: 'danger',
}

/**
 * Switched off is always danger, even if the device was heard from a moment ago.
 */
export const toneOf = ({ status, active }: WatchedDevice) => (active ? TONES[status] : 'danger')

export const statusPill = (device: WatchedDevice, i18n: Translator) =>
  html`<span class="mw-pill mw-pill--${toneOf(device)}">${device.active ? statusText(device.status, i18n) : i18n.t('devices.status.off', 'Switched off')}</span>`

/**
 * The keys are those of the Warning type; a warning added there needs its text here.
 */
export const warningText = (warning: Warning, { t }: Translator) =>
  ({
    malformed_data: t('devices.warningReasons.malformed_data', 'Malformed data'),
    missing_target: t('devices.warningReasons.missing_target', 'Missing target'),
    missing_session: t('devices.warningReasons.missing_session', 'Missing session'),
    incomplete_data: t('devices.warningReasons.incomplete_data', 'Incomplete data'),
    duplicated_target: t('devices.warningReasons.duplicated_target', 'Duplicated target'),
    out_of_sync: t('devices.warningReasons.out_of_sync', 'Out of sync'),
    unexpected_session: t('devices.warningReasons.unexpected_session', 'Unexpected session'),
    late: t('devices.warningReasons.late', 'Appears late'),
  })[warning]

/** Why a device needs somebody, in a few words each. */
export function troublesOf(device: WatchedDevice, i18n: I18n) {
  const { active, status, lastActivityAt, warnings } = device
  // Silence hides warnings in the status but not in the list below, so both can be told.
  const isSilent = status === 'stale' || status === 'inactive'
  const time = timeText(lastActivityAt, i18n)
  // The most basic trouble comes first. A device that is off, silent and late gives three texts,
  // an untroubled one an empty list, since the false entries are filtered out.
  return [
    !active && i18n.t('devices.status.off', 'Switched off'),
    isSilent && i18n.t('devices.table.silentSince', { time }, 'Silent since {time}'),
    ...warnings.map((warning) => warningText(warning, i18n)),
  ].filter(Boolean)
}

/** "+45 %" while it charges. */
export const batteryText = ({ battery }: WatchedDevice) => battery && `${battery.charging ? '+' : ''}${battery.level} %`

/**
 * An expected count of null or 0 gives the text for no data. A missing received count is shown as
 * 0, as in "0 / 72 arrows", whereas percentOf gives null for it.
 */
export const progressText = ({ arrowsReceived, arrowsExpected }: WatchedDevice, { t }: Translator) =>
  arrowsExpected
    ? t(
        'devices.table.progressValue',
        { received: arrowsReceived ?? 0, expected: arrowsExpected },
        '{received} / {expected} arrows',
      )
    : t('devices.table.noProgress', 'No progress data')

/** "10 9 M", with a dash for each arrow that is missing. */
export const arrowsText = (arrows: string) => [...arrows].map((arrow) => printOf(arrow) || '–').join(' ')

/** The time of the day where the user is. */
export const timeText = (time: string | null, { getLocale }: { getLocale: () => string }) =>
  time ? new Date(time).toLocaleTimeString(languageOf(getLocale()), { hour: '2-digit', minute: '2-digit' }) : '—'

export function sessionText({ session, name }: { session: number; name: string | null }, { t }: Translator): string {
  // The plain label is also handed to ownSessionName, and it is the whole text when that returns
  // no name of the session's own.
  const label = t('devices.filters.sessionNumber', { session }, 'Session {session}')
  const ownName = ownSessionName(session, name ?? '', label)
  return ownName ? t('devices.filters.sessionNamed', { session, name: ownName }, 'Session {session} - {name}') : label
}
