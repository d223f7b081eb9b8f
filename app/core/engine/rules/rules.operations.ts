/*
 * Declares the routes through which the rules are read and changed, each with its summary, the
 * right it asks for and the fields it takes. The declarations are typed against RulesStore, whose
 * methods of the same names do the work. Only setRules and resetRules write, and only they carry
 * locks. Reading the category lists asks for another right than changing the rules, so the two
 * kinds of access can be given separately.
 */
import type { Fields } from '../../records'
import { LOCK_BITS } from '../locks/lock-bits'
import { get, operationsOf, post } from '../operations/declare'
import { positive, record, text, was, whole } from '../operations/fields'
import { TAKEN_BACK } from '../operations/known-brackets'
import { SHOT } from '../operations/known-scores'
import { RULE_KINDS } from './rule-kinds'
import type { RulesStore } from './rules.store'
import type { ResetRequest } from './rules-reset'

/**
 * Shared by both writes and by the two reads of a competition's whole rules. The catalogs and the
 * category lists name their own right instead.
 */
const right = 'marwen.tournaments'
/**
 * Given to the two writing operations alone; the reads are declared without locks.
 */
const locks = LOCK_BITS.tournamentData

/**
 * Two names for the same number, neither marked as required here, since the current competition
 * stands in where none is given.
 */
const ofCompetition = {
  tournamentId: positive({ description: 'Without one, the current competition that who asks may open' }),
  ToId: positive({ description: 'The same as `tournamentId`' }),
}
/**
 * Widens the competition fields with a choice between individual and team events. The operations
 * on classes and divisions take the narrower set, as those belong to no kind of event.
 */
const ofEvents = { ...ofCompetition, team: whole({ description: '0 for archers’ events alone, 1 for those of teams' }) }

/** The rules of a competition: its categories, distances, faces and events. */
export const rulesOperations = operationsOf<RulesStore>()({
  setRules: post('/tournaments/#tournamentId/rules', {
    summary: 'Write or delete one item of the rules',
    description:
      'An event takes besides its columns who enters it, as lists of codes in `MarwenDivisions`, `MarwenClasses` and `MarwenSubClasses`, and `MarwenTeamSize`. `MarwenRankingMode` tells how many places it ranks: `podium`, `top8`, `top16`, `top32` or `full`.',
    refusal: 'Invalid id',
    right,
    locks,
    takes: {
      action: text({ enum: ['create', 'edit', 'delete'], default: 'edit' }),
      kind: text('Missing rule item type', { enum: RULE_KINDS }),
      id: text({ description: 'The code of the item, where the fields do not have it' }),
      fields: record<Fields>({ description: 'The values by their columns; those that are left out stay as they are' }),
      was: was<Fields>(),
      takenBack: TAKEN_BACK,
      shot: SHOT,
    },
  }),

  resetRules: post('/tournaments/#tournamentId/rules/reset', {
    summary: 'Make the rules those of a set again, as long as nobody has shot',
    description:
      'The set comes along as `ruleTemplate`, or `template_code` names one that the server knows. With `preview`, nothing is written.',
    refusal: 'Invalid id',
    right,
    locks,
    takes: record<ResetRequest>({
      properties: { ruleTemplate: { type: 'object' }, template_code: { type: 'string' }, preview: { type: 'boolean' } },
    }),
    // A preview is the one form of this request that writes nothing, so it alone is answered with
    // 'here'. For a real reset the function returns undefined and makes no choice of its own.
    linked: ({ preview }) => (preview ? 'here' : undefined),
  }),

  getRulesBuilderBundle: get('/tournaments/#tournamentId/rules-builder-bundle', {
    summary: 'Read the rules of a competition as a rule pack, with the categories that shoot the same',
    right,
  }),

  getRuleCatalogs: get('/rules/catalogs', {
    summary: 'List the kinds of competitions and the target faces',
    right: 'marwen.settings',
  }),

  getRules: get('/rules/#tournamentId', {
    summary: 'Read the divisions, classes and events of a competition',
    refusal: 'Invalid tournamentId',
    right,
  }),

  listEvents: get('/categories/events', {
    summary: 'List the events of a competition',
    right: 'marwen.registrations',
    takes: ofEvents,
  }),
  listEventClasses: get('/categories/eventclass', {
    summary: 'List which categories enter which events',
    right: 'marwen.registrations',
    takes: ofEvents,
  }),
  listClasses: get('/categories/classes', {
    summary: 'List the classes of a competition',
    right: 'marwen.registrations',
    takes: ofCompetition,
  }),
  listDivisions: get('/categories/divisions', {
    summary: 'List the divisions of a competition',
    right: 'marwen.registrations',
    takes: ofCompetition,
  }),
  listPairs: get('/categories/pairs', {
    summary: 'List which categories enter which events, with their names',
    right: 'marwen.registrations',
    takes: ofEvents,
  }),
  getCategoryPack: get('/categories/pack', {
    summary: 'Read all of these lists at once',
    right: 'marwen.registrations',
    takes: { ...ofEvents, includePairs: whole({ default: 1 }) },
  }),
})
