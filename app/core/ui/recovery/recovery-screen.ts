/*
 * Fills the gate with an explanation of why the database cannot be used and with ways out of it.
 * The failure that the caller hands over, a runtime and an error, decides the text: a damaged file
 * gets its own title and advice, and the runtime chooses between help for the desktop and help for
 * a server. The markup is written once; after that, listeners on the gate answer the buttons, and
 * on the desktop the copies and the folder are filled into places left empty for them.
 */
import warningIcon from 'lucide-static/icons/triangle-alert.svg?raw'
import { openRecoveryPage } from '../../backup/recovery-page'
import type { Runtime } from '../../config'
import { isCoded, messageOf } from '../../errors'
import { translated } from '../../i18n/failures'
import type { I18n, Translator } from '../../i18n/i18n'
import { find, on } from '../dom'
import { gateCard, mountGate, notice, symbol } from '../gate/gate'
import { html } from '../html'
import { saveFile } from '../save-file'
import { offerSoundCopies } from './sound-copies'

/**
 * What every part of the screen is drawn from. healthError is unknown because anything can be
 * thrown: it may be no Error, or nothing at all.
 */
interface Failure {
  runtime: Runtime
  healthError: unknown
}

/** The file opens, but a part of it cannot be read. */
const isDamaged = ({ healthError }: Failure) => isCoded(healthError, 'DATABASE_DAMAGED')

/**
 * Damage is asked about before the runtime, because a damaged file still opens: the advice to
 * restart the computer would not fit it.
 */
function lead(failure: Failure, { t }: Translator) {
  if (isDamaged(failure)) {
    return t(
      'recovery.desktop.damaged',
      'Whatever you go on entering may be lost. Go back to a copy from before the damage, then enter again what came after it.',
    )
  }
  return failure.runtime === 'desktop'
    ? t(
        'recovery.desktop.body',
        'The file with your competitions cannot be opened. Restart the computer, then open Marwen again.',
      )
    : t('recovery.web.body', 'Marwen runs, but cannot work with its database. Try again in a moment.')
}

/**
 * The empty place is found by its role after mounting, and offerSoundCopies draws into it. Role
 * and lookup must keep the same name.
 */
const desktopCopies = ({ t }: Translator) => html`
  <h2 class="gate__subtitle">${t('recovery.copies.title', 'Go back to a copy')}</h2>
  <div class="gate__answer" data-role="copies"></div>`

/**
 * The code element starts empty, since the path of the folder comes from the host only after the
 * screen stands.
 */
const desktopHelp = ({ t }: Translator) => html`
  <h2 class="gate__subtitle">${t('recovery.desktop.title', 'If that does not help')}</h2>
  <div>
    ${t('recovery.desktop.folder', 'Copy this folder to a safe place before you try anything else. It holds all your competitions:')}
    <code class="gate__code" data-role="folder"></code>
    ${t('recovery.desktop.kits', 'Recovery Mode shows what its recovery kits hold. They are in marwen/recovery-kits.')}
  </div>`

/**
 * The paths and the variable name stay outside of t(), so that no translation can change what an
 * administrator has to type.
 */
const serverHelp = ({ t }: Translator) => html`
  <h2 class="gate__subtitle">${t('prereq.forServer', 'For whoever looks after the server')}</h2>
  <ul class="gate__steps">
    <li>
      ${t('recovery.web.log', 'The log of Marwen says what is wrong:')}
      <code class="gate__code">app/api/v1/logs/marwen.log</code>
    </li>
    <li>
      ${t('recovery.web.kits', 'Recovery Mode shows what a recovery kit holds. The kits are here:')}
      <code class="gate__code">app/recovery-kits</code>
      ${t('recovery.web.kitsElsewhere', 'Where the server was given another folder for its data, they are there:')}
      <code class="gate__code">$MARWEN_DATA_FOLDER/recovery-kits</code>
    </li>
    <li>
      ${t('recovery.web.configuration', 'If the address, the name or the password of the database has changed, correct it in the configuration. Without this file, set-up begins anew:')}
      <code class="gate__code">app/config/app.local.json</code>
    </li>
  </ul>`

