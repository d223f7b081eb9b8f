import { on, once } from 'node:events'
import { dirname, join } from 'node:path'
import { fileURLToPath, pathToFileURL } from 'node:url'
import { type ResourceLimits, Worker } from 'node:worker_threads'
import type { Jobs } from './thread'

const own = fileURLToPath(import.meta.url)

/** A built program has its threads' code beside it; unbuilt, Node has to learn TypeScript in each thread anew. */
function startThread(options: { workerData: unknown; resourceLimits?: ResourceLimits }) {
  if (!own.endsWith('.ts')) return new Worker(join(dirname(own), 'thread.js'), options)
  const source = pathToFileURL(join(dirname(own), 'thread.ts'))
  const code = `import('tsx/esm/api').then(({ register }) => { register(); return import('${source}') })`
  return new Worker(code, { ...options, eval: true })
}

interface Limits {
  /** A file from outside can use up no more memory than that. */
  megabytes?: number
}

const start = (name: keyof Jobs, args: unknown[], { megabytes }: Limits) =>
  startThread({
    workerData: { name, args },
    resourceLimits: megabytes ? { maxOldGenerationSizeMb: megabytes } : undefined,
  })

/** Runs work that takes long without a pause, so that nobody else waits for it. */
export async function inThread<Name extends keyof Jobs>(
  name: Name,
  args: Parameters<Jobs[Name]>,
  limits: Limits = {},
): Promise<Awaited<ReturnType<Jobs[Name]>>> {
  const [answer] = await once(start(name, args, limits), 'message')
  return answer
}

type PartOf<Job> = Job extends (...args: never[]) => Generator<infer Part> ? Part : never

/** Runs work that answers part by part: each can be used while the next one is made. */
export async function* partsInThread<Name extends keyof Jobs>(
  name: Name,
  args: Parameters<Jobs[Name]>,
  limits: Limits = {},
): AsyncGenerator<PartOf<Jobs[Name]>, undefined> {
  const thread = start(name, args, limits)
  try {
    for await (const [part] of on(thread, 'message', { close: ['exit'] })) yield part
  } finally {
    thread.terminate()
  }
}
