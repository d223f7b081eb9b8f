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
