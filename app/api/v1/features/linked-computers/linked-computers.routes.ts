/*
 * Declares the operations by which a computer links itself with an account, takes a competition
 * along, and sends corrected rows or a whole new competition back. Linking is open to everybody,
 * since a computer has no token before it; all the others ask for a signed-in caller. The handlers
 * for reading find the competition by the code in the path and check the right to read it
 * themselves. The two that write are declared together with a guard, which judges the caller
 * beyond being signed in.
 */
import { get, post } from '../../../../core/engine/operations/declare'
import { type Field, flag, items, secret, text } from '../../../../core/engine/operations/fields'
import { isFileContent } from '../../../../core/files'
import { type Fields, parseRecord, recordOf } from '../../../../core/records'
import { route } from '../../lib/routes'
import { correctRows, requireCorrector } from './corrections'
import { linkComputer } from './device-link'
import { requireCreator, takePushed } from './pushed-competition'
import { listPictures, readArcherPhoto, readClubFlag, readSnapshot } from './snapshot'

/**
 * The shape of one corrected row. Without an op it is an upsert, so a row of table and pk alone is
 * well formed, and set may be left out. The schema leaves the names of tables and columns open;
 * which of them are accepted is decided by the handler, which refuses a whole batch for one wrong
 * row.
 */
const CORRECTION = {
  type: 'object',
  required: ['table', 'pk'],
  properties: {
    table: { type: 'string' },
    op: { type: 'string', enum: ['upsert', 'delete'], default: 'upsert' },
    pk: { type: 'object', description: 'The values of all columns of the primary key' },
    set: { type: 'object', description: 'The new values of other columns' },
  },
} as const

/** What is too long for JSON, as with the photos of all archers, comes as a file of a form. */
const competition: Field<Fields> = {
  schema: { type: 'object', description: 'As a linked computer reads a competition; in a form, a file with it' },
  required: true,
  // Both ways end in a plain record: the bytes of a form's file are decoded as UTF-8 and parsed as
  // JSON, while a JSON body has been parsed already. Pictures are still in their written form at
  // this point, as no reviver runs here; takePushed turns them back into bytes row by row.
  read: (given) => (isFileContent(given) ? parseRecord(new TextDecoder().decode(given.bytes)) : recordOf(given)),
}

/** Each of these judges by itself what is sent, and by whom. */
const judging = { right: 'signedIn', accounts: true } as const

/** What a computer asks that takes competitions to a field without a network, and brings them back. */
export const linkedComputers = [
  route(
    post('/app/desktop-link', {
      summary: 'Link a computer with an account',
      description: 'By a password, or as the holder of a Marwen account.',
      right: 'everybody',
      accounts: true,
      takes: {
        user: text(),
        password: secret(),
        accessToken: text({ description: 'Given by the account server' }),
        deviceLabel: text({ maxLength: 80 }),
      },
    }),
    linkComputer,
  ),

  route(
    get('/app/sync/tournaments/:code', {
      summary: 'Read a competition whole, with the ids that it has here',
      description:
        'Its `ETag` stays the same until something changes. `without` names the tables, and the modules with parameters, that are left out and stay as they are where the competition was taken.',
      right: 'signedIn',
      accounts: true,
      takes: {
        complete: flag({ default: true, description: "With the archers' photos and the flags of their clubs" }),
      },
    }),
    readSnapshot,
  ),

  route(
    get('/app/sync/tournaments/:code/photos', {
      summary: 'Tell the photos of a competition from those that stood there before',
      description: 'By the ids of the entries. Whoever has a photo with the same mark need not read it again.',
      right: 'signedIn',
      accounts: true,
    }),
    listPictures('photos'),
  ),

  route(
    get('/app/sync/tournaments/:code/photos/#enId', {
      summary: 'Read the photo of an archer as its row',
      right: 'signedIn',
      accounts: true,
    }),
    readArcherPhoto,
  ),

  route(
    get('/app/sync/tournaments/:code/flags', {
      summary: 'Tell the flags of the clubs in a competition from those that stood there before',
      description: 'By the codes of the clubs, as with the photos.',
      right: 'signedIn',
      accounts: true,
    }),
    listPictures('flags'),
  ),

  route(
    get('/app/sync/tournaments/:code/flags/:clubCode', {
      summary: 'Read the flag of a club as its row',
      right: 'signedIn',
      accounts: true,
    }),
    readClubFlag,
  ),

  route(
    post('/app/sync/tournaments/:code/rows', {
      summary: 'Correct single rows of a competition, all or none',
      description: 'Its ranks follow.',
      ...judging,
      // Photos are among them.
      megabytes: 10,
      takes: { rows: items<Fields>(CORRECTION) },
    }),
    correctRows,
    requireCorrector,
  ),

  route(
    post('/app/sync/tournaments', {
      summary: 'Take over a competition that was made on a linked computer',
      description: 'Everybody in it gets a new id.',
      ...judging,
      megabytes: 1024,
      takes: { data: competition },
    }),
    takePushed,
    requireCreator,
  ),
]
