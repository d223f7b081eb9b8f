/*
 * Puts together the routes for roles: the rights matrix, the operations on rights and on a team,
 * and the list of people per competition. The two inline handlers build a roles store from the
 * request's tenantDb.
 */
import { teamOperations } from '../../../../core/engine/access/organiser-team.operations'
import { rightsOperations } from '../../../../core/engine/access/rights.operations'
import { get } from '../../../../core/engine/operations/declare'
import { routesFor } from '../../lib/domains'
import { route } from '../../lib/routes'
import { answerRights } from './rights'
import { createRolesStore } from './roles.store'
import { answerTeam, requireTeamManager } from './team'

export const roles = [
  route(
    get('/roles/matrix', { summary: 'Tell what each role grants', right: 'signedIn', accounts: true }),
    ({ tenantDb }) => createRolesStore(tenantDb).matrix(),
  ),

  ...routesFor(rightsOperations, answerRights),

  route(
    get('/tournaments/#tournamentId/roles', {
      summary: 'List the people of a competition with their roles',
      right: 'marwen.tournaments',
      accounts: true,
    }),
    async (request, id) => {
      // Has to finish before the store is read, so that a caller without the right gets an error
      // and no names.
      await requireTeamManager(request, id)
      return { items: await createRolesStore(request.tenantDb).listForTournament(id) }
    },
  ),
  ...routesFor(teamOperations, answerTeam),
]
