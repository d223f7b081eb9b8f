/*
 * Turns a built folder into a release package and uploads it. `buildRelease` scans the folder,
 * copies what may go along into a staging folder, rewrites the release info there, scans the copy
 * again and zips it. What it returns is also written as `build.json`, and `publishRelease` needs
 * it to find the zip on disk, so the package must still lie at `zipPath` by then. Failures are
 * thrown as coded errors with a status.
 */
import {
  copyFileSync,
  createWriteStream,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from 'node:fs'
import { dirname, join } from 'node:path'
import { pipeline } from 'node:stream/promises'
import { codedError } from '../../errors'
import { createZip } from '../backup/zip-writer'
import { releaseInfoFile } from '../release'
import { sha256Of } from '../updates/package'
import { type ReleaseScan, scanRelease } from './release-files'

/** Where the packages of each version lie, beside what runs. */
const BUILDS = 'db/updates/release-builds'
export const PACKAGE_PREFIX = 'marwen-module-lite'

export interface ReleaseDescription {
  version: string
  product: string
  channel: string
  notes: string[]
  /** Year, month and day. */
  buildDate: string
}

/**
 * `sourceScan` tells what was chosen from the built folder, `stageScan` what really arrived in the
 * staging folder.
 */
export interface ReleaseBuild extends ReleaseDescription {
  stageDir: string
  zipPath: string
  zipName: string
  size: number
  sha256: string
  sourceScan: ReleaseScan
  stageScan: ReleaseScan
  createdAt: string
}

export const buildsFolder = (dist: string) => join(dist, BUILDS)

/**
 * `fields` comes last, so a caller can replace the status: forbidden files give 400 instead of
 * 500.
 */
const failure = (code: string, message: string, fields: object = {}) =>
  codedError(code, message, { status: 500, ...fields })

const asText = (content: object) => `${JSON.stringify(content, null, 4)}\n`

function copy(source: string, target: string) {
  try {
    mkdirSync(dirname(target), { recursive: true })
    copyFileSync(source, target)
  } catch {
    throw failure('RELEASE_COPY_FAILED', 'Unable to copy file into staging build', { source, target })
  }
}

/** Folders stand in the archive as well. */
function entriesIn(folder: string) {
  // Reads every file into memory before the first one is packed.
  const entries = readdirSync(folder, { recursive: true, withFileTypes: true })
  return entries.map((entry) => {
    const path = join(entry.parentPath, entry.name)
    // Cuts off the folder and the separator after it: with '/b/source', the path
    // '/b/source/marwen/app' becomes 'marwen/app'. Names in a zip take forward slashes, on Windows
    // too.
    const name = path.slice(folder.length + 1).replaceAll('\\', '/')
    return entry.isDirectory() ? { name: `${name}/`, data: '' } : { name, data: readFileSync(path) }
  })
}

/**
 * Packs the built Marwen in `folder` as a release. It names the version that is to be, and the folder stays as it is.
 * The package and what describes it lie below `dist`.
 */
export async function buildRelease(
  folder: string,
  dist: string,
  release: ReleaseDescription,
  { rules, prefix = PACKAGE_PREFIX }: { rules: readonly string[]; prefix?: string },
): Promise<ReleaseBuild> {
  // The zip and `build.json` go here, beside the staging folder and not in it, so they never end
  // up in the package.
  const place = join(buildsFolder(dist), release.version)
  const stageDir = join(place, 'source')
  try {
    // Files left from an earlier build of the same version would otherwise be packed again.
    rmSync(stageDir, { recursive: true, force: true })
    mkdirSync(stageDir, { recursive: true })
  } catch {
    throw failure('RELEASE_STAGE_DIR_FAILED', 'Unable to create staging directory', { path: stageDir })
  }
  const { included, scan: sourceScan } = scanRelease(folder, rules)
  // Scanned paths start with 'marwen/', which the built folder itself lacks: 'marwen/app/x.js' is
  // read from 'app/x.js' and staged under its full path.
  for (const path of included) copy(join(folder, path.slice('marwen/'.length)), join(stageDir, path))

  const infoFile = releaseInfoFile(join(stageDir, 'marwen'))
  // Missing if the built folder has none or a rule excludes it. It is checked before the write
  // below, which would otherwise create the file or fail without a code.
  if (!existsSync(infoFile)) {
    throw failure('RELEASE_META_MISSING_IN_STAGE', 'app/config/release-info.json is missing from staging build')
  }
  const { version, channel, buildDate, notes } = release
  // Replaces only the staged copy, so the built folder keeps its own version and notes. Blank
  // notes are dropped.
  writeFileSync(
    infoFile,
    asText({
      appName: 'Marwen',
      version,
      buildChannel: channel,
      buildDate,
      title: `Marwen ${version}`,
      notes: notes.filter((note) => note.trim()),
      environmentName: 'release',
      source: 'release-build-web',
    }),
  )
  // The second scan looks at the files that will be packed, with the info file already rewritten,
  // and must come before the zip.
  const { scan: stageScan } = scanRelease(join(stageDir, 'marwen'), rules)
  const { forbiddenMatches } = stageScan
  if (forbiddenMatches.length) {
    const fields = { status: 400, forbiddenMatches, scan: stageScan }
    throw failure('RELEASE_STAGE_FORBIDDEN_FILES', 'Forbidden files were copied into staging build', fields)
  }

  const zipName = `${prefix}-${version}.zip`
  const zipPath = join(place, zipName)
  await pipeline(createZip(entriesIn(stageDir)), createWriteStream(zipPath)).catch(() => {
    throw failure('RELEASE_ZIP_CREATE_FAILED', 'Unable to create release zip')
  })
  // `createdAt` loses its milliseconds and names its zone as an offset: 'T10:20:30.123Z' becomes
  // 'T10:20:30+00:00'.
  const build = {
    ...release,
    stageDir,
    zipPath,
    zipName,
    size: readFileSync(zipPath).length,
    sha256: sha256Of(zipPath),
    sourceScan,
    stageScan,
    createdAt: new Date().toISOString().replace(/\.\d+Z$/, '+00:00'),
  }
  writeFileSync(join(place, 'build.json'), asText(build))
  return build
}

const UPLOAD_MILLISECONDS = 120_000

/** Hands a package over to the update site, and answers what that says. */
export async function publishRelease(
  address: string,
  token: string,
  { product, channel, version, buildDate, sha256, notes, zipPath, zipName }: ReleaseBuild,
  further: Record<string, string> = {},
): Promise<object> {
  const form = new FormData()
  // `further` comes last and so replaces a field of the same name. Form values are text, hence the
  // notes as JSON.
  const fields = { token, product, channel, version, buildDate, sha256, notes: JSON.stringify(notes), ...further }
  for (const [name, value] of Object.entries(fields)) form.set(name, value)
  form.set('package', new File([readFileSync(zipPath)], zipName, { type: 'application/zip' }))

  const failed = (fields: object) =>
    codedError('RELEASE_PUBLISH_FAILED', 'Update site publish call failed', { status: 502, ...fields })
  // The time limit holds for the upload and for reading the answer's body.
  const signal = AbortSignal.timeout(UPLOAD_MILLISECONDS)
  // `fetch` rejects only where no answer came, which the code 0 marks. Node puts the network's
  // reason into `cause`.
  const answer = await fetch(address, { method: 'POST', body: form, signal }).catch((error) => {
    throw failed({ httpCode: 0, error: String(error.cause?.message ?? error.message) })
  })
  const body = await answer.text()
  // An error status does not make `fetch` reject, so it is checked here, and the body goes along
  // to tell why.
  if (!answer.ok) throw failed({ httpCode: answer.status, error: '', body })
  try {
    const remote: unknown = JSON.parse(body)
    // Valid JSON that is a number, a text or null falls through to the same error as broken JSON.
    if (typeof remote === 'object' && remote) return remote
  } catch {}
  throw codedError('RELEASE_PUBLISH_INVALID_RESPONSE', 'Update site did not return valid JSON', { status: 502 })
}
