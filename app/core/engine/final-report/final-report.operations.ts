/*
 * Declares the two operations on the final report, reading and saving, under the names of the
 * store's methods. Both share one right and one refusal; saving also names an action and a lock.
 * Its `was` carries the answers that the writer had seen, which the store compares with the stored
 * ones before it writes.
 */
import { LOCK_BITS } from '../locks/lock-bits'
import { get, operationsOf, put } from '../operations/declare'
import { record, was } from '../operations/fields'
import type { Answers, FinalReportStore } from './final-report.store'

const right = 'marwen.tournaments'
const refusal = 'Invalid tournament id'

/** The judges' report on a competition. */
export const finalReportOperations = operationsOf<FinalReportStore>()({
  report: get('/tournaments/#tournamentId/final-report', {
    summary: 'Read the questions of the judges’ final report, with their answers',
    refusal,
    right,
  }),

  save: put('/tournaments/#tournamentId/final-report', {
    summary: 'Answer questions of the final report',
    description: 'Questions that are not named keep their answers.',
    refusal,
    right,
    action: 'referee.report',
    locks: LOCK_BITS.finalReport,
    keys: ['answers'],
    kept: true,
    takes: {
      answers: record<Answers>({
        description: 'By the ids of their questions, each a text, or a list of texts where several can be chosen',
      }),
      was: was<{ answers: Answers }>(),
    },
  }),
})
