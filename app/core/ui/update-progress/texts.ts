/*
 * Turns the step names and error codes of an update into sentences for its user. Both lookups have
 * a way out: an unknown step is shown by its own name, and an error without an entry goes to the
 * general failure text.
 */
import { isCoded } from '../../errors'
import { failureText } from '../../i18n/failures'
import type { Translate, Translator } from '../../i18n/i18n'

/**
 * Built anew at each call, so the texts follow the language that the translator has at that
 * moment.
 */
const stepsOf = (t: Translate): Record<string, string> => ({
  preparing: t('updates.steps.preparing', 'Getting ready'),
  downloading: t('updates.steps.downloading', 'Downloading'),
  validating: t('updates.steps.validating', 'Checking the package'),
  extracting: t('updates.steps.extracting', 'Unpacking'),
  building: t('updates.steps.building', 'Preparing the new version'),
  applying: t('updates.steps.applying', 'Installing'),
  verifying: t('updates.steps.verifying', 'Starting the new version'),
  done: t('updates.steps.done', 'Done'),
  error: t('updates.steps.error', 'Failed'),
})

/** A step of an update in the user's language; one that a newer server names stays as it is. */
export const stepText = (step: string, { t }: Translator) => stepsOf(t)[step] ?? step

/**
 * Shared by all codes that mean an unusable package, as the user can do the same about each of
 * them.
 */
const damaged = (t: Translate) =>
  t('updates.failures.damaged', 'The package is damaged or not the one that was announced. Nothing was changed.')

/**
 * Holds functions and not texts, since no translator is at hand when the module loads. A code that
 * is added here needs no other change to be worded.
 */
const FAILURES: Record<string, (t: Translate) => string> = {
  UPD_HEALTH_CHECK_FAILED: (t) =>
    t(
      'updates.failures.notStarted',
      'The new version did not start, so the former one goes on. If this happens each time, the new one needs more than an update brings: run its installer, or “git pull” in a copy of the sources.',
    ),
  UPD_DOWNLOAD_UNREACHABLE: (t) =>
    t('updates.failures.unreachable', 'The update server does not answer. Check the internet connection.'),
  UPD_ALREADY_RUNNING: (t) => t('updates.failures.running', 'Somebody else is updating Marwen at this moment.'),
  UPD_SHA_MISMATCH: damaged,
  UPD_SHA_MISSING: damaged,
  UPD_ZIP_OPEN_FAIL: damaged,
  UPD_SRC_NOT_FOUND: damaged,
  UPD_SRC_INVALID: damaged,
  UPD_NOT_NEWER: (t) => t('updates.failures.notNewer', 'This version is not newer than the one that runs.'),
  UPD_NOT_INSTALLED: (t) =>
    t(
      'updates.failures.notInstalled',
      'Marwen can only be updated here once it is started by “npm start” or “npm run web”.',
    ),
  NOT_SAVED_YET: (t) =>
    t(
      'updates.failures.notSaved',
      'Some changes are not saved yet, and would be lost. Save or drop them first: the header lists them.',
    ),
}

/** Why an update failed, in the user's language where that is a known reason. */
export function updateFailureText(error: unknown, i18n: Translator): string {
  // An error without a code gives false and an unlisted code gives undefined; both lead to the
  // general text.
  const known = isCoded(error) && FAILURES[error.code]
  return known ? known(i18n.t) : failureText(error, i18n)
}
