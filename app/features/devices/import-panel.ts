/*
 * Opens a drawer for scores that devices have sent and that still wait to be imported, dropped or
 * decided on, with the settings for recalculating rankings and a box for codes read from offline
 * devices. It draws from vm.state.waiting and from a local list of recovered codes, and draws
 * again when the view model reports a change. Buttons and selects go through run, which wraps
 * vm.change and reports the outcome. Scanned codes go another way: recover queues them, calls the
 * service directly, and sees to refreshing and redrawing itself.
 */
import type { DevicesStore } from '../../core/engine/devices/devices.store'
import type { CalcModes } from '../../core/engine/devices/recalculation'
import { phaseNamed } from '../../core/engine/locks/locks'
import { fewNames } from '../../core/engine/names'
import { failureText } from '../../core/i18n/failures'
import { find, on } from '../../core/ui/dom'
import { html } from '../../core/ui/html'
import { lockScope } from '../../core/ui/lock/lock-scope'
import { lockNotice } from '../../core/ui/lock/lock-toggle'
import { openConfirmDialog } from '../../core/ui/modal/dialogs'
import { openDrawer } from '../../core/ui/modal/drawer'
import { tellTakenBack } from '../../core/ui/scores/taken-back'
import type { DevicesViewModel } from './devices.vm'
import { type ImportStatus, reasonText, renderWaiting } from './waiting-list'

/**
 * Taken from what the store resolves to, so the cases told apart by kind below follow the store's
 * own type.
 */
type Recovered = Awaited<ReturnType<DevicesStore['importOffline']>>

const QUALIFICATION = phaseNamed('qualification')

