import type { Runtime } from '../../config'
import type { ApiClient } from '../../http/api-client'
import { inTime } from '../../in-time'
import { isRecord } from '../../records'
import type { ModuleManifest } from '../module-loader/manifest'
import { addressOf, limitStyles, linkStyles } from '../module-loader/styles'

/** A folder with a module in it, as the hosts list them. */
export interface ModuleFolder {
  id: string
  /** Relative to the page. */
  manifestPath: string
  basePath?: string
}

type ModuleFile = Record<string, unknown>

export interface DiscoveredModule {
  id: string
  basePath: string
  manifest: ModuleManifest
  /** Whether it is part of this release. */
  comesAlong?: boolean
  /** Loads a file of its code, named as in the manifest. */
  load(path: string): Promise<ModuleFile>
  loadStyles(): unknown
}

/** What stands in the installation under an id, once it has told whether it is a module for this system. */
export interface ListedModule {
  id: string
  found: Promise<DiscoveredModule | undefined>
}

/** This system among the hosts that a manifest names. */
const RUNTIME_TAG = 'marwen'

/** Whoever takes longer has failed, as far as the others are concerned. */
const PATIENCE_MILLISECONDS = 5_000

/** Whether the module was made for this system. */
export const isOffered = ({ manifest }: Pick<DiscoveredModule, 'manifest'>, runtimeTag = RUNTIME_TAG) =>
  isRecord(manifest) &&
  Array.isArray(manifest.runtimeCompatibility) &&
  manifest.runtimeCompatibility.includes(runtimeTag)

interface Discovery {
  runtime: Runtime
  apiClient: Pick<ApiClient, 'get'>
  /** Those that come along. Nobody else's folder takes their place. */
  own?: readonly DiscoveredModule[]
  runtimeTag?: string
  importManifest?: (manifestPath: string) => Promise<unknown>
  listModuleDirectory?: () => Promise<unknown>
}

const importFile = (address: string): Promise<ModuleFile> => import(/* @vite-ignore */ address)

const listFolders = ({ runtime, apiClient }: Pick<Discovery, 'runtime' | 'apiClient'>): Promise<unknown> =>
  runtime === 'desktop'
    ? (window.desktopAPI?.modules?.list() ?? Promise.resolve([]))
    : apiClient.get('/installed-modules')

const isFolder = (entry: unknown): entry is ModuleFolder =>
  isRecord(entry) && Boolean(entry.id) && Boolean(entry.manifestPath)

/** What stands in menu and settings; others write manifests of many kinds. */
const textIn = (value: unknown) => (['string', 'number'].includes(typeof value) ? String(value).trim() : '')

function moduleIn(
  { id, basePath = `./modules/${id}/` }: ModuleFolder,
  given: Partial<ModuleManifest>,
): DiscoveredModule {
  const [name, description, version] = [given.name, given.description, given.version].map(textIn)
  const manifest = { ...given, name: name || id, description, version } as ModuleManifest
  const folder = new URL(basePath, document.baseURI)
  return {
    id,
    basePath,
    manifest,
    load: (path) => importFile(addressOf(path, folder, '.js').href),
    loadStyles() {
      linkStyles({ id, styles: manifest.styles }, folder)
      limitStyles()
    },
  }
}

/**
 * The modules of this installation in the order of their names, each as soon as its manifest has told what it is. One
 * that is broken, silent or made for other hosts gives nothing.
 */
export async function discoverInstalledModules({
  own = [],
  runtimeTag,
  importManifest = (path) => importFile(new URL(path, document.baseURI).href),
  ...host
}: Discovery): Promise<ListedModule[]> {
  async function read(folder: ModuleFolder) {
    try {
      const loaded = await inTime(importManifest(folder.manifestPath), PATIENCE_MILLISECONDS, folder.id)
      const manifest = (isRecord(loaded) && loaded.default) || loaded
      const found = isRecord(manifest) && moduleIn(folder, manifest)
      return found && isOffered(found, runtimeTag) ? found : undefined
    } catch (error) {
      console.error(`[modules] ${folder.manifestPath}`, error)
    }
  }

  const answer = await (host.listModuleDirectory ?? (() => listFolders(host)))().catch((error) => {
    console.error('[modules] discovery failed', error)
    return []
  })
  const listed = isRecord(answer) && 'data' in answer ? answer.data : answer
  const others = (Array.isArray(listed) ? listed : []).filter(isFolder)
  return [
    ...own
      .filter((module) => isOffered(module, runtimeTag))
      .map((module) => ({ id: module.id, found: Promise.resolve(module) })),
    ...others
      .filter(({ id }) => !own.some((module) => module.id === id))
      .map((folder) => ({ id: folder.id, found: read(folder) })),
  ].sort((one, other) => (one.id < other.id ? -1 : 1))
}
