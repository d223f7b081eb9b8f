import type { Database } from '../../../core/db/database'
import { sentSchema } from '../../../core/engine/operations/arguments'
import { oncePerOperation } from '../../../core/engine/operations/once-per-operation'
import { competitionsIn, namesCompetitions } from '../../../core/engine/operations/subjects'
import { badRequest } from '../../../core/errors'
import { recordOf } from '../../../core/records'
import { type ApiRequest, oncePerRequest, sentWith } from '../lib/request'

/** Who is named by his licence alone may be registered in several. */
async function competitionsWith(db: Database, licence: string): Promise<number[]> {
  const rows = await db.query<{ EnTournament: number }>('SELECT DISTINCT EnTournament FROM Entries WHERE EnCode = ?', [
    licence,
  ])
  return licence ? rows.map(({ EnTournament }) => EnTournament) : []
}

const takesLicence = oncePerOperation((operation) => 'licence' in recordOf(sentSchema(operation).properties))

/**
 * Every competition that a request concerns, by its id or by an entry; none where it concerns the installation. Access,
 * locks and handlers all go by this answer, so that none of them judges another competition than the one that is
 * written.
 */
export const competitionsOf = oncePerRequest(async (request): Promise<number[]> => {
  const { operation, params, body, db } = request
  if (!namesCompetitions(operation)) return []
  const sent = sentWith(request)
  const named = await competitionsIn(db, params, sent, body)
  return named.length || !takesLicence(operation) ? named : competitionsWith(db, String(sent.licence ?? '').trim())
})

/** The competitions that the address names, before the body is read; nothing where that alone can tell. */
export async function competitionsInAddress({ operation, params, query, db }: ApiRequest) {
  if (!namesCompetitions(operation)) return []
  const isInQuery = operation.from === 'query' || operation.namedInAddress
  const named = await competitionsIn(db, params, isInQuery ? query : {})
  return named.length ? named : undefined
}

/** The competition that a handler works on; 0 stands for the installation. */
export async function competitionOf(request: ApiRequest): Promise<number> {
  const [competition = 0, ...others] = await competitionsOf(request)
  if (others.length) throw badRequest('This concerns one competition at a time')
  return competition
}
