import type { PrintMode } from '../../../prints/print-options'
import type { ScoreCardOptions } from '../../pdf-context'
import type { Layers } from '../drawing-kit'

/** What a set of score cards shows beside its grids. */
export interface CardOptions {
  pageHeader: boolean
  cardHeader: boolean
  logos: boolean
  flags: boolean
  barcode: boolean
  qrCode: boolean
}

/**
 * Cards for target archery stand below the competition's heading; those for a course are handed out one by one, and each
 * carries it itself. Where the page has a heading, its cards have none.
 */
export function resolveOptions(asked: ScoreCardOptions, isField: boolean, qrCode: boolean): CardOptions {
  const pageHeader = !isField && (asked.pageHeader ?? true)
  const isOnEachCard = isField && (asked.headerChoice === 'page' || asked.pageHeader === true)
  const onCards = (choice: boolean | undefined) => isOnEachCard || (!pageHeader && (choice ?? isField))
  return {
    pageHeader,
    cardHeader: onCards(asked.cardHeader),
    logos: onCards(asked.logos),
    flags: asked.flags ?? true,
    barcode: asked.barcode ?? true,
    qrCode,
  }
}

export const getPrintLayers = (mode: PrintMode): Layers => ({
  showTemplate: mode !== 'data',
  showData: mode !== 'template',
})