/** Takes in what devices have sent, and the cards of those without a network. */
export function openImport(vm: DevicesViewModel) {
  const { i18n, service, tournamentId, toastService } = vm
  const { t } = i18n
  const own = { tournamentId }
  /** What has become of the codes that were read, the last one first. */
  const recovered: (Recovered | { kind: 'failed'; problem: string; text: string })[] = []
  // Device named by the latest code that named one. It goes along with the next import, and a
  // result without a device leaves it as it was.
  let lastDevice = ''

  // The keys do three jobs: they order the selects, name them in the markup, and are the fields
  // that saveCalcModes receives. The Record type demands a label for each key of CalcModes.
  const rankings: Record<keyof CalcModes, string> = {
    clDivInd: t('devices.calc.clDivInd', 'Individual rankings by category'),
    finInd: t('devices.calc.finInd', 'Individual rankings for the finals'),
    clDivTeam: t('devices.calc.clDivTeam', 'Team rankings by category'),
    finTeam: t('devices.calc.finTeam', 'Team rankings for the finals'),
  }
  // The position is the stored value: choosing the second entry saves 1. Another order would give
  // settings already saved a different meaning.
  const modes = [
    t('devices.calc.mode0', 'After each import'),
    t('devices.calc.mode1', 'When a distance is complete'),
    t('devices.calc.mode2', 'By hand'),
  ]
  function recoveredText(result: (typeof recovered)[number]): string {
    // Only the first 40 characters of the text are shown, enough to recognise a scan without
    // filling the list with a whole score card.
    if (result.kind === 'failed') return `${result.problem} (${result.text.slice(0, 40)}…)`
    if (result.kind === 'handshake') {
      return t('devices.offline.handshake', { device: result.device }, 'Device {device} read: now scan its score card.')
    }
    if (result.kind === 'otherTournament') {
      return t('devices.offline.other', { code: result.toCode }, 'This device scores tournament {code}.')
    }
    // Any kind not handled above ends here, which also narrows the type to sendall, the one case
    // with the applied count used below.
    if (result.kind !== 'sendall') return t('devices.offline.invalid', 'This is not a device score card.')
    const counts = { n: result.applied, device: result.device || '?' }
    return t('devices.offline.applied', counts, '{n} distance(s) recovered from device {device}.')
  }
  // A score card that was read but brought nothing in counts as bad: applied 0 with three refused
  // distances is shown in the danger style, applied 1 with two refused as a success.
  const isGood = (result: (typeof recovered)[number]) =>
    result.kind === 'handshake' || (result.kind === 'sendall' && result.applied > 0)

  function renderPanel({ pendingRows, pendingArrows, refused, calcModes }: ImportStatus) {
    return html`
      <section class="mw-stack" ${lockScope(tournamentId, QUALIFICATION)}>
        ${lockNotice({ i18n, tournamentId, phase: QUALIFICATION })}
        <p class="msc-stats devices-figures">
          <span><strong>${pendingRows}</strong> ${t('devices.import.pendingRows', 'Pending ends')}</span>
          <span><strong>${pendingArrows}</strong> ${t('devices.import.pendingArrows', 'Pending arrows')}</span>
        </p>
        <p class="mw-muted">${t('devices.import.lead', 'Devices in Lite mode stage their scores here until they are imported into the official scoresheet.')}</p>
        <div class="mw-row">
          <button class="mw-btn mw-btn--primary" type="button" data-role="import-now" ${!pendingRows && html`disabled`} data-lock-write>${t('devices.import.importNow', 'Import pending scores')}</button>
          <button class="mw-btn mw-btn--secondary" type="button" data-role="recalc" data-lock-write>${t('devices.import.recalc', 'Recalculate ranking')}</button>
          <button class="mw-btn mw-btn--ghost" type="button" data-role="discard" ${!pendingRows && html`disabled`}>${t('devices.import.discard', 'Discard pending data')}</button>
        </div>
        ${renderWaiting(refused, i18n)}
      </section>
      <section class="mw-stack">
        <h3>${t('devices.calc.title', 'Ranking recalculation')}</h3>
        ${(Object.keys(rankings) as (keyof CalcModes)[]).map(
          (key) => html`
            <label class="mw-field">
              <span class="mw-field__label">${rankings[key]}</span>
              <select class="mw-input" name="${key}">
                ${modes.map((label, mode) => html`<option value="${mode}" ${mode === calcModes[key] && html`selected`}>${label}</option>`)}
              </select>
            </label>`,
        )}
      </section>
      <section class="mw-stack" ${lockScope(tournamentId, QUALIFICATION)}>
        <h3>${t('devices.offline.title', 'Recover a device offline')}</h3>
        <p class="mw-muted">${t('devices.offline.lead', 'On a device that cannot reach the server, show its score card QR code and read it with a scanner (or paste its text) here, then press Enter.')}</p>
        <textarea class="mw-input" rows="3" data-role="offline" aria-label="${t('devices.offline.title', 'Recover a device offline')}" spellcheck="false" data-lock-write></textarea>
        <button class="mw-btn mw-btn--secondary" type="button" data-role="recover" data-lock-write>${t('devices.offline.send', 'Recover the scores')}</button>
        <div role="status"><ul class="mw-stack">
          ${recovered.map(
            (result) => html`
              <li class="mw-alert mw-alert--${isGood(result) ? 'success' : 'danger'}">
                <div>
                  ${recoveredText(result)}
                  ${'filled' in result && result.filled.length > 0 && html`<p>${result.filled.join(', ')}</p>`}
                  ${
                    'refused' in result &&
                    result.refused.length > 0 &&
                    html`<ul>${result.refused.map(({ refKey, distance, reason }) => html`<li>${refKey} · D${distance} — ${reasonText(reason, i18n)}</li>`)}</ul>`
                  }
                </div>
              </li>`,
          )}
        </ul></div>
      </section>`
  }

  // The state is looked up at each draw and not captured once, so a redraw shows the waiting list
  // as it is then.
  const { element, draw } = openDrawer({
    i18n,
    title: t('devices.import.title', 'Import & ranking'),
    content: () => renderPanel(vm.state.waiting),
  })
  vm.onChange(element, draw)

  const fail = (error: unknown) => void toastService.error(failureText(error, i18n))
  /** Does something, shows what has come of it, and says so. */
  async function run<Answer>(
    work: (own: { tournamentId: number }) => Promise<Answer & { takenBack?: readonly string[] }>,
    done: (answer: Answer) => Parameters<typeof toastService.success>[0],
  ) {
    try {
      // vm.change calls work with the tournament's id, which is why callers can pass a service
      // method as it is or spread own into a larger request.
      const answer = await vm.change(work)
      toastService.success(done(answer))
      // Not every answer carries takenBack; without it an empty list is passed.
      tellTakenBack(answer.takenBack ?? [], i18n, toastService)
    } catch (error) {
      fail(error)
      // After a failure the screen may no longer match what is stored, so the state is read again.
      // If that fails too, it is reported the same way and run still does not reject.
      await vm.refresh().catch(fail)
    }
  }

  // importNow is handed over detached from service, so it has to work without this. The message
  // names the validated cards where fewNames yields a text, and otherwise falls back to the
  // dropped count.
  on(element, 'click', '[data-role=import-now]', () =>
    run(service.importNow, ({ imported, left, dropped, validated }) => ({
      message: t(
        'devices.feedback.importSuccess',
        { imported, left, dropped: fewNames(validated) || dropped },
        'Ends imported: {imported}. Left, with their reasons below: {left}. Dropped, since the card is validated: {dropped}.',
      ),
      // Whoever wants to compare these cards needs their names for a while.
      sticky: validated.length > 0,
    })),
  )
  // data-take holds one id, or several joined by line breaks from the button for all fresh ends.
  // Splitting serves both: one id gives a list of one.
  on(element, 'click', '[data-take]', ({ dataset }) =>
    run(
      (own) => service.importNow({ ...own, choices: dataset.take!.split('\n') }),
      () => t('devices.feedback.takeSuccess', 'Written on the card.'),
    ),
  )
  // Drops the single end whose id the button carries, through the refused field; discarding
  // everything pending uses the pending field of the same service method.
  on(element, 'click', '[data-drop]', ({ dataset }) =>
    run(
      (own) => service.discardPending({ ...own, refused: [dataset.drop!] }),
      () => t('devices.feedback.dropSuccess', 'Dropped. The card stays as it is.'),
    ),
  )
  on(element, 'click', '[data-role=recalc]', () =>
    run(service.recalcNow, () => t('devices.feedback.recalcSuccess', 'Ranking recalculated.')),
  )
  // The list is taken before the question is asked, so the ends counted in the message are the
  // ones sent to be discarded, even if the state gets a new list while the dialog is open.
  on(element, 'click', '[data-role=discard]', async () => {
    const { pending } = vm.state.waiting
    const isConfirmed = await openConfirmDialog({
      i18n,
      title: t('devices.import.discard', 'Discard pending data'),
      message: t(
        'devices.import.confirmDiscard',
        { n: pending.length },
        'Ends that devices have sent and nobody has imported: {n}. They would be lost.',
      ),
      confirmLabel: t('devices.import.discard', 'Discard pending data'),
      danger: true,
    })
    if (!isConfirmed) return
    await run(
      (own) => service.discardPending({ ...own, pending }),
      () => t('devices.feedback.discardSuccess', 'Pending data discarded.'),
    )
  })
  // One listener for each select, and each change saves just its own key: the third mode picked
  // for finInd sends finInd as 2.
  for (const key of Object.keys(rankings)) {
    on(element, 'change', `[name=${key}]`, ({ value }) =>
      run(
        (own) => service.saveCalcModes({ ...own, [key]: Number(value) }),
        () => t('devices.feedback.calcModesSaved', 'Recalculation settings saved.'),
      ),
    )
  }

  // A hand scanner reads one card after the other: each text is taken in its turn, and the box is free at once.
  let queue = Promise.resolve()
  function recover() {
    const box = find<HTMLTextAreaElement>(element, 'offline')
    // The text is taken and the box emptied before anything is awaited, so the next scan cannot
    // run into this one.
    const text = box.value.trim()
    box.value = ''
    box.focus()
    if (!text) return
    // Failures of the import are caught inside the step; a rejected promise left in queue would
    // keep every later scan from running.
    queue = queue.then(async () => {
      try {
        // lastDevice is read when the step runs, not when the text was scanned. A card scanned
        // right after its handshake code thus still gets the device which that code named.
        const result = await service.importOffline({ ...own, text, lastDevice })
        if ('device' in result && result.device) lastDevice = result.device
        recovered.unshift(result)
        // Of the results, only a score card leads to a refresh of the shared state; the other
        // kinds just add a line to the list.
        if (result.kind === 'sendall') {
          tellTakenBack(result.takenBack, i18n, toastService)
          await vm.refresh()
        }
      } catch (error) {
        recovered.unshift({ kind: 'failed', problem: failureText(error, i18n), text })
      }
      // The recovered list is not part of the view model's state, so a new line in it needs its
      // own redraw.
      draw()
    })
  }
  on(element, 'click', '[data-role=recover]', recover)
  on(element, 'keydown', '[data-role=offline]', (_, event) => {
    // Shift+Enter still puts a line break in the box.
    if (event.key !== 'Enter' || event.shiftKey) return
    // Otherwise the Enter that sends the text would leave a line break in the box that recover has
    // just emptied.
    event.preventDefault()
    recover()
  })
}
