import { competitionsIn, namesCompetitions } from '../../../core/engine/operations/subjects'
import { badRequest } from '../../../core/errors'
import { type ApiRequest, oncePerRequest, sentWith } from '../lib/request'

/**
 * Every competition that a request concerns, by its id or by an entry; none where it concerns the installation. Access,
 * locks and handlers all go by this answer, so that none of them judges another competition than the one that is
 * written.
 */
export const competitionsOf = oncePerRequest(async (request): Promise<number[]> => {
  const { operation, params, body, db } = request
  return namesCompetitions(operation) ? competitionsIn(db, params, sentWith(request), body) : []
})

/** The competition that a handler works on; 0 stands for the installation. */
export async function competitionOf(request: ApiRequest): Promise<number> {
  const [competition = 0, ...others] = await competitionsOf(request)
  if (others.length) throw badRequest('This concerns one competition at a time')
  return competition
}
