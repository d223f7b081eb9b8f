/*
 * Builds the list of competitions for the app: the caller is resolved first, then his role
 * assignments, and both decide which stored tournaments pass the filter and what rights go with
 * each.
 */
import type { TournamentRow } from '../../../../core/db/schema'
import { ACL_READ_ONLY } from '../../../../core/engine/access/access-rules'
import { rolesForTournament } from '../../../../core/engine/access/roles'
import { createTournamentStore } from '../../../../core/engine/tournaments/tournament.store'
import { isLocal, levelOf, requireCaller } from '../../access/caller'
import type { ApiRequest } from '../../lib/request'
import { moduleLevels } from '../pairing/pairing'
import { createRolesStore } from '../roles/roles.store'

type Described = Pick<TournamentRow, 'ToId' | 'ToCode' | 'ToName' | 'ToWhere' | 'ToVenue' | 'ToWhenFrom' | 'ToWhenTo'>

/** A competition as the app knows it. */
export const competitionRow = ({ ToId, ToCode, ToName, ToWhere, ToVenue, ToWhenFrom, ToWhenTo }: Described) => ({
  id: ToId,
  code: ToCode,
  name: ToName,
  where: ToWhere ?? '',
  venue: ToVenue ?? '',
  from: ToWhenFrom.slice(0, 10),
  to: ToWhenTo.slice(0, 10),
})

/** The competitions that whoever asks has something to do at, the latest first, with his rights on each. */
export async function listCompetitions(request: ApiRequest) {
  const caller = await requireCaller(request)
  // Owners get their role below without assignments, so the query is skipped and the empty list
  // goes unread.
  const assignments = caller.isOwner ? [] : await createRolesStore(request.tenantDb).assignmentsFor(caller.user)
  // Read level on either area is enough, so a competition opened to the caller for live alone is
  // listed too.
  const isOpen = ({ ToCode }: Described) =>
    ['marwen.tournaments', 'marwen.live'].some((area) => levelOf(caller, area, ToCode) >= ACL_READ_ONLY)
  const rightsOn = ({ ToId, ToCode }: Described) => {
    // Comes before the owner check, so a local caller has no roles, and modules is null rather
    // than a set of levels.
    if (isLocal(caller)) return { roles: [], chief: false, modules: null }
    const held = caller.isOwner ? { roles: ['owner'], chief: false } : rolesForTournament(assignments, ToId)
    return { ...held, modules: moduleLevels(caller, ToCode) }
  }
  const tournaments = await createTournamentStore(request.db).listTournaments()
  return { items: tournaments.filter(isOpen).map((row) => ({ ...competitionRow(row), ...rightsOn(row) })) }
}
