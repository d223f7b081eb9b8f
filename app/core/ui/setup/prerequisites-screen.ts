/*
 * Renders the page shown when the server check has failed, in one of two forms: steps for a server
 * that does not answer, or a list of the requirements it reports as unmet. Both are drawn once
 * into the gate and offer a retry button. Only the first form also repeats the check on a timer,
 * and it leaves through the same callback as the button as soon as the server answers.
 */
import puzzleIcon from 'lucide-static/icons/puzzle.svg?raw'
import unplugIcon from 'lucide-static/icons/unplug.svg?raw'
import type { ApiClient } from '../../http/api-client'
import type { I18n, Translator } from '../../i18n/i18n'
import type { ServerCheck } from '../../server-setup'
import { on } from '../dom'
import { gateCard, mountGate, symbol } from '../gate/gate'
import { html } from '../html'
import { checkServerPrerequisites, type PrerequisitesResult } from './prerequisites'

/** How often a server that has not answered is asked again. */
const PAUSE_MILLISECONDS = 5_000

/**
 * Only the failed half of the result, so `reason` and `failed` are there without a check.
 */
type Failure = Extract<PrerequisitesResult, { ok: false }>

const retryButton = ({ t }: Translator) => html`
  <p class="gate__actions">
    <button class="gate__button gate__button--primary" type="button">${t('prereq.action.retry', 'Retry')}</button>
  </p>`

const unreachable = (i18n: Translator) => {
  const { t } = i18n
  return html`
    ${symbol(unplugIcon)}
    <h1 class="gate__title">${t('prereq.unreachable.title', 'Marwen does not answer')}</h1>
    <p>${t('prereq.unreachable.body', 'Check that this device is on the right network, then try again.')}</p>
    ${retryButton(i18n)}
    <h2 class="gate__subtitle">${t('prereq.forServer', 'For whoever looks after the server')}</h2>
    <ol class="gate__steps">
      <li>
        ${t('prereq.unreachable.process', 'On the server, ask Marwen itself, at the port in its configuration:')}
        <code class="gate__code">curl http://127.0.0.1:8080/api/v1/health</code>
      </li>
      <li>
        ${t('prereq.unreachable.start', 'If it does not answer, it has ended. Start it again in its folder:')}
        <code class="gate__code">npm run web</code>
      </li>
      <li>
        ${t('prereq.unreachable.proxy', 'If it does, the web server in front of it does not reach it: let that pass on everything below /api/v1 to the same address.')}
      </li>
    </ol>`
}

/** What to do about a check of the server, by its id. */
const advice = ({ t }: Translator): Record<string, string> => ({
  config_writable: t(
    'prereq.checks.config',
    'Marwen cannot save which database to use. Let the account that runs it write into its configuration folder.',
  ),
  proxy_host: t(
    'prereq.checks.proxy',
    'The web server in front of Marwen hides the address of this page, so that nothing could be saved. Let it pass on the Host header; in nginx:',
  ),
})

/** What to write where, for the checks whose own words do not say it. */
const REMEDIES: Record<string, string> = { proxy_host: 'proxy_set_header Host $http_host;' }

/**
 * The code shown is the remedy if there is one, else the server's label, else the bare id:
 * `proxy_host` gets the nginx line, while `config_writable` gets its label.
 */
const failedCheck = ({ id, label }: ServerCheck, i18n: Translator) => html`
  <li>${advice(i18n)[id]}<code class="gate__code">${REMEDIES[id] ?? (label || id)}</code></li>`

const unmet = (failed: readonly ServerCheck[], i18n: Translator) => html`
  ${symbol(puzzleIcon)}
  <h1 class="gate__title">${i18n.t('prereq.title', 'Server configuration required')}</h1>
  <p>${i18n.t('prereq.checks.body', 'The following server requirements are not met:')}</p>
  <ul class="gate__steps">${failed.map((check) => failedCheck(check, i18n))}</ul>
  ${retryButton(i18n)}`

/**
 * Says what keeps the server from working, and what to do about it. Once one answers that was out of reach, the page goes
 * on by itself: scores may wait on a phone that nobody looks at.
 */
export function mountPrerequisitesScreen({
  mountElementId,
  apiClient,
  i18n,
  result: { reason, failed },
  onRetry = () => location.reload(),
}: {
  mountElementId: string
  apiClient: Pick<ApiClient, 'get'>
  i18n: I18n
  result: Failure
  onRetry?: () => void
}) {
  const gate = mountGate(mountElementId, 'prereq-screen-styles', i18n)
  // Without a gate there is nothing to show, and no timer is started either.
  if (!gate) return
  gate.innerHTML = gateCard(reason === 'unreachable' ? unreachable(i18n) : unmet(failed, i18n)).toString()
  on(gate, 'click', 'button', onRetry)
  // Unmet requirements need somebody to change the server, so that form waits for the button.
  if (reason !== 'unreachable') return
  // The health request gets four seconds and the pause is five, so one that hangs is given up
  // before the next is sent.
  const asking = setInterval(async () => {
    const now = await checkServerPrerequisites({ apiClient })
    // Failed checks count as an answer as well: the server is within reach again, and a reload can
    // then say what it lacks.
    if (!now.ok && now.reason === 'unreachable') return
    // Stopped before the callback, since one that does not reload the page would otherwise be
    // called again after every pause.
    clearInterval(asking)
    onRetry()
  }, PAUSE_MILLISECONDS)
}
