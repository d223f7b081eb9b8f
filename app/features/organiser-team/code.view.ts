/*
 * Renders the part of the team screen that brings people in: the card with the code, the form for
 * adding by name or licence, and the address of the installation. It reads the view model at each
 * drawing and keeps nothing itself. renderCode puts a code on show first, then the choice of
 * roles, and falls back to a note on pairing where nobody can be invited. The data-role, data-add
 * and name attributes are what bindTeam listens for, so they have to change on both sides
 * together. countdown is exported because the clock there rewrites that line alone.
 */
import type { Held } from '../../core/engine/access/organiser-team.operations'
import { fewNames } from '../../core/engine/names'
import { languageOf } from '../../core/i18n/days'
import type { I18n } from '../../core/i18n/i18n'
import { foldOut } from '../../core/ui/fold-out'
import { type Html, html } from '../../core/ui/html'
import { installQrValue, localWarning, marwenBaseUrl, phoneCode, phoneQr } from '../../core/ui/people/phone-codes'
import { roleName } from '../../core/ui/people/role-names'
import { TEAM_ROLES, type TeamViewModel } from './organiser-team.vm'

/**
 * The chief flag goes to roleName with each role, so that it can affect the name shown. A person
 * without roles gives an empty string.
 */
export const rolesText = ({ roles, chief }: Held, { t }: I18n) =>
  roles.map((role) => roleName(role, t, chief)).join(', ')

/** How long the code on show still holds. */
export function countdown({ view, i18n }: TeamViewModel): string {
  const { t } = i18n
  // Needs a code on show: renderShown is drawn only with one, and the clock checks for it first.
  // Without an end of either kind, endsAt counts as 0 and the text reads 0 min 00 s.
  const { endsAt = 0, lastDay } = view.shown!
  // A personal invitation holds until a day and has no endsAt, so it shows a date and no running
  // time.
  if (lastDay) {
    // With a time but no zone, the text is read as local midnight. The bare day would be read as
    // midnight UTC, which is still the day before for anybody west of Greenwich.
    const date = new Date(`${lastDay}T00:00`).toLocaleDateString(languageOf(i18n.getLocale()), {
      day: 'numeric',
      month: 'long',
    })
    return t('team.invite.validUntil', { date }, 'Valid until {date}')
  }
  // Never below zero: a code that has just run out shows 0 min 00 s until the clock takes it away.
  const seconds = Math.max(0, Math.round((endsAt - Date.now()) / 1000))
  // With 125 seconds left, min is 2 and sec is "05"; the padding keeps the text from changing
  // width at every tenth second.
  const [min, sec] = [Math.floor(seconds / 60), String(seconds % 60).padStart(2, '0')]
  return t('team.invite.expiresIn', { min, sec }, 'Expires in {min} min {sec} s')
}

function whatFor({ view, i18n: { t } }: TeamViewModel): string {
  const { name, isPairing } = view.shown!
  // Asked first, because a pairing code carries a name too and would otherwise be announced as a
  // personal invitation.
  if (isPairing) return t('team.pairing.title', { name }, 'Pair a phone of {name}')
  // The general invitation is made without a name. Only undefined counts as that: an empty name
  // would still give the personal title.
  return name === undefined
    ? t('team.invite.scan', 'Scan with Pellick')
    : t('team.invite.personal', { name }, 'Personal invitation: {name}')
}

function renderShown(vm: TeamViewModel): Html {
  const { view, i18n } = vm
  const { t } = i18n
  const shown = view.shown!
  // Whoever has at least one device that was not known when the code was made; a phone paired
  // earlier does not count. The status line below is drawn even with nobody in it, only visually
  // hidden, so that the live region exists before its text does.
  const joined = vm.joined().map(({ name }) => name)
  return html`
    <h2 class="mw-card__title">${whatFor(vm)}</h2>
    ${localWarning(t)}
    ${phoneCode(shown.qr, shown.code)}
    <div>
      <p><strong>${rolesText(shown, i18n)}</strong></p>
      <p class="mw-muted" data-role="countdown">${countdown(vm)}</p>
      <p class="mw-muted team-address">${marwenBaseUrl()}</p>
    </div>
    <p class="${joined.length ? 'mw-alert mw-alert--success' : 'mw-visually-hidden'}" role="status">${joined.length > 0 && t('team.invite.joined', { names: fewNames(joined) }, 'Paired: {names}')}</p>
    <button class="mw-btn mw-btn--secondary" type="button" data-role="hide-code">${t('team.invite.close', 'Hide the QR code')}</button>`
}

/**
 * The chief box is drawn only while 'referee' is ticked, and the button is disabled while no role
 * is. The warning about an expired code comes from view.hasEnded, which the clock sets; hiding a
 * code by hand does not bring it up.
 */
