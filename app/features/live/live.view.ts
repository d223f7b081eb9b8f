/*
 * Draws the live page and wires its buttons. Without a link, render shows an invitation to enable
 * one; with a link it shows the state, the addresses and the technical details, headed by a
 * warning when the tournament code no longer matches. Buttons carry the name of their work in
 * data-work, and bind passes it to vm.run, after a question where the work would give up the
 * present page. Whenever the view model reports a change, bind draws the whole page again from it,
 * so the view keeps no state of its own.
 */
import './live.css'
import copyIcon from 'lucide-static/icons/copy.svg?raw'
import openIcon from 'lucide-static/icons/external-link.svg?raw'
import publishIcon from 'lucide-static/icons/send.svg?raw'
import warningIcon from 'lucide-static/icons/triangle-alert.svg?raw'
import { UNKNOWN_VISIBILITY, webAddress } from '../../core/engine/publication/live-link'
import { languageOf } from '../../core/i18n/days'
import { competitionPage } from '../../core/ui/competition-page'
import { copyText } from '../../core/ui/copy-text'
import { on, redraw } from '../../core/ui/dom'
import { emptyState } from '../../core/ui/empty-state'
import { foldOut } from '../../core/ui/fold-out'
import { type Html, html } from '../../core/ui/html'
import { icon, renderIcon } from '../../core/ui/icons/icons'
import { onlineNotice } from '../../core/ui/online-places'
import type { LiveViewModel, Work } from './live.vm'

export { createLiveViewModel as createViewModel } from './live.vm'

interface Button {
  className?: string
  icon?: string
  /** Held back while online publication is locked. */
  isPublishing?: boolean
  /**
   * Held back for a reason of the page itself, such as a code mismatch, whether or not any work is
   * running.
   */
  isOff?: boolean
}

/** A button that does one thing; while anything is being done, none does another. */
function workButton({ shown }: LiveViewModel, work: Work, label: string, options: Button = {}): Html {
  const { className = 'mw-btn--secondary', icon: drawing, isPublishing, isOff } = options
  // The button whose work is running is marked busy rather than disabled; pressing it again has no
  // effect, because run returns at once while shown.work is set. While 'publish' runs, its button
  // gets aria-busy and the one for 'preview' gets disabled.
  const state = shown.work === work ? html`aria-busy="true"` : html`${(isOff || shown.work) && html`disabled`}`
  return html`<button class="mw-btn ${className}" type="button" data-work="${work}" ${isPublishing && html`data-lock-write`} ${state}>${drawing && icon(drawing)}${label}</button>`
}

/** A moment of today by its time alone, with the seconds: whoever has just pressed sees that it is done. */
function momentText(stored: string, locale: string) {
  const moment = new Date(stored)
  // A stored text that cannot be read as a date is shown as it stands, instead of "Invalid Date".
  if (Number.isNaN(moment.getTime())) return stored
  // Compares calendar days in the device's time zone, not a span of 24 hours: at 00:10, a
  // publication from 23:50 counts as another day and is shown with its date.
  const isToday = moment.toDateString() === new Date().toDateString()
  // Spreading false adds nothing, so dateStyle is set just for a moment of another day.
  return moment.toLocaleString(languageOf(locale), { timeStyle: 'medium', ...(!isToday && { dateStyle: 'medium' }) })
}

/** What counts between two ends: how the page stands, from when it is, and the button that brings it up to date. */
function renderState(vm: LiveViewModel): Html {
  const { i18n, shown, mayWrite } = vm
  const { counts } = vm.state
  const { t } = i18n
  const link = vm.link()
  // A visibility that is neither public nor the unknown one finds no entry in the table and falls
  // back to the preview pill, so an unexpected value reads as "Preview" instead of breaking the
  // page.
  const [look, status] = {
    public: ['success', t('live.status.public', 'Public')],
    [UNKNOWN_VISIBILITY]: ['warning', t('live.status.unknown', 'Preview or public?')],
  }[link.Visibility] ?? ['secondary', t('live.status.preview', 'Preview')]
  // Once this screen has published, the numbers that really went out take the place of the
  // estimate in counts. Both can be missing: counts is undefined for somebody who may not read the
  // lists, and then the line stays empty.
  const { sent } = shown
  return html`
    <section class="mw-card live-state">
      <div aria-live="polite">
        <span class="mw-pill mw-pill--${look}">${status}</span>
        ${
          link.Visibility === UNKNOWN_VISIBILITY &&
          html`<p>${t('live.unknownHint', 'The live service has not answered who sees the page. Until it does, what you publish may be public: press one of the two buttons below.')}</p>`
        }
        <p class="live-state__time">${
          link.LastPublishAt
            ? t(
                'live.lastPublish',
                { time: momentText(link.LastPublishAt, i18n.getLocale()) },
                'Last published: {time}',
              )
            : !vm.state.online.live.isOutdated && t('live.neverPublished', 'Nothing published yet')
        }</p>
        ${onlineNotice('live', vm.state.online.live, i18n)}
        <p class="mw-muted">${
          sent
            ? t(
                'live.sent',
                {
                  entries: sent.entries.length,
                  qualifications: sent.qualifications.length,
                  distances: sent.distanceInformation.length,
                  targets: sent.availableTargets.length,
                },
                'Sent: {entries} entries, {qualifications} qualifications, {distances} distances, {targets} available targets',
              )
            : counts &&
              t(
                'live.toSend',
                counts,
                'To publish: {entries} entries, {distances} distances, {targets} available targets',
              )
        }</p>
      </div>
      ${
        mayWrite &&
        workButton(vm, 'publish', t('live.actions.publish', 'Publish snapshot'), {
          className: 'mw-btn--primary',
          icon: publishIcon,
          isPublishing: true,
          isOff: !link.canPublish,
        })
      }
    </section>`
}

