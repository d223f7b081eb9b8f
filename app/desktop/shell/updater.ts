import { join } from 'node:path'
import { appFolder } from '../../core/node/app-folder'
import { findHandOver } from '../../core/node/starter'
import { checkPackage, digitsOf, prepareVersion } from '../../core/node/updates/package'
import { downloadTrusted, readTrusted } from '../../core/node/updates/trusted-files'
import { openWorkspace } from '../../core/node/updates/workspace'

/** Finds another version in a folder of the update server, and puts it into the place of this one. */
export interface Updater {
  check(): Promise<{ version: string }>
  /** Tells how much has come, in hundredths. */
  download(onProgress: (percent: number) => void): Promise<void>
  quitAndInstall(): void
}

const distFolder = join(appFolder, '../dist')

/** The folder's `latest.json` names the version, its file and that file's SHA-256. */
export function createUpdater(feed: string): Updater {
  let prepared = ''
  const read = () => readTrusted(new URL('latest.json', feed).href)
  return {
    check: async () => ({ version: String((await read()).version ?? '') }),

    async download(onProgress) {
      const { file, sha256 } = await read()
      const workspace = openWorkspace(distFolder)
      workspace.lock()
      try {
        await downloadTrusted(new URL(String(file), feed).href, workspace.package, onProgress)
        checkPackage(workspace.package, digitsOf(sha256))
        prepared = await prepareVersion(workspace, join(distFolder, 'marwen'))
      } catch (error) {
        workspace.leave()
        throw error
      }
    },

    quitAndInstall() {
      findHandOver()!(prepared)
    },
  }
}
