/*
 * Opens the dialog that links a Marwen account by means of a device code. The auth service does
 * the linking, while the dialog gets its texts from here, already translated. Nothing is stored in
 * this module, so the caller has to read the profile again afterwards to see the link.
 */
import type { I18n } from '../../core/i18n/i18n'
import { openDeviceCodeModal } from '../../core/ui/device-code/device-code-dialog'
import type { ProfileViewModel } from './profile.vm'

/**
 * The keys under errors are codes and not free names: access_denied and expired_token are those of
 * the OAuth device flow. Renaming one would part a failure from its text. The labels are built at
 * each opening, so they follow the language in use.
 */
const labelsOf = ({ t }: I18n) => ({
  eyebrow: t('account.marwen.title', 'Marwen sign-in'),
  title: t('account.marwen.device.title', 'Sign in with Marwen'),
  instructions: t(
    'account.marwen.device.instructions',
    'On another device, sign in to your Marwen account and enter this code:',
  ),
  openLink: t('account.marwen.device.openLink', 'Open the verification page'),
  waiting: t('account.marwen.device.waiting', 'Waiting for approval…'),
  cancelling: t('account.marwen.device.cancelling', 'Cancelling…'),
  cancel: t('account.marwen.device.cancel', 'Cancel'),
  close: t('account.marwen.device.close', 'Close'),
  success: t('account.marwen.feedbackLinked', 'Marwen account linked.'),
  errors: {
    access_denied: t('account.marwen.device.errors.accessDenied', 'The request was declined on your other device.'),
    expired_token: t('account.marwen.device.errors.expired', 'This code has expired. Please try again.'),
    'device-flow-unavailable': t(
      'account.marwen.device.errors.unavailable',
      "Linking a Marwen account isn't available in this runtime.",
    ),
    MARWEN_LINK_FAILED: t(
      'account.marwen.device.errors.alreadyLinked',
      'This Marwen account is already linked to a different local account.',
    ),
    generic: t('account.marwen.device.errors.generic', 'Could not link your Marwen account. Please try again.'),
  },
})

/** Lets the holder's Marwen account sign in to the account here, once it has approved a code. */
export const linkMarwenAccount = ({ authService, i18n }: ProfileViewModel) =>
  openDeviceCodeModal({ perform: authService.linkMarwenAccount, labels: labelsOf(i18n) })
