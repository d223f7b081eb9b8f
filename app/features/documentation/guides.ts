import { foldLetters, normalizeSearchText } from '../../core/search'
import type { GuideEntry, GuidePage } from '../../core/services/doc.service'

const WORDS_A_MINUTE = 200

/** How long a guide takes, in minutes. */
export function readingTimeOf({ summary, sections = [] }: Partial<GuidePage>): number {
  const texts = sections.flatMap(({ title, content, tips = [], blocks = [] }) => [
    ...[title, content, ...tips],
    ...blocks.map((block) => block.content),
  ])
  const words = [summary, ...texts].join(' ').split(/\s+/).filter(Boolean)
  return Math.max(1, Math.ceil(words.length / WORDS_A_MINUTE))
}

/** Those whose title or summary has the typed text, accents or not. */
export function searchGuides(pages: readonly GuideEntry[], typed: string): GuideEntry[] {
  if (!typed.trim()) return [...pages]
  const searched = foldLetters(typed)
  return pages.filter(({ title, summary }) => [title, summary].some((text) => foldLetters(text).includes(searched)))
}

const LETTERS_THAT_TELL = 4
const wordsIn = (text: string) =>
  new Set(
    normalizeSearchText(text)
      .split(/[\s.-]+/)
      .filter((word) => word.length >= LETTERS_THAT_TELL),
  )

/** Those that share longer words with a question, those with most of them first. */
export function guidesFor(pages: readonly GuideEntry[], question: string): GuideEntry[] {
  const asked = wordsIn(question)
  const shared = ({ title, summary }: GuideEntry) =>
    [...wordsIn(`${title} ${summary}`)].filter((w) => asked.has(w)).length
  return pages
    .map((page) => ({ page, words: shared(page) }))
    .filter(({ words }) => words)
    .sort((a, b) => b.words - a.words)
    .map(({ page }) => page)
}