/**
 * Offers the two ways out of a mismatch. Neither button is given isOff, unlike those of
 * renderLinks, since these two must stay usable exactly when the codes differ.
 */
function renderMismatch(vm: LiveViewModel): Html {
  const { t } = vm.i18n
  return html`
    <section class="mw-alert mw-alert--warning" role="alert">
      ${icon(warningIcon)}
      <div class="live-mismatch">
        <h2 class="mw-card__title">${t('live.warning.codeMismatchTitle', 'Tournament code mismatch detected')}</h2>
        <p>${t('live.warning.codeMismatchBody', 'Publishing is blocked because the current tournament code no longer matches the linked live code. Realign it if this is still the same event, or re-link it as a new live instance.')}</p>
        ${
          vm.mayWrite &&
          html`
            <div class="mw-row">
              ${workButton(vm, 'realign', t('live.actions.realign', 'Realign tournament code'))}
              ${workButton(vm, 'relink', t('live.actions.relink', 'Re-link as new live'))}
            </div>`
        }
      </div>
    </section>`
}

/**
 * Shows one address with its copy and open buttons. The text falls back in steps: the usable
 * address, else the stored text as it is, else the note. With nothing stored the row reads "—" and
 * has no buttons.
 */
function renderAddress(id: string, title: string, note: string, stored: string, { t }: LiveViewModel['i18n']): Html {
  // Only what webAddress accepts reaches data-copy and href. A stored text that it turns down can
  // still be read in the row, but cannot be opened or copied by a button.
  const address = webAddress(stored)
  const [copy, open] = [t('live.actions.copy', 'Copy'), t('live.actions.open', 'Open')]
  return html`
    <li class="mw-list__item" data-key="${id}">
      <span class="mw-list__text">
        <span class="mw-list__title">${title}</span>
        <span class="mw-list__note">${address || stored || note}</span>
      </span>
      ${
        address &&
        html`
          <button class="mw-btn mw-btn--secondary mw-btn--icon" type="button" data-copy="${address}" aria-label="${copy}: ${title}" title="${copy}">${icon(copyIcon)}</button>
          <a class="mw-btn mw-btn--secondary mw-btn--icon" href="${address}" target="_blank" rel="noopener noreferrer" aria-label="${open}: ${title}" title="${open}">${icon(openIcon)}</a>`
      }
    </li>`
}

function renderLinks(vm: LiveViewModel): Html {
  const { i18n, mayWrite } = vm
  const { t } = i18n
  // While a visibility change runs, vm.link() still gives the former visibility. Going from
  // preview to public, the pressed "public" button therefore stays in place and shows as busy
  // until the work is over, instead of vanishing halfway.
  const link = vm.link()
  // The page may be that of the competition from which this one was copied.
  const isOff = link.hasCodeMismatch
  // The button for the visibility that the page already has is left out. When the visibility is
  // unknown both conditions hold, so both buttons appear, as the hint in renderState promises.
  return html`
    <section class="mw-card">
      <h2 class="mw-card__title">${t('live.section.links', 'Links & visibility')}</h2>
      <ul class="mw-list live-links">
        ${renderAddress('public', t('live.links.public', 'Public URL'), '—', link.PublicUrl, i18n)}
        ${renderAddress('preview', t('live.links.preview', 'Preview URL'), '—', link.PreviewUrl, i18n)}
      </ul>
      ${
        mayWrite &&
        html`
          <div class="mw-row">
            ${link.Visibility !== 'preview' && workButton(vm, 'preview', t('live.actions.setPreview', 'Switch to preview'), { isOff })}
            ${
              link.Visibility !== 'public' &&
              workButton(vm, 'public', t('live.actions.setPublic', 'Publish publicly'), { isPublishing: true, isOff })
            }
            ${workButton(vm, 'regenerate', t('live.actions.regenPreview', 'Regenerate preview link'), { isOff })}
          </div>`
      }
    </section>`
}