function recoveryScreen(failure: Failure, i18n: Translator) {
  const { t } = i18n
  const { runtime, healthError } = failure
  // Without an error the text for an unknown one takes its place, so the screen has something to
  // say even when healthError is null or undefined.
  const error = translated(messageOf(healthError ?? t('recovery.unknownError', 'Unknown error')), i18n)
  return html`
    ${symbol(warningIcon)}
    <h1 class="gate__title">${isDamaged(failure) ? error : t('recovery.dbUnavailable', 'Database unavailable')}</h1>
    <p>${lead(failure, i18n)}</p>
    ${!isDamaged(failure) && notice('danger', html`<strong>${t('recovery.dbError', 'Startup error')}</strong><br>${error}`)}
    ${runtime === 'desktop' && desktopCopies(i18n)}
    <div class="gate__actions">
      <button class="gate__button ${runtime === 'web' && 'gate__button--primary'}" type="button" data-role="open-kit">${t('recovery.action.openKit', 'Open Recovery Mode')}</button>
      <button class="gate__button" type="button" data-role="retry">${t('recovery.action.retry', 'Retry connection')}</button>
      <button class="gate__button" type="button" data-role="export">${t('recovery.action.exportDiagnostic', 'Export diagnostic report')}</button>
    </div>
    <div class="gate__answer" data-role="problem"></div>
    ${runtime === 'desktop' ? desktopHelp(i18n) : serverHelp(i18n)}
    <details>
      <summary>${t('recovery.details', 'Technical details')}</summary>
      <pre class="gate__code">${JSON.stringify({ runtime, error }, null, 2)}</pre>
    </details>`
}

/**
 * Takes the raw message, not the translated one that the screen shows. One moment serves both the
 * file name, in milliseconds, and exportedAt, so the two agree.
 */
function exportDiagnostic({ runtime, healthError }: Failure) {
  const now = new Date()
  // Something thrown that is no Error has no stack; the field is then undefined, and
  // JSON.stringify leaves it out of the report.
  const { stack } = healthError instanceof Error ? healthError : {}
  const report = { exportedAt: now.toISOString(), runtime, error: messageOf(healthError), stack }
  const bytes = new TextEncoder().encode(JSON.stringify(report, null, 2))
  saveFile({ name: `marwen-boot-diagnostic-${now.getTime()}.json`, type: 'application/json', bytes })
}

/** Takes the place of the application while its database cannot be worked on. */
export function mountRecoveryShell({
  mountElementId,
  i18n,
  ...failure
}: Failure & { mountElementId: string; i18n: I18n }) {
  const gate = mountGate(mountElementId, 'recovery-screen-styles', i18n)
  // Without a gate there is nothing to draw into, and no listener is added either.
  if (!gate) return
  gate.innerHTML = gateCard(recoveryScreen(failure, i18n), 'Recovery').toString()
  // The listeners sit on the gate and pick their button by its role, so they need no button of
  // their own to hold on to.
  on(gate, 'click', '[data-role=open-kit]', async () => {
    try {
      await openRecoveryPage()
    } catch (error) {
      // It names the page, which opens by a double click as well.
      find(gate, 'problem').innerHTML = notice('danger', messageOf(error)).toString()
    }
  })
  // Retrying starts the whole page anew, so the health check runs again with nothing left over
  // from the failed start.
  on(gate, 'click', '[data-role=retry]', () => location.reload())
  on(gate, 'click', '[data-role=export]', () => exportDiagnostic(failure))
  // Only the desktop's markup has the places for copies and folder, and only there does the host
  // exist, so both lookups must stay behind this condition. Neither is waited for: the buttons
  // work while copies are still being examined.
  if (failure.runtime === 'desktop') {
    offerSoundCopies(find(gate, 'copies'), i18n)
    window.desktopAPI!.app.getDataPath().then((path) => {
      // Set as text, so that no character of a path can be read as markup.
      find(gate, 'folder').textContent = path
    })
  }
}
