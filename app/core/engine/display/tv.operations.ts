/*
 * Declares how the methods of the TV store are reached over HTTP: verb and path, the right they
 * ask for and the fields they take. Each key is the name of a store method, and the `#` parts of
 * its path stand in the order of that method's first arguments, with the fields as the last one.
 * The rules for the values themselves, such as lengths, sizes and numbers, are kept by the store.
 */
import { del, get, operationsOf, post, put } from '../operations/declare'
import { integer, kind, positive, record, text, was } from '../operations/fields'
import type { ChannelArea } from './channels'
import type { ScreenColors } from './screens'
import type { ChannelInput, PageInput, ScreenPatch, TvStore } from './tv.store'

const right = 'marwen.results'
const refusal = 'Invalid id'

/**
 * Passes on a list or a single string as it came; anything else, such as 7, reads as undefined.
 * The cast checks no entry, so whoever uses the codes still has to.
 */
const codes = kind({ type: 'array', items: { type: 'string' } }, (given) =>
  Array.isArray(given) || typeof given === 'string' ? (given as string[] | string) : undefined,
)
/**
 * What is no list reads as undefined, which `saveChannel` takes for "leave the areas of this
 * channel alone". An empty list is something else: it goes through and replaces them.
 */
const areas = kind({ type: 'array', maxItems: 4, items: { type: 'object' } }, (given) =>
  Array.isArray(given) ? (given as Partial<ChannelArea>[]) : undefined,
)

/**
 * Shared by `addPage` and `updatePage`, so a field added here reaches both. Which ones count
 * depends on the kind: a text uses `name` and `text`, a picture `name`, `mime` and `base64`, and
 * `time` goes for all.
 */
const page = {
  kind: text({ description: '"page", "text" or "image"' }),
  type: text({ description: 'Of a competition page: QUAL, ABS, FIN, FINT, LIST, MEDL, RANK or RANKT' }),
  time: integer({ description: 'How many seconds it stays' }),
  session: integer({ description: '0 for all' }),
  rows: integer({ description: 'How many at a time; 0 for as many as fit' }),
  events: codes({ description: 'Codes of events or categories; none for all' }),
  name: text(),
  text: text(),
  mime: text(),
  base64: text({ description: 'A picture of at most 2 MB' }),
}

/**
 * Sending the same number twice adds nothing the second time: the store finds it taken and answers
 * the state as it is. It refuses numbers above 2 ** 31.
 */
const id = positive({ description: 'Its number, where whoever adds it has given it one' })

/** The screens in the hall. Channels belong to the installation, whichever competition a path names. */
export const tvOperations = operationsOf<TvStore>()({
  state: get('/tournaments/#tournamentId/tv', {
    summary: 'Read the screens in the hall of a competition, and all channels of the installation',
    refusal,
    right,
    shared: true,
  }),

  addRule: post('/tournaments/#tournamentId/tv/rules', {
    summary: 'Add a screen',
    refusal,
    right,
    keys: ['id'],
    takes: { name: text(), id },
  }),

  updateRule: put('/tournaments/#tournamentId/tv/rules/#ruleId', {
    summary: 'Change the name, the text size or the colours of a screen',
    refusal,
    right,
    keys: [],
    kept: true,
    takes: { name: text(), font: integer(), colors: record<Partial<ScreenColors>>(), was: was<ScreenPatch>() },
  }),

  deleteRule: del('/tournaments/#tournamentId/tv/rules/#ruleId', {
    summary: 'Delete a screen and its pages',
    refusal,
    right,
    takes: { was: was() },
  }),

  addPage: post('/tournaments/#tournamentId/tv/rules/#ruleId/pages', {
    summary: 'Add a page behind the others of a screen',
    refusal,
    right,
    keys: ['id'],
    megabytes: 10,
    takes: { ...page, id },
  }),

  updatePage: put('/tournaments/#tournamentId/tv/pages/#pageId', {
    summary: 'Change a page',
    refusal,
    right,
    keys: [],
    megabytes: 10,
    takes: { ...page, was: was<PageInput>() },
  }),

  deletePage: del('/tournaments/#tournamentId/tv/pages/#pageId', {
    summary: 'Delete a page',
    refusal,
    right,
    takes: { was: was() },
  }),

  movePage: post('/tournaments/#tournamentId/tv/pages/#pageId/move', {
    summary: 'Move a page up or down among those of its screen',
    refusal,
    right,
    takes: { dir: integer({ description: 'Below 0 for up' }) },
  }),

  saveChannel: put('/tournaments/#tournamentId/tv/channels', {
    summary: 'Add a channel, or change its name or areas',
    refusal,
    right,
    keys: ['id'],
    takes: {
      id: integer({ description: '0 for a new one' }),
      name: text(),
      sides: areas({ description: 'From top to bottom; left out, those that stand there stay' }),
      was: was<ChannelInput>(),
    },
    linked: 'here',
  }),

  deleteChannel: del('/tournaments/#tournamentId/tv/channels/#channelId', {
    summary: 'Delete a channel',
    refusal,
    right,
    linked: 'here',
  }),

  channel: get('/tournaments/#tournamentId/tv/channels/#channelId', {
    summary: 'Read a channel as its TV plays it',
    refusal,
    right,
  }),
})
