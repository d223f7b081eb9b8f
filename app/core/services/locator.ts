/** Named services, filled at start-up and handed to every screen. */
export function createServiceLocator<Services extends object>(first: Partial<Services> = {}) {
  // Starts with the services in `first`; a later registration under the same name replaces the
  // earlier one.
  const services = new Map<keyof Services, unknown>(Object.entries(first) as [keyof Services, unknown][])
  return {
    register<Name extends keyof Services>(name: Name, value: Services[Name]) {
      services.set(name, value)
      return value
    },
    registerAll(others: Partial<Services>) {
      for (const [name, service] of Object.entries(others)) services.set(name as keyof Services, service)
    },
    get<Name extends keyof Services>(name: Name): Services[Name] {
      // Asks for the name and not the value: a service registered as undefined is returned, and
      // only an unregistered name throws.
      if (!services.has(name)) throw new Error(`Service not found: ${String(name)}`)
      return services.get(name) as Services[Name]
    },
    has: (name: keyof Services) => services.has(name),
  }
}
