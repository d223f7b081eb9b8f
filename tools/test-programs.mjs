/*
 * Makes sure that the programs which the tests need are on this machine. It looks for each,
 * installs the missing ones where it can, then looks again and ends the process with instructions
 * if any is still lacking.
 */
import { existsSync } from 'node:fs'
import { tsImport } from 'tsx/esm/api'
import { fail, run } from './prepare.mjs'

const { findBrowser, findProgram } = await tsImport('../app/desktop/shell/programs.ts', import.meta.url)

/** What the tests need beside packages. */
const programs = [
  {
    name: 'a MariaDB server',
    // Falls back to the full path for a server whose folder is not on the PATH.
    find: () => findProgram('mariadbd') ?? ['/usr/sbin/mariadbd'].find(existsSync),
    debian: 'mariadb-server-core',
    help: 'macOS: brew install mariadb; others: https://mariadb.org/download, with its bin folder on the PATH',
  },
  {
    name: 'Chrome, Chromium or Edge',
    find: findBrowser,
    debian: 'chromium',
    help: 'https://www.google.com/chrome, or your system’s package of Chromium',
  },
]

/**
 * Searches anew at each call, so that the second one sees what was installed.
 */
const missing = () => programs.filter((program) => !program.find())

/** Installs the missing programs as root on Debian; elsewhere says how to get them and ends. */
export function requireTestPrograms() {
  if (process.platform === 'win32') fail('The tests run on Linux and macOS; on Windows, run them in WSL.')
  const packages = missing().map((program) => program.debian)
  if (packages.length && process.getuid?.() === 0 && findProgram('apt-get')) {
    console.log(`Installing ${packages.join(' and ')} …`)
    // A given env replaces the inherited one whole, so the present variables are copied in.
    const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' }
    run('apt-get', ['update', '-qq'], { env })
    run('apt-get', ['install', '-y', '-qq', '--no-install-recommends', ...packages], { env })
  }
  // Whether apt-get succeeded is judged by this search, not by what run answers.
  const left = missing()
  if (left.length) {
    const lines = left.map(({ name, debian, help }) => `  ${name} (Debian: apt install ${debian}; ${help})`)
    fail(`The tests need what this machine lacks:\n${lines.join('\n')}`)
  }
}
