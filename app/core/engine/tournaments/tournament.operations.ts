/*
 * Declares the operations on competitions, each with its method, path, needed right and the fields
 * it takes. The logic is in the store: the keys carry the names of its methods, such as
 * `checkCode` or `updateTournament`. A path names numbers with `#` and texts with `:`, and the
 * store's methods take these first and the fields after them, as in
 * `updateTournament(tournamentId, fields)`. Three constants and the `official` record are shared
 * by several operations, so a change to one of them reaches all that name it.
 */
import { LOCK_BITS } from '../locks/lock-bits'
import type { LockedPhases } from '../locks/locks'
import { del, get, operationsOf, post, put } from '../operations/declare'
import { file, flag, items, record, text, WAS, was, whole } from '../operations/fields'
import type { CreationFields } from './creation'
import type { OfficialInput } from './official-input'
import type { Official } from './officials.store'
import type { ProgrammeLine } from './programme-lines'
import type { TournamentStore } from './tournament.store'
import type { TournamentChange } from './tournament-fields'

/**
 * Asked for by reading and writing alike: `getTournamentById` names the same right as
 * `deleteTournament`. Only `listOrganizerHints` goes without it and asks for `marwen.settings`
 * instead.
 */
const right = 'marwen.tournaments'
/**
 * Named by the operations that change what an existing competition holds: its fields, officials,
 * logos and programme, and by its deletion. Reading goes without it, and so does creation, where
 * there is no competition yet. `setLock` leaves it out too, being the call that changes the locks
 * themselves. A new operation that writes such data has to name it, since nothing here adds it on
 * its own.
 */
const locks = LOCK_BITS.tournamentData

/**
 * Taken by `updateTournament`, next to raw column names such as `ToWhenFrom`, which come in as
 * additional properties. Its `partOf` therefore has to know both spellings: `start_date` and
 * `ToWhenTo` both give `days`, while `name` stays `name`. The pattern of the code covers the whole
 * text, thanks to its anchors: `FR2024` fits, `AB-12` fails on the hyphen, and `COMPET2024` fails
 * with ten characters where eight are the most. `as const` keeps words such as `date` as literal
 * types instead of plain strings.
 */
const FIELDS = {
  code: { type: 'string', pattern: '^[A-Za-z0-9]{1,8}$' },
  name: { type: 'string' },
  start_date: { type: 'string', format: 'date' },
  end_date: { type: 'string', format: 'date' },
} as const

/**
 * The body of both `createJudge` and `updateJudge`, so a field added here is taken by both;
 * `deleteJudge` takes only its own `was`. No field is marked as required here. In `was`, the
 * shared `WAS` has to be spread first: the longer description then replaces the shared one, while
 * in the other order the shared one would win and the hint about `responsibleJudge` would be lost.
 */
const official = record<OfficialInput>({
  properties: {
    typeId: { type: 'integer' },
    license: { type: 'string' },
    firstName: { type: 'string' },
    lastName: { type: 'string' },
    countryId: { type: 'integer' },
    was: {
      ...WAS,
      description: `${WAS.description}. \`responsibleJudge\` names the chairman of judges who is replaced.`,
    },
  },
})

/** Competitions as a whole. */
export const tournamentOperations = operationsOf<TournamentStore>()({
  listTournaments: get('/tournaments', {
    summary: 'List the competitions that who asks may open, the latest first',
    right,
    everyScreen: true,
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
    everyScreen: true,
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
    // The first day and the last one belong together.
    partOf: (column) => (/^ToWhen|_date$/.test(column) ? 'days' : column),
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
    linked: 'here',
  }),

  getTournamentBundle: get('/tournaments/#tournamentId/bundle', {
    summary: 'Read a competition with its sessions, archers, scores, rules and finals',
    right,
    aliases: ['GET /tournaments/#tournamentId/rules'],
    shared: true,
    log: 'bundle',
  }),

  getTournamentLists: get('/tournaments/#tournamentId/lists/:names', {
    summary: 'Read a competition with some of the lists of its bundle',
    description: 'The names stand one after the other: `sessions,scheduler`.',
    right,
    everyScreen: true,
  }),

  getRuleTables: get('/tournaments/#tournamentId/rule-tables', {
    summary: "Read the rows that the competition's rule set made, by table",
    right,
  }),

  getLocks: get('/tournaments/#tournamentId/locks', {
    summary: 'Tell which phases of a competition are locked',
    right,
    everyScreen: true,
  }),

  setLock: put('/tournaments/#tournamentId/locks', {
    summary: 'Lock or unlock a phase',
    description: 'Phases that depend on it change with it.',
    right,
    keys: ['phase'],
    takes: {
      phase: whole('locks.errors.unknownPhase', { maximum: 11 }),
      locked: flag(),
      was: was<{ locked: LockedPhases }>('Whether each phase was locked, by its name'),
    },
  }),

  getJudges: get('/tournaments/#tournamentId/judges', {
    summary: 'List the judges and other officials of a competition',
    right,
  }),

  listInvolvedTypes: get('/tournaments/involved-types', {
    summary: 'List the kinds of officials',
    right,
  }),

  searchJudges: get('/tournaments/#tournamentId/judge-search', {
    summary: 'Find people in the licence base by words of their name, licence or club',
    right,
    takes: { q: text() },
  }),

  createJudge: post('/tournaments/#tournamentId/judges', {
    summary: 'Add an official to a competition',
    description: 'A second chairman of judges takes the place of the first. A licence alone is enough.',
    right,
    locks,
    takes: official,
  }),

  updateJudge: put('/tournaments/#tournamentId/judges/#judgeId', {
    summary: 'Change an official of a competition',
    refusal: 'Invalid judge id',
    right,
    locks,
    takes: official,
    aliases: ['PATCH /tournaments/#tournamentId/judges/#judgeId'],
  }),

  deleteJudge: del('/tournaments/#tournamentId/judges/#judgeId', {
    summary: 'Remove an official from a competition',
    refusal: 'Invalid judge id',
    right,
    locks,
    takes: { was: was<Official>() },
  }),

  getTournamentLogo: get('/tournaments/#tournamentId/logo/:slot', {
    summary: 'Read a logo of a competition: L at the left, R at the right, B at the bottom',
    right,
    file: true,
  }),

  uploadTournamentLogo: post('/tournaments/#tournamentId/logo/:slot', {
    summary: 'Replace a logo of a competition',
    refusal: 'Invalid id',
    right,
    locks,
    megabytes: 32,
    takes: { file: file('tournaments.branding.unsupportedFile') },
  }),

  deleteTournamentLogo: del('/tournaments/#tournamentId/logo/:slot', {
    summary: 'Remove a logo of a competition',
    refusal: 'Invalid id',
    right,
    locks,
  }),

  replaceProgram: put('/tournaments/#tournamentId/program', {
    summary: 'Replace the programme of a competition',
    description: 'Of a line that is stored already, `uid` alone is enough, and what it leaves out stays as it is.',
    right,
    locks,
    takes: {
      program: items<ProgrammeLine>({ $ref: '#/components/schemas/ProgrammeLine' }),
      was: record<{ scheduler?: readonly object[] }>({
        description:
          'The stored rows that this list was made from, as the bundle has them: where others stand by now, 409 `PROGRAM_CHANGED`',
        properties: { scheduler: { type: 'array', items: { type: 'object' } } },
      }),
    },
    aliases: ['PATCH /tournaments/#tournamentId/program'],
  }),

  listOrganizerHints: get('/organizer', {
    summary: 'List the committees that the licence base knows',
    right: 'marwen.settings',
  }),
})
