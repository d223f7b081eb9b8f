/*
 * Shows a dialog with a search field above a list of commands, and runs the one that is chosen by
 * key or pointer. `draw` holds it together: it lists the commands anew, ranks them by `typed`,
 * corrects `active` and redraws the dialog. Typing, moving the choice and opening go through it,
 * whereas `run` closes the dialog before it navigates. The caller has to `mount` the palette
 * first, which puts its root into the page and attaches the listeners, and may then call `open`.
 */
import searchIcon from 'lucide-static/icons/search.svg?raw'
import type { I18n, Translator } from '../../i18n/i18n'
import { find, on, redraw } from '../dom'
import { html } from '../html'
import { icon, renderIcon } from '../icons/icons'
import { createModalController, createModalRoot } from '../modal/modal'
import type { Services } from '../services'
import { type CommandSources, listCommands } from './commands'
import { type Command, findCommands } from './search'
import { shortcutHint } from './shortcut'

export interface CommandPaletteOptions extends CommandSources {
  i18n: Pick<I18n, 't' | 'getLocale'>
  router: Pick<Services['router'], 'navigate'>
  toastService: Pick<Services['toastService'], 'error'>
}

/**
 * `place` is the index in `found`: the id built from it is what `aria-activedescendant` of the
 * field refers to, and `data-place` tells the listeners which command is meant.
 */
const renderCommand = ({ label, description, iconName }: Command, place: number, active: number) => html`
  <li class="command-palette__item" role="option" id="command-${place}" data-place="${place}" aria-selected="${String(place === active)}">
    ${renderIcon(iconName, { size: 20 })}
    <span class="mw-list__text">
      <strong class="mw-list__title">${label}</strong>
      <span class="mw-list__note">${description}</span>
    </span>
  </li>`

/**
 * The focus stays in the field while the arrows move the choice, so `aria-activedescendant` names
 * the active option. With nothing found it is left out, as no option has that id.
 */
const renderPalette = (found: readonly Command[], active: number, { t }: Translator) => html`
  <div class="mw-modal__overlay" data-mw-modal-overlay></div>
  <div class="mw-modal__dialog" role="dialog" aria-modal="true" aria-labelledby="command-palette-title">
    <div class="command-palette__header">
      <div>
        <p class="mw-eyebrow">${t('commandPalette.eyebrow', 'Quick access')}</p>
        <h2 class="mw-modal__title" id="command-palette-title">${t('commandPalette.title', 'Where do you want to go?')}</h2>
      </div>
      <kbd class="mw-key">${shortcutHint()}</kbd>
    </div>
    <label class="mw-search">
      ${icon(searchIcon)}
      <input class="mw-input" data-role="search" role="combobox" aria-expanded="true" aria-autocomplete="list" aria-controls="command-palette-list"
        ${found.length > 0 && html`aria-activedescendant="command-${active}"`}
        aria-label="${t('commandPalette.searchLabel', 'Search screens and actions')}" placeholder="${t('commandPalette.placeholder', 'A screen, an action, a word…')}"
        autocomplete="off" autocapitalize="none" spellcheck="false" enterkeyhint="go">
    </label>
    <ul class="command-palette__list" id="command-palette-list" role="listbox" ${!found.length && html`hidden`} aria-label="${t('commandPalette.results', 'Results')}">
      ${found.map((command, place) => renderCommand(command, place, active))}
    </ul>
    <p class="command-palette__empty" role="status">${!found.length && t('commandPalette.empty', 'Nothing found. Try another word.')}</p>
    <div class="command-palette__footer">${t('commandPalette.footer', '↑ ↓ to choose, Enter to open, Esc to close')}</div>
    <button class="mw-modal__close" type="button" data-mw-modal-close="dismiss" aria-label="${t('common.close', 'Close')}">×</button>
  </div>`

/** Finds any screen or action by a few words, and opens it. */
export function createCommandPalette(options: CommandPaletteOptions) {
  const { i18n, router, toastService } = options
  const modal = createModalRoot('command-palette')
  const controller = createModalController(modal, { onOpen: () => find(modal, 'search').focus() })
  let typed = ''
  let found: Command[] = []
  let active = 0

  function draw() {
    found = findCommands(listCommands(options), typed, i18n.getLocale())
    // The new list may be shorter: with 3 found, an `active` of 4 becomes 2, and with none it
    // becomes 0 rather than -1.
    active = Math.min(active, Math.max(0, found.length - 1))
    redraw(modal, renderPalette(found, active, i18n))
  }

  function activate(place: number) {
    // A pointer that moves within one item comes here again and again; without this line each move
    // would redraw the dialog.
    if (place === active) return
    active = place
    draw()
    // Looked up after `draw`, when the mark has moved. `nearest` leaves the list as it is while
    // the item is in view.
    modal.querySelector('[aria-selected=true]')?.scrollIntoView({ block: 'nearest' })
  }

  function open() {
    // A dialog, perhaps this one, has the page to itself.
    if (document.querySelector('.mw-modal:not([hidden])')) return
    typed = ''
    active = 0
    draw()
    // Before signing in there is nowhere to go.
    if (!found.length) return
    // The markup sets no value for the field, so it is emptied here to agree with `typed`.
    find<HTMLInputElement>(modal, 'search').value = ''
    controller.open()
  }

  async function run({ path }: Command) {
    controller.close()
    // The router replaces the current entry of the history: Back leads to the screen left here.
    history.pushState(null, '', `#${path}`)
    try {
      await router.navigate(path)
    } catch (error) {
      console.error('[command-palette] navigation failed', error)
      toastService.error(i18n.t('commandPalette.navigationFailed', 'This screen could not be opened.'))
    }
  }

  const moves: Record<string, () => void> = {
    // Wraps around: of 3, Down from 2 goes to 0, and Up from 0 to (0 + 3 - 1) % 3 = 2. With
    // nothing found, `% 0` would give NaN, so the key listener checks the length first.
    ArrowDown: () => activate((active + 1) % found.length),
    ArrowUp: () => activate((active + found.length - 1) % found.length),
    Enter: () => run(found[active]!),
  }

  return {
    mount(parent = document.body) {
      parent.append(modal)
      on(modal, 'input', '[data-role=search]', ({ value }) => {
        typed = value
        active = 0
        draw()
      })
      on<HTMLElement>(modal, 'pointermove', '[data-place]', ({ dataset }) => activate(Number(dataset.place)))
      on<HTMLElement>(modal, 'click', '[data-place]', ({ dataset }) => run(found[Number(dataset.place)]!))
      on<HTMLInputElement, 'keydown'>(modal, 'keydown', '[data-role=search]', (_input, event) => {
        const move = moves[event.key]
        if (!move) return
        // Done even when nothing is found, or the arrows would move the caret in the field.
        event.preventDefault()
        if (found.length) move()
      })
    },
    open,
    close: () => controller.close(),
  }
}
export type CommandPalette = ReturnType<typeof createCommandPalette>
