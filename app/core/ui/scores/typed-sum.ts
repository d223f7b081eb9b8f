import type { TypedSums } from '../../engine/results/score-change'
import { arrowsOf, arrowValue } from '../../engine/scoring/arrows'
import type { Translator } from '../../i18n/i18n'
import { type Html, html } from '../html'

/** A number that was typed as a whole, and what its arrows come to where there are any. */
export interface TypedSum {
  typed: number
  of: 'total' | 'distance'
  arrows?: number
  /** Whether it keeps its parts from being typed. */
  isHeld: boolean
}

/** The number that was typed as a whole, where a card takes its arrows, or the sum of a distance. */
export function typedSumOf(
  { typedScore, typedTotal }: TypedSums,
  arrows: string,
  isByArrow: boolean,
): TypedSum | undefined {
  if (typedTotal) return { of: 'total', typed: typedTotal, isHeld: true }
  const isShot = arrowsOf(arrows).length > 0
  if (!typedScore || !(isShot || isByArrow)) return undefined
  return { of: 'distance', typed: typedScore, isHeld: isByArrow, ...(isShot && { arrows: arrowValue(arrows) }) }
}

/**
 * Says which number arrows or distances would replace. Until somebody presses the button, they cannot be typed: one stray
 * key would do.
 */
export function renderTypedSum({ typed, of, arrows, isHeld }: TypedSum, { t }: Translator, mayWrite: boolean): Html {
  const text =
    of === 'total'
      ? t('results.typed.total', { typed }, '{typed} was typed as the total.')
      : arrows === undefined
        ? t('results.typed.distance', { typed }, '{typed} was typed for this distance.')
        : t(
            'results.typed.differs',
            { typed, arrows },
            '{typed} was typed for this distance, but its arrows make {arrows}.',
          )
  const action =
    arrows === undefined
      ? t('results.typed.replace', { typed }, 'Replace {typed}')
      : t('results.typed.takeArrows', { arrows }, 'Take {arrows}')
  return html`
    <p class="mw-alert mw-alert--warning mw-typed-sum">
      <span>${text}</span>
      ${isHeld && mayWrite && html`<button class="mw-btn mw-btn--secondary" type="button" data-role="replace-typed" data-lock-write>${action}</button>`}
    </p>`
}
