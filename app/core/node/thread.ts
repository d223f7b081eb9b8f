import { parentPort, workerData } from 'node:worker_threads'
import { inspectSnapshot } from './backup/snapshot'
import { readLicenceFile } from './licence-file'
import { readTournamentFile } from './tournament-file'

/** What runs in a thread of its own, by name. */
const jobs = { inspectSnapshot, readLicenceFile, readTournamentFile }
export type Jobs = typeof jobs

type Job = (...args: unknown[]) => unknown

const { name, args } = workerData as { name: keyof Jobs; args: unknown[] }
parentPort!.postMessage(await (jobs[name] as Job)(...args))
