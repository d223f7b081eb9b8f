import type { I18n } from '../i18n/i18n'
import type { createServiceLocator } from '../services/locator'

/** Every service that start-up registers, by name. */
export interface Services {
  i18n: I18n
}

export type ServiceLocator = ReturnType<typeof createServiceLocator<Services>>
