/*
 * Shows the installed version and lets its user look for a newer one and install it. Versions and
 * channel are read from the services at each drawing, while the model adds only whether a check is
 * running. One button serves both purposes, and the markup it was drawn with decides what a press
 * does. Where no update server is configured, the pane shows the current version and explains the
 * manual way instead.
 */
import { on, redraw, whileShown } from '../../core/ui/dom'
import { type Html, html } from '../../core/ui/html'
import type { ServiceLocator } from '../../core/ui/services'
import { facts, paneHeader } from './pane-parts'

/**
 * Server and developer access are determined once, when the pane opens. Only isChecking changes
 * later, and whoever sets it has to draw again.
 */
export const createViewModel = (locator: ServiceLocator) => ({
  i18n: locator.get('i18n'),
  runtime: locator.get('runtime'),
  toastService: locator.get('toastService'),
  settingsService: locator.get('settingsService'),
  updateService: locator.get('updateService'),
  hasServer: locator.get('configService').getUpdateConfig().updateBaseUrl !== '',
  canUseDevUpdateChannel: locator.get('featureAccessService').canAccessFeature('devtools'),
  isChecking: false,
})
type ViewModel = ReturnType<typeof createViewModel>

function actionLabel({ i18n: { t }, runtime, updateService, isChecking }: ViewModel) {
  // Comes first, so a running check is named even if an update is already known.
  if (isChecking) return t('settings.actions.checkingUpdates', 'Checking…')
  if (!updateService.getState().hasUpdate) return t('settings.actions.checkUpdates', 'Check for updates')
  return runtime === 'desktop'
    ? t('settings.actions.downloadDesktopUpdate', 'Update desktop app')
    : t('settings.actions.applyWebUpdate', 'Apply web update')
}

/** What happens to those who work with Marwen now. */
const consequence = ({ i18n: { t }, runtime }: ViewModel) =>
  runtime === 'desktop'
    ? t(
        'settings.updates.desktopHint',
        'Marwen closes and opens again. Should the new version not start, the present one comes back.',
      )
    : t(
        'settings.updates.webHint',
        'Everybody can go on: Marwen does not answer for a moment, and what is typed then is saved after it. Should the new version not start, the present one comes back.',
      )

/** How new versions come where no server tells of them. */
const otherWay = ({ i18n: { t }, runtime }: ViewModel) =>
  runtime === 'desktop'
    ? t(
        'settings.updates.byInstaller',
        'New versions of Marwen come with its installer, which keeps your competitions. In a copy of the sources, run “git pull” and start Marwen again.',
      )
    : t(
        'settings.updates.byGit',
        'Marwen is updated by git: run “git pull” in its folder on the computer where it runs, then start it again.',
      )

function actions(vm: ViewModel): Html {
  const { i18n, updateService, settingsService, canUseDevUpdateChannel, isChecking } = vm
  const { hasUpdate, channel } = updateService.getState()
  // The channel in the settings wins, and the service's own one counts only while that is empty:
  // with 'stable' in the settings and 'dev' in the service, the box is not ticked.
  const isDev = (settingsService.getSettings().updateChannel || channel) === 'dev'
  return html`
    ${
      canUseDevUpdateChannel &&
      html`
        <label class="mw-check">
          <input type="checkbox" data-role="update-dev-channel-toggle" ${isDev && html`checked`}>
          <span>${i18n.t('settings.labels.updateDevChannel', 'Use the dev update channel')}</span>
        </label>`
    }
    ${hasUpdate && html`<p class="mw-muted">${consequence(vm)}</p>`}
    <div><button class="mw-btn mw-btn--primary" type="button" data-role="update-action" ${hasUpdate && html`data-installs`} ${isChecking && html`disabled`}>${actionLabel(vm)}</button></div>`
}

export function render(vm: ViewModel): Html {
  const { t } = vm.i18n
  // Read afresh at each drawing, so a redraw is all it takes to show the result of a check.
  const { currentVersion, availableVersion } = vm.updateService.getState()
  return html`
    ${paneHeader(t('settings.system.updateTitle', 'Application updates'))}
    <section class="mw-card">
      ${facts([
        [t('settings.labels.updateCurrent', 'Current version'), currentVersion],
        ...(vm.hasServer
          ? [[t('settings.labels.availableVersion', 'Available version'), availableVersion] as const]
          : []),
      ])}
      ${vm.hasServer ? actions(vm) : html`<p>${otherWay(vm)}</p>`}
    </section>`
}

export function bind(pane: HTMLElement, vm: ViewModel) {
  const { i18n, toastService, settingsService, updateService } = vm
  const { t } = i18n
  const draw = () => redraw(pane, render(vm))

  // A version that the menu tells of meanwhile shows here too, unless somebody is about to press what it would change.
  whileShown(pane, window, 'marwen:shell-meta-changed', () => {
    // A skipped drawing is not made up for, so the page may show an older state than the service
    // has until something else draws it. The handler of the button allows for that.
    if (!pane.querySelector('[data-role=update-action]:is(:hover, :focus)')) draw()
  })

  on<HTMLInputElement>(pane, 'change', '[data-role=update-dev-channel-toggle]', async ({ checked }) => {
    try {
      await settingsService.setUpdateChannel(checked ? 'dev' : 'stable')
      toastService.success(t('settings.feedback.updateChannelUpdated', 'Update channel updated.'))
    } catch (error) {
      toastService.error(error as Error)
    }
    // Runs after a failure too, so that the box is drawn from the channel in the settings and not
    // from the attempted choice.
    draw()
  })

  // Draws once to disable the button and again when the answer is there. Errors are not caught
  // here but left to the caller.
  async function check() {
    vm.isChecking = true
    draw()
    // The clean-up in finally also runs when the request fails; without it the button would stay
    // disabled. It has run before the result is looked at below.
    const { sourceMode } = await updateService
      .refreshRemote(settingsService.getSettings().updateChannel || 'stable')
      .finally(() => {
        vm.isChecking = false
        draw()
      })
    // The call can succeed without the server having answered, so the source of the result decides
    // between the two messages.
    if (sourceMode === 'remote') {
      toastService.success(t('settings.feedback.updatesChecked', 'Update status refreshed.'))
    } else {
      toastService.error(
        t(
          'settings.feedback.updatesUnanswered',
          'The update server does not answer. Check the internet connection, then try again.',
        ),
      )
    }
  }

  // What counts is what the pressed button promised when it was drawn. If an update turned up
  // after that, the service knows of it but the button still says to check, and a press only
  // checks.
  on(pane, 'click', '[data-role=update-action]', async ({ dataset }) => {
    // The page may have found a version meanwhile: whoever only wants to look installs none.
    if (dataset.installs === undefined) return check().catch((error) => void toastService.error(error))
    // The dialog's code is requested only when somebody installs. The promise is passed on
    // unawaited, and the module comes back from withTexts.
    const dialog = import('../../core/ui/update-progress/update-progress')
    const { openUpdateProgressModal } = await i18n.withTexts(dialog)
    // Both functions are handed over detached from the service, so they must not rely on being
    // called as its methods.
    await openUpdateProgressModal({
      i18n,
      perform: updateService.applyUpdate,
      pollProgress: updateService.getProgress,
    })
  })
}
