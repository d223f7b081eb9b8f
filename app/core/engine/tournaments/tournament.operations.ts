import { LOCK_BITS } from '../locks/locks'
import { del, get, operationsOf, post, put } from '../operations/declare'
import { flag, record, text, WAS, whole } from '../operations/fields'
import type { CreationFields } from './creation'
import type { TournamentStore } from './tournament.store'
import type { TournamentChange } from './tournament-fields'

const right = 'marwen.tournaments'
const locks = LOCK_BITS.tournamentData

const FIELDS = {
  code: { type: 'string', pattern: '^[A-Za-z0-9]{1,8}$' },
  name: { type: 'string' },
  start_date: { type: 'string', format: 'date' },
  end_date: { type: 'string', format: 'date' },
}

/** Competitions as a whole. */
export const tournamentOperations = operationsOf<TournamentStore>()({
  listTournaments: get('/tournaments', {
    summary: 'List the competitions that who asks may open, the latest first',
    right,
  }),

  checkCode: get('/tournaments/check-code', {
    summary: 'Tell whether a code is free',
    right,
    takes: { code: text('Missing code') },
  }),

  createFromRulePack: post('/tournaments/create-from-rule-pack', {
    summary: 'Create a competition with the rules of a set',
    description: 'The set comes along as `ruleTemplate`, or `template_code` names one that the server knows.',
    right,
    takes: record<CreationFields>({
      allOf: [
        { $ref: '#/components/schemas/NewCompetition' },
        {
          type: 'object',
          properties: {
            ruleTemplate: { type: 'object' },
            template_code: { type: 'string', example: 'SetFRTAE-Valides' },
            session_name: { type: 'string' },
            targets_per_session: { type: 'integer', minimum: 1, default: 20 },
            archers_per_target: { type: 'integer', minimum: 1, maximum: 26, default: 4 },
          },
        },
      ],
    }),
  }),

  getTournamentById: get('/tournaments/#tournamentId', {
    summary: 'Read a competition without its logos',
    refusal: 'Invalid id',
    right,
    optional: true,
    aliases: ['GET /tournaments/#tournamentId/config'],
  }),

  updateTournament: put('/tournaments/#tournamentId', {
    summary: 'Change a competition',
    description: 'Fields that are left out stay as they are.',
    refusal: 'Invalid id',
    right,
    locks,
    keys: [],
    kept: true,
    takes: record<TournamentChange>({
      properties: { ...FIELDS, was: WAS },
      additionalProperties: { description: 'Other columns of the table Tournament' },
    }),
    optional: true,
    aliases: ['PATCH /tournaments/#tournamentId'],
  }),

  deleteTournament: del('/tournaments/#tournamentId', {
    summary: 'Delete a competition with all that belongs to it',
    refusal: 'Invalid id',
    right,
    locks,
    takes: { code: text({ description: 'Deletes no other competition, which may have got the id meanwhile' }) },
  }),

  getTournamentBundle: get('/tournaments/#tournamentId/bundle', {
    summary: 'Read a competition with its sessions, archers, scores, rules and finals',
    right,
    aliases: ['GET /tournaments/#tournamentId/rules'],
    log: 'bundle',
  }),

  getRuleTables: get('/tournaments/#tournamentId/rule-tables', {
    summary: "Read the rows that the competition's rule set made, by table",
    right,
  }),

  getLocks: get('/tournaments/#tournamentId/locks', {
    summary: 'Tell which phases of a competition are locked',
    right,
  }),

  setLock: put('/tournaments/#tournamentId/locks', {
    summary: 'Lock or unlock a phase',
    description: 'Phases that depend on it change with it.',
    right,
    keys: ['phase'],
    takes: { phase: whole('locks.errors.unknownPhase', { maximum: 11 }), locked: flag() },
  }),

  getJudges: get('/tournaments/#tournamentId/judges', {
    summary: 'List the judges and other officials of a competition',
    right,
  }),
})
