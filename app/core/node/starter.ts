/**
 * The process that `npm start` and `npm run web` leave running beside each program: it starts another version in its
 * place. There is none in development, and none beside a program that was started by itself.
 */
const hasStarter = process.env.MARWEN_STARTER === '1' && process.send !== undefined

/** How the version has fared that was to take over. Without a code, it runs. */
export interface Outcome {
  code?: string
  message?: string
  backupDir?: string
  /** Whether the former version stands in its place again. */
  rolledBack?: boolean
}

/** Has the version in the folder `prepared` tried in this one's place. */
export type HandOver = (prepared: string) => Promise<Outcome>

let ownHandOver: HandOver | undefined

/** Each program knows by itself how it steps aside. */
export function offerHandOver(handOver: HandOver) {
  if (hasStarter) ownHandOver = handOver
}
/** Nothing where no other version can take this one's place. */
export const findHandOver = () => ownHandOver

/** A program whose starter has ended would go on unseen, and be in the way of the next start. */
export function onStarterGone(end: () => void) {
  if (!hasStarter) return
  process.on('disconnect', end)
  // Nobody waits for messages: the program ends once it has nothing left to do.
  process.channel?.unref()
}

/** Tells that this version works, as far as it can tell. */
export const tellUp = () => hasStarter && process.send!({ isUp: true })

/**
 * Asks for another version in this one's place. `health` is the address where it has to answer; without one, this process
 * ends first.
 */
export function askForExchange(exchange: { prepared: string; health?: string }): Promise<Outcome> {
  process.send!(exchange)
  return new Promise((resolve) => process.once('message', (outcome) => resolve(outcome as Outcome)))
}
