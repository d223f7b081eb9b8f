/*
 * Edits the format columns on the competition's own row. The request is checked against what its
 * sender had seen, then narrowed to the permitted columns, and scores on distances about to vanish
 * must be acknowledged before anything is written.
 */
import type { Database } from '../../db/database'
import { Tournament } from '../../db/schema/competition'
import { updateRows } from '../../db/statements'
import { badRequest } from '../../errors'
import { requireKnownScores } from '../operations/known-scores'
import { requireSeen } from '../operations/seen'
import { DISTANCES } from '../ranking/distances'
import { countShooters } from '../ranking/distances.store'
import { addDistances } from '../sessions/session-rows'
import type { TournamentDetails } from '../tournaments/tournament-details'
import { type RuleRequest, valuesIn } from './rule-edit'

/** How a competition is shot; its type and the name of its set stay. */
const FORMAT = [
  ...['ToCategory', 'ToNumDist', 'ToNumEnds', 'ToMaxDistScore', 'ToMaxFinIndScore', 'ToMaxFinTeamScore', 'ToElabTeam'],
  ...['ToElimination', 'ToDouble', 'ToGolds', 'ToXNine', 'ToGoldsChars', 'ToXNineChars'],
]
const AT_LEAST_ONE = ['ToNumDist', 'ToNumEnds']
const MOST_DISTANCES = DISTANCES.length

/** Changes the format of the competition itself. */
export async function editTournamentType(db: Database, tournament: TournamentDetails, request: RuleRequest) {
  const { action, fields = {}, was, shot } = request
  if (action === 'delete') throw badRequest('Tournament type cannot be deleted')
  requireSeen(tournament, { ...fields, was })
  const values = valuesIn(Tournament, FORMAT, fields)
  // Turns 0 or an empty value into 1, but only for columns that were sent, so the others stay
  // untouched.
  for (const column of AT_LEAST_ONE) if (column in values) values[column] ||= 1
  if (!Object.keys(values).length) return
  if ('ToNumDist' in values) {
    values.ToNumDist = Math.min(MOST_DISTANCES, Number(values.ToNumDist))
    // Going from 4 distances to 2 yields the third and fourth; with an equal or larger number the
    // slice is empty.
    const dropped = DISTANCES.slice(values.ToNumDist, tournament.ToNumDist).map((distance) => ({ distance }))
    // Stands before the transaction, so a refusal leaves the row as it was.
    requireKnownScores(await countShooters(db, tournament.ToId, dropped), shot)
  }
  await db.transaction([
    updateRows('Tournament', values, { ToId: tournament.ToId }),
    ...(await addDistances(db, tournament.ToId, Number(values.ToNumDist ?? 0))),
  ])
}
