import type { createServiceLocator } from '../services/locator'

/** Every service that start-up registers, by name. */
export interface Services {
  i18n: { t(key: string, fallback?: string): string }
}

export type ServiceLocator = ReturnType<typeof createServiceLocator<Services>>
