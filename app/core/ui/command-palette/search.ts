import { sum } from '../../collections'

/** Something that the palette can run: it opens a screen, or a screen with something in it. */
export interface Command {
  type: 'route' | 'action'
  label: string
  description: string
  path: string
  keywords: string
  /** Of the screen that it leads to. */
  iconName: string
}

const SHOWN = 8

/** What is typed here are plain words, so everything but small Latin letters without accents parts them. */
export const normalizeSearchText = (text: string) =>
  text
    .toLowerCase()
    .normalize('NFD')
    .replace(/[\u0300-\u036f]/g, '')
    .replace(/[^a-z0-9#+.-]+/g, ' ')
    .trim()

function pointsOf(
  word: string,
  { label, keywords, description }: Record<'label' | 'keywords' | 'description', string>,
) {
  if (label === word) return 80
  if (label.startsWith(word)) return 55
  if (label.includes(word)) return 35
  if (keywords.includes(word)) return 25
  return description.includes(word) ? 12 : 0
}

/** How well a command answers a normalized query; 0 when one of its words occurs nowhere. */
export function scoreCommand({ type, label, description, keywords }: Command, query: string): number {
  const isAction = type === 'action'
  if (!query) return isAction ? 80 : 60
  const texts = {
    label: normalizeSearchText(label),
    keywords: normalizeSearchText(keywords),
    description: normalizeSearchText(description),
  }
  const points = query.split(' ').map((word) => pointsOf(word, texts))
  return points.includes(0) ? 0 : sum(points) + (isAction ? 8 : 0)
}

/** The best answers to what the user typed; equally good ones stand in the alphabet's order. */
export function findCommands(commands: readonly Command[], typed: string, locale: string): Command[] {
  const query = normalizeSearchText(typed)
  return commands
    .map((command) => ({ command, score: scoreCommand(command, query) }))
    .filter(({ score }) => score > 0)
    .sort((a, b) => b.score - a.score || a.command.label.localeCompare(b.command.label, locale))
    .slice(0, SHOWN)
    .map(({ command }) => command)
}
