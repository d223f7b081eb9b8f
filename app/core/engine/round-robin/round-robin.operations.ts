/*
 * Declares the operations on the pools of team events: path, right, locks, accepted fields and the
 * texts that describe them. The work itself is left to RoundRobinStore, whose type binds the
 * declarations. An event's pools are set up by createConfig or saveConfig, drawn by generate,
 * given times by saveSchedule, filled by saveMatchScore and settled by setTieOrder. Several
 * changes take a was field with the values the sender knew; generate takes the number of shot
 * matches for the same purpose.
 */
import { LOCK_BITS } from '../locks/lock-bits'
import { del, get, operationsOf, post, put } from '../operations/declare'
import { items, positive, record, text, texts, was, whole } from '../operations/fields'
import { IRM_CODES } from './irm-codes'
import type { MatchDay, MatchDays, PoolSettings } from './round-robin'
import type { TieOrder } from './round-robin.reads'
import type { MatchScore, RoundRobinStore, SideScore } from './round-robin.store'

/**
 * One right covers reading and changing alike, so altering it here alters it for every operation
 * below.
 */
const right = 'marwen.finals'
/**
 * For the paths that hold :code. listConfigs, createConfig and context have no code in their path
 * and bring a shorter text of their own.
 */
const refusal = 'Invalid tournament id or event code'
/**
 * Carried by each operation that changes something and by none of the get operations, so reading
 * the pools does not depend on these locks. A new operation that writes has to name it too.
 */
const locks = LOCK_BITS.roundRobin

/**
 * Shared by createConfig and saveConfig, so that both accept the same fields; a setting added here
 * is open to both at once. The defaults of groups, arrows and ends are told in the descriptions
 * only, so whoever changes a default must change the text as well.
 */
const settings = {
  groups: whole({ description: '2 where nothing is given' }),
  scoreMode: whole({ enum: [0, 1], description: '1 for set points, 0 for added scores' }),
  arrows: whole({ description: 'Of each end; 6 where nothing is given' }),
  ends: whole({ description: 'Of each match; 4 where nothing is given' }),
  winPoints: whole({ maximum: 10 }),
  tiePoints: whole({ maximum: 10 }),
  legs: whole({ enum: [1, 2], description: '2 for home and away' }),
  seeding: text({ enum: ['qualification', 'manual'] }),
  order: texts({ description: 'The keys of the teams as the organiser places them' }),
}

/**
 * One side of a match, not a whole one: in the numbering of circleGrid, sides 4 and 5 of a round
 * make up its match 2. The numbers stay the same when groups are drawn anew while the teams behind
 * them change, which is why teamId goes along. An irm of 0 means no status; any of IRM_CODES
 * decides the match whatever the ends say.
 */
const SIDE = {
  type: 'object',
  properties: {
    matchNo: { type: 'integer' },
    teamId: {
      type: 'integer',
      description: 'Who shot it. Where another team stands there by now: 409 `MATCHES_REDRAWN`',
    },
    ends: { type: 'array', items: { type: 'integer' } },
    irm: { type: 'integer', enum: [0, ...IRM_CODES] },
    notes: { type: 'string', maxLength: 30 },
  },
} as const

