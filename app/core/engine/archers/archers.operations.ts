/*
 * Declares the requests through which the licence base is searched, read and changed, one for each
 * operation of `ArchersStore`, to whose type the declarations are bound. Reading goes by GET with
 * fields taken one by one; adding, changing and deleting go by POST, the first two with a whole
 * record built from `FIELDS`. A change names the archer by the licence and country before it,
 * apart from the new values, so that both can themselves be changed.
 */
import { get, operationsOf, post } from '../operations/declare'
import { positive, record, text, WAS } from '../operations/fields'
import type { ArcherChange, ArcherInput } from './archer'
import type { ArchersStore } from './archers.store'

/**
 * Reading operations name it as well as changing ones, and a new operation has to name it itself.
 */
const right = 'marwen.registrations'

/**
 * Shared by adding and changing, so a field or limit altered here alters both. Nothing is required
 * at this place, because a change may leave fields out; adding asks for the two names itself.
 * `makeArcherCode` puts 12 hex digits, two for each of 6 bytes, behind its prefix, which leaves
 * the prefix 13 of the 25 characters of `code`.
 */
const FIELDS = {
  code: { type: 'string', maxLength: 25, description: 'The licence' },
  iocCode: { type: 'string', maxLength: 5, default: 'FRA' },
  familyName: { type: 'string', maxLength: 60 },
  name: { type: 'string', maxLength: 30, description: 'The given name' },
  gender: { type: 'string', enum: ['M', 'F'] },
  birthDate: { type: 'string', format: 'date' },
  clubCode: { type: 'string', maxLength: 10 },
  clubName: { type: 'string', maxLength: 80 },
  clubShortName: { type: 'string', maxLength: 30 },
} as const

/** The licensed archers that all competitions share. */
export const archerOperations = operationsOf<ArchersStore>()({
  listArchers: get('/lookup/archers', {
    summary: 'Search the licence base, or list it page by page',
    description:
      'Every word has to occur in the names, the licence, the clubs or the category. Whose licence or names were typed comes first.',
    right,
    takes: {
      q: text(),
      iocCode: text({ description: 'The country whose archers are searched; all of them without one' }),
      ioc: text({ description: 'The same, in short' }),
      page: positive({ default: 1 }),
      limit: positive({ default: 25 }),
    },
  }),

  byLicence: get('/lookup/archers/by-licence', {
    summary: 'Read an archer of the licence base',
    right,
    takes: { code: text('Missing code') },
    optional: true,
  }),

  byName: get('/lookup/archers/by-name', {
    summary: 'List the archers whose names hold these parts',
    right,
    takes: {
      nom: text({ description: 'Of the family name' }),
      prenom: text({ description: 'Of the given name' }),
      limit: positive({ default: 50 }),
    },
  }),

  byClub: get('/lookup/archers/by-club', {
    summary: 'List the archers of clubs whose code or name holds this',
    right,
    takes: { clubCode: text('Missing clubCode'), limit: positive({ default: 200 }) },
  }),

  createArcher: post('/lookup/archers/manual', {
    summary: 'Add an archer to the licence base',
    description: 'Without a licence, the archer gets a number that begins with MANUAL.',
    right,
    takes: record<ArcherInput>({ required: ['familyName', 'name'], properties: FIELDS }),
  }),

  updateArcher: post('/lookup/archers/update', {
    summary: 'Change an archer of the licence base',
    description: "Fields that are left out stay as they are, as do the archer's rows in other countries' lists.",
    right,
    keys: ['originalCode', 'originalIocCode'],
    takes: record<ArcherChange>({
      properties: {
        originalCode: { type: 'string', description: 'The licence before the change' },
        originalIocCode: { type: 'string', description: 'The country before the change' },
        ...FIELDS,
        was: WAS,
      },
    }),
  }),

  deleteArcher: post('/lookup/archers/delete', {
    summary: 'Delete an archer from the licence base',
    right,
    takes: { code: text(), iocCode: text({ description: 'Deletes the archer from the list of that country alone' }) },
  }),
})
