/*
 * Declares the update routes and takes in uploaded packages. An upload is copied into the
 * workspace under a passing name and then renamed to the staged package, which a later apply finds
 * there. The manifest and progress routes only read, and applying is left to `applyUpdate`.
 */
import { renameSync, rmSync } from 'node:fs'
import { copyFile, stat } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { codedError } from '../../../../core/errors'
import { sha256Of } from '../../../../core/node/updates/package'
import { readTrusted } from '../../../../core/node/updates/trusted-files'
import { openWorkspace } from '../../../../core/node/updates/workspace'
import { updateOperations } from '../../../../core/updates/update.operations'
import type { ApiRequest } from '../../lib/request'
import { route } from '../../lib/routes'
import { requireSettingsAdmin } from '../auth/user-administration'
import { applyUpdate, distFolder, liteManifestAt, updateServerOf } from './apply'

async function stage(
  request: ApiRequest,
  { version = '', packageUrl = '' }: { version?: string; packageUrl?: string },
) {
  await requireSettingsAdmin(request)
  const workspace = openWorkspace(distFolder)
  // Asked early to spare the copy when an update is already running, and asked again after it
  // because copying takes time.
  workspace.requireUnlocked()
  const sent = request.files.find(({ field }) => field === 'file')
  if (!sent) throw codedError('UPD_STAGE_MISSING_FILE', 'No uploaded update package was received', { status: 400 })
  // Lies in the workspace itself, so the final step is a rename within one folder and the staged
  // package is not seen half written.
  const part = join(workspace.folder, `${basename(sent.path)}.part`)
  try {
    await copyFile(sent.path, part).catch(() => {
      const message = 'Cannot move uploaded update package into the update workspace'
      throw codedError('UPD_STAGE_MOVE_FAIL', message, { status: 500 })
    })
    // An update that has begun meanwhile keeps the package that it found.
    workspace.requireUnlocked()
    // Follows the check without an `await` in between, so no other request of this process can
    // begin an update between the two. A package staged earlier is replaced.
    renameSync(part, workspace.package)
  } finally {
    // After the rename there is nothing left to remove, which `force` tolerates. After a failure
    // this clears away the partial copy.
    rmSync(part, { force: true })
  }
  const { size } = await stat(workspace.package)
  if (!size) throw codedError('UPD_STAGE_EMPTY', 'Staged update package is empty', { status: 500 })
  return {
    ok: true,
    staged: true,
    version,
    packageUrl,
    filename: 'latest-web.zip',
    size,
    sha256: sha256Of(workspace.package),
    workspace: '_marwen_updates',
  }
}

export const update = [
  route(updateOperations.manifest, async (request, { updateUrl }) => {
    const manifestUrl = liteManifestAt(updateServerOf(request, updateUrl))
    return { ok: true, manifestUrl, manifest: await readTrusted(manifestUrl) }
  }),
  route(updateOperations.progress, () => openWorkspace(distFolder).readProgress()),
  route(updateOperations.stage, stage),
  route(updateOperations.apply, applyUpdate),
]
