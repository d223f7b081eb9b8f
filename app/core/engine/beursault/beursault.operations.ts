/*
 * Declares two operations on the zone counts of archers: one lists them, narrowed by session and a
 * range of targets, the other writes those of one archer. They bear the names of the store's
 * methods, list and save. Saving declares the qualification lock, the same bit that the store
 * checks before it writes.
 */
import { LOCK_BITS } from '../locks/lock-bits'
import { get, operationsOf, put } from '../operations/declare'
import { flag, record, was, whole } from '../operations/fields'
import type { BeursaultStore, ZoneChange } from './beursault.store'

/**
 * Listing and saving both name this one right.
 */
const right = 'marwen.results'
const refusal = 'Invalid tournament id'

/** The scores of a Beursault or a Bouquet, by how many arrows landed in each zone. */
export const beursaultOperations = operationsOf<BeursaultStore>()({
  list: get('/tournaments/#tournamentId/beursault', {
    summary: 'List the archers of a Beursault or a Bouquet with the arrows of each zone',
    refusal,
    right,
    takes: {
      session: whole(),
      from: whole({ description: 'The first target' }),
      to: whole({ description: 'The last target' }),
    },
  }),

  save: put('/tournaments/#tournamentId/beursault/#enId', {
    summary: 'Write how many arrows of an archer landed in each zone',
    refusal,
    right,
    locks: LOCK_BITS.qualification,
    keys: [],
    kept: true,
    takes: {
      zones: record<ZoneChange['zones']>({
        description: 'The arrows of each zone by its points',
        example: { 4: 2, 3: 3, 2: 5, 1: 4 },
      }),
      force: flag({ description: 'Saves more honours than there are arrows' }),
      was: was<ZoneChange>(),
    },
  }),
})
