import { once } from 'node:events'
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

/**
 * Runs work that takes long without a pause, so that nobody else waits for it. With a limit, a file from outside can
 * use up no more memory than that.
 */
export async function inThread<Name extends keyof Jobs>(
  name: Name,
  args: Parameters<Jobs[Name]>,
  { megabytes }: { megabytes?: number } = {},
): Promise<Awaited<ReturnType<Jobs[Name]>>> {
  const resourceLimits = megabytes ? { maxOldGenerationSizeMb: megabytes } : undefined
  const thread = startThread({ workerData: { name, args }, resourceLimits })
  const [answer] = await once(thread, 'message')
  return answer
}
