/*
 * Builds the top bar as markup and keeps no state. The marks and the action area are empty places
 * marked data-kept: the shell and the screens fill them, and redrawing the bar leaves their
 * contents alone.
 */
import searchIcon from 'lucide-static/icons/search.svg?raw'
import type { Translator } from '../../i18n/i18n'
import { shortcutHint } from '../command-palette/shortcut'
import { type Html, html } from '../html'
import { icon } from '../icons/icons'

interface ShellHeaderOptions {
  i18n: Translator
  title: string
  /**
   * Empty where a screen works on no tournament. The separator then goes too, so the title reads
   * 'dashboard' and not 'Spring Indoor / results'.
   */
  tournamentName: string
}

/** The slim bar above every screen. Its action area belongs to the screen. */
export function renderShellHeader({ i18n, title, tournamentName }: ShellHeaderOptions): Html {
  // Serves as the tooltip and as the hidden text, since the button shows just an icon and the
  // shortcut.
  const search = i18n.t('commandPalette.openButton', 'Open search')
  return html`
    <header class="app-shell__topbar">
      <p class="shell-title" title="${tournamentName ? `${tournamentName} / ${title}` : title}">
        ${tournamentName && html`<span class="shell-title__tournament">${tournamentName}</span> <span class="shell-title__separator">/</span>`}
        <span class="shell-title__screen">${title}</span>
      </p>
      <div data-role="shell-outdated" role="status" data-kept></div>
      <div data-role="shell-unsaved" role="status" data-kept></div>
      <div data-role="shell-sync" data-kept></div>
      <button class="shell-search mw-btn mw-btn--ghost" type="button" data-role="command-search" title="${search}">${icon(searchIcon)}<span class="mw-visually-hidden">${search}</span> <kbd class="mw-key">${shortcutHint()}</kbd></button>
      <div class="app-shell__actions" data-role="shell-feature-actions" data-kept></div>
    </header>`
}
