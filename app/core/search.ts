const folded = (text: string) => text.normalize('NFD').replace(/\p{M}/gu, '').toLowerCase()

/** Whether every word of the query occurs in one of the texts, whatever the case and the accents of either. */
export function isFound(query: string, texts: readonly string[]): boolean {
  const searched = folded(texts.join('\n'))
  return folded(query)
    .split(/\s+/)
    .every((word) => searched.includes(word))
}
