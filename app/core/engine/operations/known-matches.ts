import { codedError } from '../../errors'

/** Refuses to delete more matches that are shot than whoever asks has heard of; who says nothing is not asked. */
export function requireKnownMatches(shotMatches: number, known: number | undefined) {
  if (known === undefined || shotMatches <= known) return
  throw codedError('MATCHES_SHOT', 'errors.MATCHES_SHOT', { status: 409, stored: { shotMatches } })
}
