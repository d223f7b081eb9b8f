/*
 * Draws the screen on which a release is prepared, run and reported, and ties its form to the view
 * model. `render` makes the whole page once; `bind` then sends edits to the view model, whose
 * changes come back as new field values and a redrawn block of published versions. A submit reads
 * the form itself rather than the state, checks it, shows the expected steps and puts the result
 * or the failure in their place. `bind` needs the markup of `render` in its container beforehand,
 * as it looks up the form at once.
 */
import './release.css'
import { failureText } from '../../core/i18n/failures'
import { find, on, redraw } from '../../core/ui/dom'
import { type Html, html } from '../../core/ui/html'
import { pageHeader } from '../../core/ui/page-header'
import type { ReleaseResult } from '../../core/updates/release'
import type { ReleaseState, ReleaseViewModel } from './release.vm'
import { pendingSteps, renderResult, timeline } from './result'

export { createReleaseViewModel as createViewModel } from './release.vm'

/**
 * These names are the values of the checkboxes and also the filter in `readForm`, so a target has
 * to stand here to be drawn and to be read back.
 */
const TARGETS = ['web', 'desktop'] as const

/**
 * The keys have to match those of `latestVersions` in the state, from which the versions are
 * looked up.
 */
const COMBINATIONS = {
  webDev: 'web · dev',
  webStable: 'web · stable',
  desktopDev: 'desktop · dev',
  desktopStable: 'desktop · stable',
} as const

/**
 * The order of the cases matters: a running check hides what was known before, and a version that
 * was found hides the failure of another combination. Before the first check the error is empty,
 * and so is the line.
 */
function publishedLine(state: ReleaseState, { t }: ReleaseViewModel['i18n']) {
  const { isCheckingOnlineVersion, latestOnlineVersion: version, onlineVersionCheckError } = state
  if (isCheckingOnlineVersion) return t('release.checkingOnlineVersion', 'Checking latest published versions...')
  if (version) {
    return t(
      'release.latestOnlineVersionAll',
      { version },
      'Highest published version (all targets/channels): {version}',
    )
  }
  return onlineVersionCheckError && t('release.latestOnlineVersionUnavailable', 'Latest online version unavailable.')
}

/** What is published, and the version that follows from it. */
function renderPublished(state: ReleaseState, i18n: ReleaseViewModel['i18n']): Html {
  const { latestVersions, suggestedNextVersion: version, versionWarning } = state
  // An empty suggestion gives the button its plain text and disables it; '0.2.17' would be named
  // in the text.
  const suggestion = version
    ? i18n.t('release.useSuggestedVersionValue', { version }, 'Use suggested version {version}')
    : i18n.t('release.useSuggestedVersion', 'Use suggested version')
  return html`
    <p class="mw-muted">${publishedLine(state, i18n)}</p>
    <dl class="release-versions">
      ${Object.entries(COMBINATIONS).map(
        ([name, label]) =>
          html`<div><dt>${label}</dt><dd>${latestVersions[name as keyof typeof COMBINATIONS] || '—'}</dd></div>`,
      )}
    </dl>
    <div><button class="mw-btn mw-btn--secondary" type="button" data-role="suggestion" ${!version && html`disabled`}>${suggestion}</button></div>
    ${versionWarning && html`<p class="mw-alert mw-alert--warning">${versionWarning}</p>`}`
}

/**
 * The label encloses its control, which ties the two together without an id.
 */
const field = (label: string, control: Html) => html`
  <label class="mw-field"><span class="mw-field__label">${label}</span>${control}</label>`

/**
 * The form is drawn a single time with the state of that moment. Later changes reach it through
 * `fill` and the redraw of the published block, so what was typed in the notes or the secret is
 * not lost.
 */
