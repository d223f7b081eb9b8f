/*
 * Declares the requests that check, commit and export lists of registrations, and the fields they
 * accept. The schemas of rows and lines are built from the same field lists that the import uses,
 * so a field added there appears here too. A preview accepts a file or lists, while a commit
 * accepts lists alone, so a client sends the rows of its preview back to have them written. All
 * four requests share one right, and the commit also names a lock.
 */
import { type Fields, isRecord, parseRecord } from '../../records'
import { LOCK_BITS } from '../locks/lock-bits'
import { get, operationsOf, post } from '../operations/declare'
import { file, flag, kind, text, whole } from '../operations/fields'
import { TAKEN_BACK } from '../operations/known-brackets'
import { SEEN_ARCHERS } from '../registrations/seen-archers'
import { DIRECTIVE_FIELDS, DIRECTIVE_LISTS, type DirectiveList, ROW_FIELDS } from './import-fields'
import type { RegistrationImportStore } from './registration-import.store'
import { SIMPLE_KINDS } from './simple-kinds'

const right = 'marwen.registrations'

/**
 * Describes a list of records with text fields, where kind alone is limited to known values. The
 * reading is looser than the schema: entries that are no records are dropped, their fields are not
 * checked here, and anything but an array counts as not given.
 */
const list = (fields: readonly string[]) =>
  kind<Fields[]>(
    {
      type: 'array',
      items: {
        type: 'object',
        properties: Object.fromEntries(
          fields.map((name) => [name, { type: 'string', ...(name === 'kind' && { enum: SIMPLE_KINDS }) }]),
        ),
      },
    },
    (given) => (Array.isArray(given) ? given.filter(isRecord) : undefined),
  )()

/**
 * Each list of directives gets its own field names. The cast restores the keys, which
 * Object.fromEntries loses.
 */
const lists = {
  rows: list(ROW_FIELDS),
  ...(Object.fromEntries(DIRECTIVE_LISTS.map((name) => [name, list(DIRECTIVE_FIELDS[name])])) as Record<
    DirectiveList,
    ReturnType<typeof list>
  >),
}

const WRAPPED = { type: 'object', description: 'All other fields, where they are not sent by themselves' }
/**
 * Accepts the fields as an object within a JSON body, where formText below expects them as a
 * string to be parsed.
 */
const wrapped = kind(WRAPPED, (given) => (isRecord(given) ? given : undefined))
/** A form holds them as JSON, and names the competition beside it. */
const formText = kind(WRAPPED, (given) => (typeof given === 'string' ? parseRecord(given) : undefined))

/**
 * Shared by preview and commit, so both judge a list under the same mode and flags. The preview
 * adds the file and payload; the commit adds what the sender has seen and what is taken back.
 */
const takes = {
  tournamentId: whole(),
  existingMode: text({
    enum: ['insertOnly', 'upsert'],
    default: 'insertOnly',
    description: 'Whether who is registered in the session already is left alone or changed',
  }),
  autoNormalizeParticipationFlags: flag({
    default: true,
    description: 'Gives all flags to the first of each archer’s shoots in a category',
  }),
  ...lists,
  json: wrapped(),
}

/** Registrations as files that spreadsheet programs write and read. */
export const registrationImportOperations = operationsOf<RegistrationImportStore>()({
  previewImportRegistrations: post('/registrations/import/preview', {
    summary: 'Check a list of archers to register, without writing anything',
    description: 'Takes a CSV or XLSX file, or the rows and lines of an earlier check with their corrections.',
    right,
    megabytes: 10,
    takes: { ...takes, file: file(), payload: formText() },
    linked: 'here',
  }),

  commitImportRegistrations: post('/registrations/import/commit', {
    summary: 'Register the archers of a list, all of them or none',
    description: 'Refused while a row or line has an error.',
    right,
    locks: LOCK_BITS.participant,
    megabytes: 10,
    takes: { ...takes, was: SEEN_ARCHERS, takenBack: TAKEN_BACK },
  }),

  buildImportTemplate: get('/registrations/import/template', {
    summary: 'Read an example of a list that can be imported, with every kind of line',
    right,
    file: true,
  }),

  exportRegistrations: get('/registrations/#tournamentId/export', {
    summary: 'Read the registrations of a competition as a list that can be imported again',
    refusal: 'Invalid tournamentId',
    right,
    file: true,
  }),
})
