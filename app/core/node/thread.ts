import { parentPort, workerData } from 'node:worker_threads'
import { inspectSnapshot } from './backup/snapshot'

/** What runs in a thread of its own, by name. */
const jobs = { inspectSnapshot }
export type Jobs = typeof jobs

const { name, args } = workerData as { name: keyof Jobs; args: Parameters<Jobs[keyof Jobs]> }
parentPort!.postMessage(await jobs[name](...args))
