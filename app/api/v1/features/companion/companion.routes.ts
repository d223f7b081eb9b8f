import { get } from '../../../../core/engine/operations/declare'
import { route } from '../../lib/routes'
import { listCompetitions } from './competitions'

/** What the companion app shows and does at a competition. */
export const companion = [
  route(
    get('/app/tournaments', {
      summary: 'List the competitions that the account may open, with its rights on each',
      right: 'signedIn',
      accounts: true,
    }),
    listCompetitions,
  ),
]
