/** Small letters without accents, and one space in place of whatever parts words. */
export const normalizeSearchText = (text: string) =>
  text
    .toLowerCase()
    .normalize('NFD')
    .replace(/\p{M}/gu, '')
    .replace(/[^a-z0-9#+.-]+/g, ' ')
    .trim()

/** Whether every word that the user typed occurs in one of the texts. */
export function isFound(typed: string, texts: readonly string[]): boolean {
  const searched = normalizeSearchText(texts.join(' '))
  return normalizeSearchText(typed)
    .split(' ')
    .every((word) => searched.includes(word))
}
