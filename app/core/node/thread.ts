/*
 * Runs one job in a worker thread: the starting thread names it in `workerData`, and its result
 * goes back as messages.
 */
import { types } from 'node:util'
import { parentPort, workerData } from 'node:worker_threads'
import { inspectSnapshot } from './backup/snapshot'
import { readKitFile } from './kit-file'
import { readLicenceFile } from './licence-file'
import { readTournamentFile } from './tournament-file'

/** What runs in a thread of its own, by name. */
const jobs = { inspectSnapshot, readKitFile, readLicenceFile, readTournamentFile }
export type Jobs = typeof jobs

type Job = (...args: unknown[]) => unknown

const { name, args } = workerData as { name: keyof Jobs; args: unknown[] }
/**
 * Waits for asynchronous jobs; a generator passes through unchanged.
 */
const answer = await (jobs[name] as Job)(...args)
// Each part is posted by itself: a licence list of 1,200 archers gives its totals, then three
// inserts of at most 500.
if (types.isGeneratorObject(answer)) for (const part of answer) parentPort!.postMessage(part)
else parentPort!.postMessage(answer)
