import type { EntriesRow } from '../../db/schema'

const lower = (text: string) => text.toLowerCase()

/**
 * A name of a person or club as it is stored: one typed in capitals or in small letters throughout gets a capital at
 * the start of each word. Any other spelling, and an abbreviation, is its owner's choice.
 */
export function normalizeDisplayText(value: unknown): string {
  const text = String(value ?? '').trim()
  const isTyped = text !== text.toUpperCase() && text !== lower(text)
  if (isTyped || text.includes('.')) return text === 'Usa' ? 'USA' : text
  const name = lower(text).replace(/(?<![\p{L}\p{M}'’])\p{L}/gu, (letter) => letter.toUpperCase())
  return name === 'Usa' ? 'USA' : name
}

export const normalizeClubCode = (value: unknown) =>
  String(value ?? '')
    .trim()
    .toUpperCase()

const plain = (text: string) => text.normalize('NFD').replace(/\p{M}/gu, '')

/** How the results service of international competitions names an archer: "J.P. DUPONT". */
export function buildOdfShortname(familyName: string, givenName: string): string {
  const initials = plain(givenName)
    .replace(/([a-z])[a-z]*/gi, '$1.')
    .replace(/[^a-z.]/gi, '')
  return `${initials} ${plain(familyName).toUpperCase()}`.trim()
}

/** As lists of people give it: DUPONT Anne. */
export const archerName = ({ EnFirstName, EnName }: Pick<EntriesRow, 'EnFirstName' | 'EnName'>) =>
  `${EnFirstName.trim().toUpperCase()} ${EnName.trim()}`.trim()
