/**
 * The process that `npm start` and `npm run web` leave running beside each program: it starts another version in its
 * place. There is none in development, and none beside a program that was started by itself.
 */
const hasStarter = process.env.MARWEN_STARTER === '1' && process.send !== undefined

/** How a version that was to take over has fared. Without a code, it runs. */
export interface Outcome {
  code?: string
  message?: string
  backupDir?: string
  /** Whether the former version stands in its place again. */
  rolledBack?: boolean
}

interface Exchange {
  /** The folder with the new version. */
  prepared: string
  /** Where the new version answers; without one, this process ends before the new version starts. */
  health?: string
}

export const canExchange = () => hasStarter

/** A program whose starter has ended would go on unseen, and be in the way of the next start. */
export function onStarterGone(end: () => void) {
  if (!hasStarter) return
  process.on('disconnect', end)
  // Nobody waits for messages: the program ends once it has nothing left to do.
  process.channel?.unref()
}

/** Tells that this version works, as far as it can tell. */
export const tellUp = () => hasStarter && process.send!({ isUp: true })

/** Has a new version tried in this one's place. */
export function exchangeFor(exchange: Exchange): Promise<Outcome> {
  process.send!(exchange)
  return new Promise((resolve) => process.once('message', (outcome) => resolve(outcome as Outcome)))
}
