import { existsSync, readdirSync } from 'node:fs'
import { realpath, stat } from 'node:fs/promises'
import { join, sep } from 'node:path'
import type { ModuleFolder } from '../modules/bridge/discovery'
import { MODULE_ID } from '../modules/module-loader/manifest'

const MANIFEST = 'module.manifest.js'

/** Whoever can put a file there could run code in the page: such an answer is never more than a file. */
export const MODULE_FILE_HEADERS = {
  'Cache-Control': 'no-cache',
  'Content-Security-Policy': 'sandbox',
  'X-Content-Type-Options': 'nosniff',
}

function idsIn(folder: string): string[] {
  if (!existsSync(folder)) return []
  return readdirSync(folder, { withFileTypes: true })
    .filter(
      (entry) => entry.isDirectory() && MODULE_ID.test(entry.name) && existsSync(join(folder, entry.name, MANIFEST)),
    )
    .map(({ name }) => name)
}

/** The modules that came with the page, and those whose folders somebody has copied beside the application. */
export function createModuleFolders({ pageFolder, othersFolder }: { pageFolder: string; othersFolder: string }) {
  const own = () => idsIn(join(pageFolder, 'modules'))

  return {
    /** Read anew each time: whoever copies a module opens the page again, and not the application. */
    list: (): ModuleFolder[] =>
      [...new Set([...own(), ...idsIn(othersFolder)])].sort().map((id) => ({
        id,
        manifestPath: `./modules/${id}/${MANIFEST}`,
        basePath: `./modules/${id}/`,
      })),

    /** The file of somebody's module at a path below `/modules/`; nothing that lies outside its folder. */
    async fileAt(path: string): Promise<string | undefined> {
      const parts = path.split('/')
      const [id = ''] = parts
      if (!MODULE_ID.test(id) || parts.some((part) => part.startsWith('.')) || own().includes(id)) return
      try {
        const folder = join(await realpath(othersFolder), id)
        // Links lead elsewhere.
        const file = await realpath(join(folder, ...parts.slice(1)))
        return file.startsWith(folder + sep) && (await stat(file)).isFile() ? file : undefined
      } catch {
        return undefined
      }
    },
  }
}
export type ModuleFolders = ReturnType<typeof createModuleFolders>
