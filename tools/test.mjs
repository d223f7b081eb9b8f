/*
 * Installs the packages first, then runs tsc, biome and vitest in turn and adds their results into
 * one count, which also decides the exit code.
 */
import { installPackages, root, run } from './prepare.mjs'

installPackages()
/**
 * A static import would load before installPackages() has run.
 */
const { requireTestPrograms } = await import('./test-programs.mjs')
requireTestPrograms()

/** Checks types and style and runs the tests; file names or vitest's own options on the command line narrow the tests. */
const bin = `${root}/node_modules/.bin`
const checks = [run(`${bin}/tsc`, ['--noEmit']), run(`${bin}/biome`, ['check', '.'])]

const { parseCLI, startVitest } = await import('vitest/node')
const { filter, options } = parseCLI(['vitest', 'run', ...process.argv.slice(2)])
const vitest = await startVitest('test', filter, { ...options, root, watch: false })
const modules = vitest.state.getTestModules()
const tests = modules.flatMap((module) => [...module.children.allTests()].map((test) => test.result().state))
/**
 * A file that fails without a failed test in it, such as one that throws while loading, would
 * otherwise be missing from the count.
 */
const unloaded = modules.filter(
  (module) => module.state() === 'failed' && ![...module.children.allTests('failed')].length,
)
const problems = unloaded.length + vitest.state.getUnhandledErrors().length
await vitest.close()

const count = (states, state) => states.filter((each) => each === state).length
const passed = count(tests, 'passed') + count(checks, true)
const failed = count(tests, 'failed') + count(checks, false) + problems
if (!checks[0]) console.log('Types: failed, see above')
if (!checks[1]) console.log('Style: failed, see above')
console.log(`${passed} passed, ${failed} failed`)
// A run that finds no tests also exits with 1, even if types and style pass.
process.exit(failed || !tests.length ? 1 : 0)