function renderForm({ i18n, defaults, canRun, getState }: ReleaseViewModel): Html {
  const { t } = i18n
  const state = getState()
  const server = defaults.updateBaseUrl && new URL(defaults.updateBaseUrl).host
  // Where the channel of the state is neither of the two options, none is marked and the browser
  // shows the first, dev.
  const channel = (name: string) => html`<option ${name === state.selectedChannel && html`selected`}>${name}</option>`
  return html`
    <form class="mw-card" data-role="release">
      <header class="mw-card__header">
        <h2 class="mw-card__title">${t('release.setup.title', 'New release')}</h2>
        <p class="mw-card__note">${
          server
            ? t(
                'release.setup.subtitle',
                { server },
                'Builds the web and desktop packages from what is committed, and publishes them to {server}.',
              )
            : t('release.setup.subtitleUnpublished', 'Builds the web and desktop packages from what is committed.')
        }</p>
      </header>
      <div class="mw-fields">
        ${field(t('release.version', 'Version'), html`<input class="mw-input" name="version" inputmode="decimal" autocomplete="off" value="${state.version}">`)}
        ${field(t('release.channel', 'Channel'), html`<select class="mw-input" name="channel">${['dev', 'stable'].map(channel)}</select>`)}
        ${field(t('release.nameLabel', 'Release name'), html`<input class="mw-input" name="title" autocomplete="off" value="${state.title}">`)}
      </div>
      <section class="mw-stack" aria-live="polite" data-role="published">${renderPublished(state, i18n)}</section>
      <fieldset class="mw-row">
        <legend class="mw-field__label">${t('release.targets', 'Targets')}</legend>
        ${TARGETS.map((name) => html`<label class="mw-check"><input type="checkbox" name="targets" value="${name}" checked>${name}</label>`)}
      </fieldset>
      ${field(t('release.notes', 'Release notes'), html`<textarea class="mw-input" name="notes" rows="5">${defaults.notesText}</textarea>`)}
      ${field(t('release.secret', 'Publish secret'), html`<input class="mw-input" type="password" name="publishSecret" autocomplete="new-password" placeholder="${t('release.secretPlaceholder', 'Needed to publish to the update server')}">`)}
      <details>
        <summary>${t('release.advanced', 'Advanced options')}</summary>
        <div class="mw-stack">
          ${field(t('release.publishUrl', 'Publish URL'), html`<input class="mw-input" name="publishUrl" value="${defaults.publishUrl}">`)}
          <label class="mw-check"><input type="checkbox" name="reset">${t('release.resetPatchNotesAfterStableRelease', 'Reset patch notes after stable release')}</label>
        </div>
      </details>
      <div class="mw-row">
        <button class="mw-btn mw-btn--primary" data-role="go" ${!canRun && html`disabled`}>${t('release.go', 'Go release')}</button>
        <p class="mw-muted">${
          canRun
            ? t('release.ready', 'The release pipeline will run locally from this desktop shell.')
            : t('release.locked', 'Release is available only in desktop dev runtime with the proper rights.')
        }</p>
      </div>
    </form>`
}

export const render = (vm: ReleaseViewModel): Html => html`
  <div class="mw-page">
    ${pageHeader({ title: vm.i18n.t('release.eyebrow', 'Release cockpit') })}
    ${renderForm(vm)}
    <section class="mw-card">
      <h2 class="mw-card__title">${vm.i18n.t('release.result', 'Deployment progress')}</h2>
      <div class="mw-stack" data-role="result">${renderResult(null, vm.i18n.t)}</div>
    </section>
  </div>`

/** What the form holds now. */
function readForm(form: HTMLFormElement, vm: ReleaseViewModel) {
  // `FormData` leaves out boxes that are not ticked, so the mere presence of 'reset' tells that it
  // is.
  const data = new FormData(form)
  const textOf = (name: string) => String(data.get(name) ?? '').trim()
  const version = textOf('version')
  // An emptied title falls back to the one built from the version. Notes become trimmed lines
  // without blanks, so '- A', an empty line and ' B ' give ['- A', 'B']. The targets follow the
  // order of `TARGETS`, and are an empty list when no box is ticked.
  return {
    version,
    channel: textOf('channel') || 'dev',
    title: textOf('title') || vm.buildReleaseTitle(version),
    publishUrl: textOf('publishUrl'),
    publishSecret: textOf('publishSecret'),
    resetPatchNotesAfterStableRelease: data.has('reset'),
    notes: textOf('notes')
      .split(/\r?\n/)
      .map((line) => line.trim())
      .filter(Boolean),
    targets: TARGETS.filter((name) => data.getAll('targets').includes(name)),
  }
}

function tellSuccess({ patchNotes }: ReleaseResult, { i18n: { t }, toastService }: ReleaseViewModel) {
  const success = t('release.success', 'Release completed successfully.')
  // Without patch notes in the result there is nothing to add, so the toast has a headline only.
  if (!patchNotes) return toastService.success(success)
  const action = patchNotes.releaseNotesAction || 'updated'
  // The leading space belongs to the text, because the message puts {reset} directly behind the
  // full stop of the first sentence.
  const reset = patchNotes.patchNotesReset ? ` ${t('release.patchNotesReset', 'Patch notes were reset.')}` : ''
  toastService.success(success, t('release.patchNotesExported', { action, reset }, 'Release notes {action}.{reset}'))
}

