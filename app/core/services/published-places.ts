import type { Published } from '../engine/publication/online-places'
import type { Repositories } from '../repositories/contracts'

type Publication = Pick<Repositories['publication'], 'notePublished'>
type Sent = Omit<Published, 'isSure'>

/** Keeps what a place shows by now. Where that fails, somebody is told once too often that it is out of date. */
export const keepPublished = ({ notePublished }: Publication, tournamentId: number, sent: Sent) =>
  notePublished(tournamentId, { ...sent, isSure: true }).catch((error) =>
    console.warn('[publication] failed to note what is online', error),
  )

/**
 * Sends something to a place online, and keeps what that shows: whoever opposes it later learns where he still stands, and
 * the organiser what has changed since. Without an answer, nobody knows whether it got there.
 */
export async function publishTo<Answer>(
  publication: Publication,
  tournamentId: number,
  sent: Sent,
  send: () => Promise<Answer>,
  isAlone: (answer: Answer) => boolean = () => true,
): Promise<Answer> {
  await publication.notePublished(tournamentId, { ...sent, isSure: false })
  const answer = await send()
  if (isAlone(answer)) await keepPublished(publication, tournamentId, sent)
  return answer
}
