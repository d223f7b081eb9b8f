/*
 * Answers the web requests about competitions and their rules, and declares the routes that it
 * handles itself. Each answering function builds a store on the request's database, spreads its
 * methods into the result and replaces those that need more on the web: a check of rights, a rule
 * template, or roles that follow the change. Methods that are not replaced go to the store as they
 * are, so whatever is added there is answered here without further checks of this file.
 */
import { ACL_READ_ONLY } from '../../../../core/engine/access/access-rules'
import { ANY_AREA } from '../../../../core/engine/access/areas'
import { LOCK_BITS } from '../../../../core/engine/locks/lock-bits'
import { get, post } from '../../../../core/engine/operations/declare'
import { record } from '../../../../core/engine/operations/fields'
import { createRulesStore } from '../../../../core/engine/rules/rules.store'
import { type CreationFields, createTournament } from '../../../../core/engine/tournaments/creation'
import { createTournamentStore } from '../../../../core/engine/tournaments/tournament.store'
import type { ListName } from '../../../../core/engine/tournaments/tournament-bundle'
import { readTournament } from '../../../../core/engine/tournaments/tournament-details'
import { messageOf } from '../../../../core/errors'
import type { Fields } from '../../../../core/records'
import { openOnes, requireModule } from '../../access/caller'
import type { Answering } from '../../lib/domains'
import { normalizeRow } from '../../lib/name-casing'
import { route } from '../../lib/routes'
import { copyBeforeDeletion } from '../backups/backup-service'
import { restoredOf } from '../backups/restored-competitions'
import { changeWithRights, deleteWithRights } from '../roles/competition-rights'
import { syncOfficials } from '../roles/officials'
import { templateForCreation, templateIn } from './creation'
import { currentTournament, markCurrent } from './current-tournament'

/**
 * Both the routes below and the check in `getTournamentLists` ask for this one right, so they
 * change together.
 */
const right = 'marwen.tournaments'

/** The lists that say what is shot, which every screen may read. Others tell of people and of how all is prepared. */
const COURSE: readonly string[] = [
  'sessions',
  'distance_info',
  'tournament_distances',
  'divisions',
  'classes',
  'events',
  'target_faces',
  'targets',
] satisfies ListName[]

/** On the web people see the competitions that they may open, and their rights follow a competition's code. */
export const answerTournaments: Answering<'tournament'> = (request) => {
  const { db } = request
  const store = createTournamentStore(db)
  /** The judges are the competition's referees. What was written stands even where their roles cannot follow. */
  async function withReferees<Answer>(tournamentId: number, written: Promise<Answer>): Promise<Answer> {
    // A write that fails throws here, before the roles are touched. A failure of the roles is only
    // logged, and the answer of the write still goes out.
    const answer = await written
    await syncOfficials(db, tournamentId).catch((error) =>
      request.log.error('tournaments', 'official roles not synced', { error: messageOf(error) }),
    )
    return answer
  }
  return {
    ...store,
    // Leaves out the competitions that the caller may not open, so two callers can get different
    // lists.
    listTournaments: async () => openOnes(request, await store.listTournaments(), ANY_AREA),
    async getTournamentLists(tournamentId, names) {
      // One name outside the course lists makes the whole request need the right:
      // `sessions,events` passes freely, while `sessions` together with a list of people does not.
      // An empty text needs it too, because splitting it gives one empty name.
      if (!names.split(',').every((name) => COURSE.includes(name))) {
        await requireModule(request, { module: right, level: ACL_READ_ONLY, tournamentId })
      }
      return store.getTournamentLists(tournamentId, names)
    },
    getLocks: async (id) => ({ ...(await store.getLocks(id)), restored: restoredOf(db, id) }),
    // The template stands after the sent fields, so the one worked out here replaces whatever the
    // request carried under that name.
    createFromRulePack: (fields) => store.createFromRulePack({ ...fields, ruleTemplate: templateForCreation(fields) }),
    // The inner `db` is the one that `changeWithRights` hands over, and a new store is built on
    // it. The outer `store` would write through the request's own database instead, outside that
    // work.
    updateTournament: (id, fields) =>
      changeWithRights(db, id, (db) => createTournamentStore(db).updateTournament(id, fields)),
    createJudge: (id, input) => withReferees(id, store.createJudge(id, input)),
    updateJudge: (id, judgeId, input) => withReferees(id, store.updateJudge(id, judgeId, input)),
    deleteJudge: (id, judgeId, seen) => withReferees(id, store.deleteJudge(id, judgeId, seen)),
    listOrganizerHints: async () => (await store.listOrganizerHints()).map((hint) => normalizeRow(hint)),
    async deleteTournament(id, asked) {
      // Awaited first, so a copy that fails stops the deletion while everything is still there.
      await copyBeforeDeletion(request, id)
      return deleteWithRights(db, id, (db) => createTournamentStore(db).deleteTournament(id, asked))
    },
  }
}

/** On the web a set may be named, and the current competition is one that who asks may open. */
export const answerRules: Answering<'rules'> = (request) => {
  const { db } = request
  const { listTournaments } = createTournamentStore(db)
  // The rules store gets a function rather than a list, so the competitions are looked up and
  // filtered for this caller when the store asks for them.
  const store = createRulesStore(db, async () => openOnes(request, await listTournaments()))
  return {
    ...store,
    async resetRules(id, asked) {
      // Archers' ages follow the competition's first day.
      const start_date = (await readTournament(db, id))?.ToWhenFrom
      // The stored first day comes last and so wins over a `start_date` in the request. It serves
      // only to choose the template and is not passed on to the store. Without such a competition
      // it is undefined.
      return store.resetRules(id, { ...asked, ruleTemplate: templateIn({ ...asked, start_date }) })
    },
  }
}

/**
 * Creating a competition writes it first and then reads it back by its new id, so the answer has
 * the stored form. The seed route changes nothing, yet declares the participant lock like a route
 * that does.
 */
export const tournaments = [
  route(
    get('/tournaments/current', { summary: 'Name the competition that the server marks as current', right }),
    currentTournament,
  ),
  route(
    post('/tournaments/current', {
      summary: 'Mark a competition as current',
      right,
      takes: record<Fields>({ required: ['id'], properties: { id: { type: 'integer' } } }),
    }),
    markCurrent,
  ),
  route(
    post('/tournaments', {
      summary: 'Create a competition without rules',
      right,
      takes: record<CreationFields>({ $ref: '#/components/schemas/NewCompetition' }),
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
