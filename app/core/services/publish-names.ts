import type { Published } from '../engine/publication/online-places'
import type { Repositories } from '../repositories/contracts'

type Publication = Pick<Repositories['publication'], 'noteNamed'>
type Names = Omit<Published, 'isSure'>

/** Keeps whom a place names by now. Where that fails, somebody is told once too often: what is online stays so. */
export const keepNames = ({ noteNamed }: Publication, tournamentId: number, names: Names) =>
  noteNamed(tournamentId, { ...names, isSure: true }).catch((error) =>
    console.warn('[publication] failed to note who is named online', error),
  )

/**
 * Sends what names people to a place online, and keeps whom that names: whoever opposes it later learns where he still
 * stands. Without an answer, nobody knows whether it got there.
 */
export async function publishNames<Answer>(
  publication: Publication,
  tournamentId: number,
  names: Names,
  send: () => Promise<Answer>,
  isAlone: (answer: Answer) => boolean = () => true,
): Promise<Answer> {
  await publication.noteNamed(tournamentId, { ...names, isSure: false })
  const answer = await send()
  if (isAlone(answer)) await keepNames(publication, tournamentId, names)
  return answer
}
