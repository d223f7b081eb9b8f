/*
 * Translates between the program and the texts that scoring devices exchange as codes. It expands
 * lists of targets, builds the code that sends a device to a target, and reads the code that a
 * device shows when it has no network. Reading never throws on malformed JSON: unusable input ends
 * as an `invalid` answer or as entries that are left out.
 */
import { integer } from '../../numbers'
import { type Fields, isRecord, recordOf } from '../../records'

/**
 * Matches "7", "7-" and "7-9", with spaces around the dash, but not "-9".
 */
const RANGE = /^(\d+)\s*(?:(-)\s*(\d+)?)?$/
/**
 * Keeps a range such as "1-999999999" from filling the memory. It counts before duplicates are
 * removed.
 */
const MOST_TARGETS = 2000

/** The targets of a list such as "1-10, 15, 20-"; an open range ends with the last target. */
export function expandTargetRanges(ranges: string, lastTarget = 0): number[] {
  const targets: number[] = []
  for (const part of ranges.split(',')) {
    const [, first, dash, last] = part.trim().match(RANGE) ?? []
    if (!first) continue
    const start = Number(first)
    // With 25 as the last target, "20-" gives 20 to 25 and "30-" gives nothing. If no last target
    // is known, "20-" is just 20.
    const end = dash ? Number(last ?? (lastTarget || start)) : start
    for (let target = start; target <= end && targets.length < MOST_TARGETS; target++) {
      if (target > 0) targets.push(target)
    }
  }
  return [...new Set(targets)]
}

/** The text of a code that sends a device to a target. */
export const targetRequestPayload = (tourCode: string, target: number, group?: number | string | null) =>
  JSON.stringify({
    payload: JSON.stringify({
      scanTrigger: 'TargetRequest',
      Target: Number(target),
      ToCode: String(tourCode),
      ...(group !== undefined && group !== null && group !== '' && { Group: Number(group) }),
    }),
  })

const REF_KEY = /^(\d+)\.(\d+)([A-Z])$/

/** The place of an archer as devices name it: "1.12A". */
export function parseRefKey(key: unknown) {
  // Trimming and upper case let " 1.12a " pass as session 1, target 12, letter A. Anything else
  // that doesn't match gives null.
  const [, session, target, letter] =
    String(key ?? '')
      .trim()
      .toUpperCase()
      .match(REF_KEY) ?? []
  return letter ? { session: Number(session), target: Number(target), letter } : null
}

interface OfflineRow {
  refKey: string
  session: number
  target: number
  letter: string
  distance: number
  arrowString: string
  signed: boolean
}

type OfflinePayload =
  | { kind: 'invalid' }
  | { kind: 'handshake'; device: string }
  | { kind: 'unsupported'; type: string }
  | { kind: 'sendall'; device: string; toCode: string; session: number; rows: OfflineRow[] }

/**
 * Gives an empty record for broken JSON, arrays and plain values, so that callers can destructure
 * the result without checks.
 */
function readJson(text: string): Fields {
  try {
    const value: unknown = JSON.parse(text)
    return isRecord(value) && !Array.isArray(value) ? value : {}
  } catch {
    return {}
  }
}

/**
 * The highest number accepted in a code, whatever the competition itself shoots.
 */
const DISTANCES = 8
const listIn = (value: unknown): unknown[] => (Array.isArray(value) ? value : [])

/** What the code of a device says that cannot reach the server. */
export function parseOfflinePayload(text: string, lastDevice = ''): OfflinePayload {
  const { action, uuid, device, type, archers, tocode, session } = readJson(text.trim())
  if (action === 'handshake') return { kind: 'handshake', device: String(uuid || device || '') }
  if (action !== 'sendall' || !Array.isArray(archers)) return { kind: 'invalid' }
  // A missing type counts as Q.
  if (type !== undefined && type !== null && type !== 'Q') return { kind: 'unsupported', type: String(type) }
  // Entries whose `refKey` cannot be read are skipped without a message, and so are distances that
  // are not whole numbers from 1 to 8.
  const rows = archers.map(recordOf).flatMap(({ refKey, scoring }) => {
    const place = parseRefKey(refKey)
    if (!place) return []
    return listIn(scoring)
      .map(recordOf)
      .flatMap(({ distance, arrowstring, signed }) => {
        const number = Number(distance)
        if (!Number.isInteger(number) || number < 1 || number > DISTANCES) return []
        const arrowString = String(arrowstring ?? '').toUpperCase()
        return { refKey: String(refKey), ...place, distance: number, arrowString, signed: integer(signed) === 1 }
      })
  })
  // A code that doesn't name its device is put down to the last one known.
  return {
    kind: 'sendall',
    device: String(device || lastDevice),
    toCode: String(tocode ?? ''),
    session: integer(session) ?? 0,
    rows,
  }
}
