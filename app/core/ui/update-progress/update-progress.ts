/*
 * Runs an update behind a dialog and finds out how it ended from two sources: the answer to the
 * request, and progress records polled beside it. The record from before the start is read first,
 * so that the end of an earlier update is not taken for this one. As long as the request is open,
 * an error record decides nothing; once the connection is lost, the records alone decide, or a
 * silence that lasts too long. Whichever source settles first wins: polling stops, and the outcome
 * is drawn, with a countdown to the reload on success or a button to close on failure.
 */
import './update-progress.css'
import { codedError } from '../../errors'
import { isLost } from '../../http/save-failures'
import type { Translator } from '../../i18n/i18n'
import { inTime } from '../../in-time'
import type { InstallResult } from '../../updates/install.service'
import { IDLE, type UpdateProgress } from '../../updates/progress'
import { on, redraw } from '../dom'
import { html } from '../html'
import { createModalController, createModalRoot } from '../modal/modal'
import { stepText, updateFailureText } from './texts'

interface UpdateDialog {
  i18n: Translator
  perform: () => Promise<InstallResult>
  pollProgress: () => Promise<UpdateProgress>
}

/**
 * Also the time limit of a single read, so a slow answer is given up about when the next poll is
 * due.
 */
const POLL_MILLISECONDS = 1500
const RELOAD_SECONDS = 5

/** A request that never arrived is given up soon; an update that goes on by itself may download for minutes. */
const SILENCE = { before: 15_000, within: 360_000 }

interface Shown {
  step: string
  /** None while nobody knows how far it is. */
  pct?: number
  message: string
  /** Until the page opens again. */
  seconds?: number
}

/** Opens the page anew once something answers there: a new version may still be starting. */
async function reload() {
  // Both a failed connection and an error status count as not there. The cache is bypassed, as a
  // stored copy would say nothing of the server.
  const isThere = () =>
    fetch('./', { cache: 'no-store' }).then(
      ({ ok }) => ok,
      () => false,
    )
  while (!(await isThere())) await new Promise((resolve) => setTimeout(resolve, 500))
  location.reload()
}

function draw({ step, pct, message, seconds }: Shown, i18n: Translator) {
  const { t } = i18n
  const hasFailed = step === 'error'
  // Without a step the label is empty, and the progress bar takes the message as its accessible
  // name instead.
  const label = step === 'idle' ? '' : stepText(step, i18n)
  return html`
    <div class="mw-modal__overlay" data-mw-modal-overlay></div>
    <div class="mw-modal__dialog" role="dialog" aria-modal="true" aria-labelledby="update-title" tabindex="-1">
      <div class="mw-modal__header"><h2 class="mw-modal__title" id="update-title">${t('updates.title', 'Updating Marwen')}</h2></div>
      <div class="mw-modal__body" aria-live="polite">
        <p>${message}</p>
        <div class="update-progress${hasFailed && ' is-failed'}${step === 'done' && ' is-done'}">
          <progress class="mw-progress" aria-label="${label || message}" max="100" ${pct !== undefined && html`value="${pct}"`}></progress>
          <p class="mw-muted"><span>${label}</span> <span class="mw-num">${pct !== undefined && !hasFailed && html`${Math.round(pct)} %`}</span></p>
        </div>
      </div>
      <div class="mw-modal__footer">
        ${hasFailed && html`<button class="mw-btn mw-btn--primary" type="button" data-mw-modal-close="failed">${t('common.close', 'Close')}</button>`}
        ${
          seconds !== undefined &&
          html`<button class="mw-btn mw-btn--primary" type="button" data-role="reload">${t('updates.reload', { seconds }, 'Reload now ({seconds} s)')}</button>`
        }
      </div>
    </div>`
}

