import { createHash } from 'node:crypto'
import { existsSync, readdirSync, readFileSync, statSync } from 'node:fs'
import { mkdir, writeFile } from 'node:fs/promises'
import { dirname, join, relative, sep } from 'node:path'
import { unzipSync } from 'fflate'
import { codedError } from '../../errors'
import { syncFolder } from '../sync-folder'
import { stampOfNow, type Workspace } from './workspace'

/** What makes a folder a whole Marwen. */
const MARKERS = ['page/index.html', 'web/server.js', 'desktop/main.js']

/** What belongs to this installation and not to its release. */
const PRESERVED = ['page/page-config.js']

const failure = (code: string, message: string, fields: object = {}) =>
  codedError(code, message, { status: 500, ...fields })

export const isPresent = (file: string) => (statSync(file, { throwIfNoEntry: false })?.size ?? 0) > 0

export const sha256Of = (file: string) => createHash('sha256').update(readFileSync(file)).digest('hex')

/** A checksum as people and programs write it, down to its digits. */
export const digitsOf = (sha256: unknown) =>
  typeof sha256 === 'string' ? sha256.toLowerCase().replace(/[^0-9a-f]/g, '') : ''

/** Refuses a package that is not the one that was announced. */
export function checkPackage(file: string, expected: string) {
  if (!isPresent(file)) throw failure('UPD_DOWNLOAD_FAIL', 'No local update package is available for installation')
  if (!expected) {
    const message = 'Update manifest has no SHA-256 checksum; refusing to install an unverifiable package.'
    throw failure('UPD_SHA_MISSING', message, { status: 400 })
  }
  const got = sha256Of(file)
  if (got !== expected) throw failure('UPD_SHA_MISMATCH', 'SHA-256 mismatch', { status: 400, expected, got })
}

function requireMarkers(folder: string, label: string, code: string) {
  if (MARKERS.every((file) => existsSync(join(folder, file)))) return
  throw failure(code, `${label} is missing expected files (${MARKERS.join(', ')}) -- refusing to install.`)
}

const unreadable = () => failure('UPD_ZIP_OPEN_FAIL', 'Cannot open update zip')

function entriesOf(file: string) {
  try {
    return Object.entries(unzipSync(readFileSync(file)))
  } catch {
    throw unreadable()
  }
}

/** What comes before the files of the first folder `marwen` in a package. */
const BEFORE = /^(?:.*?\/)??marwen\//

/**
 * Writes what the package has in its folder `marwen` into another, down to the disk: what has taken over must outlast a
 * power cut, and nobody waits for it now.
 */
async function unpack(file: string, folder: string) {
  const entries = entriesOf(file)
  const [before] = entries.flatMap(([name]) => BEFORE.exec(name) ?? [])
  if (!before) throw failure('UPD_SRC_NOT_FOUND', 'Update zip does not contain marwen folder')
  const write = async ([name, bytes]: [string, Uint8Array]) => {
    const path = join(folder, name.slice(before.length))
    if (relative(folder, path).split(sep)[0] === '..') throw unreadable()
    await mkdir(name.endsWith('/') ? path : dirname(path), { recursive: true })
    if (!name.endsWith('/')) await writeFile(path, bytes, { flush: true })
  }
  await Promise.all(entries.filter(([name]) => name.startsWith(before)).map(write))
}

function syncFolders(folder: string) {
  for (const entry of readdirSync(folder, { withFileTypes: true })) {
    if (entry.isDirectory()) syncFolders(join(folder, entry.name))
  }
  syncFolder(folder)
}

/** Makes the version in the package ready to take the place of `live`, and answers its folder. */
export async function prepareVersion(workspace: Workspace, live: string): Promise<string> {
  const prepared = join(workspace.folder, `prepared_marwen_${stampOfNow()}`)
  workspace.reach('extracting')
  await unpack(workspace.package, prepared)
  requireMarkers(prepared, 'Update package', 'UPD_SRC_INVALID')

  workspace.reach('building')
  for (const file of PRESERVED) {
    const own = join(live, file)
    if (existsSync(own)) await writeFile(join(prepared, file), readFileSync(own), { flush: true })
  }
  syncFolders(prepared)
  requireMarkers(prepared, 'Prepared update package', 'UPD_PREPARED_INVALID')
  return prepared
}
