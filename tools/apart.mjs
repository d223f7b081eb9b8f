import { installPackages, root, run } from './prepare.mjs'

installPackages()
const { requireTestPrograms } = await import('./test-programs.mjs')
requireTestPrograms()

/** Runs what has a folder below `tests` and is no test: `apart.mjs bench` measures, `apart.mjs pictures` takes pictures. */
const [folder, ...rest] = process.argv.slice(2)
const vitest = [`${root}/node_modules/vitest/vitest.mjs`, 'run', '--config', `tests/${folder}/vitest.config.ts`]
process.exitCode = run(process.execPath, [...vitest, '--root', '.', ...rest]) ? 0 : 1