function renderDetails(vm: LiveViewModel): Html {
  const { t } = vm.i18n
  const link = vm.link()
  // Pairs of name and value; an empty or missing value ends up as a dash. The publish secret is
  // replaced by a fixed row of dots, which tells that there is one but gives away neither its text
  // nor its length.
  const facts = [
    [t('live.fields.currentCode', 'Current tournament code'), vm.state.tournament.ToCode],
    [t('live.fields.linkedCode', 'Linked live code'), link.LinkedTournamentCode],
    [t('live.fields.publicEventCode', 'Public event code'), link.PublicEventCode],
    [t('live.fields.liveInstanceId', 'Live instance ID'), link.LiveInstanceId],
    [t('live.fields.secret', 'Publish secret'), link.PublishSecret && '••••••••'],
    [t('live.fields.lastPublishMessage', 'Last publish message'), link.LastPublishMessage],
    [t('live.fields.liveBaseUrl', 'Live base URL'), vm.liveBaseUrl],
    [t('live.fields.deviceId', 'Publisher device ID'), vm.deviceId],
  ]
  // Re-linking is left out here during a mismatch, because renderMismatch already offers it
  // further up, and the page would otherwise have the same button twice.
  return foldOut(
    { id: 'live-details', title: t('live.section.technical', 'Technical details') },
    html`
      <dl class="mw-facts">${facts.map(([name, value]) => html`<div><dt>${name}</dt><dd>${value || '—'}</dd></div>`)}</dl>
      ${
        vm.mayWrite &&
        html`
          <div class="mw-row">
            ${!link.hasCodeMismatch && workButton(vm, 'relink', t('live.actions.relink', 'Re-link as new live'))}
            ${workButton(vm, 'disable', t('live.actions.disable', 'Disable live link'), { className: 'mw-btn--danger' })}
          </div>`
      }`,
  )
}

/**
 * Shown as long as nothing is linked. Without the right to write, action is false and the
 * invitation comes without its button.
 */
function renderNone(vm: LiveViewModel): Html {
  const { t } = vm.i18n
  return emptyState({
    icon: renderIcon('live'),
    title: t('live.section.enable', 'Enable Live'),
    text: t(
      'live.section.enableHint',
      { address: vm.liveBaseUrl },
      'Spectators and archers follow the results on a page at {address}. Nothing is public until you publish it.',
    ),
    action:
      vm.mayWrite &&
      workButton(vm, 'enable', t('live.actions.enable', 'Enable live'), { className: 'mw-btn--primary' }),
  })
}

const renderContent = (vm: LiveViewModel): Html => {
  // A problem is drawn in both branches: enabling can fail while there is no link yet, and the
  // message must then appear below the invitation.
  const { isLinked, hasCodeMismatch } = vm.link()
  // Below what it is about, which does not move away from under the thumb.
  const problem =
    vm.shown.problem &&
    html`<p class="mw-alert mw-alert--danger" role="alert">${icon(warningIcon)}${vm.shown.problem}</p>`
  return html`
    <div class="mw-stack live">
      ${
        isLinked
          ? html`${hasCodeMismatch && renderMismatch(vm)}${renderState(vm)}${problem}${renderLinks(vm)}${renderDetails(vm)}`
          : html`${renderNone(vm)}${problem}`
      }
    </div>`
}

export const render = (vm: LiveViewModel) =>
  competitionPage(vm, { title: vm.i18n.t('nav.live', 'Live'), phase: 'publication' }, renderContent(vm))

/**
 * Listens for presses, then follows changes. The handlers look for data-work and data-copy below
 * the container, so they depend on those attributes and not on particular button elements, which
 * redraw may replace.
 */
export function bind(container: HTMLElement, vm: LiveViewModel) {
  const { i18n, toastService } = vm
  const { t } = i18n

  /** What takes the page out of the organiser's hands. */
  function confirmed(work: Work) {
    const { Visibility, hasCodeMismatch } = vm.link()
    // The reassuring message is given where the page is still a preview or belongs to another
    // code. In other cases message stays undefined and the wording is left to confirmLeaving.
    const isQuiet = Visibility === 'preview' || hasCodeMismatch
    const question = {
      i18n,
      message: isQuiet
        ? t('live.confirm.stays', 'The present page stays as it is, and can no longer be changed from here.')
        : undefined,
    }
    if (work === 'relink') {
      return vm.confirmLeaving({ ...question, title: t('live.actions.relink', 'Re-link as new live') })
    }
    // Work other than re-linking and disabling goes ahead without a question. The plain true and
    // the promises of the other branches are both fine for the caller, which awaits the answer.
    if (work !== 'disable') return true
    return vm.confirmLeaving({
      ...question,
      title: t('live.actions.disable', 'Disable live link'),
      confirmLabel: t('live.confirm.disable', 'Disable'),
      danger: true,
    })
  }

  // run is reached after a yes only; a declined question leaves the view model as it was, with no
  // busy button and no redraw.
  on<HTMLElement>(container, 'click', '[data-work]', async ({ dataset }) => {
    const work = dataset.work as Work
    if (await confirmed(work)) await vm.run(work)
  })
  // The toast waits for copyText, so a copy that fails is not announced as done.
  on<HTMLElement>(container, 'click', '[data-copy]', async ({ dataset }) => {
    await copyText(dataset.copy!)
    toastService.success(t('live.feedback.copied', 'Copied.'))
  })
  vm.onChange(container, () => redraw(container, render(vm)))
  // Hands the container to the view model as well, which passes it on with later saves as the
  // screen where a refusal is shown.
  vm.follow(container)
}
