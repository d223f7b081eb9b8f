/** The version of this contract. Modules that keep to it also run in other hosts, which read fields that count for nothing here. */
export const MODULE_MANIFEST_VERSION = '1.2.0'

interface Credit {
  name: string
  role?: string
  url?: string
  note?: string
}

/** A button on the page of a module that is nothing but its manifest. */
interface PageAction {
  id: string
  labelKey: string
  permission: 'read' | 'write'
  handler: { service: string; method: string; payload?: unknown }
}

/** How a module describes itself: the default export of its `module.manifest`. */
export interface ModuleManifest {
  /** Of the kit that the module was written for. */
  sdkVersion: string
  /** The name of its folder, too. */
  id: string
  name: string
  version: string
  /** The hosts in which it may run. */
  runtimeCompatibility: string[]

  type?: 'legacy' | 'mvvm' | 'simple'
  audience?: 'organizer' | 'extra' | 'developer'
  description?: string
  /** The files of the module, relative to its folder; those without a name of their own are called as they are here. */
  entry?: string
  routes?: string
  i18n?: string[]
  styles?: string[]
  capabilities?: string[]
  settings?: unknown[]
  navigation?: { accentColor?: string; order?: number }
  creator?: Credit
  contributors?: Credit[]
  acknowledgements?: (Omit<Credit, 'role'> & { reason?: string })[]
  access?: {
    acl?: string
    feature?: string
    subFeature?: string
    read?: string
    write?: string
    levels?: { read?: string; write?: string }
  }
  page?: { titleKey: string; descriptionKey?: string; actions?: PageAction[] }
  metadata?: { author?: string; license?: string; category?: string }
}

export const REQUIRED_MANIFEST_FIELDS = ['sdkVersion', 'id', 'name', 'version', 'runtimeCompatibility'] as const

export const MODULE_ID = /^[a-z0-9][a-z0-9-]*$/

/** All that is wrong with a manifest, which may be anything. */
export function validateModuleManifest(manifest: unknown): { ok: boolean; errors: string[] } {
  const fields = (manifest ?? {}) as Record<string, unknown>
  const isMissing = (name: string) => fields[name] === undefined || fields[name] === null || fields[name] === ''
  const errors = REQUIRED_MANIFEST_FIELDS.filter(isMissing).map((name) => `Missing manifest field: ${name}`)
  if (!isMissing('id') && !MODULE_ID.test(String(fields.id))) errors.push('Manifest id must be kebab-case lowercase.')
  if (!isMissing('runtimeCompatibility') && !Array.isArray(fields.runtimeCompatibility)) {
    errors.push('runtimeCompatibility must be an array.')
  }
  return { ok: !errors.length, errors }
}

export function assertRuntimeCompatibility({ id, runtimeCompatibility }: ModuleManifest, runtimeType: string) {
  if (!runtimeCompatibility.includes(runtimeType)) {
    throw new Error(`Module ${id} is not compatible with runtime ${runtimeType}`)
  }
}

/** For modules whose domain code takes a repository. */
export function assertRepositoryMethod(repository: object | null | undefined, methodName: string) {
  const method = (repository as Record<string, unknown> | null | undefined)?.[methodName]
  if (typeof method !== 'function') throw new Error(`Repository is missing required method: ${methodName}`)
}
