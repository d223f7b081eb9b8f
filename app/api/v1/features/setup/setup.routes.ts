/*
 * Declares the HTTP operations under `/setup` and pairs each with the handler that answers it.
 * Before a database is chosen, the page asks for the status and the environment, tries a
 * connection, and then takes a database or a file into use. Once the server runs, the operations
 * with the right `server` describe the connection, move to another database, and export or import
 * the whole one. Completing the set-up and updating the connection both end in `chooseDatabase`:
 * the first directly, the second by `moveServer`, which adds a step that carries accounts over.
 */
import { get, post } from '../../../../core/engine/operations/declare'
import { flag, needed, positive, secret, text } from '../../../../core/engine/operations/fields'
import { route } from '../../lib/routes'
import { byAdministrator } from '../auth/user-administration'
import { exportDatabase, importDatabase } from '../dumps/whole-database'
import { readCurrent } from './current'
import { chooseDatabase, startTrial, testConnection } from './database-choice'
import { checkEnvironment } from './environment'
import { moveServer } from './move'
import { readStatus } from './status'

/** Without a password, the one that the server knows for the connection is taken. */
const CONNECTION = {
  host: needed(text()),
  port: positive({ default: 3306 }),
  dbName: needed(text()),
  user: needed(text()),
  pass: secret({ description: 'Without one, the server takes the one that it knows for the connection' }),
}

/**
 * The right `setUp` ends with the set-up: once a database is in use, `/setup/complete` answers
 * 401, and a change has to go by `/setup/update-connection`. The three operations that move, hand
 * out or replace the data are wrapped in `byAdministrator` on top of the right `server`;
 * `/setup/current` has the right alone. The arrow around `chooseDatabase` passes only the request,
 * so its second argument, by which `moveTo` gives a connection and a `prepare` step, stays unset.
 */
export const setup = [
  route(get('/setup/status', { summary: 'Tell whether the server has a database', right: 'anybody' }), readStatus),
  route(
    get('/setup/environment', {
      summary: 'Check what the server needs from its machine and network',
      right: 'anybody',
    }),
    checkEnvironment,
  ),
  route(
    post('/setup/test-connection', { summary: 'Try a connection to a database', right: 'setUp', takes: CONNECTION }),
    testConnection,
  ),
  route(
    post('/setup/complete', {
      summary: 'Take a database into use',
      right: 'setUp',
      takes: { ...CONNECTION, confirmSeed: flag({ description: 'Puts the tables into an empty database' }) },
    }),
    (request) => chooseDatabase(request),
  ),
  route(
    get('/setup/current', {
      summary: 'Describe the connection to the database, without its password',
      right: 'server',
    }),
    readCurrent,
  ),
  route(
    post('/setup/update-connection', {
      summary: 'Take another database into use',
      description:
        'The account of who asks goes along. Where the other database has administrators, one of them signs in by this.',
      right: 'server',
      takes: {
        ...CONNECTION,
        confirmSeed: flag({ description: 'Puts the tables into an empty database' }),
        login: text({ description: 'An administrator of the other database' }),
        password: secret(),
      },
    }),
    byAdministrator(moveServer),
  ),
  route(
    get('/setup/export', {
      summary: 'Download the whole database as SQL',
      right: 'server',
      takes: { check: flag({ description: 'Only tells that the download is permitted' }) },
    }),
    byAdministrator(exportDatabase),
  ),
  route(
    post('/setup/import', {
      summary: 'Replace the whole database by a dump',
      description:
        'A form with the dump as `file`. Others are refused meanwhile; what stood there comes back if it fails.',
      right: 'server',
      megabytes: 1024,
      takes: { confirm: flag() },
    }),
    byAdministrator(importDatabase),
  ),
  route(post('/setup/trial', { summary: 'Take a file on the server into use', right: 'setUp' }), startTrial),
]
