/*
 * Declares the four operations on records: their paths, texts, rights and the fields they take.
 * The work behind each name is done by the records store, whose type binds the declarations to its
 * methods.
 */
import { LOCK_BITS } from '../locks/lock-bits'
import { get, operationsOf, post } from '../operations/declare'
import { items, kind, text, was } from '../operations/fields'
import type { ListContents, RecordsStore } from './records.store'

const right = 'marwen.tournaments'
const refusal = 'Invalid tournament id'
/**
 * Set on activating and checking, which write to the competition. The dashboard reads, and an
 * import writes to the shared catalogue.
 */
const locks = LOCK_BITS.tournamentData

/**
 * A list has its members made into strings; a single string stays whole, for listCodes to split at
 * commas, semicolons and spaces. Anything else is undefined, which listCodes takes as no codes,
 * and activating then copies nothing.
 */
const codes = kind({ type: 'array', items: { type: 'string' } }, (given): string[] | string | undefined =>
  Array.isArray(given) ? given.map(String) : typeof given === 'string' ? given : undefined,
)

/** Records, and who beats them. */
export const recordOperations = operationsOf<RecordsStore>()({
  dashboard: get('/tournaments/#tournamentId/records', {
    summary: 'Read the lists of records, those of the competition, and who has beaten them',
    refusal,
    right,
  }),

  importRecords: post('/tournaments/#tournamentId/records/import', {
    summary: 'Put records into the catalogue that all competitions choose from',
    refusal,
    right,
    keys: [],
    megabytes: 10,
    takes: { rows: items(), areaName: text({ description: 'Names new lists' }) },
  }),

  activate: post('/tournaments/#tournamentId/records/activate', {
    summary: 'Copy lists of records into the competition',
    description: 'A list that the catalogue lacks leaves the records of the competition as they are.',
    refusal,
    right,
    locks,
    keys: [],
    takes: {
      codes: codes(),
      was: was<{ lists: ListContents }>('How many records each list held, and their latest day'),
    },
  }),

  checkBroken: post('/tournaments/#tournamentId/records/check', {
    summary: 'Store which scores of the qualification beat a record, as the reports of Ianseo show them',
    refusal,
    right,
    locks,
    keys: [],
    linked: 'here',
  }),
})
