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

/** Has the version in the folder `prepared` tried in this one's place. Where this process ends, nobody answers. */
export type HandOver = (prepared: string) => Promise<Outcome>

let ownHandOver: HandOver | undefined

/** Each program knows by itself how it steps aside. Answers whether another version can take its place. */
export function offerHandOver(handOver: HandOver): boolean {
  if (hasStarter) ownHandOver = handOver
  return hasStarter
}
/** Nothing where no other version can take this one's place. */
export const findHandOver = () => ownHandOver

/** A program whose starter has ended would go on unseen, and be in the way of the next start. */
export function onStarterGone(end: () => void) {
  if (!hasStarter) return
  // It may have ended before anybody listened.
  if (!process.connected) return end()
  process.on('disconnect', end)
  // Nobody waits for messages: the program ends once it has nothing left to do.
  process.channel?.unref()
}

/** Completes once the message is on its way, with what has kept it from that: the starter may have ended. */
const send = (message: object) => new Promise<Error | null>((sent) => process.send!(message, sent))

/** Tells that this version works, as far as it can tell. */
export async function tellUp() {
  if (hasStarter) await send({ isUp: true })
}

/** Has another version tried beside this process, which has to answer at the address `health`. */
export const tryBeside = (prepared: string, health: string): Promise<Outcome> =>
  new Promise((resolve, fail) => {
    process.once('message', (outcome) => resolve(outcome as Outcome))
    send({ prepared, health }).then((problem) => problem && fail(problem))
  })

/** Has another version tried once this process has ended. */
export const tryAfter = (prepared: string) => send({ prepared })
