import moreIcon from 'lucide-static/icons/ellipsis-vertical.svg?raw'
import type { Translator } from '../../i18n/i18n'
import { find, on, redraw } from '../dom'
import { html } from '../html'
import { icon } from '../icons/icons'
import { type ActionEntry, shownEntries } from './action-items'
import { createMenu } from './menu'

interface ActionsMenuOptions {
  i18n: Translator
  /** Asked at every drawing, and again when an action is chosen. */
  getItems: () => ActionEntry[]
  /** The menu's name, where "More actions" says too little. */
  label?: string
}

/**
 * Puts a screen's further commands behind a button in the header. The screen calls `render` when they change; the next
 * screen takes the menu away.
 */
export function createFeatureActionsMenu({ i18n, getItems, label }: ActionsMenuOptions) {
  const actions = document.createElement('div')
  actions.className = 'mw-actions'
  const buttonPlace = actions.appendChild(document.createElement('div'))
  find(document, 'shell-feature-actions').replaceChildren(actions)

  const name = () => label ?? i18n.t('common.actions.more', 'More actions')
  const menu = createMenu(actions, { getItems, label: name })

  function render() {
    const hasItems = shownEntries(getItems()).length > 0
    redraw(
      buttonPlace,
      html`${hasItems && html`<button class="mw-btn mw-btn--ghost mw-btn--icon" type="button" data-role="trigger" aria-haspopup="menu" aria-expanded="false" aria-label="${name()}" title="${name()}">${icon(moreIcon)}</button>`}`,
    )
    if (hasItems) menu.render()
    else menu.close()
  }

  on(actions, 'click', '[data-role=trigger]', menu.toggle)
  on(actions, 'keydown', '[data-role=trigger]', (trigger, event) => {
    if (event.key !== 'ArrowDown') return
    event.preventDefault()
    menu.open(trigger)
  })

  render()
  return {
    render,
    open() {
      const trigger = actions.querySelector<HTMLElement>('[data-role=trigger]')
      if (trigger) menu.open(trigger)
    },
  }
}
