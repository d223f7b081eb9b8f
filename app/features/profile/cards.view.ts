/*
 * Draws the cards of the profile page from the view model: identity and password, rights, phones
 * and devices, and deletion. The functions only turn state into markup and change nothing. Buttons
 * carry data attributes such as data-role and data-unpair, by which the page's click handlers find
 * them, so a renamed one must be changed there as well. What a card shows follows the state at the
 * moment of drawing, so it has to be drawn again after a change.
 */
import infoIcon from 'lucide-static/icons/info.svg?raw'
import type { OwnRoles } from '../../core/engine/access/profile.operations'
import { languageOf } from '../../core/i18n/days'
import { foldOut } from '../../core/ui/fold-out'
import { textField } from '../../core/ui/form/fields'
import { submitButton, submitProblem } from '../../core/ui/form/form'
import { helpTooltipMarkup } from '../../core/ui/help-tooltip/help-tooltip'
import { type Html, html } from '../../core/ui/html'
import { icon } from '../../core/ui/icons/icons'
import { localWarning, phoneCode } from '../../core/ui/people/phone-codes'
import { areaNames, levelNames } from '../../core/ui/people/right-names'
import { roleName } from '../../core/ui/people/role-names'
import type { ProfileViewModel } from './profile.vm'

/**
 * The optional look is an extra class on the section, which the deletion card uses to appear less
 * prominent.
 */
const card = (title: string, content: Html, look = '') => html`
  <section class="mw-card ${look}"><h2 class="mw-card__title">${title}</h2>${content}</section>`

/**
 * The login is shown read-only and without a name, as it cannot be changed here. Its autocomplete
 * value still matters: it tells a password manager to which login the new password belongs. With
 * novalidate the browser's own checks stay out of the way, and problems appear through
 * submitProblem and the fields.
 */
export function identityCard({ form, state, i18n: { t } }: ProfileViewModel): Html {
  // Asks the browser not to fill in the stored password. A password filled in unnoticed would
  // count as a change on saving, because only an empty one is left out.
  const secret = html`autocomplete="new-password"`
  return card(
    t('profile.identity.title', 'Identity'),
    html`
      <form class="mw-form" data-form="identity" novalidate>
        <label class="mw-field">
          <span class="mw-field__label">${t('account.fields.login', 'Login')}</span>
          <input class="mw-input" value="${state.profile.user.user}" readonly autocomplete="username">
          <span class="mw-field__hint">${t('profile.identity.loginHint', 'Your login is your licence number when you were added from Team & devices: it cannot be changed here.')}</span>
        </label>
        ${textField(form, 'name', t('account.fields.name', 'Display name'), { attributes: html`autocomplete="name"` })}
        <h3 class="profile-subtitle">${t('profile.password.title', 'Local password')}
          ${helpTooltipMarkup({
            label: t('profile.password.title', 'Local password'),
            text: t(
              'profile.password.info',
              'This changes the password of your account on this installation alone, and not that of your Marwen account.',
            ),
          })}
        </h3>
        ${textField(form, 'password', t('account.fields.newPassword', 'New password'), { type: 'password', attributes: secret })}
        ${textField(form, 'confirmation', t('account.fields.passwordConfirm', 'Confirm password'), { type: 'password', attributes: secret })}
        ${submitProblem(form)}
        ${submitButton(form, t('profile.identity.save', 'Save'))}
      </form>`,
  )
}

/**
 * Roles are listed per competition, while the fold below gives one level per area of the program.
 * The fold starts open only for somebody with neither a role nor ownership, for whom there is
 * little else to see.
 */
