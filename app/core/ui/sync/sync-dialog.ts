/*
 * Opens the dialog about the line to the web and keeps it in step with the coordinator. One State
 * object is shared by the render functions and the handlers: read fills it from conflicts() and
 * draws, while doing wraps an action, turns its failure into a text and reads again. The status is
 * not kept, but asked from the coordinator at each render. Choices are shown at once and stored in
 * the background, so two counters keep late answers from overwriting them.
 */
import { costsResults } from '../../engine/linked/answers'
import type { Choice } from '../../engine/linked/refused-changes'
import { languageOf } from '../../i18n/days'
import { failureText } from '../../i18n/failures'
import type { I18n } from '../../i18n/i18n'
import { find, on, redraw } from '../dom'
import { type Html, html } from '../html'
import { openConfirmDialog } from '../modal/dialogs'
import { renderFrame } from '../modal/frame'
import { createModalController, createModalRoot } from '../modal/modal'
import { refusalText } from '../unsaved/unsaved-list'
import type { RefusedItem } from './compared-values'
import { renderRefused } from './refused-change'
import type { SyncServices } from './sync-mark'
import { describeSync } from './sync-state'

/**
 * `items` and `unsettled` are renewed by read. `problem` is the failure of the last action started
 * in this dialog; it outlives a read and is cleared when the next action begins.
 */
interface State {
  items: RefusedItem[]
  unsettled: number
  problem: string
}

/** The button that sends what waits. */
const sendLabel = ({ items }: State, { t }: I18n) =>
  items.length ? t('sync.conflicts.send', 'Send with these choices') : t('sync.indicator.send', 'Send now')

function renderState(state: State, { syncCoordinator, i18n }: SyncServices): Html {
  const { t } = i18n
  const status = syncCoordinator.status()
  const { tone, label } = describeSync(status, t)
  const { online, refreshedAt, lastError } = status
  // The status holds the error as plain data. It is made a real Error here, with its code and
  // other fields copied on, for refusalText to word.
  const failure = lastError && Object.assign(new Error(lastError.message), lastError)
  const problem = failure && refusalText(failure, i18n, sendLabel(state, i18n))
  // Stays empty as long as nothing was fetched, and the line with the time is then left out.
  const time =
    refreshedAt && new Date(refreshedAt).toLocaleTimeString(languageOf(i18n.getLocale()), { timeStyle: 'short' })
  return html`
    <div class="sync-state is-${tone}" role="status">
      <p><span class="sync-mark__dot" aria-hidden="true"></span><strong>${label}</strong></p>
      <p class="mw-muted">
        ${
          online !== true
            ? t('sync.indicator.helpOffline', 'Your changes are stored here, and go to the web as soon as it is back.')
            : lastError
              ? t('sync.indicator.helpBlocked', 'Your changes are stored here, and go to the web once it takes them.')
              : t('sync.indicator.helpOnline', 'Your changes are stored on the web, then here.')
        }
        ${time && t('sync.indicator.refreshedAt', { time }, 'Updated at {time}')}
      </p>
      ${
        problem &&
        html`<p class="mw-alert mw-alert--warning">${lastError.code === 'WEB_IS_OLDER' ? problem : t('sync.indicator.refusedDetail', { message: problem }, 'The web refused a change: {message}')}</p>`
      }
    </div>`
}

function renderChanges({ items }: State, { syncCoordinator, i18n }: SyncServices): Html | false {
  const { t } = i18n
  if (!items.length) return false
  // With changes still pending, the text must not claim that everything else was sent. It says
  // that entries wait, but only if one of the refused changes costs results.
  const { code, pending } = syncCoordinator.status()
  return html`
    <p>
      ${t('sync.conflicts.lead', 'The web did not take these changes. Choose for each one which version to keep.')}
      ${
        pending
          ? items.some(costsResults) &&
            t('sync.conflicts.restWaits', 'What was entered after them in the same event waits for your choice.')
          : t('sync.conflicts.restSent', 'Everything else has been sent.')
      }
    </p>
    ${
      items.length > 1 &&
      html`
        <div class="mw-row">
          <button class="mw-btn mw-btn--secondary mw-btn--small" type="button" data-all="web">${t('sync.conflicts.allWeb', 'Keep the web everywhere')}</button>
          <button class="mw-btn mw-btn--secondary mw-btn--small" type="button" data-all="local">${t('sync.conflicts.allLocal', 'Keep this computer everywhere')}</button>
        </div>`
    }
    <ul class="sync-changes">${items.map((item) => renderRefused(item, code, i18n))}</ul>`
}

/**
 * The footer has two faces: with something pending or refused it offers to discard or send,
 * otherwise to refresh, if linked, or close.
 */
function renderActions(state: State, { syncCoordinator, i18n }: SyncServices): Html {
  const { items, unsettled } = state
  const { t } = i18n
  const { pending, refused, online, busy, linked } = syncCoordinator.status()
  // `online` has to be exactly true: while it is not known, the buttons stay disabled as if
  // offline.
  const isFree = online === true && !busy
  // Without a choice, what waits for one would only come back.
  const isIdle = unsettled === items.length && (!pending || items.some(costsResults))
  // Two refused changes without a choice and nothing pending leave sending disabled; one choice
  // makes 1 of 2 unsettled and enables it. Without refused changes 0 equals 0, so it depends on
  // `pending` alone: three waiting changes can be sent.
  const left = unsettled
    ? t('sync.conflicts.left', { count: unsettled }, '{count} choice(s) left')
    : t('sync.conflicts.ready', 'All choices made.')
  return html`
    ${items.length > 0 && html`<span class="mw-muted sync-dialog__left">${left}</span>`}
    ${pending + refused > 0 && !busy && html`<button class="mw-btn mw-btn--ghost" type="button" data-role="discard" ${!isFree && html`disabled`}>${t('sync.indicator.discard', 'Give up what waits')}</button>`}
    ${linked && pending + refused === 0 && html`<button class="mw-btn mw-btn--secondary" type="button" data-role="refresh" ${!isFree && html`disabled`}>${t('sync.indicator.refresh', 'Fetch the news of the web')}</button>`}
    ${
      pending + refused > 0
        ? html`<button class="mw-btn mw-btn--primary" type="button" data-role="send" ${(!isFree || isIdle) && html`disabled`}>${sendLabel(state, i18n)}</button>`
        : html`<button class="mw-btn mw-btn--primary" type="button" data-mw-modal-close="done">${t('common.close', 'Close')}</button>`
    }`
}

