/*
 * Declares the requests by which finals groups are listed, made, changed, planned, drawn and
 * deleted, each under the name of the method of the store that it belongs to. Every one needs the
 * same right, and those that change something name locks as well. A group is made or changed
 * first, ties are then put in order, and the draw uses that order. Several changes can carry in
 * `was` what the sender saw before, so that a change made meanwhile can be noticed instead of
 * overwritten.
 */
import { LOCK_BITS } from '../../locks/lock-bits'
import { del, get, operationsOf, post, put } from '../../operations/declare'
import { INTEGER, items, record, TEXT, WAS, was, whole } from '../../operations/fields'
import type { Change } from '../../operations/seen'
import type { MatchTime } from '../set-up/match-places'
import type { GroupFields } from './finals-groups'
import type { FinalsGroupsStore, ShootOffDecision } from './finals-groups.store'
import { GROUP_TYPES } from './group-types'

const right = 'marwen.finals'
/**
 * For changes to the groups themselves and to their schedule. The draw and the shoot-off take
 * `eitherFinals` instead, as they concern the brackets.
 */
const locks = LOCK_BITS.tournamentData
/**
 * One mask with the bits of both kinds of finals. The path of a draw or a shoot-off holds only a
 * code, which does not tell whether the group is one of archers or of teams.
 */
const eitherFinals = LOCK_BITS.individualFinals | LOCK_BITS.teamFinals

/**
 * A code alone can mean two groups, since archers and teams may use the same one. Whoever deletes
 * or draws the group of teams should therefore send 1, or the group of archers with that code may
 * be taken. The shoot-off does without this field because it deals with archers only.
 */
const teamEvent = whole({
  maximum: 1,
  description: '1 for a group of teams, 0 for one of archers; without it, the first one found with the code',
})

/**
 * Shared by making and changing a group. `code` is not required, as a change has it in its path
 * already. The sizes depend on each other: `startPhase` 4 is a bracket of 8, so without
 * `numQualified` places 1 to 8 qualify, and a level with a count of 4 takes places 9 to 12. A
 * larger bracket moves that level back, so a new `startPhase` concerns more than the group itself.
 * `was` holds the earlier values of fields, and a save is refused where one of them is no longer
 * what is stored.
 */
const group = record<Change<GroupFields>>({
  required: ['label', 'sourceCodes'],
  properties: {
    code: TEXT,
    label: TEXT,
    type: { ...TEXT, enum: GROUP_TYPES, default: 'individual' },
    sourceCodes: { type: 'array', items: TEXT, description: 'The events whose categories feed it' },
    startPhase: { ...INTEGER, default: 4 },
    numQualified: { ...INTEGER, description: 'As many as the bracket takes where it is left out' },
    firstQualified: { ...INTEGER, default: 1 },
    athTarget: { type: 'object', additionalProperties: INTEGER, description: 'Archers on a target, by phase: 1 or 2' },
    classificationLevels: {
      type: 'array',
      items: { type: 'object', properties: { count: { ...INTEGER, enum: [4, 8, 16, 32, 64, 128] } } },
      description: 'Brackets for the places right after the cut',
    },
    multiTeam: { type: 'boolean' },
    multiTeamNo: INTEGER,
    was: WAS,
  },
})

/** Brackets that the organiser makes of one or more events. */
export const finalsGroupOperations = operationsOf<FinalsGroupsStore>()({
  listGroups: get('/tournaments/#tournamentId/finals', { summary: 'List the finals groups of a competition', right }),

  createGroup: post('/tournaments/#tournamentId/finals', {
    summary: 'Make a finals group',
    description: 'One that has the code already is changed.',
    right,
    locks,
    takes: group,
  }),

  context: get('/tournaments/#tournamentId/finals/context', {
    summary: 'Tell what finals groups can be made of',
    right,
  }),

  getSchedule: get('/tournaments/#tournamentId/finals/schedule', {
    summary: 'List the matches of all finals groups with their targets and times',
    right,
  }),

  saveSchedule: put('/tournaments/#tournamentId/finals/schedule', {
    summary: 'Set the targets and times of matches of any groups',
    right,
    locks,
    takes: {
      rows: items<MatchTime>({
        type: 'object',
        properties: {
          eventCode: TEXT,
          teamEvent: { ...INTEGER, enum: [0, 1] },
          matchNo: { ...INTEGER, description: 'The first side of a match' },
          target: { ...TEXT, description: 'Where the match begins; empty for nowhere' },
          date: { ...TEXT, format: 'date' },
          time: { ...TEXT, example: '14:30' },
          was: { type: 'object', description: 'The target, date and time that stood there before' },
        },
      }),
    },
  }),

  getGroup: get('/tournaments/#tournamentId/finals/:code', {
    summary: 'Read a finals group',
    right,
    takes: { teamEvent },
  }),

  saveGroup: put('/tournaments/#tournamentId/finals/:code', {
    summary: 'Change a finals group',
    description: 'Once its bracket is drawn, its size and its levels stay.',
    right,
    locks,
    takes: group,
  }),

  deleteGroup: del('/tournaments/#tournamentId/finals/:code', {
    summary: 'Delete a finals group with all that is below it',
    right,
    locks,
    takes: { teamEvent, was: was<{ shotMatches: number }>('How many sides of matches had shot') },
  }),

  generateGroup: post('/tournaments/#tournamentId/finals/:code/generate', {
    summary: 'Rank a finals group, and draw it with its levels',
    description: 'What was shot in them is deleted.',
    right,
    locks: eitherFinals,
    keys: [],
    takes: {
      teamEvent,
      shotMatches: whole({
        description: 'How many matches whoever asks knows to be shot. Where there are more by now: 409 `MATCHES_SHOT`',
      }),
    },
  }),

  listTiedIndividuals: get('/tournaments/#tournamentId/finals/:code/shootoff', {
    summary: 'List the archers of a finals group who share a rank',
    right,
  }),

  setIndividualShootOff: post('/tournaments/#tournamentId/finals/:code/shootoff', {
    summary: 'Give tied archers the order in which the next draw takes them',
    right,
    locks: eitherFinals,
    keys: [],
    takes: {
      decisions: items<ShootOffDecision>({ type: 'object', properties: { indId: INTEGER, shootOff: INTEGER } }),
      was: was<{ shootOff: Record<number, number> }>('Each archer’s order by his id, 0 where none was given'),
    },
  }),

  getBracket: get('/tournaments/#tournamentId/finals/:code/bracket', {
    summary: 'Read all matches of a finals group',
    right,
    takes: { teamEvent },
  }),
})
