import { type Html, html } from '../html'

/** The slim bar above every screen. Its action area belongs to the screen. */
export function renderShellHeader({ title, tournamentName }: { title: string; tournamentName: string }): Html {
  return html`
    <header class="app-shell__topbar">
      <p class="shell-title" title="${tournamentName ? `${tournamentName} / ${title}` : title}">
        ${tournamentName && html`<span class="shell-title__tournament">${tournamentName}</span> <span class="shell-title__separator">/</span>`}
        <span class="shell-title__screen">${title}</span>
      </p>
      <div class="app-shell__actions" data-role="shell-feature-actions" data-kept></div>
    </header>`
}