/** All about the line to the web: how it stands, what waits, and what somebody has to decide. */
export function openSyncDialog(services: SyncServices) {
  const { syncCoordinator, i18n, toastService } = services
  const { t } = i18n
  // Changed in place, since the closures below all hold this one object.
  const state: State = { items: [], unsettled: 0, problem: '' }
  const modal = createModalRoot('sync-dialog')
  const code = syncCoordinator.status().code
  const title = t('sync.indicator.title', { code }, 'Marwen web {code}').trim()
  // The frame is written once. Later draws replace just the content of body and actions, so the
  // listeners on the modal itself stay in force.
  modal.innerHTML = renderFrame(
    { i18n, id: 'sync-title', title },
    html`<div class="mw-modal__body" data-role="body"></div><div class="mw-modal__footer" data-role="actions"></div>`,
  ).toString()
  document.body.append(modal)

  // Uses `controller`, which is declared further down, so it must not run before that line. A read
  // that starts earlier is no danger, as it awaits the conflicts before it draws.
  const draw = () => {
    redraw(
      find(modal, 'body'),
      html`${renderState(state, services)}${state.problem && html`<p role="alert">${state.problem}</p>`}${renderChanges(state, services)}`,
    )
    redraw(find(modal, 'actions'), renderActions(state, services))
    controller.refreshFocus()
  }
  // Number of the latest read. If read 1 answers after read 2 has begun, its number no longer
  // equals `asked` and its result is dropped.
  let asked = 0
  /** Choices that are not kept yet. */
  let choosing = 0
  // Draws even when the result is dropped, because the status may have changed meanwhile.
  async function read() {
    const own = ++asked
    const found = await syncCoordinator.conflicts()
    // What was read before somebody chose would take his choice back.
    if (own === asked && !choosing) Object.assign(state, found)
    draw()
  }

  // Clears the old problem, runs the work and reads again whether it succeeded or not. After a
  // failure this brings back what the coordinator really holds, in place of what was shown in
  // advance.
  async function doing(work: () => Promise<unknown>) {
    state.problem = ''
    try {
      await work()
    } catch (error) {
      state.problem = failureText(error, i18n)
    }
    await read()
  }

  // Without a key the choice goes to all items. They are replaced by copies before the request
  // starts, so any draw in the meantime already shows the choice.
  async function choose(choice: Choice, key?: string) {
    state.items = state.items.map((item) => (key === undefined || item.key === key ? { ...item, choice } : item))
    // Counted up before the request and down in `finally`, thus also after a failure. That happens
    // inside the work, so the read that follows in `doing` finds the count lowered and may take
    // the result. With two choices under way, the read after the first is held off by the second.
    choosing++
    await doing(() =>
      syncCoordinator.chooseConflict({ key, choice }).finally(() => {
        choosing--
      }),
    )
  }

  // Each change of the coordinator leads to a new read. If one fails, the dialog keeps what it
  // showed last.
  const unsubscribe = syncCoordinator.subscribe(() => read().catch(() => {}))
  const controller = createModalController(modal, {
    isOfScreen: true,
    // Without this the coordinator would go on drawing into a dialog that is no longer there.
    onClose() {
      unsubscribe()
      modal.remove()
    },
  })

  on(modal, 'change', '[data-key]', ({ value, dataset }) => choose(value as Choice, dataset.key))
  // Passes no key, which means all items.
  on<HTMLElement>(modal, 'click', '[data-all]', ({ dataset }) => choose(dataset.all as Choice))
  on(modal, 'click', '[data-role=send]', () =>
    doing(async () => {
      // Gets the items with the choices as they are shown. A count of zero raises no message.
      const count = await syncCoordinator.decide(state.items)
      if (count) toastService.success(t('sync.indicator.sent', { count }, '{count} change(s) sent to the web.'))
    }),
  )
  // Handed over as a bare function, as is discardPending below, so neither may rely on `this`.
  on(modal, 'click', '[data-role=refresh]', () => doing(syncCoordinator.refresh))
  // What waits is lost for good by this, so nothing happens until the confirmation comes back
  // true.
  on(modal, 'click', '[data-role=discard]', async () => {
    const isWanted = await openConfirmDialog({
      i18n,
      danger: true,
      title: t('sync.indicator.discardTitle', 'Give up what waits?'),
      message: t(
        'sync.indicator.discardConfirm',
        'What was changed here and not sent yet is lost, and the version of the web comes back.',
      ),
      confirmLabel: t('sync.indicator.discard', 'Give up what waits'),
    })
    if (isWanted) await doing(syncCoordinator.discardPending)
  })
  // The first draw shows the status with an empty list, so the dialog opens without waiting; the
  // read then adds the refused changes.
  draw()
  controller.open()
  read().catch(() => {})
}