export function rightsCard({ state, i18n }: ProfileViewModel): Html {
  const { t } = i18n
  const { user, roles, modules } = state.profile
  const where = ({ tournamentId, name, code, from }: OwnRoles) => {
    // A role that is tied to no tournament holds for all of them, so there is no name or day to
    // show.
    if (!tournamentId) return t('profile.rights.allCompetitions', 'All competitions')
    // The added time makes the day local midnight. A bare "2024-06-15" would be read as UTC and
    // come out as 14 June to the west of Greenwich.
    const day =
      from && new Date(`${from}T00:00`).toLocaleDateString(languageOf(i18n.getLocale()), { dateStyle: 'medium' })
    // The code stands in for an empty name, and a missing part takes its separator with it: name
    // and day give "Name · day", a name alone just "Name".
    return [name || code, day].filter(Boolean).join(' · ')
  }
  // Widened to plain string keys because the keys looked up below are put together at run time
  // from "marwen." and the area.
  const names: Record<string, string> = areaNames(t)
  return card(
    t('profile.rights.title', 'My rights on this installation'),
    html`
      ${user.authAdmin && html`<p>${t('profile.rights.owner', 'Owner: every screen and every competition, users and rights included.')}</p>`}
      ${roles.map(
        (held) => html`
          <div class="profile-role">
            <span>${where(held)}</span>
            <span class="mw-row">${held.roles.map((role) => html`<span class="mw-pill">${roleName(role, t, held.chief)}</span>`)}</span>
          </div>`,
      )}
      ${!roles.length && !user.authAdmin && html`<p>${t('profile.rights.noRole', 'No role on any competition yet: an organiser gives you one in Team & devices.')}</p>`}
      ${foldOut(
        {
          id: 'profile-screens',
          title: t('profile.rights.screens', 'Screens (highest level over your competitions)'),
          isOpen: !roles.length && !user.authAdmin,
        },
        html`<dl class="profile-levels">${Object.entries(modules).map(([area, level]) => html`<div><dt>${names[`marwen.${area}`]}</dt><dd>${levelNames(t)[level]}</dd></div>`)}</dl>`,
      )}`,
  )
}

/**
 * Has two faces: the button that asks for a code, or the code itself with its remaining time. The
 * notice about an expired code appears only when hasEnded was set, and not when the holder closed
 * the code.
 */
function pairing({ state, i18n: { t } }: ProfileViewModel): Html {
  if (!state.pairing) {
    return html`
      <p class="mw-muted">${t('profile.pellick.pairHint', 'Shows a QR code that links Pellick on your phone to this installation, with your account and its rights.')}</p>
      ${state.hasEnded && html`<p class="mw-alert mw-alert--warning" role="status">${t('team.invite.expired', 'Expired: show a new QR code.')}</p>`}
      <div><button class="mw-btn mw-btn--secondary" type="button" data-role="show-code">${t('profile.pellick.pairShow', 'Show the pairing QR code')}</button></div>`
  }
  const { qr, code, endsAt } = state.pairing
  // Rounded to whole minutes but never below one: 90 seconds left give 2, and 20 seconds give 1
  // instead of 0. The page is drawn again every second while a code is on show, so the number goes
  // down by itself.
  const min = Math.max(1, Math.round((endsAt - Date.now()) / 60_000))
  return html`
    ${localWarning(t)}
    ${phoneCode(qr, code)}
    <p>${t('profile.pellick.pairHelp', { min }, 'In Pellick: Organiser › My Marwen competitions › scan. Valid {min} minutes, once.')}</p>
    <div><button class="mw-btn mw-btn--secondary" type="button" data-role="hide-code">${t('profile.pellick.pairDone', 'Done')}</button></div>`
}

/**
 * Gives false where there is nothing to offer, that is, without an account server and without a
 * link. An existing link is shown even if no server is configured, so that it can still be
 * removed. The button's role switches between link and unlink, and each has its own handler.
 */
