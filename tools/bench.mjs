/*
 * Installs packages, requires the test programs, then runs Vitest on the benchmarks, passing
 * further arguments on.
 */
import { installPackages, root, run } from './prepare.mjs'

installPackages()
const { requireTestPrograms } = await import('./test-programs.mjs')
requireTestPrograms()

const vitest = [`${root}/node_modules/vitest/vitest.mjs`, 'run', '--config', 'tests/bench/vitest.config.ts']
process.exitCode = run(process.execPath, [...vitest, '--root', '.', ...process.argv.slice(2)]) ? 0 : 1
