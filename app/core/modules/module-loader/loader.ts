/*
 * Mounts modules whose code the host already holds, and remembers them by id. Loading checks the
 * manifest and the runtime first, then links the styles, runs the mount function and enters its
 * answer in the registry that the caller has passed.
 */
import { assertRuntimeCompatibility, type ModuleManifest, validateModuleManifest } from './manifest'
import { linkStyles } from './styles'

interface Entry {
  manifest: ModuleManifest
  /** What the module's mount has answered. */
  mountedModule: object
}

/** The modules that a host has mounted. */
export function createModuleRegistry() {
  const entries = new Map<string, Entry>()
  return {
    register(manifest: ModuleManifest, mountedModule: object) {
      if (entries.has(manifest.id)) throw new Error(`Module already registered: ${manifest.id}`)
      entries.set(manifest.id, { manifest, mountedModule })
    },
    get: (moduleId: string): Entry | null => entries.get(moduleId) ?? null,
    list: () => [...entries.values()],
  }
}

interface Loading<App> {
  manifest: ModuleManifest
  mountModule: (app: App) => unknown
  app: App
  registry: ReturnType<typeof createModuleRegistry>
}

/** Checks, mounts and records a module, for hosts that bring its code along. */
export async function loadModule<App extends { runtime: { type: string; baseUrl?: string } }>({
  manifest,
  mountModule,
  app,
  registry,
}: Loading<App>) {
  const { errors } = validateModuleManifest(manifest)
  if (errors.length) throw new Error(`Invalid module manifest: ${errors.join(', ')}`)
  assertRuntimeCompatibility(manifest, app.runtime.type)
  // The slash at the end keeps the folder: “./quiz.css” then leads to modules/quiz/quiz.css.
  linkStyles(manifest, new URL(`./modules/${manifest.id}/`, new URL(app.runtime.baseUrl ?? '.', document.baseURI)))
  const mounted = await mountModule(app)
  // Comes after the mount, so one that fails leaves no entry. No answer is recorded as an empty
  // object, while the caller gets it unchanged.
  registry.register(manifest, (mounted as object | undefined) ?? {})
  return mounted
}