/** Installs an update and shows how far it is. Completes once the outcome is on screen. */
export async function openUpdateProgressModal({ i18n, perform, pollProgress }: UpdateDialog): Promise<void> {
  const { t } = i18n
  const modal = createModalRoot('update-dialog')
  const show = (shown: Shown) => redraw(modal, draw(shown, i18n))
  show({ step: 'idle', message: t('updates.started', 'The new version is being downloaded…') })
  document.body.append(modal)
  createModalController(modal, {
    closeOnEscape: false,
    closeOnOverlayClick: false,
    onClose: () => modal.remove(),
  }).open()
  on(modal, 'click', '[data-role=reload]', reload)

  // A failed or late read counts as idle, which is never news, so a server that restarts in
  // between does not end the dialog.
  const read = () => inTime(pollProgress(), POLL_MILLISECONDS, 'No record came').catch(() => IDLE)
  /** Of an earlier update. */
  const former = await read()
  // After a former `done` with time 1, another `done` with time 1 is old, while `done` with time 3
  // belongs to this update.
  const isNews = ({ step, ts }: UpdateProgress) => step !== IDLE.step && (step !== former.step || ts !== former.ts)

  return new Promise((resolve) => {
    let [lastStep, heardAt, hasBegun, isSettled] = [IDLE.step, Date.now(), false, false]
    /** Set once nobody will answer the request any more: from then on, the records decide. */
    let lost: unknown

    // Clearing the interval does not recall a read that is already under way; the flag makes
    // `follow` and the request's handlers ignore whatever still arrives.
    function settle() {
      isSettled = true
      clearInterval(polling)
      resolve()
    }

    // Called with the result of the request, or with nothing where a record said `done`.
    function succeed({ willInstall }: Partial<InstallResult> = {}) {
      settle()
      const message = willInstall
        ? t('updates.reopens', 'Marwen closes now, and opens again as the new version.')
        : t('updates.applied', 'Marwen is up to date. The page opens again.')
      let seconds = RELOAD_SECONDS
      const countDown = () => {
        show({ step: 'done', pct: 100, message, seconds })
        // Compares before it counts down: the dialog shows 5, 4, 3, 2, 1 and 0, and the page opens
        // again at 0, five seconds after the first.
        if (seconds-- <= 0) {
          clearInterval(counting)
          reload()
        }
      }
      const counting = setInterval(countDown, 1000)
      countDown()
    }

    function fail(error: unknown) {
      settle()
      show({ step: 'error', pct: 100, message: updateFailureText(error, i18n) })
      // The close button exists only once the failure is drawn, so it can be focused no earlier.
      modal.querySelector<HTMLElement>('[data-mw-modal-close]')?.focus()
    }

    function follow(record: UpdateProgress) {
      if (isSettled) return
      if (isNews(record)) {
        // Only a new step counts as a sign of life. A record that repeats the same step does not
        // extend the time allowed.
        if (record.step !== lastStep) heardAt = Date.now()
        hasBegun = true
        if (record.step === 'done') return succeed()
        // While this page waits for its answer, that may be of a first attempt which another follows.
        if (record.step === 'error')
          return lost && fail(codedError('UPD_FAILED', t('updates.failed', 'The update has failed.')))
        if (record.step !== lastStep) {
          show({
            step: record.step,
            pct: Math.min(100, Math.max(0, record.pct)),
            message: t('updates.goesOn', 'Everybody else can go on: whatever is typed meanwhile is kept.'),
          })
        }
        // Set last, as both comparisons above need the step of the record before.
        lastStep = record.step
      }
      // Silence matters only after the connection is lost: 15 seconds if no record of this update
      // has come, six minutes if one has. The user is then told of the lost connection itself.
      if (lost && Date.now() - heardAt > (hasBegun ? SILENCE.within : SILENCE.before)) fail(lost)
    }
    const polling = setInterval(async () => follow(await read()), POLL_MILLISECONDS)

    perform().then(
      (result) => {
        if (isSettled) return
        // Only an explicit false is a failure; a result that leaves `ok` out counts as success.
        if (result.ok === false) fail(new Error(result.message || t('updates.failed', 'The update has failed.')))
        else succeed(result)
      },
      (error) => {
        if (isSettled) return
        // Anything but a lost connection is the server's own answer, and final.
        if (!isLost(error)) return fail(error)
        lost = error
        // The silence is measured from the loss. Otherwise a request that was open for ten minutes
        // would be given up at the next poll.
        heardAt = Date.now()
      },
    )
  })
}
