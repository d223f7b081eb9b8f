import type { Translator } from '../../i18n/i18n'
import { type Html, html } from '../html'

/** A number that was typed as a whole, and what its arrows come to where there are any. */
export interface TypedSum {
  typed: number
  of: 'total' | 'distance'
  arrows?: number
}

/**
 * Says which number arrows or distances would replace. Until somebody presses the button, they cannot be typed: one stray
 * key would do.
 */
export function renderTypedSum({ typed, of, arrows }: TypedSum, { t }: Translator, mayReplace = true): Html {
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
      ${mayReplace && html`<button class="mw-btn mw-btn--secondary" type="button" data-role="replace-typed" data-lock-write>${action}</button>`}
    </p>`
}
