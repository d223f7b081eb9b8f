import type { PlanSegment } from './field-plan'

/** The three rows of a plan's grid that say what stands on the targets. */
export type Track = 'distance' | 'category' | 'face'

/** How narrow the columns of a grid are. */
export interface Density {
  crowded: boolean
  veryCrowded: boolean
  extremeCrowded: boolean
  /** Many of the organiser's own labels are long. */
  customHeavy: boolean
  customDense: boolean
}

/** On so many targets, a long word has its room. */
const ROOMY_TARGETS = 3

const SLASH = /\s*\/\s*/g

/** Words that everybody on the field knows by their short forms. */
const shorten = (text: string, forms: readonly (readonly [word: string, short: string])[]) =>
  forms.reduce((shortened, [word, short]) => shortened.replaceAll(new RegExp(`\\b(${word})\\b`, 'gi'), short), text)

const BOWS = [
  ['classique', 'CL'],
  ['poulies?', 'CO'],
] as const

/** Breaks long words, which would not fit into a narrow column. */
const compactCustomLabel = (text: string) =>
  text
    .trim()
    .split(/\s+/)
    .map((word) => (/^[a-z\d]{7,}$/i.test(word) ? word.replaceAll(/.{4}(?=..)/g, '$&\n') : word))
    .join(' ')

function compactTrackValue(track: Track, text: string): string {
  const compact = shorten(text.replaceAll(/blason\s+/gi, ''), [['mixed', 'Mix'], ...BOWS])
    .replaceAll(/\s{2,}/g, ' ')
    .trim()
  if (track !== 'face') return compact
  return compact.replaceAll(/\b(ts|bu)\s*([46]0)cm\b/gi, (_, kind: string, size) => kind.toUpperCase() + size)
}

function splitCategories(text: string, { veryCrowded }: Density): string {
  const split = text.replaceAll(SLASH, '\n/\n').replaceAll(/\s+-\s+/g, '\n-\n')
  if (!veryCrowded) return split
  return shorten(split.replaceAll(/\s+/g, ' ').replaceAll(SLASH, '\n'), [['qualifications?', 'Qual.'], ...BOWS])
}

/** What a segment's cell says, broken and shortened as far as its columns ask for it. */
export function formatTrackText(track: Track, segment: PlanSegment, density: Density): string {
  const isCustom = segment.sourceKind === 'custom'
  const isNarrow = segment.end - segment.start < ROOMY_TARGETS - 1
  const compactLabel = (text: string) => (isCustom && isNarrow ? compactCustomLabel(text) : text.trim())
  const compactValue = (text: string) =>
    isCustom && density.customDense ? compactTrackValue(track, text) : text.trim()

  const text = segment[`${track}Label`].trim()
  if (track === 'distance') return compactValue(text.replaceAll(SLASH, '\n'))
  if (track === 'category') return compactValue(compactLabel(splitCategories(text, density)))
  return compactValue(density.crowded ? compactLabel(text).replaceAll(SLASH, '\n') : compactLabel(text))
}
