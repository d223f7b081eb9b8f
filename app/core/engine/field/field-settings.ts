import { type Fields, parseRecord, recordOf } from '../../records'

/** Under this name the settings of the field stand among the module parameters. */
export const FIELD_PLAN_MODULE = 'MarwenFieldPlan'

/** Places that are kept free by hand: a label by session, target and letter. */
export type ReservedPlaces = Record<string, Record<string, Record<string, string>>>

export interface PlaceReservation {
  session: number
  target: number
  letter: string
  /** What the place is kept for, which may be nothing in particular. Without it, the place is free again. */
  label?: string
}

/** How many faces to order besides those that are pinned at the start. */
export interface FaceSettings {
  /** Spare faces for each archer, by the key of the face. */
  rates: Record<string, number>
  /** What is added to all, in percent. */
  margin: number
}

export const DEFAULT_MARGIN = 10
const LABEL_LENGTH = 80
const LETTER = /^[A-Z]$/
const FACE_KEY = /^\d+@\d+$/

const labelOf = (value: unknown) => String(value).trim().slice(0, LABEL_LENGTH)

const storedFields = (raw: unknown): Fields => (typeof raw === 'string' ? parseRecord(raw) : recordOf(raw))

/** The entries of a level that are named by numbers above 0, each with what stands below. */
const numbered = (level: unknown) =>
  Object.entries(recordOf(level)).flatMap(([key, below]) => {
    const number = Number.parseInt(key, 10)
    return number > 0 ? [[number, below] as const] : []
  })

/** Reads the reserved places as they are stored; what is broken reserves nothing. */
export function parseBlocked(raw: unknown): ReservedPlaces {
  const blocked: ReservedPlaces = {}
  for (const [session, targets] of numbered(storedFields(raw))) {
    for (const [target, places] of numbered(targets)) {
      for (const [letter, label] of Object.entries(recordOf(places))) {
        if (!LETTER.test(letter)) continue
        blocked[session] ??= {}
        blocked[session][target] ??= {}
        blocked[session][target][letter] = labelOf(label)
      }
    }
  }
  return blocked
}

/** What a place is kept for; null where it is free. */
export const reservationAt = (blocked: ReservedPlaces, { session, target, letter }: Omit<PlaceReservation, 'label'>) =>
  blocked[session]?.[target]?.[letter.toUpperCase()] ?? null

/** The reserved places after one of them was reserved or freed. What names no place changes nothing. */
export function withBlocked(blocked: ReservedPlaces, { session, target, letter, label }: PlaceReservation) {
  const places = { ...blocked[session]?.[target] }
  const name = letter.toUpperCase()
  if (label === undefined) delete places[name]
  else places[name] = label
  // Reading it anew drops what is left empty, and what is no place.
  return parseBlocked({ ...blocked, [session]: { ...blocked[session], [target]: places } })
}

const within = (value: unknown, most: number) => {
  const number = value === '' || value === null ? Number.NaN : Number(value)
  return Number.isNaN(number) ? undefined : Math.min(most, Math.max(0, number))
}

/** Reads the settings of the face order; what is broken counts as left out. */
export function parseFaceSettings(raw: unknown): FaceSettings {
  const { rates, margin } = storedFields(raw)
  const read = Object.entries(recordOf(rates)).flatMap(([key, rate]) => {
    const number = within(rate, 99)
    return FACE_KEY.test(key) && number !== undefined ? [[key, number]] : []
  })
  return { rates: Object.fromEntries(read), margin: within(margin, 200) ?? DEFAULT_MARGIN }
}

/** The settings after some of their numbers were changed. */
export const withFaceSettings = (settings: FaceSettings, { rates, margin = settings.margin }: Partial<FaceSettings>) =>
  parseFaceSettings({ rates: { ...settings.rates, ...rates }, margin })
