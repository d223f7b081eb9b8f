import { integer } from '../../numbers'
import { type Fields, isRecord } from '../../records'

/** What devices read from their set-up code: what is on or off, in Ianseo's order. */
export const SETUP_FLAGS = [
  'hideTotals',
  'askTotals',
  'takeScorecardPhoto',
  'spottingMode',
  'enableHaptics',
  'enableGPS',
] as const
type SetupFlags = Record<(typeof SETUP_FLAGS)[number], boolean>

export interface DeviceSetup extends SetupFlags {
  /** 0 for none, 1 for the archer's own code, 2 for a signature on the screen. */
  askSignature: number
  regexSignature: string
  deviceSignatureCode: string
  settingsPinCode: string
  gpsFrequency: number
  configured: boolean
}

const PIN = /^\d{4}$/
const GPS = { least: 10, usual: 60 }

const recordIn = (given: unknown): Fields => (isRecord(given) && !Array.isArray(given) ? given : {})
const textIn = (given: unknown) => String(given ?? '')
const signatureIn = (given: unknown) => [1, 2].find((kind) => kind === integer(given)) ?? 0

/** The stored options with those of the form. What only Ianseo writes there stays, each in its place. */
export function normalizeDeviceSetup(given: unknown, stored: unknown): Fields {
  const input = recordIn(given)
  const { gpsFrequency: _, ...others } = recordIn(stored)
  const askSignature = signatureIn(input.askSignature)
  const flags = Object.fromEntries(SETUP_FLAGS.map((flag) => [flag, Number(Boolean(Number(input[flag])))]))
  const frequency = Math.max(GPS.least, integer(input.gpsFrequency) || GPS.usual)
  // Without GPS the key goes; else it keeps its place.
  const kept = flags.enableGPS ? recordIn(stored) : others
  return {
    ...kept,
    action: 'setup',
    ...flags,
    askSignature,
    regexSignature: askSignature ? textIn(input.regexSignature) : '',
    deviceSignatureCode: textIn(input.deviceSignatureCode).trim(),
    settingsPinCode: PIN.test(textIn(input.settingsPinCode)) ? textIn(input.settingsPinCode) : '',
    ...(flags.enableGPS && { gpsFrequency: frequency }),
    enableWIFIManagement: kept.enableWIFIManagement ?? 0,
  }
}

/** The options as the console shows them. */
export function deviceSetupView(given: unknown): DeviceSetup {
  const stored = recordIn(given)
  const flags = Object.fromEntries(SETUP_FLAGS.map((flag) => [flag, Number(stored[flag]) === 1])) as SetupFlags
  return {
    ...flags,
    askSignature: integer(stored.askSignature) ?? 0,
    regexSignature: textIn(stored.regexSignature),
    deviceSignatureCode: textIn(stored.deviceSignatureCode),
    settingsPinCode: textIn(stored.settingsPinCode),
    gpsFrequency: integer(stored.gpsFrequency) ?? GPS.usual,
    configured: Object.keys(stored).length > 0,
  }
}
