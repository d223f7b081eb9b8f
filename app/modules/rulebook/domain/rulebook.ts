import { foldLetters } from '../../../core/search'
import rules from './rules.json'

/** A chapter of the regulations, with the page where it begins. */
export interface RulebookSection {
  id: string
  titleKey: string
  page: number
}

const section = (id: string, page: number): RulebookSection => ({ id, titleKey: `sections.${id}`, page })

export const SECTIONS = [
  section('general', 5),
  section('organisation', 22),
  section('outdoor', 116),
  section('indoor18m', 231),
  section('field', 286),
  section('para', 328),
  section('nature', 346),
  section('threeD', 368),
  section('runArchery', 397),
]

export const RULEBOOK_META = { version: 'Version Mai 2026', season: '2026', pageCount: 438 }

/** What one article settles, in French like the regulations themselves. */
export interface QuickRule {
  id: string
  section: string
  /** The chapter whose archers it concerns. */
  discipline: string
  title: string
  tags: string[]
  summary: string
  /** Empty while nobody has looked it up. Its card then names its chapter, and opens where that begins. */
  article: string
  page: number
  sourceHint: string
}

export const getSection = (id: string) => SECTIONS.find((section) => section.id === id) ?? SECTIONS[0]!

export const QUICK_RULES = rules.map((rule): QuickRule => {
  const { page } = getSection(rule.section)
  return { discipline: rule.section, article: '', sourceHint: '', page, ...rule }
})

export const normalizeSearchText = (text?: string) => foldLetters(text ?? '')

/** What a word is worth, by where it stands. */
const PLACES: [worth: number, textsOf: (rule: QuickRule) => string[]][] = [
  [8, ({ title }) => [title]],
  [5, ({ article }) => [article]],
  [4, ({ tags }) => tags],
  [1, ({ title, article, summary, sourceHint, tags }) => [title, article, summary, sourceHint, ...tags]],
]

function scoreOf(rule: QuickRule, words: readonly string[]) {
  let score = 0
  for (const [worth, textsOf] of PLACES) {
    const texts = textsOf(rule).map(normalizeSearchText)
    for (const word of words) if (texts.some((text) => text.includes(word))) score += worth
  }
  return score
}

/** The rules in which any of the words stands, the best first. */
export function searchRules({
  query = '',
  discipline = 'all',
  favorites = [],
  onlyFavorites = false,
}: {
  query?: string
  discipline?: string
  favorites?: readonly string[]
  onlyFavorites?: boolean
} = {}) {
  // Phones put the one sign where people type the other.
  const words = normalizeSearchText(query.replaceAll('’', "'")).split(/\s+/).filter(Boolean)
  return QUICK_RULES.filter((rule) => discipline === 'all' || [rule.discipline, rule.section].includes(discipline))
    .map((rule) => ({
      ...rule,
      score: words.length ? scoreOf(rule, words) : 1,
      isFavorite: favorites.includes(rule.id),
    }))
    .filter(({ score, isFavorite }) => score && (isFavorite || !onlyFavorites))
    .sort((a, b) => b.score - a.score || a.page - b.page || a.title.localeCompare(b.title, 'fr'))
}
export type FoundRule = ReturnType<typeof searchRules>[number]
