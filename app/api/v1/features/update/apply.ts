/*
 * Replaces the running version by a package from the update server or by one already staged in the
 * workspace. `applyUpdate` checks who asks and whether the server can be exchanged, then takes the
 * workspace lock. Under that lock `install` gets and checks the package, unpacks it beside the
 * live folder and hands it over to the starter. Each stage is noted in the workspace, where the
 * progress route reads it. Failures leave as coded errors with a status, and the lock is given up
 * either way.
 */
import { existsSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { codedError, isCoded, messageOf } from '../../../../core/errors'
import { appFolder } from '../../../../core/node/app-folder'
import { diskFull, orDiskFull } from '../../../../core/node/disk-full'
import { versionOf } from '../../../../core/node/release'
import { findHandOver, type HandOver, type Outcome } from '../../../../core/node/starter'
import { checkPackage, digitsOf, isPresent, prepareVersion, sha256Of } from '../../../../core/node/updates/package'
import { downloadTrusted, readTrusted } from '../../../../core/node/updates/trusted-files'
import { openWorkspace, type Workspace } from '../../../../core/node/updates/workspace'
import { packageIn, resolved, versionIn } from '../../../../core/updates/manifest'
import { createUpdateConfig } from '../../../../core/updates/update-config'
import { compareVersions } from '../../../../core/updates/versions'
import type { ApiRequest } from '../../lib/request'
import { isUserAdmin, requireSettingsAdmin } from '../auth/user-administration'

/** Holds what runs, and beside it the workspace. */
export const distFolder = join(appFolder, '../dist')

/**
 * What a request may ask for. Anyone's `updateUrl` and `manifestUrl` are compared with what is
 * known here, while `packageUrl`, `sha256` and `version` count only when an administrator sends
 * them.
 */
interface Asked {
  updateUrl?: string
  manifestUrl?: string
  packageUrl?: string
  sha256?: string
  version?: string
  target?: string
}

/** What is to be installed, as far as it is known. */
interface Wanted {
  version: string
  packageUrl: string
  sha256: string
}

/**
 * Compares host and port, so the same name on another port does not match. A missing or malformed
 * address gives false instead of an exception, because `canParse` is asked before either URL is
 * built.
 */
const isAt = (address: string | undefined, server: string): address is string =>
  URL.canParse(address ?? '') && URL.canParse(server) && new URL(address!).host === new URL(server).host

/** The update server that this one knows; a page may name it otherwise, but no other. */
export const updateServerOf = ({ config }: Pick<ApiRequest, 'config'>, asked?: string) => {
  const known = config.page.updateBaseUrl ?? ''
  return createUpdateConfig({ updateBaseUrl: isAt(asked, known) ? asked : known }).updateBaseUrl
}

export const liteManifestAt = (server: string) => `${server}/api/manifest-lite.php`

const unreachable = (task: string, error: unknown) =>
  codedError('UPD_DOWNLOAD_UNREACHABLE', `Could not ${task}: ${messageOf(error)}`, { status: 502 })

async function readManifest(address: string) {
  const manifest = await readTrusted(address).catch((error) => {
    throw unreachable('reach the update server to check for the package manifest', error)
  })
  // What the manifest lacks becomes an empty text. `fetchPackage` takes that as not given, and
  // `download` refuses an empty package url.
  return {
    version: versionIn(manifest) ?? '',
    packageUrl: packageIn(manifest) ?? '',
    sha256: digitsOf(manifest.sha256),
  }
}

/** A stranger chooses among the channels, and nothing else on the update server. */
function manifestAddress(server: string, asked: string | undefined, isAdministrator: boolean) {
  const { manifestUrl } = createUpdateConfig({ updateBaseUrl: server })
  // The address must equal that of a channel exactly. An administrator may name another manifest
  // on the same host. Anything else is not refused but quietly replaced by the lite manifest.
  const isKnown = ['stable', 'dev'].some((channel) => manifestUrl('web', channel) === asked)
  return isKnown || (isAdministrator && isAt(asked, server)) ? asked! : liteManifestAt(server)
}

async function download({ packageUrl }: Wanted, server: string, file: string) {
  if (!packageUrl) throw codedError('UPD_NO_PACKAGE', 'Manifest has no package url', { status: 502 })
  // A manifest may give a relative address such as `/new.zip`. It has no host until it is
  // resolved, so the comparison below has to come afterwards.
  const address = resolved(packageUrl, server)
  if (!isAt(address, server)) throw codedError('UPD_FORBIDDEN_HOST', 'Package host is not allowed', { status: 403 })
  await downloadTrusted(address, file).catch((error) => {
    // A full disk is passed on as it is, since calling it an unreachable server would send the
    // administrator looking in the wrong place.
    if (isCoded(error, 'ENOSPC')) throw error
    throw unreachable('download the update package from the update server', error)
  })
}

/** Puts a package into the workspace that is safe to install, and tells of it. */
async function fetchPackage(request: ApiRequest, asked: Asked, workspace: Workspace) {
  const server = updateServerOf(request, asked.updateUrl)
  const isAdministrator = await isUserAdmin(request)
  // Whoever names package and checksum together could have any code run here.
  const { version = '', packageUrl = '', sha256 } = isAdministrator ? asked : {}
  // For anybody but an administrator nothing of the three is taken over. A stranger who asks for
  // version 100 while the manifest offers the running one is therefore measured by the manifest
  // and refused below.
  let wanted: Wanted = { version, packageUrl, sha256: digitsOf(sha256) }
  const isStaged = () => isPresent(workspace.package)
  // Removes a staged package whose checksum is not the wanted one. As long as no checksum is known
  // the package stays. It reads `wanted` anew at each call, which is why it runs again once the
  // manifest has filled the gaps.
  const dropOther = () => {
    if (wanted.sha256 && isStaged() && sha256Of(workspace.package) !== wanted.sha256) rmSync(workspace.package)
  }

  dropOther()
  // The manifest is spared only if an administrator named a checksum and the staged package
  // matches it. Such an update works without the update server.
  if (!isStaged() || !wanted.sha256) {
    const offered = await readManifest(manifestAddress(server, asked.manifestUrl, isAdministrator))
    wanted = {
      version: wanted.version || offered.version,
      packageUrl: wanted.packageUrl || offered.packageUrl,
      sha256: wanted.sha256 || offered.sha256,
    }
    dropOther()
  }
  // An equal version compares as 0 and is refused as well, so a stranger cannot restart the server
  // by installing again what it already runs.
  if (!isAdministrator && compareVersions(wanted.version, versionOf()) <= 0) {
    const message = 'Only a signed-in administrator installs a version that is not newer than the running one.'
    throw codedError('UPD_NOT_NEWER', message, { status: 403 })
  }
  // Has to be settled before the download, after which a package is staged in either case.
  const packageSource = isStaged() ? 'local-staged' : 'remote-fallback'
  if (!isStaged()) {
    workspace.reach('downloading')
    await download(wanted, server, workspace.package)
  }
  workspace.reach('validating')
  // Staged and downloaded packages both pass through here, so being in the workspace already
  // spares a package nothing.
  checkPackage(workspace.package, wanted.sha256)
  return { latest: wanted.version, packageSource }
}

/**
 * Codes of the starter that are told to the caller under their own name, each with its status and
 * a fixed message.
 */
const FAILURES: Record<string, [status: number, message: string]> = {
  UPD_SWAP_BACKUP_FAIL: [
    500,
    'Could not move the current installation aside before installing the update; nothing was changed.',
  ],
  UPD_SWAP_PROMOTE_FAIL: [500, 'Could not move the new version into place after backing up the current one.'],
  UPD_HEALTH_CHECK_FAILED: [502, 'The updated application did not respond correctly right after installing.'],
}

/**
 * Turns what the starter reports into an error. UPD_HEALTH_CHECK_FAILED with `rolledBack: true`
 * becomes a 502 that still carries `rolledBack`. A code that is not listed becomes UPD_UNEXPECTED
 * with status 500 and the starter's own message.
 */
function failureOf({ code = '', message = '', ...fields }: Outcome) {
  if (code === 'ENOSPC') return diskFull()
  const [status, ownMessage] = FAILURES[code] ?? [500, message]
  return codedError(FAILURES[code] ? code : 'UPD_UNEXPECTED', ownMessage, { ...fields, status })
}

/**
 * A system error such as ENOENT has a code but no status, so it too becomes UPD_UNEXPECTED.
 */
const asUpdateFailure = (error: unknown) =>
  isCoded(error) && error.status ? error : codedError('UPD_UNEXPECTED', messageOf(error), { status: 500 })

async function install(request: ApiRequest, asked: Asked, workspace: Workspace, handOver: HandOver) {
  const found = await fetchPackage(request, asked, workspace)
  const prepared = await prepareVersion(workspace, join(distFolder, 'marwen'))
  workspace.reach('applying')
  // Kept as a promise, so that the progress can move on to 'verifying' while the exchange is still
  // going on.
  const exchange = handOver(prepared)
  workspace.reach('verifying')
  const outcome = await exchange
  // Thrown before the package is removed, so a failed exchange leaves it staged for another try
  // without a download.
  if (outcome.code) throw failureOf(outcome)
  rmSync(workspace.package, { force: true })
  return found
}

/** Replaces the version that runs by another, and answers once that one does. */
export async function applyUpdate(request: ApiRequest, asked: Asked) {
  await requireSettingsAdmin(request)
  if ((asked.target ?? 'marwen') !== 'marwen')
    throw codedError('BAD_REQUEST', 'Unsupported update target', { status: 400 })
  // Looked up before the lock is taken, so a server that cannot replace itself refuses without a
  // trace in the workspace.
  const handOver = findHandOver()
  if (!handOver) {
    const message = 'Only a server that was started by `npm run web` can replace itself.'
    throw codedError('UPD_NOT_INSTALLED', message, { status: 409 })
  }
  const live = join(distFolder, 'marwen')
  if (!existsSync(live)) {
    throw codedError('UPD_SRC_MISSING', `Local marwen folder is missing: ${live}`, { status: 500 })
  }
  const workspace = openWorkspace(distFolder)
  // Stands outside the `try` on purpose: when another update holds the lock, this refusal must
  // neither overwrite that update's progress with 'error' nor release its lock.
  workspace.lock()
  workspace.reach('preparing')
  try {
    // The new process would take what is under way there for left behind, and undo it.
    const found = await request.databases.share(() => orDiskFull(install(request, asked, workspace, handOver)))
    workspace.reach('done')
    return {
      ok: true,
      ...found,
      appliedTarget: 'marwen',
      // The new version is asked at the server's own address, which no proxy or firewall keeps it from.
      healthCheckSkipped: false,
      workspace: '_marwen_updates',
      message: 'Web update downloaded and applied successfully.',
    }
  } catch (error) {
    workspace.reach('error')
    throw asUpdateFailure(error)
  } finally {
    // Runs after success and failure alike. A lock left behind would refuse the next update as
    // already running.
    workspace.leave()
  }
}