/** The pools of team events: who meets whom, when and where, and what comes of it. */
export const roundRobinOperations = operationsOf<RoundRobinStore>()({
  listConfigs: get('/tournaments/#tournamentId/round-robin', {
    summary: 'List the team events that are shot in pools, with their settings',
    refusal: 'Invalid tournament id',
    right,
  }),

  createConfig: post('/tournaments/#tournamentId/round-robin', {
    summary: 'Let a team event be shot in pools',
    refusal: 'Invalid tournament id',
    right,
    locks,
    keys: ['eventCode'],
    takes: { eventCode: text('eventCode is required'), ...settings },
  }),

  context: get('/tournaments/#tournamentId/round-robin/context', {
    summary: 'List the team events that could be shot in pools',
    refusal: 'Invalid tournament id',
    right,
  }),

  getConfig: get('/tournaments/#tournamentId/round-robin/:code', {
    summary: 'Read the settings of an event’s pools',
    refusal,
    right,
  }),

  saveConfig: put('/tournaments/#tournamentId/round-robin/:code', {
    summary: 'Change the settings of an event’s pools',
    description: 'Groups above their new number are deleted with all that they hold.',
    refusal,
    right,
    locks,
    keys: [],
    takes: { ...settings, was: was<PoolSettings>() },
  }),

  deleteConfig: del('/tournaments/#tournamentId/round-robin/:code', {
    summary: 'Delete an event’s pools with all their matches',
    refusal,
    right,
    locks,
    takes: { was: was<{ shotMatches: number }>('How many matches were shot') },
  }),

  listTeams: get('/tournaments/#tournamentId/round-robin/:code/teams', {
    summary: 'List the teams that clubs can field in an event, the best first',
    refusal,
    right,
  }),

  generate: post('/tournaments/#tournamentId/round-robin/:code/generate', {
    summary: 'Draw the groups of an event with all their matches',
    description: 'What was shot in them is deleted.',
    refusal,
    right,
    locks,
    keys: [],
    takes: {
      groups: {
        ...items<string[]>({ type: 'array', items: { type: 'string' } }),
        required: false,
        // Anything but an array reads as undefined, just like a field that was not sent. An empty
        // array stays an array and so remains distinct from no groups at all.
        read: (given: unknown) => (Array.isArray(given) ? (given as string[][]) : undefined),
      },
      settings: { ...record<PoolSettings>(), read: (given: unknown) => (given ? (given as PoolSettings) : undefined) },
      shotMatches: whole({
        description:
          'How many matches whoever asks knows to be shot. Where there are more by now, which this would delete: 409 `MATCHES_SHOT`',
      }),
    },
  }),

  listMatches: get('/tournaments/#tournamentId/round-robin/:code/matches', {
    summary: 'List the matches of an event’s pools',
    refusal,
    right,
  }),

  saveMatchScore: post('/tournaments/#tournamentId/round-robin/:code/matches/score', {
    summary: 'Enter a match of a pool by the totals of its ends',
    description: 'Without ends and status on both sides, the match counts as not shot.',
    refusal,
    right,
    locks,
    keys: ['group', 'round', 'sides'],
    kept: true,
    takes: {
      group: positive('Invalid match numbers'),
      round: positive('Invalid match numbers'),
      sides: items<SideScore>(SIDE),
      was: was<MatchScore>(),
    },
  }),

  getStandings: get('/tournaments/#tournamentId/round-robin/:code/standings', {
    summary: 'Read the tables of an event’s groups',
    refusal,
    right,
  }),

  setTieOrder: post('/tournaments/#tournamentId/round-robin/:code/tie-order', {
    summary: 'Settle the order of teams that are level on everything',
    refusal,
    right,
    locks,
    keys: [],
    takes: {
      decisions: items<{ teamId: number; order: number }>({
        type: 'object',
        properties: { teamId: { type: 'integer' }, order: { type: 'integer', minimum: 0 } },
      }),
      was: was<{ order: TieOrder }>('Each team’s order by its id'),
    },
  }),

  saveSchedule: put('/tournaments/#tournamentId/round-robin/:code/schedule', {
    summary: 'Give the matches of an event’s pools their days, times and targets',
    refusal,
    right,
    locks,
    keys: [],
    takes: {
      days: items<MatchDay>({
        type: 'object',
        properties: {
          date: { type: 'string', format: 'date' },
          time: { type: 'string', example: '09:00' },
          rounds: { type: 'array', items: { type: 'integer' } },
        },
      }),
      length: whole({ description: 'Minutes from one round to the next' }),
      firstTarget: whole(),
      perMatch: whole({ enum: [1, 2], description: 'How many targets a match takes' }),
      was: was<MatchDays>(),
    },
  }),
})
