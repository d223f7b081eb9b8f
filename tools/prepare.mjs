import { spawnSync } from 'node:child_process'
import { existsSync, readFileSync } from 'node:fs'
import { dirname } from 'node:path'
import { fileURLToPath } from 'node:url'

export const root = dirname(dirname(fileURLToPath(import.meta.url)))

/** Runs a program in the project's folder, in plain sight, and answers whether it ended well. */
export const run = (program, args, options = {}) =>
  spawnSync(program, args, { cwd: root, stdio: 'inherit', ...options }).status === 0

/** Who has something to start with waits this long for a registry that does not answer, and tries once more. */
const IMPATIENT = ['--fetch-timeout=20000', '--fetch-retries=1', '--fetch-retry-mintimeout=1000']
/** Nobody waits a minute to hear that there is no network. */
const PATIENT = ['--fetch-retries=3', '--fetch-retry-mintimeout=1000', '--fetch-retry-maxtimeout=5000']

/** Installs what the lock file names and `node_modules` lacks. */
export function installPackages() {
  if (!packagesAreComplete() && !install()) fail('The packages could not be installed; the lines above say why.')
}

/** An installed Marwen has none: its versions come built. */
export const hasSources = () => existsSync(`${root}/vite.config.ts`)

/**
 * Brings the named bundles up to date with the sources. Where that fails, as without a network after a `git pull`, they
 * stay as they were built last.
 */
export function bringUpToDate(...names) {
  if (!hasSources()) return
  const isBuilt = names.every((name) => existsSync(`${root}/dist/${name}`))
  const isComplete = packagesAreComplete() || install(isBuilt ? IMPATIENT : undefined)
  if (!isBuilt && !existsSync(`${root}/node_modules/vite`)) {
    fail('What Marwen is built with could not be fetched; the lines above say why. The first start needs the internet.')
  }
  // The packages that are there may do, and nothing else would start.
  if ((isComplete || !isBuilt) && runBuild(names)) return
  if (!isBuilt) fail('Marwen could not be built; the lines above say why.')
  console.error('Marwen could not be brought up to date, as the lines above say. Its last version starts.')
}

/** Builds the named bundles where their sources changed. */
export function build(...names) {
  if (!runBuild(names)) fail('The build failed; the lines above say why.')
}

/** A process of its own leaves the caller's small. */
const runBuild = (names) => run(process.execPath, [`${root}/tools/build.mjs`, ...names])

function packagesAreComplete() {
  requireNode()
  const installed = `${root}/node_modules/.package-lock.json`
  if (!existsSync(installed)) return false
  const { packages: present } = JSON.parse(readFileSync(installed, 'utf8'))
  const { packages: wanted } = JSON.parse(readFileSync(`${root}/package-lock.json`, 'utf8'))
  // An installation that was cut off may have taken a package away.
  const isThere = (folder, version) => present[folder].version === version && existsSync(`${root}/${folder}`)
  return Object.entries(wanted).every(
    ([folder, { version, optional }]) => !folder || (present[folder] ? isThere(folder, version) : optional),
  )
}

function requireNode() {
  const [major, minor] = process.versions.node.split('.').map(Number)
  if ((major === 20 && minor >= 19) || (major === 22 && minor >= 12) || major > 22) return
  fail(`Marwen needs Node.js 20.19 or newer, or 22.12 or newer; this is ${process.versions.node}.`)
}

function install(options = PATIENT) {
  console.log('Installing packages …')
  // On Windows npm is a shell script; npm itself names the file that Node can run.
  const npm = process.env.npm_execpath
  // Unlike `npm ci`, this leaves what is there when it fails.
  const args = ['install', '--no-save', '--loglevel=error', ...options]
  return npm ? run(process.execPath, [npm, ...args]) : run('npm', args, { shell: process.platform === 'win32' })
}

export function fail(message) {
  console.error(message)
  process.exit(1)
}