function renderChoice({ view, i18n: { t } }: TeamViewModel): Html {
  const label = t('team.invite.roles', 'Roles given')
  return html`
    <h2 class="mw-card__title">${t('team.invite.title', 'Invite')}</h2>
    <div class="mw-row" role="group" aria-label="${label}">
      ${TEAM_ROLES.map((role) => html`<label class="mw-chip"><input type="checkbox" name="invite-role" value="${role}" ${view.inviteRoles.includes(role) && html`checked`}>${roleName(role, t)}</label>`)}
    </div>
    ${
      view.inviteRoles.includes('referee') &&
      html`<label class="mw-check"><input type="checkbox" name="invite-chief" ${view.inviteChief && html`checked`}>${t('team.invite.chief', 'Chief referee (signs the report)')}</label>`
    }
    ${view.hasEnded && html`<p class="mw-alert mw-alert--warning" role="status">${t('team.invite.expired', 'Expired: show a new QR code.')}</p>`}
    <button class="mw-btn mw-btn--primary" type="button" data-role="show-code" ${!view.inviteRoles.length && html`disabled`}>${t('team.invite.show', 'Show the QR code')}</button>
    <p class="mw-muted">${t('team.invite.hint', 'Valid 15 minutes, for as many people as needed. Each person keeps their own Marwen account.')}</p>`
}

/**
 * For an installation without an account server. Pairing still works there: renderCode looks at
 * view.shown first, so a pairing code takes the place of this note.
 */
const renderNoInvitations = ({ isOwner, i18n: { t } }: TeamViewModel): Html => html`
  <h2 class="mw-card__title">${t('team.invite.title', 'Invite')}</h2>
  <p>${t('team.invite.offline', 'Nobody can join by scanning here, since this installation knows no Marwen accounts. Add people by name, then pair their phones.')}</p>
  <p class="mw-muted">${
    isOwner
      ? t('team.pairing.hint', '“Pair a phone” beside a name shows the code for that person.')
      : t(
          'team.pairing.owner',
          'Everybody pairs a phone under “My profile”, or asks the owner of this installation for a code.',
        )
  }</p>`

/** The code that a queue scans, and what it gives. */
export const renderCode = (vm: TeamViewModel): Html => html`
  <section class="mw-card" data-role="code" tabindex="-1" aria-label="${vm.i18n.t('team.invite.title', 'Invite')}">
    ${vm.view.shown ? renderShown(vm) : vm.canInvite ? renderChoice(vm) : renderNoInvitations(vm)}
  </section>`

export function renderAdd(vm: TeamViewModel, isOpen: boolean): Html {
  const { view, i18n } = vm
  const { t } = i18n
  // Set only if the search has found nobody and the text is six or seven digits and a letter: "
  // 123456a " gives "123456A". It then replaces the "Nobody found" message with a button, which
  // has no type and therefore submits the form.
  const licence = vm.typedLicence()
  const add = t('team.add.submit', 'Add')
  // view.found is undefined while too little is typed, which draws neither rows nor a message; an
  // empty list means that a search ran and found nobody. The field gets view.query back, so a
  // redraw keeps what was searched for.
  return foldOut(
    { id: 'team-add', title: t('team.add.title', 'Add by name or licence number'), isOpen },
    html`
      <form class="mw-stack" data-role="add" autocomplete="off">
        <label class="mw-field"><span class="mw-field__label">${t('team.add.role', 'Role')}</span>
          <select class="mw-input" name="add-role">${TEAM_ROLES.map((role) => html`<option value="${role}" ${role === view.addRole && html`selected`}>${roleName(role, t)}</option>`)}</select>
        </label>
        <label class="mw-field"><span class="mw-field__label">${t('team.add.search', 'Name or licence number')}</span>
          <input class="mw-input" type="search" name="query" value="${view.query}" autocomplete="off" autocapitalize="characters" spellcheck="false">
        </label>
        <ul class="mw-list team-found">
          ${view.found?.map(
            ({ license, displayName, countryName }) => html`
              <li class="mw-list__item" data-key="${license}">
                <span class="mw-list__text"><span class="mw-list__title">${displayName}</span><span class="mw-list__note">${[license, countryName].filter(Boolean).join(' · ')}</span></span>
                <button class="mw-btn mw-btn--secondary mw-btn--small" type="button" data-add="${license}" aria-label="${`${add}: ${displayName}`}">${add}</button>
              </li>`,
          )}
        </ul>
        ${
          view.found?.length === 0 &&
          !licence &&
          html`<p role="status">${t('team.add.nobody', 'Nobody found. A whole licence number adds anybody.')}</p>`
        }
        ${licence && html`<button class="mw-btn mw-btn--secondary">${t('team.add.byLicence', { licence }, 'Add licence {licence}')}</button>`}
        ${vm.canInvite && html`<p class="mw-muted">${t('team.add.hint', 'The person signs in with the Marwen account that carries this licence.')}</p>`}
      </form>`,
  )
}

/** By its address alone, the app finds the installation of whoever holds a Marwen account. */
export const renderInstallation = ({ canInvite, i18n: { t } }: TeamViewModel): Html | false =>
  canInvite &&
  foldOut(
    { id: 'team-install', title: t('team.install.title', 'Address of this installation for Pellick') },
    html`
      <div class="mw-stack">
        ${localWarning(t)}
        ${phoneQr(installQrValue(marwenBaseUrl()))}
        <p class="team-address"><strong>${marwenBaseUrl()}</strong></p>
        <p class="mw-muted">${t('team.install.hint', 'In Pellick (Organiser › My Marwen competitions), scan this code or type this address: each person signs in with their Marwen account and sees the competitions their licence has rights on.')}</p>
      </div>`,
  )
