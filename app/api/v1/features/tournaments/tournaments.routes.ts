import { LOCK_BITS } from '../../../../core/engine/locks/locks'
import { get, post } from '../../../../core/engine/operations/declare'
import { record } from '../../../../core/engine/operations/fields'
import { createTournament } from '../../../../core/engine/tournaments/creation'
import { createTournamentStore } from '../../../../core/engine/tournaments/tournament.store'
import { openOnes } from '../../access/caller'
import type { Answering } from '../../lib/domains'
import { route } from '../../lib/routes'
import { changeWithRights, deleteWithRights } from '../roles/competition-rights'
import { templateIn } from './creation'
import { currentTournament, markCurrent } from './current-tournament'

const right = 'marwen.tournaments'

/** On the web people see the competitions that they may open, and their rights follow a competition's code. */
export const answerTournaments: Answering<'tournament'> = (request) => {
  const { db } = request
  const store = createTournamentStore(db)
  return {
    ...store,
    listTournaments: async () => openOnes(request, await store.listTournaments()),
    createFromRulePack: (fields) => store.createFromRulePack({ ...fields, ruleTemplate: templateIn(fields) }),
    updateTournament: (id, fields) =>
      changeWithRights(db, id, (db) => createTournamentStore(db).updateTournament(id, fields)),
    deleteTournament: (id, asked) =>
      deleteWithRights(db, id, (db) => createTournamentStore(db).deleteTournament(id, asked)),
  }
}

export const tournaments = [
  route(
    get('/tournaments/current', { summary: 'Name the competition that the server marks as current', right }),
    currentTournament,
  ),
  route(
    post('/tournaments/current', {
      summary: 'Mark a competition as current',
      right,
      takes: record({ required: ['id'], properties: { id: { type: 'integer' } } }),
    }),
    markCurrent,
  ),
  route(
    post('/tournaments', {
      summary: 'Create a competition without rules',
      right,
      takes: record({ $ref: '#/components/schemas/NewCompetition' }),
    }),
    async ({ db }, fields) => createTournamentStore(db).getTournamentById(await createTournament(db, fields)),
  ),
  route(
    post('/tournaments/#tournamentId/seed', {
      summary: 'Ask for what a new competition needs',
      description: 'There is nothing to prepare; linked computers ask for it.',
      right,
      locks: LOCK_BITS.participant,
    }),
    () => ({ ok: true }),
  ),
]
