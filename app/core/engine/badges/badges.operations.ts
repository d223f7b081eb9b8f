/*
 * Declares the operations on badges, bibs, photos and gates as data: for each its HTTP method, its
 * path, the right it needs and the fields it takes. The keys are those of the methods of
 * `BadgesStore`, to which `operationsOf` is bound by its type, so an operation and its method have
 * to be renamed together. Many changes take a `was`, with which a caller says what he saw before,
 * so that the store can refuse to overwrite what somebody else has written.
 */
import { positive } from '../../numbers'
import type { Fields } from '../../records'
import { del, get, operationsOf, post, put } from '../operations/declare'
import { flag, ids, integer, items, kind, record, text, texts, was, whole } from '../operations/fields'
import type { BadgesStore, CategoryChange, SeenPhoto } from './badges.store'
import type { CardInput } from './cards.store'
import type { Shown } from './people'

/**
 * Every operation below names this one right, the gates included. Whoever may scan badges may
 * therefore also change models and photos.
 */
const right = 'marwen.registrations'
const refusal = 'Invalid id'

/**
 * Accepts a list as well as text: "4,9" is split into "4" and "9", and a single number becomes
 * text first, so 7 gives one piece. A piece for which `positive` returns null or undefined
 * disappears without an error, because `flatMap` adds nothing for an empty list.
 */
const listedIds = kind({ type: 'string', description: 'Ids of entries between commas; all without any' }, (given) =>
  (Array.isArray(given) ? given : String(given).split(',')).flatMap((id) => positive(id) ?? []),
)
/**
 * Checks no more than that a list was given. What its items hold is only asserted by the cast, so
 * the store has to examine them itself; it refuses an element of a type that it doesn't know.
 */
const elements = kind({ type: 'array', items: { type: 'object' } }, (given) =>
  Array.isArray(given) ? (given as Fields[]) : undefined,
)

/**
 * Shared by the storing and the deleting of a photo. The length stands in for the photo, so a
 * caller need not send a long picture back just to say which one he saw.
 */
const seenPhoto = was<SeenPhoto>('The length of the photo; 0 for none')

/** Badges and bibs, their photos, and the gates that they open. */
export const badgeOperations = operationsOf<BadgesStore>()({
  state: get('/tournaments/#tournamentId/badges', {
    summary: 'Read the models of badges and bibs, and the colours and zones of categories',
    refusal,
    right,
    shared: true,
  }),

  people: get('/tournaments/#tournamentId/badges/people', {
    summary: 'Read who gets a badge or a bib',
    refusal,
    right,
    shared: true,
    takes: { photos: flag({ description: 'With the photos, which are long' }), ids: listedIds() },
  }),

  saveCard: put('/tournaments/#tournamentId/badges/cards', {
    summary: 'Add a model of badges or bibs, or store one in place of that with its number',
    description: 'With `was`, what is left out of a model stays as it is.',
    refusal,
    right,
    keys: ['type', 'number'],
    takes: {
      type: text({ description: '"A" for badges and "Q" for bibs' }),
      number: whole({ description: '0 for a new one' }),
      name: text(),
      template: text(),
      options: record<Fields>(),
      paper: text({ description: '"A4", or "card" for one a page' }),
      categories: texts({ description: 'Codes; none for everybody without another model' }),
      settings: record<Fields>({ description: 'Its size and sheet as Ianseo keeps them, with `elements`' }),
      elements: elements({ description: 'How it is laid out; left out, its template does' }),
      was: was<CardInput>(),
    },
  }),

  deleteCard: del('/tournaments/#tournamentId/badges/cards/:type/#number', {
    summary: 'Delete a model',
    refusal,
    right,
    takes: { was: was<CardInput>() },
  }),

  saveCategories: put('/tournaments/#tournamentId/badges/categories', {
    summary: 'Store the colours and zones of categories',
    description: 'What is left out of a category stays. Each may say in `was` what stood there before.',
    refusal,
    right,
    takes: { categories: items<CategoryChange>() },
  }),

  saveAreaNames: put('/tournaments/#tournamentId/badges/areas', {
    summary: 'Name the zones',
    refusal,
    right,
    keys: [],
    takes: {
      names: record<Record<number, string>>({ description: 'By their places from 0, or a list of all' }),
      was: was<{ names: Record<number, string> }>(),
    },
  }),

  setPhoto: put('/tournaments/#tournamentId/badges/photos/#enId', {
    summary: 'Store a photo of somebody, for all starts',
    refusal,
    right,
    keys: [],
    megabytes: 10,
    takes: { photo: text({ description: 'A picture in base64' }), was: seenPhoto },
  }),

  deletePhoto: del('/tournaments/#tournamentId/badges/photos/#enId', {
    summary: 'Delete the photo of somebody',
    refusal,
    right,
    takes: { was: seenPhoto },
  }),

  markPrinted: post('/tournaments/#tournamentId/badges/printed', {
    summary: 'Note whose badges or bibs are printed',
    description: 'Leaves out whoever is no longer as `shown`, and answers them as `changed`.',
    refusal,
    right,
    keys: ['ids', 'type', 'printed'],
    takes: {
      ids: ids(),
      printed: flag({ default: true }),
      type: text({ description: '"A" for badges and "Q" for bibs' }),
      shown: record<Record<number, Shown>>({ description: 'What the cards show, by entry' }),
    },
  }),

  scan: post('/tournaments/#tournamentId/badges/gate/scan', {
    summary: 'Tell whether a badge opens a gate, and note who has passed it',
    refusal,
    right,
    keys: ['code', 'zone', 'direction', 'at'],
    linked: 'later',
    takes: {
      code: text({ description: 'What a badge says, or a licence' }),
      zone: integer({ description: 'Where the gate leads; below 0 it opens for every badge' }),
      direction: integer({ description: 'Below 0 for leaving' }),
      at: text({ description: 'When that was, where it is told later', example: '2027-01-01 09:30:00' }),
    },
  }),

  gateSituation: get('/tournaments/#tournamentId/badges/gate', {
    summary: 'Read who is inside, and who has passed the gates last',
    refusal,
    right,
  }),
})