/**
 * Called once the page is in the container. The subscription is made before the first check
 * starts, so that the loading state is shown as well.
 */
export function bind(container: HTMLElement, vm: ReleaseViewModel) {
  const { i18n, toastService } = vm
  const { t } = i18n
  const form = find<HTMLFormElement>(container, 'release')
  const showResult = (content: Html) => redraw(find(container, 'result'), content)

  /** Whoever types in a field keeps what he has typed. */
  function fill(name: 'version' | 'title', value: string) {
    const input = form.elements.namedItem(name) as HTMLInputElement
    // The view model trims what it gets. Typing 'Big ' stores 'Big', and writing that back into
    // the field in focus would swallow the space before the next word could follow.
    if (input !== document.activeElement) input.value = value
  }
  // `subscribe` does not call back at once, so `unsubscribe` is set by the time the callback uses
  // it.
  const unsubscribe = vm.subscribe((state) => {
    // A screen that was left drops its listener at the next change, instead of drawing into
    // elements that are no longer on the page.
    if (!container.isConnected) return unsubscribe()
    fill('version', state.version)
    fill('title', state.title)
    redraw(find(container, 'published'), renderPublished(state, i18n))
  })

  // `userEdited` makes the value stick: a check that ends later leaves it alone.
  on(container, 'input', '[name=version]', ({ value }) => void vm.setVersion(value, { userEdited: true }))
  on(container, 'input', '[name=title]', ({ value }) => void vm.setTitle(value, { userEdited: true }))
  // Choosing a channel only stores it. The published versions cover all four combinations anyway,
  // so no new check is needed.
  on(container, 'change', '[name=channel]', ({ value }) => void vm.setSelectedChannel(value))
  // It can be handed over bare, as it works on the closure of the view model and not on `this`.
  on(container, 'click', '[data-role=suggestion]', vm.applySuggestedVersion)

  // Both refusals return before the button is disabled, so the form can be corrected and sent
  // again. From there on, `finally` is what enables the button.
  async function run() {
    const payload = readForm(form, vm)
    if (!payload.version) return toastService.error(t('release.versionRequired', 'A release version is required.'))
    if (!payload.targets.length) return toastService.error(t('release.targetRequired', 'Select at least one target.'))
    const warning = vm.getVersionWarning(payload.version)
    // A version that is not higher than the published ones is only warned about; the run goes on.
    if (warning) toastService.warning(warning)

    const button = find<HTMLButtonElement>(container, 'go')
    // This is the form's only submit button, so disabling it also keeps the Enter key from
    // starting a second run meanwhile.
    button.disabled = true
    // Used for the preview of steps alone: publishing is listed when both the address and the
    // secret are filled in. `runRelease` gets the payload itself and not this flag.
    const isPublishing = Boolean(payload.publishUrl && payload.publishSecret)
    showResult(html`
      <p class="mw-alert mw-alert--info">${t('release.running', 'Release is running…')}</p>
      ${timeline(pendingSteps(payload.targets, payload.channel, isPublishing), t)}`)
    try {
      const result = await vm.runRelease(payload)
      showResult(renderResult(result, t))
      // Only an explicit false is a failure, the same test as in `renderResult`, so the toast and
      // the panel agree.
      if (result.ok === false) {
        toastService.error({ message: result.error || t('release.failed', 'Release failed.'), sticky: true })
      } else {
        tellSuccess(result, vm)
        // Not awaited, so the button is free again while the versions are read anew. The new
        // release then counts for the next suggestion.
        vm.checkLatestOnlineVersion(payload.channel)
      }
    } catch (error) {
      const message = failureText(error, i18n) || t('release.failed', 'Release failed.')
      // A thrown error is put into the form of a failed result, so that it is drawn like one which
      // the run reported itself.
      showResult(renderResult({ ok: false, error: message }, t))
      toastService.error({ message, sticky: true })
    } finally {
      button.disabled = false
    }
  }
  on(container, 'submit', '[data-role=release]', (_form, event) => {
    // Without this the browser would submit the form itself and load the page anew.
    event.preventDefault()
    run()
  })
  vm.checkLatestOnlineVersion()
}
