import './outdated.css'
import clockIcon from 'lucide-static/icons/clock-alert.svg?raw'
import { isLost } from '../../http/save-failures'
import { failureText } from '../../i18n/failures'
import type { I18n } from '../../i18n/i18n'
import { onPageEvent } from '../../page-events'
import { redraw } from '../dom'
import { html } from '../html'
import { icon } from '../icons/icons'
import { oldestUnread } from './readings'

/** Shorter losses are nobody's concern. */
const UNNOTICED_MILLISECONDS = 60_000

type Texts = Pick<I18n, 't' | 'getLocale'>

/** Says in the header from when the screen is, and why, once it could not be read for a minute. */
export function mountOutdatedMark(place: HTMLElement, { i18n }: { i18n: Texts }) {
  let next: ReturnType<typeof setTimeout> | undefined

  function render() {
    const unread = oldestUnread()
    clearTimeout(next)
    // By the clock: the computer may have slept, or its user gone to another screen.
    if (unread) next = setTimeout(draw, 1_000)
    if (!unread || Date.now() - unread.readAt < UNNOTICED_MILLISECONDS) return html``

    const { t, getLocale } = i18n
    const { readAt, problem } = unread
    const time = new Date(readAt).toLocaleTimeString(getLocale(), {
      hour: '2-digit',
      minute: '2-digit',
      hourCycle: 'h23',
    })
    const reason = isLost(problem)
      ? t('shell.outdated.unanswered', 'Marwen does not answer')
      : t('shell.outdated.failed', 'Marwen reports an error')
    const advice = isLost(problem) ? t('shell.outdated.network', 'Check the network.') : failureText(problem, i18n)
    const goesOn = t(
      'shell.outdated.goesOn',
      { time },
      'You see what was known at {time}. The screen goes on by itself.',
    )
    return html`
      <button class="outdated-mark mw-btn mw-btn--ghost" type="button" aria-expanded="false" data-help-title="${reason}" data-help-text="${advice} ${goesOn}">
        ${icon(clockIcon)}<span>${t('shell.outdated.mark', { time }, 'As of {time}')}</span> <span class="outdated-mark__reason">${reason}</span>
      </button>`
  }
  function draw() {
    redraw(place, render())
  }
  onPageEvent('marwen:read', draw)
}
