import { placeLabel } from '../../core/engine/names'
import type { ArrowsChange, ScoreChange } from '../../core/engine/results/score-change'
import type { ScoreRow } from '../../core/engine/results/score-rows'
import type { Translator } from '../../core/i18n/i18n'
import { printOf } from '../../core/ui/scores/face-keys'
import { isOfArrows } from './score-book'

/** "7B", or a sign that somebody has no place. */
export const placeOf = (archer: ScoreRow) => placeLabel(archer) || '--'

/** "S1", as on the chips of the distances. */
export const distanceLabel = (distance: number, { t }: Translator) =>
  t('results.grid.serieShort', { n: distance }, 'S{n}')

/** The same in full, for whoever sees "S1" for the first time. */
export const distanceName = (distance: number, { t }: Translator) =>
  t('results.timeline.serie', { n: distance }, 'Distance {n}')

/** How many golds or X there are. In the field they are called "6" and "5", so the label stands apart. */
export const countText = (label: string, n: unknown, { t }: Translator) =>
  t('results.grid.count', { label, n }, '{label}: {n}')

export interface ScoreLabels {
  gold: string
  xnine: string
}

/** The marks of an invalid result by their codes. */
export const IRM_CODES: Readonly<Record<number, string>> = { 5: 'DNF', 7: 'DNF', 10: 'DNS', 15: 'DSQ', 20: 'DQB' }

const COLUMN = /^Qu(?:D(\d))?(Score|Gold|Xnine)$/

/** What a change says, in a few words: "S1 287 · S1 10+X: 12". */
export function describeChange(change: ScoreChange | ArrowsChange, { gold, xnine }: ScoreLabels, i18n: Translator) {
  if (isOfArrows(change)) {
    const arrows = Object.values(change.arrows!).map((arrow) => printOf(arrow) || '—')
    return [distanceLabel(change.serie!, i18n), ...arrows].join(' ')
  }
  const parts = Object.entries(change).flatMap(([column, value]) => {
    if (column === 'QuIrmType') return IRM_CODES[Number(value)] ?? i18n.t('results.irm.remove', 'Remove the IRM')
    const [, distance, kind] = column.match(COLUMN) ?? []
    if (!kind) return []
    const what = distance ? distanceLabel(Number(distance), i18n) : i18n.t('results.grid.total', 'Total')
    const label = { Gold: gold, Xnine: xnine }[kind]
    return `${what} ${label === undefined ? (value ?? '—') : countText(label, value ?? '—', i18n)}`
  })
  return parts.join(' · ')
}
