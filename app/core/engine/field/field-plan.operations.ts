/*
 * Declares the HTTP operations of the field plan, each with its path, the right it needs and the
 * input it takes. The names are those of the store's methods, which receive the tournament id and
 * then that input. Where locks are named, the store asserts the same bits again inside its
 * exclusive section, so both sides have to change together. Setting the spare faces names no lock
 * here and asserts none there.
 */
import { LOCK_BITS } from '../locks/lock-bits'
import { get, operationsOf, put } from '../operations/declare'
import { INTEGER, integer, items, positive, record, TEXT, text, WAS, was, whole } from '../operations/fields'
import type { Change } from '../operations/seen'
import type { Move } from './board'
import type { FieldPlanStore } from './field-plan.store'
import type { FaceSettings } from './field-settings'

const refusal = 'Invalid tournament id'
/**
 * Reading needs this right just as writing does.
 */
const right = 'marwen.field'
const { participant, tournamentData } = LOCK_BITS

/**
 * Serves for the new place of a move and for the one in `was`. A move has to name its new target
 * and letter, whereas within `was` neither is required. Taking a place away is a move to target 0,
 * which is also how `assign` in the store sends off whoever stood on the place.
 */
const PLACE = { QuTarget: { ...INTEGER, description: '0 takes the place away' }, QuLetter: TEXT }

/** Who stands where on the field, which places are kept free, and how many faces hang there. */
export const fieldPlanOperations = operationsOf<FieldPlanStore>()({
  load: get('/tournaments/#tournamentId/field-plan', {
    summary: 'Read the reserved places of a competition, and how many spare faces it orders',
    refusal,
    right,
  }),

  setBlocked: put('/tournaments/#tournamentId/field-plan/blocked', {
    summary: 'Reserve a place on the field, or free it',
    refusal,
    right,
    locks: participant,
    keys: ['session', 'target', 'letter'],
    kept: true,
    takes: {
      session: integer(),
      target: integer(),
      letter: text(),
      label: text({ maxLength: 80, description: 'What the place is kept for; without it, the place is free again' }),
      was: was<{ label: string | null }>(),
    },
  }),

  setFaceSettings: put('/tournaments/#tournamentId/field-plan/faces', {
    summary: 'Set how many spare faces a competition orders',
    description: 'With `was`, only the numbers that are given change; without it, they take the place of all.',
    refusal,
    right,
    keys: [],
    kept: true,
    takes: record<Change<Partial<FaceSettings>>>({
      properties: {
        rates: {
          type: 'object',
          description: 'Spare faces for each archer, by `<TarId>@<diameter>`',
          additionalProperties: { type: 'number', minimum: 0, maximum: 99 },
        },
        margin: {
          type: 'number',
          minimum: 0,
          maximum: 200,
          default: 10,
          description: 'What is added to all, in percent',
        },
        was: WAS,
      },
    }),
  }),

  board: get('/tournaments/#tournamentId/field-plan/board', {
    summary: 'Read a session of the field with all that it takes to draw it',
    refusal,
    right,
    takes: { session: positive({ description: 'The first one where it is left out' }) },
    shared: true,
  }),

  assign: put('/tournaments/#tournamentId/field-plan/assign', {
    summary: 'Give an archer a place on the field, or take it from him',
    description: 'Whoever stands there gives up the place.',
    refusal,
    right,
    locks: participant,
    keys: ['qualificationId'],
    takes: {
      qualificationId: integer(),
      session: integer(),
      target: integer({ description: '0 takes the place away' }),
      letter: text(),
    },
  }),

  placeArchers: put('/tournaments/#tournamentId/field-plan/places', {
    summary: 'Move archers on the field of a session, all or none',
    description:
      'Where an archer no longer stands where he `was`, or somebody who is not moved holds a new place, 409 `FIELD_CHANGED` tells the session’s `field` as stored and who was `found` elsewhere.',
    refusal,
    right,
    // Another number of targets alters the session and not just who stands where, so it asks for
    // both bits; moves alone ask for `participant`. The comparison is with undefined, so `targets:
    // 0` and a number equal to the stored one ask for both bits as well. `placeArchers` in the
    // store makes the same choice for its own check.
    locks: (input) => (input.targets === undefined ? participant : participant | tournamentData),
    kept: true,
    takes: {
      session: positive('Missing session'),
      moves: items<Move>({
        type: 'object',
        required: ['QuId', 'QuTarget', 'QuLetter', 'was'],
        properties: { QuId: INTEGER, ...PLACE, was: { type: 'object', properties: PLACE } },
      }),
      targets: whole({ description: 'How many targets the session has from now on, where that changes' }),
      was: record<{ targets?: number }>({ properties: { targets: INTEGER } }),
    },
  }),
})
