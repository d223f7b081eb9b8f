/*
 * Explains the phases in pictures made of markup: which phases suit how many starters, who meets
 * in which semi-final, and what adds up to the final time. The advised case picks the line to
 * highlight. For the groups, the places from 1 up to ten per group are dealt out by semiPools,
 * gathered by pool and sorted by pool number, so group 1 comes first whatever order the pools
 * turned up in.
 */
import { groupBy } from '../../core/collections'
import { type advisedPhases, semiPools } from '../../core/engine/run-archery/phases'
import type { Translate } from '../../core/i18n/i18n'
import { type Html, html } from '../../core/ui/html'

/**
 * Taken from the function's return type, so that the case names below are checked against those it
 * can give.
 */
type Advice = ReturnType<typeof advisedPhases>

/**
 * The ranges are text for the reader; the case itself is chosen by advisedPhases, so a limit moved
 * there has to be rewritten here. Both semi-final cases fill a final A of 10: 2 × 3 + 4 with two
 * groups, 3 × 2 + 4 with three.
 */
const cases = (t: Translate): [Advice['case'], range: string, text: string][] => [
  ['none', '≤ 10', t('runArchery.phases.none', 'The qualification ranking is the final ranking.')],
  ['finalA', '11–15', t('runArchery.phases.finalA', 'Final A with the top 10 of the qualification.')],
  ['finalsAB', '16–20', t('runArchery.phases.finalsAB', 'Final A: ranks 1–10 · final B: the others.')],
  [
    'semi2',
    '21–30',
    t(
      'runArchery.phases.semi2',
      '2 semi-finals of 10 (serpentine), then finals A and B: the top 3 of each semi-final and the 4 best times in A.',
    ),
  ],
  [
    'semi3',
    '31 +',
    t(
      'runArchery.phases.semi3',
      '3 semi-finals of 10 (serpentine), then finals A and B: the top 2 of each semi-final and the 4 best times in A.',
    ),
  ],
]

/** Which phases go with how many starters, and where the event stands. */
export const phasesDiagram = (t: Translate, advised: Advice | undefined, n: number): Html => html`
  <ul class="race-phases">
    ${cases(t).map(([name, range, text]) => {
      const isOurs = name === advised?.case
      return html`
        <li ${isOurs && html`aria-current="true"`}>
          <strong>${range}</strong>
          <span>${text}${isOurs && html` <span class="mw-pill mw-pill--info">${t('runArchery.phases.yours', { n }, 'your event: {n}')}</span>`}</span>
        </li>`
    })}
  </ul>`

/** How the places of the qualification are dealt to the semi-finals. */
export const serpentine = (t: Translate, groups: number): Html => html`
  ${[...groupBy(semiPools(10 * groups), ([, pool]) => pool)]
    .toSorted(([one], [other]) => one - other)
    .map(
      ([n, places]) => html`
        <p class="race-serpentine">
          <strong>${t('runArchery.phases.group', { n }, 'Group {n}')}</strong>
          ${places.map(([place]) => html`<span>${place}</span>`)}
        </p>`,
    )}`

/** What the time that ranks is made of. */
export const finalTimeFormula = (t: Translate): Html => html`
  <p class="race-formula">
    <span>${t('runArchery.formula.measured', 'Measured time')}</span> +
    <span class="is-arrows">${t('runArchery.formula.arrows', 'Penalties on arrows')}</span> +
    <span class="is-loops">${t('runArchery.formula.loops', 'Penalties on loops')}</span> ±
    <span class="is-adjusted">${t('runArchery.formula.adjust', 'Referees’ adjustment')}</span> =
    <strong>${t('runArchery.formula.final', 'Final time')}</strong>
  </p>`
