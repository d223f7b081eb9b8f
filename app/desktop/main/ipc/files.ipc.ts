/*
 * Turns the page's dialog options into what the platform's file chooser takes, and the chosen
 * paths into the answer. An empty list of paths means that the dialog was cancelled.
 */
import { statSync } from 'node:fs'
import { homedir } from 'node:os'
import { parse } from 'node:path'
import type { OpenDialogOptions } from '../../../core/platform/desktop-api'
import { platform } from '../../shell/platform/current'
import type { FileDialog } from '../../shell/platform/platform'
import type { BridgeHost } from '../bridge-host'

export function registerFilesIpc(host: BridgeHost) {
  host.register('files', () => ({
    async openDialog(options) {
      const kind = options?.properties?.includes('openDirectory') ? 'folder' : 'open'
      const filePaths = await platform.chooseFiles(dialog(kind, options))
      return { canceled: !filePaths.length, filePaths }
    },
    async saveDialog(options) {
      const [filePath] = await platform.chooseFiles(dialog('save', options))
      return { canceled: !filePath, filePath }
    },
  }))
}

const dialog = (kind: FileDialog['kind'], options: OpenDialogOptions = {}): FileDialog => ({
  kind,
  title: options.title ?? '',
  ...place(options.defaultPath),
  multiple: options.properties?.includes('multiSelections') ?? false,
  filters: options.filters ?? [],
})

/** A default path names a folder to begin in, a file to propose, or both. */
function place(path = homedir()) {
  // A path that does not exist gives undefined here instead of an error. So the folder /tmp is
  // opened with no name, a new /tmp/new.csv is proposed as new.csv in /tmp, and a bare new.csv
  // falls back to the home folder.
  if (statSync(path, { throwIfNoEntry: false })?.isDirectory()) return { folder: path, name: '' }
  const { dir, base } = parse(path)
  return { folder: dir || homedir(), name: base }
}
