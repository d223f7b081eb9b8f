import type { CardOptions, CardType, Paper } from '../../core/engine/badges/card-options'
import type { CardInput, CardModel } from '../../core/engine/badges/cards.store'
import type { BadgeCategory } from '../../core/engine/badges/categories'
import type { Shown } from '../../core/engine/badges/people'
import { changedFields, fieldsNamedIn } from '../../core/engine/operations/changed-fields'
import type { Change } from '../../core/engine/operations/seen'
import { keptByCompetition } from '../../core/ui/kept'

export const TABS = ['cards', 'categories', 'photos', 'print', 'gate'] as const
export type Tab = (typeof TABS)[number]

/** A model while it is being made or changed. */
export interface Editor {
  type: CardType
  /** 0 for a new one. */
  number: number
  name: string
  template: string
  options: CardOptions
  paper: Paper
  categories: string[]
  /** What is stored of it, as far as its user knows. */
  was?: Partial<CardInput>
}

/** What somebody has changed of a category and not saved yet, and what stood there. */
export interface CategoryDraft {
  values: Partial<Pick<BadgeCategory, 'color' | 'isAthlete' | 'star'>> & { areas?: Record<number, boolean> }
  was: CategoryDraft['values']
}

export type PhotoFilter = '' | 'missing' | 'done'

const begin = () => ({
  tab: 'cards' as Tab,
  editor: undefined as Editor | undefined,
  categories: new Map<string, CategoryDraft>(),
  /** Names of zones by their places. */
  areaNames: new Map<number, { name: string; was: string }>(),
  photos: { filter: 'missing' as PhotoFilter, search: '', id: 0 },
  print: { card: '', category: '', session: '', notPrinted: true, withPhoto: false },
  /** What was made last, until it is marked as printed. */
  printed: undefined as { ids: number[]; type: CardType; shown: Record<number, Shown> } | undefined,
  gate: { zone: -1, direction: 1 },
})
export type Place = ReturnType<typeof begin>

const placeIn = keptByCompetition(begin)

const isTab = (name: string | null): name is Tab => TABS.some((tab) => tab === name)

/** What its user finds again on the screen. The address says it too, so that the tablet at a gate stays one. */
export function placeOf(tournamentId: number): Place {
  const place = placeIn(tournamentId)
  const asked = new URLSearchParams(location.hash.split('?')[1])
  const tab = asked.get('tab')
  if (isTab(tab)) place.tab = tab
  if (tab === 'gate') {
    const zone = Number.parseInt(asked.get('zone') ?? '', 10)
    place.gate = { zone: zone >= 0 ? zone : -1, direction: asked.get('direction') === 'out' ? -1 : 1 }
  }
  return place
}

export function writeAddress({ tab, gate }: Place) {
  const asked = new URLSearchParams({ tab })
  if (tab === 'gate') {
    if (gate.zone >= 0) asked.set('zone', String(gate.zone))
    if (gate.direction < 0) asked.set('direction', 'out')
  }
  history.replaceState(history.state, '', `#/accreditation?${asked}`)
}

/** Of the model, what its user has changed, with what stood there: colleagues may be at the rest. */
export function changeOf({ type, number, was, ...model }: Editor): Change<CardInput> {
  if (!was) return { type, number, ...model }
  const changed = changedFields(model, was)
  return { type, number, ...changed, was: fieldsNamedIn(changed, was) }
}

/** The model as the editor begins with it. */
export function editorOf({ type, number, name, template, options, paper, categories }: CardModel): Editor {
  const model = { name, template, options, paper, categories }
  return { type, number, ...structuredClone(model), was: structuredClone(model) }
}
