// Makes a release of what is committed, for both editions, and publishes it:
//   node scripts/release/release.mjs --payload-file <file>
// The file holds version, channel, notes and, to publish, address and secret. Prints one JSON record at the end.
import { execFileSync } from 'node:child_process'
import { mkdtempSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { parseArgs } from 'node:util'
import { tsImport } from 'tsx/esm/api'
import { buildInstaller } from './installer.mjs'

const root = dirname(dirname(dirname(fileURLToPath(import.meta.url))))
const { exclusionRules } = await tsImport('../../app/core/node/releases/release-files.ts', import.meta.url)
const { buildRelease, PACKAGE_PREFIX, publishRelease } = await tsImport(
  '../../app/core/node/releases/release-package.ts',
  import.meta.url,
)

const { 'payload-file': payloadFile } = parseArgs({ options: { 'payload-file': { type: 'string' } } }).values
if (!payloadFile) {
  console.error('Name the file of the release: --payload-file <file>')
  process.exit(1)
}
const payload = JSON.parse(readFileSync(payloadFile, 'utf8'))
const { version, channel, targets, publishUrl, publishSecret, updateBaseUrl, resetPatchNotesAfterStableRelease } =
  payload

const infoFile = join(root, 'app/app/config/release-info.json')
const steps = []
const warnings = []
const published = {}

/** Does one step and notes how it went; its progress goes where nobody looks for the result. */
async function step(id, work) {
  const start = performance.now()
  const note = (status, detail) => steps.push({ id, status, detail, durationMs: Math.round(performance.now() - start) })
  console.error(`${id} …`)
  try {
    const answer = await work()
    note('ok')
    return answer
  } catch (error) {
    note('error', error.message)
    throw error
  }
}

const git = (...args) => execFileSync('git', args, { cwd: root, encoding: 'utf8' }).trim()

/** The sources as they are committed, beside the packages that are installed for them. */
function copySources(copy) {
  git('clone', '--quiet', '--no-local', '--depth=1', `file://${root}`, copy)
  const lock = (folder) => readFileSync(join(folder, 'package-lock.json'), 'utf8')
  if (lock(copy) !== lock(root))
    throw new Error('Commit package-lock.json first: the release is built with its packages.')
  symlinkSync(join(root, 'node_modules'), join(copy, 'node_modules'), 'junction')
}

function buildMarwen(copy) {
  execFileSync(process.execPath, [join(copy, 'tools/build.mjs'), 'marwen'], { cwd: copy, stdio: ['ignore', 2, 2] })
  return join(copy, 'dist/marwen')
}

/** Leaves the version of a stable release in the sources, where the notes of the next one gather. */
function keepMetadata(notes) {
  const info = JSON.parse(readFileSync(infoFile, 'utf8'))
  const { buildDate, title } = payload
  const next = { ...info, version, buildChannel: channel, buildDate, title }
  writeFileSync(
    infoFile,
    `${JSON.stringify({ ...next, notes: resetPatchNotesAfterStableRelease ? [] : notes }, null, 2)}\n`,
  )
}

/** Makes what clubs start with. A release that lacks it still updates those who have Marwen. */
function tryInstaller(copy, build) {
  try {
    return buildInstaller(copy, build, updateBaseUrl)
  } catch (error) {
    warnings.push(`There is no installer for Windows: ${error.message}`)
  }
}

async function release(copy) {
  const notes = await step('notes', () => {
    const given = payload.notes?.length ? payload.notes : JSON.parse(readFileSync(infoFile, 'utf8')).notes
    if (!given?.length) throw new Error('A release takes at least one note.')
    return given
  })
  if (git('status', '--porcelain')) warnings.push('Changes that are not committed are not in this release.')

  const description = { version, product: PACKAGE_PREFIX, channel, notes, buildDate: payload.buildDate }
  const make = async () => {
    copySources(copy)
    const rules = exclusionRules()
    return buildRelease(buildMarwen(copy), join(root, 'dist'), description, { rules })
  }
  // One package serves both editions.
  let build = targets.includes('web') && (await step('build-web', make))
  let installerPath
  if (targets.includes('desktop')) {
    await step('build-desktop', async () => {
      build ||= await make()
      installerPath = tryInstaller(copy, build)
    })
    Object.assign(steps.at(-1), installerPath ? { detail: installerPath } : { status: 'warning' })
  }

  for (const target of targets) {
    if (!publishUrl || !publishSecret) continue
    await step(`publish-${target}`, () => publishRelease(publishUrl, publishSecret, build, { target }))
    published[target] = true
  }
  if (published.desktop) warnings.push('Updates alone were published: put the installer where clubs find it.')
  if (!publishUrl || !publishSecret) warnings.push('Nothing was published: that takes an address and a secret.')
  if (channel === 'stable') await step('stable-metadata', () => keepMetadata(notes))

  const { size, zipPath, sha256 } = build
  return {
    artifacts: {
      ...(targets.includes('web') && { web: { size, path: zipPath, sha256 } }),
      ...(targets.includes('desktop') && { desktop: { installerPath } }),
    },
    ...(channel === 'stable' && {
      patchNotes: { releaseNotesAction: 'updated', patchNotesReset: resetPatchNotesAfterStableRelease === true },
    }),
  }
}

const copy = mkdtempSync(join(tmpdir(), 'marwen-release-'))
const outcome = await release(copy).catch((error) => ({ ok: false, error: error.message }))
rmSync(copy, { recursive: true, force: true })
console.log(JSON.stringify({ ok: true, releaseName: payload.title, version, steps, published, warnings, ...outcome }))