function marwenAccount({ state, hasMarwenAccounts, i18n: { t } }: ProfileViewModel): Html | false {
  const { marwenLinked } = state.profile.user
  if (!hasMarwenAccounts && !marwenLinked) return false
  return html`
    <h3 class="profile-subtitle">${t('account.marwen.title', 'Marwen sign-in')}</h3>
    <p class="mw-muted">${
      marwenLinked
        ? t('account.marwen.linkedHint', 'Your Marwen account is linked. You can sign in to this installation with it.')
        : t(
            'profile.pellick.linkHint',
            'Link your Marwen account (the one you use in Pellick): you can then sign in here with it, and Pellick connects to this installation without a code.',
          )
    }</p>
    <div><button class="mw-btn mw-btn--secondary" type="button" data-role="${marwenLinked ? 'unlink' : 'link'}">${
      marwenLinked
        ? t('account.marwen.unlink', 'Unlink my Marwen account')
        : t('account.marwen.link', 'Link my Marwen account')
    }</button></div>`
}

/**
 * Brings together three ways to reach the account from elsewhere: the Marwen sign-in, the pairing
 * of a phone and the list of devices paired already. The device's id stands on its row as data-key
 * and on its button as data-unpair, and the click handler reads the latter.
 */
export function phonesCard(vm: ProfileViewModel): Html {
  const { t, getLocale } = vm.i18n
  const { devices } = vm.state.profile
  // Replaces the space between day and time by a T, the standard form that browsers parse alike.
  // "2024-06-15 14:30:00" becomes "2024-06-15T14:30:00", which is read as local time because it
  // names no zone.
  const usedAt = (time: string) =>
    new Date(time.replace(' ', 'T')).toLocaleString(languageOf(getLocale()), { dateStyle: 'short', timeStyle: 'short' })
  return card(
    t('profile.pellick.title', 'Pellick and devices'),
    html`
      ${marwenAccount(vm)}
      <h3 class="profile-subtitle">${t('profile.pellick.pairTitle', 'Link my Pellick')}</h3>
      ${pairing(vm)}
      <h3 class="profile-subtitle">${t('profile.devices.title', 'My paired devices')}</h3>
      ${
        devices.length
          ? html`
            <ul class="profile-devices">
              ${devices.map(({ id, label, lastUsedAt }) => {
                const unpair = t('profile.devices.revoke', 'Unpair')
                const name = label || t('profile.devices.unnamed', 'Device')
                return html`
                  <li data-key="${id}">
                    <span class="mw-list__text"><span class="mw-list__title">${name}</span><span class="mw-list__note">${t('profile.devices.lastUsed', { date: usedAt(lastUsedAt) }, 'Last used {date}')}</span></span>
                    <button class="mw-btn mw-btn--secondary mw-btn--small" type="button" data-unpair="${id}" aria-label="${`${unpair}: ${name}`}">${unpair}</button>
                  </li>`
              })}
            </ul>
            <p class="mw-muted profile-note">${icon(infoIcon)}${t('profile.devices.lost', 'Lost a phone? Unpair it here: a new password signs out browsers, but no paired phone.')}</p>`
          : html`<p class="mw-muted">${t('profile.devices.empty', 'No device paired with your account.')}</p>`
      }`,
  )
}

/**
 * The warning hangs on lastAdmin, the same flag that chooses the text of the confirmation and is
 * sent along with the deletion. All three therefore agree as long as the profile is not read again
 * in between.
 */
export const deletionCard = ({ state, i18n: { t } }: ProfileViewModel): Html =>
  card(
    t('profile.delete.title', 'Delete my account on this installation'),
    html`
      <p class="mw-muted">${t('profile.delete.hint', 'Removes your account, your roles and your paired devices from this installation. Your Marwen account and your Pellick data are not affected.')}</p>
      ${state.profile.lastAdmin && html`<p class="mw-alert mw-alert--warning">${t('profile.delete.lastAdmin', 'You are the last administrator: deleting this account turns authentication off on this installation (everyone then gets local access, with no sign-in).')}</p>`}
      <div><button class="mw-btn mw-btn--secondary" type="button" data-role="delete">${t('profile.delete.action', 'Delete my account')}</button></div>`,
    'mw-card--secondary',
  )
