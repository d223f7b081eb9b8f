import { placeLabel } from '../../core/engine/names'
import { irmMark } from '../../core/engine/ranking/irm'
import type { ArrowsChange, ScoreChange } from '../../core/engine/results/score-change'
import type { ScoreRow } from '../../core/engine/results/score-rows'
import type { Translator } from '../../core/i18n/i18n'
import { distanceText } from '../../core/ui/scores/distance-text'
import { printOf } from '../../core/ui/scores/face-keys'
import { isOfArrows } from './score-book'

/** "7B", or a sign that somebody has no place. */
export const placeOf = (archer: ScoreRow) => placeLabel(archer) || '--'

type Category = Pick<ScoreRow, 'EnDivision' | 'EnClass'>

/**
 * Names a distance as the competition's rules do, "70m-1"; without an archer, the one name that all have for it. Where
 * there is none, it is "Distance 1".
 */
export function createDistanceTexts(
  nameOf: (archer: Category, distance: number) => string,
  archers: readonly Category[],
  i18n: Translator,
) {
  const common = new Map<number, string>()
  function commonName(distance: number) {
    const names = new Set(archers.map((archer) => nameOf(archer, distance)))
    const name = names.size === 1 ? [...names][0]! : ''
    common.set(distance, name)
    return name
  }
  return (distance: number, archer?: Category): string => {
    const name = archer ? nameOf(archer, distance) : (common.get(distance) ?? commonName(distance))
    return distanceText(name, distance, i18n)
  }
}

/** How many golds or X there are. In the field they are called "6" and "5", so the label stands apart. */
export const countText = (label: string, n: unknown, { t }: Translator) =>
  t('results.grid.count', { label, n }, '{label}: {n}')

export interface ScoreLabels {
  gold: string
  xnine: string
  distance: ReturnType<typeof createDistanceTexts>
}

const COLUMN = /^Qu(?:D(\d))?(Score|Gold|Xnine)$/

/** What a change of an archer's card says, in a few words: "70m-1 287 · 70m-1 10+X: 12". */
export function describeChange(
  change: ScoreChange | ArrowsChange,
  archer: ScoreRow,
  { gold, xnine, distance: nameOf }: ScoreLabels,
  i18n: Translator,
) {
  if (isOfArrows(change)) {
    const arrows = Object.values(change.arrows!).map((arrow) => printOf(arrow) || '—')
    return [nameOf(change.serie!, archer), ...arrows].join(' ')
  }
  const parts = Object.entries(change).flatMap(([column, value]) => {
    if (column === 'QuIrmType') return irmMark(Number(value)) || i18n.t('results.irm.remove', 'Remove the IRM')
    const [, distance, kind] = column.match(COLUMN) ?? []
    if (!kind) return []
    const what = distance ? nameOf(Number(distance), archer) : i18n.t('results.grid.total', 'Total')
    const label = { Gold: gold, Xnine: xnine }[kind]
    return `${what} ${label === undefined ? (value ?? '—') : countText(label, value ?? '—', i18n)}`
  })
  return parts.join(' · ')
}
