import { writePlace } from '../names'

const FIRST_LETTER = 65
const LETTERS = 26

/** The letter of a group of devices: 0 is A. */
export function groupLetter(index: number | null | undefined): string | null {
  if (index === null || index === undefined || Number.isNaN(index) || index < 0) return null
  return String.fromCharCode(FIRST_LETTER + Math.min(index, LETTERS - 1))
}

export const groupIndex = (group: unknown): number | null => {
  const letter = String(group ?? '')
    .trim()
    .toUpperCase()
    .charCodeAt(0)
  return letter >= FIRST_LETTER && letter < FIRST_LETTER + LETTERS ? letter - FIRST_LETTER : null
}

interface DeviceTarget {
  target: number | null
  letter: string | null
  /** "012A", or the stored text where that is no place. */
  text: string | null
}

const PLACE = /^0*(\d*)([A-Z]?)$/

/**
 * The target in a text such as "12", "012A" or "10012A", where the session stands in front. Without a letter, that of the
 * device's group counts.
 */
export function normalizeTarget(raw: unknown, group?: string | null, session?: number | null): DeviceTarget {
  const text = String(raw ?? '')
    .trim()
    .toUpperCase()
  const fallback = group ?? null
  if (!text || text === '0' || text === 'UNASSIGNED') return { target: null, letter: fallback, text: null }
  const [matched, digits = '', own] = text.match(PLACE) ?? []
  if (matched === undefined) return { target: null, letter: fallback, text }
  const isWithSession = session && digits.length > 3 && digits.startsWith(String(session))
  const target = Number(isWithSession ? digits.slice(-3) : digits) || null
  const letter = own || fallback
  return { target, letter, text: writePlace(target, letter, 3) || null }
}
