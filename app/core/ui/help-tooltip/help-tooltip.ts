import { html } from '../html'
import { placeBeside } from '../placement'

export interface HelpTexts {
  /** The button's name for screen readers, such as the label that it stands beside. */
  label: string
  title?: string
  text: string
}

/** A "?" beside a label, which opens a bubble with a few words of help. */
export const helpTooltipMarkup = ({ label, title, text }: HelpTexts) => html`
  <button class="mw-help-trigger" type="button" aria-label="${label}" aria-expanded="false" data-help-title="${title}" data-help-text="${text}">?</button>`

/**
 * Lets every "?" of the page open the one bubble, which lies outside of all that could clip it. So does any other button
 * with a `data-help-text`.
 */
export function initHelpTooltips() {
  const bubble = document.createElement('div')
  bubble.className = 'mw-help-popover'
  bubble.id = 'mw-help-popover'
  // Closed it is empty, not hidden: screen readers only read what changes in a place that they know.
  bubble.ariaLive = 'polite'
  document.body.append(bubble)
  let opener: HTMLElement | null = null

  function close() {
    opener?.setAttribute('aria-expanded', 'false')
    opener?.removeAttribute('aria-describedby')
    opener = null
    bubble.replaceChildren()
    // A tooltip without a text has no name.
    bubble.role = null
  }

  function open(trigger: HTMLElement) {
    close()
    const { helpTitle, helpText } = trigger.dataset
    bubble.innerHTML = html`${helpTitle && html`<strong>${helpTitle}</strong>`}<span>${helpText}</span>`.toString()
    bubble.role = 'tooltip'
    placeBeside(bubble, trigger)
    trigger.setAttribute('aria-expanded', 'true')
    trigger.setAttribute('aria-describedby', bubble.id)
    opener = trigger
  }

  // Before the page's own handlers, which may stop the click.
  const first = { capture: true }
  document.addEventListener(
    'click',
    ({ target }) => {
      const trigger = (target as Element).closest<HTMLElement>('[data-help-text]')
      if (trigger && trigger !== opener) open(trigger)
      else if (!bubble.contains(target as Element)) close()
    },
    first,
  )
  document.addEventListener(
    'keydown',
    (event) => {
      if (event.key !== 'Escape' || !opener) return
      // The dialog around it stays open.
      event.stopPropagation()
      close()
    },
    first,
  )
  window.addEventListener('scroll', close, { capture: true, passive: true })
  window.addEventListener('resize', close)
}
