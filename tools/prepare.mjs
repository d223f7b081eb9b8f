import { spawnSync } from 'node:child_process'
import { existsSync, readFileSync } from 'node:fs'
import { dirname } from 'node:path'
import { fileURLToPath } from 'node:url'

export const root = dirname(dirname(fileURLToPath(import.meta.url)))

/** Runs a program in the project's folder, in plain sight, and answers whether it ended well. */
export const run = (program, args, options = {}) =>
  spawnSync(program, args, { cwd: root, stdio: 'inherit', ...options }).status === 0

/** Installs what the lock file names and `node_modules` lacks. */
export function installPackages() {
  const [major, minor] = process.versions.node.split('.').map(Number)
  if (!((major === 20 && minor >= 19) || (major === 22 && minor >= 12) || major > 22)) {
    fail(`Marwen needs Node.js 20.19 or newer, or 22.12 or newer; this is ${process.versions.node}.`)
  }
  if (packagesAreComplete()) return
  console.log('Installing packages …')
  // On Windows npm is a shell script; npm itself names the file that Node can run.
  const npm = process.env.npm_execpath
  const args = ['ci', '--loglevel=error']
  const done = npm ? run(process.execPath, [npm, ...args]) : run('npm', args, { shell: process.platform === 'win32' })
  if (!done) fail('The packages could not be installed; the lines above say why.')
}

/** Builds the named bundles where their sources changed; a process of its own leaves the caller's small. */
export function build(...names) {
  if (!run(process.execPath, [`${root}/tools/build.mjs`, ...names])) fail('The build failed; the lines above say why.')
}

function packagesAreComplete() {
  const installed = `${root}/node_modules/.package-lock.json`
  if (!existsSync(installed)) return false
  const { packages: present } = JSON.parse(readFileSync(installed, 'utf8'))
  const { packages: wanted } = JSON.parse(readFileSync(`${root}/package-lock.json`, 'utf8'))
  return Object.entries(wanted).every(
    ([folder, { version, optional }]) => !folder || (present[folder] ? present[folder].version === version : optional),
  )
}

export function fail(message) {
  console.error(message)
  process.exit(1)
}
