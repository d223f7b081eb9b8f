import { codedError } from '../../core/errors'
import { onPageEvent, sendPageEvent } from '../../core/page-events'
import type { Services } from '../../core/ui/services'
import { isUnattended } from './unattended'

const PAUSE_MILLISECONDS = 4 * 60 * 60 * 1000

type Followed = Pick<
  Services,
  'updateService' | 'featureAccessService' | 'platform' | 'toastService' | 'i18n' | 'configService'
>

/** Shows in the menu that there is a newer version, to those who can install it. Nobody else's page asks for one. */
export function followUpdates(services: Followed) {
  const { updateService, featureAccessService, configService, platform } = services
  if (isUnattended()) return

  async function look() {
    const desktop = await platform.getDesktopUpdateStatus?.()
    const hasServer = configService.getUpdateConfig().updateBaseUrl !== ''
    const isAsked = hasServer && featureAccessService.ownsInstallation() && desktop?.supported !== false
    const { hasUpdate, availableVersion } = await updateService.refresh({ includeRemote: isAsked })
    sendPageEvent('marwen:shell-meta-changed', { newVersion: (isAsked && hasUpdate && availableVersion) || '' })
  }
  const lookAgain = () => look().catch(() => {})
  lookAgain()
  setInterval(lookAgain, PAUSE_MILLISECONDS)
  onPageEvent('marwen:auth-changed', lookAgain)
  tellFailure(services).catch(() => {})
}

/** The desktop's window closes for an update: whether that has failed, only the next one can say. */
async function tellFailure({ platform, toastService, i18n }: Followed) {
  const status = await platform.getDesktopUpdateStatus?.()
  if (status?.phase !== 'error') return
  const { updateFailureText } = await i18n.withTexts(import('../../core/ui/update-progress/texts'))
  toastService.error(updateFailureText(codedError(status.message, status.message), i18n), { sticky: true })
}
