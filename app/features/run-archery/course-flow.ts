/*
 * Draws the race of an event as an ordered list of steps with icons. courseFlow takes the
 * distances, shoots and kind of start from the format, lapSteps makes the steps of one lap, and
 * step makes a single item. When team is 1, each lap is headed by its athlete, relays stand
 * between the laps and a last run leads to the line.
 */
import relayIcon from 'lucide-static/icons/arrow-right-left.svg?raw'
import finishIcon from 'lucide-static/icons/flag.svg?raw'
import startIcon from 'lucide-static/icons/flag-triangle-right.svg?raw'
import runIcon from 'lucide-static/icons/footprints.svg?raw'
import loopIcon from 'lucide-static/icons/rotate-cw.svg?raw'
import type { EventFormat } from '../../core/engine/run-archery/event-format'
import type { Translate } from '../../core/i18n/i18n'
import { type Html, html } from '../../core/ui/html'
import { icon } from '../../core/ui/icons/icons'
import kneelingIcon from './drawings/kneeling.svg?raw'
import standingIcon from './drawings/standing.svg?raw'
import { arrowsText, shootName } from './race-texts'

/**
 * The keys also end up in the class names. A position from format.shoots is passed to step as its
 * kind, so each possible position needs an entry here.
 */
const STEPS = {
  start: startIcon,
  finish: finishIcon,
  run: runIcon,
  standing: standingIcon,
  kneeling: kneelingIcon,
  loop: loopIcon,
  relay: relayIcon,
}

const step = (kind: keyof typeof STEPS, title: string, note?: string): Html => html`
  <li class="race-step race-step--${kind}">
    ${icon(STEPS[kind])}
    <strong>${title}</strong>
    ${note && html`<small>${note}</small>`}
  </li>`

/**
 * The lap number serves as the athlete's number. In a mixed team 1 is the woman, any other number
 * the man.
 */
function athleteName(t: Translate, { mixed }: EventFormat, n: number) {
  if (!mixed) return t('runArchery.flow.athlete', { n }, 'Athlete {n}')
  return n === 1
    ? t('runArchery.flow.athleteWoman', { n }, 'Athlete {n} (woman)')
    : t('runArchery.flow.athleteMan', { n }, 'Athlete {n} (man)')
}

/** The race of an event, step by step. */
export function courseFlow(t: Translate, format: EventFormat): Html {
  const { laps, lap, loop, shoots, team, start } = format
  const startNote =
    start === 'interval' ? t('runArchery.flow.interval', 'one by one') : t('runArchery.flow.mass', 'mass start')
  const lapSteps = (n: number) => {
    // Laps count from 1, shoots from 0. With 3 laps and 2 shoots, laps 1 and 2 get a shoot and a
    // penalty loop; lap 3 finds undefined and is only run.
    const position = shoots[n - 1]
    return html`
      ${team === 1 && html`<li class="race-step--runner">${athleteName(t, format, n)}</li>`}
      ${step('run', `${lap} m`, t('runArchery.flow.runLoop', 'running loop'))}
      ${
        position &&
        html`
          ${step(position, shootName(t, position), arrowsText(t, format))}
          ${step('loop', `${loop} m`, t('runArchery.flow.perMiss', 'per missed spot'))}`
      }
      ${team === 1 && n < laps && step('relay', t('runArchery.flow.relay', 'Relay'), t('runArchery.flow.relayZone', 'zone 20 × 8 m'))}`
  }
  return html`
    <ol class="race-steps" aria-label="${t('runArchery.flow.label', 'Race steps')}">
      ${step('start', t('runArchery.flow.start', 'Start'), startNote)}
      ${Array.from({ length: laps }, (_, index) => lapSteps(index + 1))}
      ${team === 1 && step('run', '40 m', t('runArchery.flow.toLine', 'to the line'))}
      ${step('finish', t('runArchery.flow.finish', 'Finish'))}
    </ol>`
}
