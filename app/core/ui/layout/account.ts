/*
 * Draws the signed-in user's block with avatar, name, login and logout button. The person is a
 * link to the profile on the web and plain text in other runtimes; the button carries a
 * `data-role` and no handler of its own.
 */
import logoutIcon from 'lucide-static/icons/log-out.svg?raw'
import type { Runtime } from '../../config'
import type { SignedInUser } from '../../engine/access/sign-in-state'
import type { Translator } from '../../i18n/i18n'
import { type Html, html } from '../html'
import { icon } from '../icons/icons'

export function initialsOf(name: string): string {
  // A blank name still splits into one empty word, which the check below turns into '?'.
  const words = name.trim().split(/\s+/)
  const first = words[0]!
  if (!first) return '?'
  // One word gives its first two letters, several give those of the first and last: 'Ada' becomes
  // 'AD', 'Anna Maria Berg' becomes 'AB'.
  const letters = words.length === 1 ? first.slice(0, 2) : first[0]! + words.at(-1)![0]!
  return letters.toUpperCase()
}

/** Who is signed in, at the foot of the menu, with the way out. */
export function renderAccount(user: SignedInUser, runtime: Runtime, isCollapsed: boolean, { t }: Translator): Html {
  const name = user.name || user.user
  const profile = t('shell.account.myProfile', 'My profile')
  const logout = t('shell.account.logout', 'Log out')
  const role = user.authAdmin ? ` · ${t('team.roles.owner', 'Owner')}` : ''
  const person = html`
    <span class="shell-account__avatar" aria-hidden="true">${initialsOf(name)}</span>
    <span class="shell-account__text">
      <span class="shell-account__name">${name}</span>
      <span class="shell-account__login">${user.user}${role}</span>
    </span>`
  // A whole attribute built as markup, so its quotes survive in the tags below while the name
  // inside is escaped.
  const tooltip = html`${isCollapsed ? 'data-tooltip' : 'title'}="${name} · ${profile}"`
  return html`
    <div class="shell-account">
      ${
        runtime === 'web'
          ? html`<a class="shell-nav__systemLink shell-account__person" href="#/profile" ${tooltip}><span class="mw-visually-hidden">${profile} :</span>${person}</a>`
          : html`<div class="shell-account__person" ${tooltip}>${person}</div>`
      }
      <button class="mw-btn mw-btn--ghost mw-btn--icon" type="button" data-role="shell-logout" title="${logout}" aria-label="${logout}">${icon(logoutIcon)}</button>
    </div>`
}
