import { get, post } from '../../../../core/engine/operations/declare'
import { flag, needed, text, whole } from '../../../../core/engine/operations/fields'
import { route } from '../../lib/routes'
import { listCompetitions } from './competitions'
import { liveDay } from './live'
import { markCompared, scoringContext } from './scoring'
import { competitionSheet, competitionSummary } from './sheets'

const competition = '/app/tournaments/#tournamentId'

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
  route(
    get(`${competition}/summary`, {
      summary: 'List who is registered, for comparison with an online service',
      right: 'marwen.registrations',
    }),
    competitionSummary,
  ),
  route(
    get(`${competition}/details`, {
      summary: 'Tell what a competition is, with its events and officials',
      right: 'marwen.tournaments',
    }),
    competitionSheet,
  ),
  route(
    get(`${competition}/live`, {
      summary: 'Tell how far each session and target is, who comes next and what is tied',
      right: 'marwen.live',
      takes: { session: whole({ description: 'In place of the one that is being shot' }) },
      shared: true,
    }),
    liveDay,
  ),
  route(
    get(`${competition}/scoring`, {
      summary: 'Read the cards of a target, of an archer or of a scanned code',
      right: 'marwen.zedazire',
      takes: {
        session: whole(),
        target: whole(),
        scan: text({ description: 'The code of a score card or a target' }),
        quId: whole({ description: 'An archer’s entry' }),
      },
    }),
    scoringContext,
  ),
  route(
    post(`${competition}/scorecards/#quId/check`, {
      summary: 'Mark a distance of a card as compared with its paper, or take that back',
      description: 'A correction takes it back, too.',
      right: 'marwen.zedazire',
      needs: 'scorecards.check',
      takes: { distance: needed(whole({ minimum: 1, maximum: 8 })), checked: needed(flag()) },
    }),
    markCompared,
  ),
]
