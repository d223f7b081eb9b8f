/*
 * Shows which version of the product runs where, how to reach its makers and, to those who may
 * change the installation, a button that opens the first questions again. createViewModel gathers
 * these facts once, render turns them into cards, and bind ties the button to replayWelcome.
 */
import mailIcon from 'lucide-static/icons/mail.svg?raw'
import siteIcon from 'lucide-static/icons/square-arrow-out-up-right.svg?raw'
import { on } from '../../core/ui/dom'
import { type Html, html } from '../../core/ui/html'
import { icon } from '../../core/ui/icons/icons'
import type { ServiceLocator } from '../../core/ui/services'
import { facts, paneHeader } from './pane-parts'

/**
 * The app info is awaited here, so render can stay synchronous.
 */
export const createViewModel = async (locator: ServiceLocator) => ({
  i18n: locator.get('i18n'),
  appInfo: await locator.get('platform').getAppInfo(),
  contact: locator.get('appConfig'),
  mayReplay: locator.get('featureAccessService').canChangeInstallation(),

  /** Opens the first questions again, answered or not. */
  async replayWelcome() {
    const [i18n, runtime] = [locator.get('i18n'), locator.get('runtime')]
    // The module of the questions is imported at the press of the button, not with this pane.
    const { openOnboardingModal } = await i18n.withTexts(import('../../core/ui/onboarding/onboarding'))
    await openOnboardingModal({
      i18n,
      runtime,
      settingsService: locator.get('settingsService'),
      onboardingService: locator.get('onboardingService'),
      authService: locator.get('authService'),
      force: true,
    })
  },
})
type ViewModel = Awaited<ReturnType<typeof createViewModel>>

/**
 * Either button is left out if its address is empty. The label of the website drops the leading
 * scheme, while the link itself keeps it.
 */
const links = ({ contactEmail, websiteUrl }: ViewModel['contact']) => html`
  <div class="mw-row">
    ${contactEmail && html`<a class="mw-btn mw-btn--secondary" href="mailto:${contactEmail}">${icon(mailIcon)}${contactEmail}</a>`}
    ${websiteUrl && html`<a class="mw-btn mw-btn--secondary" href="${websiteUrl}" target="_blank" rel="noopener noreferrer">${icon(siteIcon)}${websiteUrl.replace(/^https?:\/\//, '')}</a>`}
  </div>`

/**
 * Any runtime other than 'desktop' is shown as the web edition. The contact row goes entirely when
 * neither address is set.
 */
export function render({ i18n: { t }, appInfo, contact, mayReplay }: ViewModel): Html {
  const edition =
    appInfo.runtime === 'desktop' ? t('settings.about.desktop', 'Desktop') : t('settings.about.web', 'Web')
  return html`
    ${paneHeader(t('settings.about.title', 'Product and support'))}
    <section class="mw-card">
      ${facts([
        [t('settings.labels.product', 'Product'), 'Marwen'],
        [t('settings.labels.appVersion', 'Version'), appInfo.appVersion],
        [t('settings.labels.runtimeMode', 'Edition'), edition],
        [t('settings.labels.platform', 'Platform'), appInfo.platform],
      ])}
      <p class="mw-muted">${t('settings.about.description', 'Marwen is designed to simplify competition operations while keeping a practical, operator-first workflow.')}</p>
      ${(contact.contactEmail || contact.websiteUrl) && links(contact)}
    </section>
    ${
      mayReplay &&
      html`
        <section class="mw-card">
          <h3 class="mw-card__title">${t('settings.onboarding.title', 'First steps')}</h3>
          <p class="mw-muted">${t('settings.onboarding.hint', 'The questions that Marwen asked at its first start: your club, the theme and who may come in.')}</p>
          <div><button class="mw-btn mw-btn--secondary" type="button" data-role="replay-onboarding">${t('settings.onboarding.replay', 'Show them again')}</button></div>
        </section>`
    }`
}

export function bind(pane: HTMLElement, vm: ViewModel) {
  // The method is passed without its object. That works because replayWelcome takes what it needs
  // from the locator and not from "this". Without the right to replay there is no button to press,
  // and the listener stays idle.
  on(pane, 'click', '[data-role=replay-onboarding]', vm.replayWelcome)
}
