import type { ServiceLocator } from '../../app/core/ui/services'

/** Hands a screen the services that its test is about, and nothing in place of the others. */
export const locatorOf = (services: object) =>
  ({ get: (name: string) => (services as Record<string, unknown>)[name] }) as unknown as ServiceLocator
