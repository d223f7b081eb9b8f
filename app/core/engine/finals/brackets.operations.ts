/*
 * Declares the requests that read and change brackets: their addresses, the right and lock each
 * one needs, and the fields it takes. The operations for archers are written out, and `ofTeams`
 * derives those for teams from them, so that a change to one reaches both kinds. The sides and the
 * mode of a match pass through the readers of `entered-side`, while the schemas here describe the
 * same fields to callers. Both have to be changed together.
 */
import { LOCK_BITS } from '../locks/lock-bits'
import { get, type Operation, operationsOf, post, put } from '../operations/declare'
import { flag, INTEGER, items, kind, record, TEXT, whole } from '../operations/fields'
import type { BracketStore } from './bracket.store'
import { readEntry, readMode, readSides } from './entered-side'
import { ENTERED, ENTRY_MODES } from './entry-modes'
import type { EnteredSide } from './match-entry'
import type { Tiebreak } from './seeding'
import { finalsSetupOperations, lineupOperations } from './set-up/finals-setup.operations'

/**
 * Teams need the same right, since `ofTeams` changes the address and the lock alone.
 */
const right = 'marwen.finals'
/**
 * `ofTeams` compares with this value to find the operations that go under the teams' lock. One
 * that names another lock, as `setPhase` does, keeps it for teams too.
 */
const locks = LOCK_BITS.individualFinals

const archers = flag({
  default: true,
  description: 'Whether each team comes with the archers of its club, for which all entries are read',
})
/**
 * Goes with the three operations that delete results: `setPhase`, `shootOff` and `reset`. Whoever
 * saw 3 matches shot is refused once there are 4, so that a result entered meanwhile is not lost
 * unseen.
 */
const shotMatches = whole({
  description:
    'How many matches whoever asks knows to be shot. Where there are more by now, which this would delete: 409 `MATCHES_SHOT`',
})

/**
 * One shape serves all modes, so that only `matchNo` is required. `readSide` copies just the names
 * in its own lists: a field added here alone would be described to callers and then dropped.
 */
const SIDE = {
  type: 'object',
  required: ['matchNo'],
  properties: {
    matchNo: INTEGER,
    athlete: { ...INTEGER, description: 'Who stands there' },
    irm: { ...INTEGER, description: 'Of an invalid result: 5 retired, 10 did not start, 15 or 20 disqualified' },
    arrows: { ...TEXT, description: 'Of the mode `arrows`: a letter each, a blank where none is entered' },
    ends: { type: 'array', items: TEXT, description: 'Of the mode `totals`' },
    total: { ...TEXT, description: 'Of the mode `totals`: stands for the sum of the ends' },
    golds: INTEGER,
    xnines: INTEGER,
    tiebreak: { ...TEXT, description: 'The arrows of the shoot-off' },
    closest: { ...INTEGER, description: '1 where the last of them was the closest to the centre' },
    score: { ...INTEGER, description: 'Of the mode `result`: set points, or the total' },
    tie: { ...INTEGER, description: 'Of the mode `result`: 1 for the winner of the shoot-off' },
    shootOff: {
      ...INTEGER,
      description: 'Of the mode `result`: 1 where `tiebreak` and `closest` tell who has won the shoot-off',
    },
  },
} as const

/**
 * Describes the sides within `was`, which `readEntry` takes through the same `readSides` as the
 * new ones.
 */
const SIDES = { type: 'array', items: SIDE }
const MODE = { type: 'string', enum: ENTRY_MODES, default: 'arrows' }

/**
 * The store's type is given in a call of its own, so that TypeScript still infers the operations
 * from the second one. The two that only read name no lock. In `enterMatch`, `read` has to follow
 * the spread of `items`, or it would not replace a reader that came with it. `shootOff` takes
 * `isWhole` for an order such as `drawnOrder` builds: ranks 1, 2, 2 become one group under 1 and
 * one of two under 2.
 */
const ofArchers = operationsOf<BracketStore>()({
  overview: get('/tournaments/#tournamentId/brackets', {
    summary: 'List the events with what their brackets wait for',
    right,
  }),

  detail: get('/tournaments/#tournamentId/brackets/:code', {
    summary: 'Read the bracket of an event, with whoever stands in it and the ties to settle',
    right,
    takes: { archers },
  }),

  setPhase: put('/tournaments/#tournamentId/brackets/:code/phase', {
    summary: 'Set the round with which an event begins its matches',
    description: 'Its draw is taken back, with every result.',
    right,
    locks: LOCK_BITS.tournamentData,
    keys: [],
    takes: { phase: whole('Missing phase', { description: '0 for no matches' }), shotMatches, archers },
  }),

  shootOff: post('/tournaments/#tournamentId/brackets/:code/shootoff', {
    summary: 'Settle the ties of an event and draw its bracket',
    description: 'What was shot in it is deleted.',
    right,
    locks,
    keys: [],
    takes: {
      order: record<Record<string, number[]>>({
        description: 'By the first rank of each tied group, its archers or teams in the decided order',
        additionalProperties: { type: 'array', items: INTEGER },
      }),
      isWhole: flag({
        description: 'The order is that of a draw made elsewhere, and names everybody who was ranked then',
      }),
      tiebreaks: record<Record<string, Partial<Tiebreak>>>({
        description: 'The shoot-off of each archer or team',
        additionalProperties: { type: 'object', properties: { arrows: TEXT, closest: INTEGER } },
      }),
      shotMatches,
      archers,
    },
  }),

  reset: post('/tournaments/#tournamentId/brackets/:code/reset', {
    summary: 'Take back the draw of an event, with every result',
    right,
    locks,
    keys: [],
    takes: { shotMatches, archers },
  }),

  enterMatch: post('/tournaments/#tournamentId/brackets/:code/matches/#matchNo', {
    summary: 'Enter a match, or correct it',
    description: 'Whoever wins it goes on. A side that is left out stays as it is.',
    right,
    locks,
    keys: [],
    telling: ENTERED,
    kept: true,
    takes: {
      sides: { ...items<EnteredSide>(SIDE), read: readSides },
      mode: kind(MODE, readMode)(),
      confirm: flag({ description: 'Whether both sides have confirmed it' }),
      was: kind(
        {
          type: 'object',
          properties: { sides: SIDES, mode: MODE },
          description:
            'The match as it was shown, in the same form: where another score stands by now, 409 `SCORE_CHANGED` tells it as `stored`',
        },
        readEntry,
      )(),
      archers,
    },
  }),
})

/** The brackets of archers, with what is set around them. */
export const bracketOperations = { ...ofArchers, ...finalsSetupOperations }

/** Team events have their own addresses and their own lock. */
const ofTeams = <Operations extends Record<string, Operation>>(operations: Operations) =>
  Object.fromEntries(
    Object.entries(operations).map(([name, operation]) => [
      name,
      {
        ...operation,
        path: operation.path.replace('/brackets', '/team-brackets'),
        ...(operation.locks === locks && { locks: LOCK_BITS.teamFinals }),
      },
    ]),
  ) as Operations

/** The brackets of teams, and their line-ups. */
export const teamBracketOperations = { ...ofTeams(bracketOperations), ...lineupOperations }
